// How boxes are moved, turned and scaled.
#include "css/values/property_rule.h"
#include "css/values/transform_syntax.h"
#include "css/values/value_evaluation.h"
#include "dom/element.h"
#include "style/effects/transform.h"

#include <cmath>

namespace html {

using tool::value;

namespace {

// An angle keeps its own unit and a bare number counts as degrees, so rotate(45) is rotate(45deg).
// Anything else gives an angle that isn't set instead of a failure; make_turn takes that as 0.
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

// Expects the name in lower case, as read_transform hands it on. Null stands for a wrong number of
// arguments or one that is no length.
tool::handle<transform_t> read_movement(tool::wchars name, arguments p) {
    const size_t n = p.size(), most = name == u"translate" || name == u"translate3d" ? 3 : 1;
    if (n < 1 || n > most || (name == u"translate3d" && n != 3)) return nullptr;
    std::array<size_v, 3> by;
    by.fill(size_v(length_unit::px, 0));
    // Where the first argument goes. translatey(5px) fills by[1] and leaves by[0] at 0px. A start
    // other than 0 comes with a single argument, so first + i stays within the three places.
    const size_t first = name == u"translatey" ? 1 : name == u"translatez" ? 2 : 0;
    for (size_t i = 0; i < n; ++i) {
        if (!to_length(by[first + i], p[i])) return nullptr;
    }
    tool::handle<x_translation> t = new x_translation;
    // by[2] has been read but goes nowhere: a depth that can't be read spoils the function, one
    // that can changes nothing in the plane.
    t->x = by[0], t->y = by[1];
    return t;
}

tool::handle<transform_t> make_scaling(double x, double y) {
    tool::handle<x_scaling> t = new x_scaling;
    t->sx = float(x), t->sy = float(y);
    return t;
}

tool::handle<transform_t> read_scaling(tool::wchars name, arguments p) {
    const size_t n = p.size(), most = name == u"scale" || name == u"scale3d" ? 3 : 1;
    if (n < 1 || n > most || (name == u"scale3d" && n != 3) || !std::all_of(p.begin(), p.end(), is_factor))
        return nullptr;
    // Stretching in depth leaves the plane as it is. That has to be a scaling by 1 and not null,
    // since null makes apply_transform drop the whole declaration.
    if (name == u"scalez") return make_scaling(1, 1);
    // The index n > 1 is 0 for a single argument and 1 otherwise: scale(2) gives 2 and 2, scale(2,
    // 3) gives 2 and 3, scaley(3) gives 1 and 3.
    return make_scaling(name == u"scaley" ? 1 : factor_of(p[0]), name == u"scalex" ? 1 : factor_of(p[n > 1]));
}

// About an axis in space. Only what turns about one of the page's own axes can be animated.
tool::handle<transform_t> make_turn(double x, double y, double z, tool::angle by) {
    const double radians = by.is_set() ? by.radians : 0, c = std::cos(radians), s = std::sin(radians);
    const double length = std::hypot(x, y, z);
    // An axis of no length points nowhere, so nothing turns. Leaving here also keeps the next line
    // from dividing by 0.
    if (!length) return make_scaling(1, 1);
    x /= length, y /= length, z /= length;
    // About the x or y axis, a flat box just looks narrower across that axis, by the cosine. With
    // rotatex(60deg), x is 1 and y is 0, which gives a scaling of 1 by 0.5.
    if (!z && (!x || !y)) return make_scaling(x ? 1 : c, y ? 1 : c);
    if (!x && !y) {
        tool::handle<x_rotation> t = new x_rotation;
        // The axis has length 1 by now, so z is 1 or -1, and an axis that points the other way
        // turns the box the other way.
        t->angle = {radians * z, by.unit};
        return t;
    }
    tool::handle<x_matrix> t = new x_matrix;
    // The x and y rows and columns of the matrix for a turn about a unit axis; those for depth are
    // left out. This holds only with the axis brought to length 1 above.
    t->matrix.a = float(c + x * x * (1 - c)), t->matrix.b = float(x * y * (1 - c) + z * s);
    t->matrix.c = float(x * y * (1 - c) - z * s), t->matrix.d = float(c + y * y * (1 - c));
    return t;
}

tool::handle<transform_t> read_turn(tool::wchars name, arguments p) {
    const size_t n = p.size();
    if (name == u"rotate3d")
        return n == 4 ? make_turn(p[0].get_double(), p[1].get_double(), p[2].get_double(), angle_of(p[3])) : nullptr;
    // The comparisons serve as the axis: rotatex is (1, 0, 0) and rotatey is (0, 1, 0).
    if (name == u"rotatex" || name == u"rotatey")
        return n == 1 ? make_turn(name == u"rotatex", name == u"rotatey", 0, angle_of(p[0])) : nullptr;
    tool::handle<x_rotation> t = new x_rotation;
    // With three arguments, the second and third are the point to turn about; with one, the origin
    // stays as x_rotation sets it up.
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

// Numbers are ruled out first, so what is_factor still lets through is a percentage.
bool is_share_or_angle(const value& v) { return !v.is_number() && (is_factor(v) || v.is(value::kind::angle)); }

tool::handle<transform_t> read_matrix(tool::wchars name, arguments p) {
    const bool is_in_space = name == u"matrix3d" && p.size() == 16;
    if (!is_in_space && (name != u"matrix" || p.size() != 6 || std::any_of(p.begin(), p.end(), is_share_or_angle)))
        return nullptr;
    // The sixteen values stand column by column, four to a column. The plane needs the first two
    // of columns 0, 1 and 3, which are places 0, 1, 4, 5, 12 and 13.
    constexpr size_t flat[] = {0, 1, 2, 3, 4, 5}, of_space[] = {0, 1, 4, 5, 12, 13};
    auto part = [&](size_t i) { return float(p[(is_in_space ? of_space : flat)[i]].get_double()); };
    tool::handle<x_matrix> t = new x_matrix;
    t->matrix = {part(0), part(1), part(2), part(3), part(4), part(5)};
    return t;
}

}  // namespace

// Pages are flat: of what turns and moves in space, the part in their plane counts.
tool::handle<transform_t> read_transform(const value& v) {
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return nullptr;
    tool::array<value> p;
    // An argument that is a list is laid out into its items, so the readers see one flat row and
    // count that.
    for (const auto& param : call->params) p.push_range(param.value.style_items());
    const tool::ustring lower = call->name.to_lower();
    const tool::wchars name = lower;
    if (name.starts_with(u"translate")) return read_movement(name, p);
    if (name.starts_with(u"scale")) return read_scaling(name, p);
    if (name.starts_with(u"rotate")) return read_turn(name, p);
    if (name.starts_with(u"skew")) return read_skew(name, p);
    // Perspective has no effect in the plane but must not fail the list. Names that nobody knows
    // end up in read_matrix, which answers null.
    return name == u"perspective" ? make_scaling(1, 1) : read_matrix(name, p);
}

namespace {

bool apply_transform(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        const element* above = v.context.element().style_parent();
        s.transform = above ? above->used_style().transform : nullptr;
        return true;
    }
    // "none" ends as an empty list, not as null. The style is touched only after every item has
    // been read, so one bad function leaves the earlier transform in place.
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
    // A depth is checked and then dropped. If the third item is no length, the row keeps its three
    // items and is turned down below.
    if (items.size() == 3 && depth.set_from_value(items[2], bare_number::dips)) items = {items.begin(), 2};
    if (items.is_empty() || items.size() > 2) return false;
    // A single item is both x and y at first. "top" alone then becomes "center top", "left"
    // becomes "left center", and 10px stays on both sides. "top left" and "center left" are
    // swapped.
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
    // Both sides are read before either is stored, so a failure leaves the style as it was.
    if (!from_left.set_from_value(x, bare_number::dips) || !from_top.set_from_value(y, bare_number::dips)) return false;
    s.transform_origin_x = from_left;
    s.transform_origin_y = from_top;
    return true;
}

}  // namespace

// Enters the rules at the places that css_property gives their ids; the table must already be
// large enough for these.
void add_transform_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;
    add(id::transform, {apply_transform, [](const style& s) { return s.transform ? s.transform->to_value() : value(); },
                        reset_field<field<&style::transform>>});
    add(id::transform_origin, {apply_transform_origin});
    add(id::transform_origin_x, length_rule<field<&style::transform_origin_x>, bare_number::pixels>());
    add(id::transform_origin_y, length_rule<field<&style::transform_origin_y>, bare_number::pixels>());
}

}  // namespace html
