// What few elements have: one side record, made when the first of its fields is set.
#pragma once

#include "dom/element.h"
#include "style/computed_style.h"
#include "style/declared_properties.h"

#include <optional>

namespace html {

// The generated elements of an element, and its own generated text.
struct css_content final : tool::resource {
    tool::handle<element> before, after, marker, shade;
    tool::handle<node> content;  // a text or a picture
};

// The set of rules that a style gives to an element and what lies below it.
class style_set_holder final : public tool::resource_x<style_set_holder> {
public:
    tool::string name, url;
    bool important = false;
    tool::handle<style_bag> bag;
};

class element_extras {
public:
    element_extras();
    ~element_extras();

    tool::weak_handle<element> positioned_container, popup_owner;
    tool::weak_handle<element> made_for;  // of a generated element: its owner, whoever lays it out
    tool::handle<style_prop_map> runtime_style;
    tool::handle<style_prop_map> said_by_markup;  // of the runtime style: what components have rendered
    tool::handle<animation> animations;           // the newest first
    bool is_listed_as_animated = false;           // by the view
    tool::handle<ctl> leaving_behavior;           // until nobody calls it any more
    tool::handle<tool::resource> placement;       // of an element that flies above its page
    tool::handle<tool::resource> drawing;         // of a canvas; of an IMG, its script_picture
    tool::handle<css_content> generated;
    tool::handle<style_set_holder> style_set;
    named_value_list variables;
    tool::array<tool::handle<tool::resource>> resources;  // told when the element leaves its view
    tool::array<tool::handle<tool::resource>> event_handlers;
    std::optional<tool::value> handed_value;  // until the next change of style
    // What somebody gave it last who describes it again and again (dom/given_values.h): a value that is no text, and
    // the states that were to be on, and off.
    tool::value described_value;
    uint64_t described_states[2] = {};
    int source_line = 0;                    // of a STYLE, LINK or SCRIPT: where its start tag stands in the page
    tool::string sheet_key;                 // of a STYLE or LINK: the place of its sheet among the document's
    bool has_counted_content = false;       // of a document: somewhere in it, counters or quotes are shown
    bool counts_list_items = false;         // of a document: rules count the items of its lists
    std::optional<int> list_number;         // of an item that such rules have counted
    bool is_sheet = false;                  // by a behavior; STYLE and LINK are anyway
    int long_work = 0;                      // of a document: what it took, in milliseconds, without short steps;
    bool is_at_its_end = false;             // that was too much, and it does no more
    bool keeps_painting = false;            // of a document whose scripts paint once for each change,
    tool::handle<tool::resource> painting;  // and what they have painted since the last one
    unsigned pending_updates = 0;
    gool::size told_size{-1, -1};  // to its scripts, if they want to hear of sizes
    gool::rect script_reach;       // as far as its scripts have ever painted, beyond its box
    // A size that behaviors and popups force on the element; unset where they don't.
    int forced_width = gool::unset_int, forced_height = gool::unset_int;
};

}  // namespace html
