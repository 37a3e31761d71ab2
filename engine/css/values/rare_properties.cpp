// Properties that few elements declare: shapes that cut, counters, quotes, single transforms.
#include "css/values/layer_syntax.h"
#include "css/values/property_rule.h"
#include "css/values/transform_syntax.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"

namespace html {

using tool::value;

namespace {

template <auto Field>
using box_field = group_field<&style::rare, Field>;
template <auto Field>
using text_field = group_field<&style::rare_text, Field>;

bool apply_object_position(style& s, const declared_value& v) {
    side_lengths place;
    const bool is_place = parse_position(place, v.items);
    if (is_place) s.rare.edit().object_position = place;
    return is_place;
}

// A shape, the element of a drawing that has one, or nothing but a box; a shape may name the box that it lies in.
bool apply_clip_path(style& s, const declared_value& v) {
    // One shape and one box are taken, in either order. "none" is neither, so it ends in the
    // failing branch, which clears both fields if the first item is "none" and otherwise refuses
    // the declaration.
    value shape;
    enum_v<css_keywords::clip> box;
    for (const value& item : v.items) {
        const bool is_shape = item.is_function_call() ||
                              (item.is_string() && (item.units() == value::path || item.units() == value::url));
        if (is_shape && shape.is_undefined())
            shape = item;
        else if (!item.is_string() || box.is_set() || !read_reference_box(box, item.get_chars()))
            return v.first().is_null(value::none) &&
                   (s.rare.edit().clip_path = {}, s.rare.edit().clip_path_box = {}, true);
    }
    // Both are written even if one is missing, so a box from an earlier declaration can't linger
    // beside a new shape.
    s.rare.edit().clip_path = shape;
    s.rare.edit().clip_path_box = box;
    return true;
}

// rect(top, right, bottom, left), with or without commas, from the upper left corner.
bool apply_clip(style& s, const declared_value& v) {
    if (v.first().is_null(value::automatic)) return s.rare.edit().clip = {}, true;
    const tool::function_value* call = v.first().get_function_call(u"rect");
    if (!call) return false;
    tool::array<value> sides;
    // With commas each parameter brings one item, without them a single parameter brings all four;
    // laid end to end, both give top, right, bottom, left.
    for (const auto& param : call->params) sides.push_range(param.value.style_items());
    side_lengths clip;
    if (sides.size() != 4) return false;
    for (int i = 0; i < 4; ++i) {
        // Sides are stored as left, top, right, bottom, the order that set_sides uses too:
        // rect(1px, 2px, 3px, 4px) ends up as 4px, 1px, 2px, 3px.
        constexpr int side_at[] = {1, 2, 3, 0};
        if (!clip[size_t(side_at[i])].set_from_value(sides[i], bare_number::dips)) return false;
    }
    s.rare.edit().clip = clip;
    return true;
}

// ---- Columns of text

bool apply_column_count(style& s, const declared_value& v) {
    if (v.first().is_null(value::automatic)) return s.rare.edit().column_count = {}, true;
    if (v.first().is_inherit()) return s.rare.edit().column_count = inherit_code, true;
    // Counts below 1 are refused; "auto" and "inherit" have been dealt with above, as an unset
    // field and as a code.
    if (!v.first().is_number() || v.first().get_int() < 1) return false;
    return s.rare.edit().column_count = v.first().get_int(), true;
}

bool apply_column_width(style& s, const declared_value& v) {
    size_v width;
    const bool is_open = v.first().is_null(value::automatic);
    // The sign can be checked only after set_from_value has filled width; "auto" skips both steps
    // and leaves it unset, which is then what gets written.
    if (!is_open && (!width.set_from_value(v.first(), bare_number::dips) || width.value() < 0)) return false;
    return s.rare.edit().column_width = width, true;
}

// Their number, the width of each, or both.
bool apply_columns(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    rare_box_style& rare = s.rare.edit();
    // Both are cleared first, so the one that isn't named falls back, and "auto" needs no work of
    // its own in the loop below.
    rare.column_count = {}, rare.column_width = {};
    auto apply_one = [&](const value& item) {
        // Each item is wrapped as a declaration of its own for the functions of the longhands: in
        // "3 200px" the number goes to the count and the length to the width.
        const declared_value one{v.context, {&item, 1}, v.list_kind, v.constants};
        return item.is_number() ? apply_column_count(s, one) : apply_column_width(s, one);
    };
    return std::ranges::all_of(v.items,
                               [&](const value& item) { return item.is_null(value::automatic) || apply_one(item); });
}

bool apply_column_rule(style& s, const declared_value& v) {
    rare_box_style& rare = s.rare.edit();
    if (v.first().is_inherit()) {
        // Width, style and color each mark inheritance in their own way, so "inherit" is written
        // to all three here and never enters the loop below.
        rare.column_rule_width = length_keyword::inherit, rare.column_rule_style = inherit_code;
        return rare.column_rule_color = color_v::inherit(), true;
    }
    rare.column_rule_width = {}, rare.column_rule_style = {}, rare.column_rule_color = {};
    return std::ranges::all_of(v.items, [&](const value& item) {
        // The order matters: set_keyword refuses numbers, so a bare 0 goes on to become a width,
        // not the code of a style. What is neither style nor width is tried as a color.
        return set_keyword(rare.column_rule_style, item) ||
               rare.column_rule_width.set_from_value(item, bare_number::dips) ||
               set_color(rare.column_rule_color, item);
    });
}

bool apply_table_layout(style& s, const declared_value& v) {
    const bool is_fixed = v.first().is_string() && v.first().get_chars() == u"fixed";
    if (!is_fixed && !v.first().is_null(value::automatic)) return false;
    // "auto" is written only into a group that is already set; a style without one says the same
    // by being left alone.
    if (is_fixed || s.rare.is_set()) s.rare.edit().has_fixed_columns = is_fixed ? int_v(1) : int_v();
    return true;
}

// "10px 20px", "45deg" or "2": what the function of that name would be called with.
template <auto Field>
property_rule single_transform_rule(std::u16string_view function) {
    // The lambdas below become plain function pointers and can't capture, so the name lies in a
    // static. Each Field has its own, set by the first call, so a Field must go with just one
    // name.
    static const std::u16string_view name = function;
    return {[](style& s, const declared_value& v) {
                if (v.first().is_null(value::none)) return s.rare.edit().*Field = nullptr, true;
                value call = value::make_function(name);
                // Builds a call for read_transform: "rotate: 45deg" becomes rotate(45deg), and
                // "translate: 10px 20px" becomes translate with two parameters.
                for (const value& item : v.items) call.append_pair({}, item);
                tool::handle<transform_t> t = read_transform(call);
                if (!t) return false;
                tool::handle<transforms> list = new transforms;
                list->items.push(t);
                s.rare.edit().*Field = list;
                return true;
            },
            nullptr, reset_field<box_field<Field>>};
}

// "smcp", "liga" off, … as "smcp=1,liga=0".
bool apply_font_features(style& s, const declared_value& v) {
    tool::ustring all;
    auto add = [&](tool::slice<value> items) {
        if (items.is_empty() || !items[0].is_string()) return false;
        const bool is_off = items.size() > 1 && (items[1].is_string() ? items[1].get_chars() == u"off"
                                                                      : items[1].is_number() && !items[1].get_int());
        // A number is taken as it is; otherwise "off" gives 0, and a tag alone or with another
        // word gives 1. So "liga" 0 and "liga" off both end as liga=0, and "swsh" 2 as swsh=2.
        const int index = items.size() > 1 && items[1].is_number() ? items[1].get_int() : !is_off;
        if (!all.is_empty()) all.append(u",");
        all.append(items[0].get_chars());
        all.append(u"=");
        all.append(value(index).to_string());
        return true;
    };
    if (v.first().is_string() && v.first().get_chars() == u"normal")
        all = u"normal";
    else if (v.list_kind != value::comma_list) {
        if (!add(v.items)) return false;
    } else {
        for (const value& item : v.items) {
            // An item between commas may be an array, for a tag with its setting, or a bare value,
            // which is wrapped as a list of one so that add can take both.
            if (!add(item.is(value::kind::array) ? item.style_items() : tool::slice<value>(&item, 1))) return false;
        }
    }
    s.rare_text.edit().font_features = all;
    return true;
}

}  // namespace

void add_rare_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::object_position,
        {apply_object_position, nullptr, reset_field<box_field<&rare_box_style::object_position>>});
    add(id::clip_path,
        {apply_clip_path, nullptr, [](style& s) { s.rare.edit().clip_path = {}, s.rare.edit().clip_path_box = {}; }});
    add(id::clip, {apply_clip, nullptr, reset_field<box_field<&rare_box_style::clip>>});
    add(id::translate, single_transform_rule<&rare_box_style::translate>(u"translate"));
    add(id::rotate, single_transform_rule<&rare_box_style::rotate>(u"rotate"));
    add(id::scale, single_transform_rule<&rare_box_style::scale>(u"scale"));
    // value_rule keeps the declared items unchecked, a single one bare and several as a list, so
    // whoever reads the field must handle both.
    add(id::counter_reset, value_rule<box_field<&rare_box_style::counter_reset>>());
    add(id::counter_increment, value_rule<box_field<&rare_box_style::counter_increment>>());

    // Like "column-rule" below, this has no reset of its own and leaves that to the longhands that
    // reset_property visits.
    add(id::columns, {apply_columns});
    add(id::column_count, {apply_column_count, nullptr, reset_field<box_field<&rare_box_style::column_count>>});
    add(id::column_width, {apply_column_width, nullptr, reset_field<box_field<&rare_box_style::column_width>>});
    add(id::column_rule, {apply_column_rule});
    add(id::column_rule_width, length_rule<box_field<&rare_box_style::column_rule_width>>());
    add(id::column_rule_style, keyword_rule<box_field<&rare_box_style::column_rule_style>>());
    add(id::column_rule_color, color_rule<box_field<&rare_box_style::column_rule_color>>());
    add(id::column_span, keyword_rule<box_field<&rare_box_style::column_span>>());
    add(id::column_fill, keyword_rule<box_field<&rare_box_style::column_fill>>());

    add(id::unicode_bidi, keyword_rule<box_field<&rare_box_style::unicode_bidi>>());

    add(id::text_underline_offset, length_rule<text_field<&rare_text_style::underline_offset>>());
    add(id::hyphens, keyword_rule<text_field<&rare_text_style::hyphens>>());
    add(id::line_break, keyword_rule<text_field<&rare_text_style::line_break>>());
    add(id::font_feature_settings,
        {apply_font_features, nullptr, reset_field<text_field<&rare_text_style::font_features>>});
    add(id::font_variant_numeric, flags_rule<text_field<&rare_text_style::font_variant_numeric>>());
    add(id::table_layout, {apply_table_layout, nullptr, reset_field<box_field<&rare_box_style::has_fixed_columns>>});

    add(id::caption_side, keyword_rule<text_field<&rare_text_style::caption_side>>());
    add(id::text_align_last, keyword_rule<text_field<&rare_text_style::text_align_last>>());
    add(id::quotes, value_rule<text_field<&rare_text_style::quotes>>());
}

}  // namespace html
