// Style text becomes rules, declarations and selectors. Nothing here fails as a whole: what isn't understood is
// skipped with a message.
#pragma once

#include "css/media_query.h"
#include "style/style_bag.h"

namespace html {

class request;

struct sheet_source {
    tool::string url;
    int line = 1;                            // where the text begins in it
    tool::string origin_key;                 // sorts the sheet among the others
    tool::ustring media;                     // its restriction, if any
    tool::array<tool::string> import_chain;  // the sheets that are being read around it
    tool::handle<media_query> condition;     // of the block that it is imported in
    tool::weak_handle<element> given_by;     // the frame that gives it to its page, if any

    // Whether it may give classes, functions and behaviors to elements. It may not where this stands in the chain.
    static constexpr const char* anybodys_text = "text:";
    bool brings_programs() const { return !import_chain.contains(anybodys_text); }
};

// What @image-map says of an image that is cut into cells.
struct image_map_rule {
    struct source {
        tool::string url;
        int resolution = INT32_MAX;  // pixels per inch; without one it serves every view
    };
    tool::array<source> sources;
    // A name each, and where the cell lies: nothing for the next one, its number, its column and row, or these with
    // how many columns and rows it covers. All count from 1.
    tool::array<tool::value> cells;
    int columns = 1, rows = 1;
};

// Reads a sheet into a bag. What it imports is read at its place where it is at hand, and requested otherwise.
void parse_style_sheet(style_bag&, document&, const sheet_source&, tool::wchars text);
// The same with the data of a request for a sheet, at the place that the request names.
void parse_arrived_sheet(style_bag&, document&, const request&);

// The body of a rule: "color: red; …". Relative addresses are the base's.
void parse_style_declarations(style_prop_list&, document*, const tool::string& base_url, tool::wchars text);
// The text of each value, without its "!important"; −1 and the whole declaration for variables and what else has no
// property.
void for_each_declaration(tool::wchars text, const std::function<void(int property, bool important, tool::wchars)>&);
// One value, as scripts set it; false when the text is none.
bool set_style_property_text(style_prop_list&, int property, document*, const tool::string& base_url,
                             tool::wchars text);

// One value, as scripts and hosts write it; undefined when it is none.
tool::value parse_css_value(document*, const tool::string& base_url, tool::wchars text);
// A colour; undefined when it is none, and when only an element would know it.
color_v parse_color_text(tool::wchars);
// All that a variable may hold, as "5px 60px"; undefined when it makes no sense.
tool::value parse_css_variable(document*, const tool::string& base_url, tool::wchars text);

// The body of an @set as a set of its own; null when its braces don't match. A text that may be anybody's names no
// programs.
tool::handle<style_bag> parse_style_set(document&, const tool::string& base_url, tool::wchars text,
                                        bool is_anybodys = false);
// What an @supports block asks: "(display: flex) and (not (float: left))".
bool supports_condition(document&, tool::wchars text);

// One chain for each selector of a comma list; empty when one of them makes no sense.
tool::array<tool::handle<style_def>> parse_selector_list(tool::wchars text);

// Whether a media text, as in <style media="…">, holds for the document.
bool media_matches(document&, tool::wchars text, const tool::string& url, int line);

}  // namespace html
