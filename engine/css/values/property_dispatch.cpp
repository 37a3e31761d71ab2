/*
 * Takes declared values into a style and reads them back, by way of one table of rules indexed by
 * the place of each property. rule_of builds the table on first use; style::apply_property looks
 * up the rule, turns away values that the property can't take, evaluates what needs it, and then
 * either resets the property or hands the items to the rule. Reading goes through the same table.
 * The helpers at the end convert colors, opacities, numbers and names for the rules; the setters
 * among them leave their target alone when a value doesn't fit.
 */
#include "css/program_declarations.h"
#include "css/values/property_rule.h"
#include "css/values/shorthands.h"
#include "css/values/value_evaluation.h"
#include "css/values/whole_style.h"
#include "foundation/text_convert.h"

namespace html {

using tool::value;

const property_rule& rule_of(int property) {
    static const property_rules rules = [] {
        property_rules all;
        add_text_rules(all);
        add_box_rules(all);
        add_layer_rules(all);
        add_layout_rules(all);
        add_alignment_rules(all);
        add_flow_rules(all);
        add_effect_rules(all);
        add_interaction_rules(all);
        add_rare_rules(all);
        add_painting_rules(all);
        add_transform_rules(all);
        // "all" needs an apply that isn't null, or apply_property would stop before "initial" or
        // "unset" could reach the reset; a value that does get as far as this apply is refused.
        all[size_t(css_property::place_of(int(css_property_id::all)))] = {
            [](style&, const declared_value&) { return false; }, nullptr,
            [](style& s) { reset_all(s, *style::empty()); }};
        return all;
    }();
    // A property without a place gets this empty rule, so callers test the pointers in it, not the
    // rule itself.
    static const property_rule none;
    int place = css_property::place_of(property);
    return place < 0 ? none : rules[size_t(place)];
}

void reset_property(style& s, int property) {
    if (auto reset = rule_of(property).reset) reset(s);
    // A shorthand may have no reset of its own; then its longhands are all that clears it.
    for (css_property_id part : longhands_of(property)) reset_property(s, int(part));
}

namespace {

bool is_word(tool::slice<value> items, std::u16string_view word) {
    return items.size() == 1 && items[0].is_symbol() && items[0].get_chars().view() == word;
}

// What stands for the whole value can't be a part of one.
bool stands_alone(const value& v) {
    return v.is_null(value::inherit) || v.is_null(value::initial) || v.is_null(value::unset);
}

// A single value that its kind would allow, but this property doesn't know.
bool is_foreign(int property, const value& v) {
    using id = css_property_id;
    const bool is_auto = v.is_null(value::automatic), is_none = v.is_null(value::none);
    // "smaller" is a step down, and no size below 0.
    const bool is_length = v.is(value::kind::length) && v.units() != uint32_t(length_unit::size_step),
               is_negative = is_length && v.length_thousandths() < 0;
    // Whatever is neither auto, none nor a negative length passes at once. The switch says which
    // of the three a property refuses: "max-width: none" is fine, "max-width: auto" and
    // "max-width: -1px" aren't.
    if (!is_auto && !is_none && !is_negative) return false;
    switch (id(property)) {
        case id::width:
        case id::height: return is_none;
        case id::min_width:
        case id::min_height: return is_none || is_negative;
        case id::max_width:
        case id::max_height: return is_auto || is_negative;
        case id::margin:
        case id::margin_left:
        case id::margin_top:
        case id::margin_right:
        case id::margin_bottom: return is_none;
        case id::padding:
        case id::padding_left:
        case id::padding_top:
        case id::padding_right:
        case id::padding_bottom:
        case id::font_size:
        case id::line_height:
        case id::border_radius:
        case id::border_width: return true;
        case id::letter_spacing:
        case id::word_spacing:
        case id::text_indent: return is_auto || is_none;
        case id::color: return is_none;
        default: return false;
    }
}

// Only for "line-height" may a calc() be a number where lengths are meant.
asked_value value_for(int property) {
    if (names_program(property)) return asked_value::program;
    if (property == int(css_property_id::line_height)) return asked_value::number;
    const tool::slice<css_property_id> parts = longhands_of(property);
    // A shorthand without a length of its own is judged by its first longhand.
    const bool is_length = rule_of(property).length || (!parts.is_empty() && rule_of(int(parts[0])).length);
    return is_length ? asked_value::length : asked_value::number;
}

}  // namespace

bool style::apply_property(element_context& context, int property, tool::slice<value> items, uint32_t list_kind,
                           const style_bag* constants) {
    const property_rule& rule = rule_of(property);
    if (!rule.apply || items.is_empty()) return false;
    // Zeroed before any path below can change the style.
    hash_ = 0;
    if (items[0].is_symbol() && items[0].get_chars().starts_with(u"revert")) {
        // Counts as applied although nothing is written, so what the style holds so far stays.
        if (is_word(items, u"revert-layer")) return true;
        if (is_word(items, u"revert")) return revert_property(*this, context, property), true;
    }
    // Both checks see the items as written, before evaluation: "inherit" beside other items spoils
    // the lot, while a single item is held against its property.
    if (items.size() > 1 ? std::any_of(items.begin(), items.end(), stands_alone) : is_foreign(property, items[0]))
        return false;
    // Declared out here because items refers to its contents until the rule has run.
    declared_list evaluated;
    bool makes_sense = true;
    if (std::any_of(items.begin(), items.end(), needs_evaluation)) {
        makes_sense = evaluate_declaration(items, list_kind, value_for(property), context, evaluated);
        items = evaluated.items;
        list_kind = evaluated.kind;
    }
    // What refers to nothing counts as if nobody had said anything.
    if (!makes_sense || items[0].is_null(value::initial) || items[0].is_null(value::unset)) {
        reset_property(*this, property);
        // Only "initial" goes on to set_initial; "unset" and a failed evaluation end with the
        // reset.
        if (makes_sense && items[0].is_null(value::initial)) set_initial(*this, context, property);
        return true;
    }
    return rule.apply(*this, {context, items, list_kind, constants});
}

value style::get_property_value(int property) const {
    auto read = rule_of(property).read;
    return read ? read(*this) : value();
}

void style::for_each_property(const std::function<void(const tool::string&, const value&)>& visit) const {
    for (int id = 0; id < css_property::numbered_count; ++id) {
        // Properties whose rule can't read give an undefined value and are passed over, like those
        // that hold nothing.
        if (value v = get_property_value(id); v.is_defined()) visit(css_property::name_of_id(id), v);
    }
}

// ---- What the grammars share

bool set_color(color_v& out, const value& v) {
    color_v color;
    if (v.is_function_call(u"currentcolor"))
        color = color_v::current();
    else if (v.is_string())
        color = color_v::of_web_word(v.get_chars());
    else
        color.from_value(v);
    if (color.is_defined()) out = color;
    return color.is_defined();
}

bool set_opacity(opacity_v& out, const value& v) {
    if (v.is_inherit()) return out = -2, true;
    bool is_share = v.is(value::kind::length) && v.units() == uint32_t(length_unit::percent);
    const bool is_number = v.is_number() || (v.is_string() && value::parse(v.get_string()).is_number());
    if (!is_share && !is_number) return false;
    // Percentages come in thousandths: 50% is 50000, which gives 0.5 here and then, cut to a whole
    // number, 127 of 255.
    double n = is_share ? v.length_thousandths() / 100000.0 : v.get_double();
    out = int(std::clamp(n, 0.0, 1.0) * 255);
    return true;
}

value opacity_to_value(opacity_v o) {
    if (o.is_inherit()) return value::make_inherit();
    // The way back isn't exact: 0.5 was stored as 127 and reads as about 0.498.
    return o.is_set() ? value(o.raw() / 255.0) : value();
}

bool set_integer(int_v& out, const value& v) {
    if (v.is_inherit()) return out = inherit_code, true;
    if (v.is_null(value::automatic) || v.is_null(value::unset)) return out = unset_code, true;
    if (!v.is_number()) return false;
    out = v.get_int();
    return true;
}

value whole_value(const declared_value& v) {
    return v.items.size() == 1 ? v.items[0] : value::make_array(v.items, v.list_kind);
}

tool::string text_in(const value& v) { return tool::utf8::from_wchars(v.get_chars()); }

tool::string name_text(const value& v) {
    if (v.is_null(value::none)) return "none";
    return text_in(v);
}

value name_to_value(const tool::string& text, uint32_t string_kind) {
    // Empty text reads as undefined, which for_each_property passes over.
    return text.is_empty() ? value() : value::make_utf8(text, string_kind);
}

tool::array<value> flattened(const declared_value& v) {
    if (v.list_kind != value::slash_list) return tool::array<value>(v.items);
    tool::array<value> all;
    for (const value& group : v.items) {
        // A slash goes in only once something has been gathered, so it stands between groups: (a
        // b) and (c) become a b / c.
        if (!all.is_empty()) all.push(value::make_symbol("/"));
        all.push_range(group.style_items());
    }
    return all;
}

}  // namespace html
