/*
 * Breaks a declared value down into nested arrays of strings. A null yields its keyword, any other
 * single value its kind and text, and an array calls describe_value again for each item, so lists
 * within lists keep their shape.
 */
#include "style/value_description.h"

namespace html {

namespace {

using tool::value;

value pair(const char* kind, const value& text) {
    const value items[] = {value::make_utf8(kind), text};
    return value::make_array(items);
}

const char* literal_name(uint32_t keyword) {
    switch (keyword) {
        case value::cancel: return "cancel";
        case value::automatic: return "auto";
        case value::inherit: return "inherit";
        default: return "none";
    }
}

const char* kind_name(const value& v) {
    switch (v.type()) {
        case value::kind::undefined: return "";
        case value::kind::integer:
        case value::kind::real:
        case value::kind::int64: return "number";
        case value::kind::string: return "string";
        case value::kind::length: return "length";
        case value::kind::duration: return "duration";
        case value::kind::angle: return "angle";
        case value::kind::color: return "color";
        case value::kind::function:
            // The color test comes first; a function that is neither a color nor a length counts
            // as a literal.
            return is_color_function_value(v) ? "color" : is_length_function_value(v) ? "length" : "literal";
        default: return "literal";
    }
}

}  // namespace

value describe_value(const value& v) {
    // Null carries its keyword in the units: automatic gives [literal, auto], and units without a
    // case give none.
    if (v.is(value::kind::null)) return pair("literal", value::make_utf8(literal_name(v.units())));
    if (!v.is(value::kind::array)) return pair(kind_name(v), value(v.to_string()));

    value items = value::make_array();
    for (const value& item : v.style_items()) items.append(describe_value(item));
    // Units other than comma_list and slash_list count as parted by blanks.
    const char* separator = v.units() == value::comma_list ? "," : v.units() == value::slash_list ? "/" : " ";
    const value list[] = {value::make_utf8("list"), items, value::make_utf8(separator)};
    return value::make_array(list);
}

}  // namespace html
