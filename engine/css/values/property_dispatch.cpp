#include "css/values/property_rule.h"
#include "css/values/shorthands.h"
#include "css/values/value_evaluation.h"

namespace html {

using tool::value;

const property_rule& rule_of(int property) {
    static const property_rules rules = [] {
        property_rules all;
        add_text_rules(all);
        add_box_rules(all);
        add_layer_rules(all);
        add_layout_rules(all);
        add_effect_rules(all);
        add_interaction_rules(all);
        return all;
    }();
    static const property_rule none;
    return property >= 0 && property < css_property::built_in_count ? rules[size_t(property)] : none;
}

namespace {

void reset_property(style& s, int property) {
    if (auto reset = rule_of(property).reset) reset(s);
    for (css_property_id part : longhands_of(property)) {
        if (auto reset = rule_of(int(part)).reset) reset(s);
    }
}

}  // namespace

bool style::apply_property(element_context& context, int property, tool::slice<value> items, uint32_t list_kind,
                           const style_bag* constants) {
    const property_rule& rule = rule_of(property);
    if (!rule.apply || items.is_empty()) return false;
    hash_ = 0;
    value evaluated;
    if (std::any_of(items.begin(), items.end(), needs_evaluation)) {
        evaluated = evaluate_value(value::make_array(items, list_kind), context);
        // What refers to nothing leaves the property as the parent has it.
        if (evaluated.size() == 0 || (list_kind <= value::space_list && evaluated.size() < int(items.size()))) return true;
        // A variable may hold the whole value, commas and slashes included.
        const value& only = evaluated.items()[0];
        if (evaluated.size() == 1 && only.is(value::kind::array) && list_kind <= value::space_list) {
            value inner = only;
            evaluated = inner;
            list_kind = inner.units();
        }
        items = evaluated.items();
        if (items.is_empty()) return true;
    }
    if (items[0].is_null(value::initial)) {
        reset_property(*this, property);
        return true;
    }
    return rule.apply(*this, {context, items, list_kind, constants});
}

value style::get_property_value(int property) const {
    auto read = rule_of(property).read;
    return read ? read(*this) : value();
}

void style::for_each_property(const std::function<void(const tool::string&, const value&)>& visit) const {
    for (int id = 0; id < css_property::built_in_count; ++id) {
        if (value v = get_property_value(id); v.is_defined()) visit(css_property::name_of_id(id), v);
    }
}

// ---- What the grammars share

bool set_color(color_v& out, const value& v) {
    color_v color;
    if (v.is_function_call(u"currentcolor"))
        color = color_v::current();
    else
        color.from_value(v);
    if (color.is_defined()) out = color;
    return color.is_defined();
}

bool set_opacity(opacity_v& out, const value& v) {
    if (v.is_inherit()) return out = -2, true;
    bool is_share = v.is(value::kind::length) && v.units() == uint32_t(length_unit::percent);
    if (!is_share && !v.is_number() && !v.is_string()) return false;
    double n = is_share ? v.length_thousandths() / 100000.0 : v.get_double();
    out = int(std::clamp(n, 0.0, 1.0) * 255);
    return true;
}

value opacity_to_value(opacity_v o) {
    if (o.is_inherit()) return value::make_inherit();
    return o.is_set() ? value(o.raw() / 255.0) : value();
}

bool set_integer(int_v& out, const value& v) {
    if (v.is_inherit()) return out = inherit_code, true;
    if (v.is_null(value::automatic) || v.is_null(value::unset)) return out = unset_code, true;
    if (!v.is_number()) return false;
    out = v.get_int();
    return true;
}

value whole_value(const declared_value& v) { return v.items.size() == 1 ? v.items[0] : value::make_array(v.items, v.list_kind); }

tool::string name_text(const value& v) {
    if (v.is_null(value::none)) return "none";
    return v.is_string() ? v.to_string_utf8() : tool::string();
}

value name_to_value(const tool::string& text, uint32_t string_kind) {
    return text.is_empty() ? value() : value::make_utf8(text, string_kind);
}

bool is_slash(const value& v) { return v.is_symbol() && v.get_chars() == u"/"; }

tool::array<value> flattened(const declared_value& v) {
    if (v.list_kind != value::slash_list) return tool::array<value>(v.items);
    tool::array<value> all;
    for (const value& group : v.items) {
        if (!all.is_empty()) all.push(value::make_symbol("/"));
        all.push_range(group.items());
    }
    return all;
}

}  // namespace html
