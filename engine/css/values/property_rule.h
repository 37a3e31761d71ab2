// How one property is written into a style, read back, and set to what a new style has.
#pragma once

#include "css/property_registry.h"
#include "css/values/value_evaluation.h"
#include "style/computed_style.h"
#include "style/evaluation_context.h"

namespace html {

// A declared value, evaluated for its element.
struct declared_value {
    element_context& context;
    tool::slice<tool::value> items;
    uint32_t list_kind;  // with commas and slashes, each item is a list of its own
    const style_bag* constants;

    // Of a property that takes a single one; what stands behind it makes all of it a mistake.
    const tool::value& only() const {
        static const tool::value none{};
        return items.size() == 1 ? items[0] : none;
    }
    const tool::value& first() const {
        static const tool::value none{};
        return items.is_empty() ? none : items[0];
    }
};

struct property_rule {
    bool (*apply)(style&, const declared_value&) = nullptr;
    tool::value (*read)(const style&) = nullptr;
    void (*reset)(style&) = nullptr;
    // Of a property that is one length: as the style holds it, calc() and bounds included.
    const size_v& (*length)(const style&) = nullptr;
    void (*set_length)(style&, const size_v&) = nullptr;
};

using property_rules = std::array<property_rule, css_property::built_in_count>;

// Each fills in the rows of its properties.
void add_text_rules(property_rules&);
void add_box_rules(property_rules&);
void add_layer_rules(property_rules&);
void add_layout_rules(property_rules&);
void add_alignment_rules(property_rules&);
void add_flow_rules(property_rules&);
void add_effect_rules(property_rules&);
void add_interaction_rules(property_rules&);
void add_rare_rules(property_rules&);
void add_painting_rules(property_rules&);
void add_transform_rules(property_rules&);

const property_rule& rule_of(int property);
// With all longhands.
void reset_property(style&, int property);

// ---- Where a value lies in a style

template <auto Field>
struct field {
    static auto& edit(style& s) { return s.*Field; }
    static const auto& get(const style& s) { return s.*Field; }
};
template <auto Field, int Index>
struct side_field {
    static auto& edit(style& s) { return (s.*Field)[Index]; }
    static const auto& get(const style& s) { return (s.*Field)[Index]; }
};
template <auto Group, auto Field>
struct group_field {
    static auto& edit(style& s) { return (s.*Group).edit().*Field; }
    static const auto& get(const style& s) { return (*(s.*Group)).*Field; }
};

// ---- The common kinds of values

// The field reads back under another name, or not at all.
constexpr property_rule write_only(property_rule rule) {
    rule.read = nullptr;
    return rule;
}

template <class At>
void reset_field(style& s) {
    At::edit(s) = {};
}

template <class At>
constexpr property_rule keyword_rule() {
    return {[](style& s, const declared_value& v) { return At::edit(s).set_from_value(v.only()); },
            [](const style& s) { return At::get(s).to_value(); }, reset_field<At>};
}

// Among the values of a shorthand, a number is never the code of a keyword.
template <const tool::keyword_table& Table>
bool set_keyword(enum_v<Table>& out, const tool::value& v) {
    return !v.is_number() && out.set_from_value(v);
}

// Keywords that add up; one with the code 0 takes all back.
template <class At>
constexpr property_rule flags_rule() {
    return {[](style& s, const declared_value& v) {
                auto flags = std::remove_reference_t<decltype(At::edit(s))>();
                bool any = false;
                for (const tool::value& item : v.items) any |= flags.add_flags(item);
                if (any) At::edit(s) = flags;
                return any;
            },
            [](const style& s) { return At::get(s).to_value(); }, reset_field<At>};
}

// Two axes; one value is for both.
template <auto First, auto Second>
bool apply_keyword_pair(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    auto item = [&](size_t i) {
        return v.list_kind == tool::value::slash_list ? v.items[i].get_element(0) : v.items[i];
    };
    bool first = (s.*First).set_from_value(item(0));
    return (s.*Second).set_from_value(item(v.items.size() - 1)) || first;
}

template <class At>
constexpr property_rule with_length(property_rule rule) {
    rule.length = [](const style& s) -> const size_v& { return At::get(s); };
    rule.set_length = [](style& s, const size_v& l) { At::edit(s) = l; };
    return rule;
}

template <class At, bare_number Bare = bare_number::dips>
constexpr property_rule length_rule() {
    return with_length<At>(
        {[](style& s, const declared_value& v) { return At::edit(s).set_from_value(v.only(), Bare); },
         [](const style& s) { return At::get(s).to_value(); }, reset_field<At>});
}

bool set_color(color_v&, const tool::value&);

template <class At>
constexpr property_rule color_rule() {
    return {[](style& s, const declared_value& v) { return set_color(At::edit(s), v.only()); },
            [](const style& s) { return At::get(s).to_value(); }, reset_field<At>};
}

bool set_opacity(opacity_v&, const tool::value&);
tool::value opacity_to_value(opacity_v);

template <class At>
constexpr property_rule opacity_rule() {
    return {[](style& s, const declared_value& v) { return set_opacity(At::edit(s), v.only()); },
            [](const style& s) { return opacity_to_value(At::get(s)); }, reset_field<At>};
}

bool set_integer(int_v&, const tool::value&);

template <class At>
constexpr property_rule integer_rule() {
    return {[](style& s, const declared_value& v) { return set_integer(At::edit(s), v.only()); },
            [](const style& s) { return At::get(s).to_value(); }, reset_field<At>};
}

// The value, or all of them as one list.
tool::value whole_value(const declared_value&);

template <class At>
constexpr property_rule value_rule() {
    return {[](style& s, const declared_value& v) { return At::edit(s) = whole_value(v), true; },
            [](const style& s) { return At::get(s); }, reset_field<At>};
}

// What a string holds, without the url(…) or selector(…) around it.
tool::string text_in(const tool::value&);
// A name or an address; "none" is kept as it is written.
tool::string name_text(const tool::value&);
tool::value name_to_value(const tool::string&, uint32_t string_kind = tool::value::plain);

template <class At>
constexpr property_rule name_rule() {
    return {[](style& s, const declared_value& v) {
                tool::string text = name_text(v.first());
                if (!text.is_empty()) At::edit(s) = text;
                return !text.is_empty();
            },
            [](const style& s) { return name_to_value(At::get(s)); }, reset_field<At>};
}

// One to four values for the top, right, bottom and left side.
template <class T, class Convert>
bool set_sides(std::array<T, 4>& sides, tool::slice<tool::value> items, Convert&& convert) {
    if (items.is_empty() || items.size() > 4) return false;
    T converted[4];
    for (size_t i = 0; i < items.size(); ++i) {
        if (!convert(converted[i], items[i])) return false;
    }
    size_t n = items.size();
    const T &top = converted[0], &right = n > 1 ? converted[1] : top, &bottom = n > 2 ? converted[2] : top,
            &left = n > 3 ? converted[3] : right;
    sides = {left, top, right, bottom};
    return true;
}

// With "/" between the groups, as the shorthands of fonts, backgrounds and corners read it.
tool::array<tool::value> flattened(const declared_value&);

}  // namespace html
