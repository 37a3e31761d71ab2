// How boxes are moved, turned and scaled, in their plane and out of it.
#include "css/values/layer_syntax.h"
#include "css/values/property_rule.h"
#include "css/values/transform_syntax.h"
#include "dom/element.h"
#include "style/effects/space_transform.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"

namespace html {

using tool::value;

namespace {

using kind = transform_t::kind;

tool::angle angle_of(const value& v) {
    return v.is(value::kind::angle) ? tool::angle{v.get_angle(), tool::angle_unit(v.units())}
           : v.is_number()          ? tool::angle::of(v.get_double(), tool::angle_unit::deg)
                                    : tool::angle();
}

bool to_length(size_v& out, const value& v) { return out.set_from_value(v, bare_number::plain); }

// A number or a percentage.
bool is_factor(const value& v) {
    return v.is_number() || (v.is(value::kind::length) && v.units() == uint32_t(length_unit::percent));
}
double factor_of(const value& v) { return double(number_or_share(v, 1, 1)); }

// What a function is called with, in one row.
using arguments = tool::slice<value>;

tool::handle<transform_t> read_movement(tool::wchars name, arguments p) {
    const size_t n = p.size();
    if (name == u"translatez" || n == 3) {
        tool::handle<space_transform> t = new space_transform(kind::movement_in_space);
        t->lengths.fill(size_v(length_unit::px, 0));
        const bool is_depth = name == u"translatez";
        if (n != (is_depth ? 1 : 3)) return nullptr;
        for (size_t i = 0; i < n; ++i) {
            if (!to_length(t->lengths[is_depth ? 2 : i], p[i])) return nullptr;
        }
        return t;
    }
    tool::handle<x_translation> t = new x_translation;
    t->x = t->y = size_v(length_unit::px, 0);
    const bool is_vertical = name == u"translatey", has_two = name == u"translate";
    if (n < 1 || n > 1 + size_t(has_two) || !to_length(is_vertical ? t->y : t->x, p[0]) ||
        (n == 2 && !to_length(t->y, p[1])))
        return nullptr;
    return t;
}

tool::handle<transform_t> read_scaling(tool::wchars name, arguments p) {
    const size_t n = p.size();
    if (!n || !std::all_of(p.begin(), p.end(), is_factor)) return nullptr;
    if (name == u"scalez" || n == 3) {
        if (n != (name == u"scalez" ? 1 : 3)) return nullptr;
        tool::handle<space_transform> t = new space_transform(kind::scaling_in_space);
        t->numbers = {n == 3 ? factor_of(p[0]) : 1, n == 3 ? factor_of(p[1]) : 1, factor_of(p[n - 1])};
        return t;
    }
    if (n > (name == u"scale" ? 2 : 1)) return nullptr;
    tool::handle<x_scaling> t = new x_scaling;
    if (name != u"scaley") t->sx = float(factor_of(p[0]));
    if (name != u"scalex") t->sy = float(factor_of(p[n - 1]));
    return t;
}

tool::handle<transform_t> make_turn(std::array<double, 3> axis, const value& by) {
    tool::handle<space_transform> t = new space_transform(kind::turn_in_space);
    t->numbers = axis;
    t->angle = angle_of(by);
    return t;
}

// About the axis that the function names, or that stands beside the angle.
tool::handle<transform_t> read_turn(tool::wchars name, arguments p) {
    const size_t n = p.size();
    auto is_axis = [](const value& v) { return v.is_string() && v.get_chars().length() == 1; };
    if (n == 2 && (is_axis(p[0]) || is_axis(p[1]))) {
        const bool comes_first = is_axis(p[0]);
        const char16_t axis = p[!comes_first].get_chars()[0];
        return make_turn({axis == 'x' ? 1.0 : 0.0, axis == 'y' ? 1.0 : 0.0, axis == 'z' ? 1.0 : 0.0}, p[comes_first]);
    }
    if (n == 4) return make_turn({p[0].get_double(), p[1].get_double(), p[2].get_double()}, p[3]);
    if (name == u"rotatex" || name == u"rotatey")
        return n == 1 ? make_turn({name == u"rotatex" ? 1.0 : 0.0, name == u"rotatey" ? 1.0 : 0.0, 0}, p[0]) : nullptr;
    tool::handle<x_rotation> t = new x_rotation;
    if ((n != 1 && n != 3) || (n == 3 && (!to_length(t->origin_x, p[1]) || !to_length(t->origin_y, p[2]))))
        return nullptr;
    t->angle = angle_of(p[0]);
    return t;
}

tool::handle<transform_t> read_skew(tool::wchars name, arguments p) {
    if (p.size() < 1 || p.size() > (name == u"skew" ? 2 : 1)) return nullptr;
    tool::handle<x_skew> t = new x_skew;
    t->x = name == u"skewy" ? tool::angle() : angle_of(p[0]);
    t->y = name == u"skewx" ? tool::angle() : angle_of(p[p.size() - 1]);
    return t;
}

bool is_share_or_angle(const value& v) { return !v.is_number() && (is_factor(v) || v.is(value::kind::angle)); }

tool::handle<transform_t> read_matrix(tool::wchars name, arguments p) {
    if (name == u"matrix3d" && p.size() == 16) {
        tool::handle<space_transform> t = new space_transform(kind::matrix_in_space);
        for (size_t i = 0; i < 16; ++i) t->matrix.parts[i] = p[i].get_double();
        return t;
    }
    if (name != u"matrix" || p.size() != 6 || std::any_of(p.begin(), p.end(), is_share_or_angle)) return nullptr;
    auto part = [&](size_t i) { return float(p[i].get_double()); };
    tool::handle<x_matrix> t = new x_matrix;
    t->matrix = {part(0), part(1), part(2), part(3), part(4), part(5)};
    return t;
}

tool::handle<transform_t> read_perspective(arguments p) {
    tool::handle<space_transform> t = new space_transform(kind::perspective);
    if (p.size() != 1 || !(p[0].is_null(value::none) || (to_length(t->lengths[2], p[0]) && t->lengths[2].value() >= 0)))
        return nullptr;
    return t;
}

}  // namespace

tool::handle<transform_t> read_transform(const value& v) {
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return nullptr;
    tool::array<value> p;
    for (const auto& param : call->params) p.push_range(param.value.items());
    const tool::ustring lower = call->name.to_lower();
    const tool::wchars name = lower;
    if (name.starts_with(u"translate")) return read_movement(name, p);
    if (name.starts_with(u"scale")) return read_scaling(name, p);
    if (name.starts_with(u"rotate")) return read_turn(name, p);
    if (name.starts_with(u"skew")) return read_skew(name, p);
    return name == u"perspective" ? read_perspective(p) : read_matrix(name, p);
}

namespace {

template <auto Field>
using rare_field = group_field<&style::rare, Field>;

bool apply_transform(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        const element* above = v.context.element().style_parent();
        s.transform = above ? above->used_style().transform : nullptr;
        return true;
    }
    tool::handle<transforms> list = new transforms;
    if (!v.first().is_null(value::none)) {
        for (const value& item : v.items) {
            tool::handle<transform_t> t = read_transform(item);
            if (!t) return false;
            list->items.push(t);
        }
    }
    s.transform = list;
    return true;
}

// One length is for both, one side for its own axis; "top left" comes in either order.
bool apply_transform_origin(style& s, const declared_value& v) {
    tool::slice<value> items = v.items;
    size_v depth;
    if (items.size() == 3) {
        if (!depth.set_from_value(items[2], bare_number::dips)) return false;
        items = {items.begin(), 2};
    }
    if (items.is_empty() || items.size() > 2) return false;
    value x = items[0], y = items[items.size() - 1];
    auto is_one_of = [](const value& v, tool::wchars a, tool::wchars b) {
        return v.is_string() && (v.get_chars() == a || v.get_chars() == b);
    };
    const bool is_vertical = is_one_of(x, u"top", u"bottom"), is_horizontal = is_one_of(y, u"left", u"right");
    if (items.size() == 2 && (is_vertical || is_horizontal))
        std::swap(x, y);
    else if (is_vertical)
        x = u"center";
    else if (is_horizontal)
        y = u"center";
    size_v from_left, from_top;
    if (!from_left.set_from_value(x, bare_number::dips) || !from_top.set_from_value(y, bare_number::dips)) return false;
    s.transform_origin_x = from_left;
    s.transform_origin_y = from_top;
    if (depth.is_defined() || s.rare.is_set()) s.rare.edit().transform_origin_z = depth;
    return true;
}

bool apply_perspective(style& s, const declared_value& v) {
    size_v distance;
    const bool is_none = v.only().is_null(value::none);
    if (!is_none && (!distance.set_from_value(v.only(), bare_number::dips) || distance.value() < 0)) return false;
    return s.rare.edit().perspective = distance, true;
}

bool apply_perspective_origin(style& s, const declared_value& v) {
    side_lengths place;
    return parse_position(place, v.items) && (s.rare.edit().perspective_origin = place, true);
}

// A property that does something with one word, and nothing with the other.
template <int_v rare_box_style::* Field>
property_rule switch_rule(const char16_t* on, const char16_t* off) {
    static const char16_t *const word = on, *const other = off;
    return {[](style& s, const declared_value& v) {
                const tool::wchars given = v.only().get_chars();
                if (!v.only().is_string() || (given != word && given != other)) return false;
                return s.rare.edit().*Field = given == word ? int_v(1) : int_v(), true;
            },
            nullptr, reset_field<rare_field<Field>>};
}

}  // namespace

void add_transform_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;
    using rare = rare_box_style;
    add(id::transform, {apply_transform, [](const style& s) { return s.transform ? s.transform->to_value() : value(); },
                        reset_field<field<&style::transform>>});
    add(id::transform_origin, {apply_transform_origin});
    add(id::transform_origin_x, length_rule<field<&style::transform_origin_x>, bare_number::pixels>());
    add(id::transform_origin_y, length_rule<field<&style::transform_origin_y>, bare_number::pixels>());
    add(id::perspective, {apply_perspective, nullptr, reset_field<rare_field<&rare::perspective>>});
    add(id::perspective_origin,
        {apply_perspective_origin, nullptr, reset_field<rare_field<&rare::perspective_origin>>});
    add(id::transform_style, switch_rule<&rare::keeps_depth>(u"preserve-3d", u"flat"));
    add(id::backface_visibility, switch_rule<&rare::hides_back>(u"hidden", u"visible"));
}

}  // namespace html
