// Turns the tokens of a markup into nodes. It isn't the tree construction of browsers: a few rules, taken from the
// kinds of the tags, close what a page left open and supply what it left out.
#pragma once

#include "dom/markup_tokenizer.h"
#include "dom/writers.h"

#include <array>
#include <map>
#include <string>

namespace html {

// Scripts put elements where no markup has them: the tag would end one around it, or get another one between.
bool is_moved_by_readers(const element&);

class tree_builder {
public:
    // With a view, what the markup names is loaded: sheets, scripts, included texts.
    tree_builder(element& target, tool::bytes, const markup_source&, view*, marked_selection*);

    // Nodes for the target's child list, from the index on; −1 appends them. A document also takes the attributes of
    // the page's root element.
    void read(int index = -1);

private:
    element& current() const { return *open_.back(); }
    bool read_start_tag();
    // Of a page that was saved: it had this from somebody else.
    bool was_given() const { return is_of_page_ && given_in_; }
    bool may_describe_page() const;
    void add_attributes(element& of_page, attribute_bag);
    tool::ustring attribute_value(tool::wchars);
    bool read_attributes(attribute_bag*, bool& is_empty);
    bool read_writer(tool::wchars name, writer& of_those_behind);  // false for an attribute like others
    void read_raw_text(tool::chars end_tag);

    void start_element(int tag, attribute_bag);
    bool is_in_other_page() const;
    bool add_to_body(attribute_bag&);
    bool is_stray_break() const;
    void end_element(int tag);
    void add(tool::handle<node>);
    void add_text(tool::wchars);
    void add_before_table(tool::handle<node>);
    element& add_text_element(tool::wchars);

    element& open(int tag, attribute_bag = {}, uint32_t given_in = 0);
    void close();
    void leave_head();
    void close_down_to(int count, bool has_end_tag = true);
    static void take_neighbours(element& closed, tool::array<tool::handle<node>>& freed);
    void finish(element&);
    void forget_action(element& form);
    void reopen_inlines();

    bool is_xml();
    void make_room(int tag);
    void make_room_in_table(tag::kind part);
    void report_misplaced(int tag);
    void report_handler(tool::chars name);

    bool apply_meta(const attribute_bag&);
    void apply_base(const attribute_bag&);
    bool include(const attribute_bag&, bool is_empty);
    void include_mail(const request&);
    void skip_include();

    element& target_;
    document* document_;
    html::view* view_;
    marked_selection* selection_;
    istream in_;
    markup_tokenizer tokens_;
    const bool is_of_page_;                    // else it brings no scripts
    const uint32_t text_;                      // authorship::text of all that it brings
    uint32_t given_in_ = 0;                    // … of the tag that was read last, which a saved page has of others
    std::map<std::pair<std::string, int>, uint32_t> texts_;  // … by the numbers that these had when it was saved
    bool stays_ = false;                       // that tag ends nothing, as a saved page says
    bool is_of_record_ = false;                // … or that others have said what it has
    int index_ = -1;
    bool in_prolog_;
    const int outer_depth_;                              // of what the target stands in
    tool::array<tool::handle<element>> open_;            // from the target to the innermost
    tool::array<const element*> implied_tables_;         // of these, that the markup doesn't name
    tool::array<tool::handle<element>> closed_inlines_;  // the innermost first; what follows goes on in copies of them
    tool::array<tool::handle<element>> sheets_;          // of a text, until it has been read
    std::array<tool::ustring, 256> known_values_;        // of attributes
    bool has_met_handler_ = false;
    int copied_ = 0;
    tool::handle<text> last_text_;  // while nothing was added behind it
};

}  // namespace html
