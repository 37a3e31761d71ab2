/*
 * Holds the plane transform functions and the list that puts them together. transforms::apply()
 * goes through the items from last to first, and each multiplies its own matrix onto the one
 * handed along; lengths become pixels only then, as percentages need the element's box. For an
 * animation, is_compatible() comes first, and interpolate() then overwrites the items of a list
 * with the same kinds, such as a clone(), with values between two others. make_identity() stands
 * in where one side has no transform.
 */
#include "style/effects/transform.h"

#include "foundation/hashes.h"
#include "foundation/text_format.h"
#include "layout/layout_record.h"
#include "style/length_resolution.h"

#include <bit>
#include <cmath>

namespace html {

using gool::affine_t;
using tool::value;

namespace {

// The cast is unchecked. equals() compares the kinds before it; interpolate() relies on its caller
// to have done so.
template <class T>
const T& same_kind(const transform_t& t) {
    return static_cast<const T&>(t);
}

uint32_t hash_of(tool::angle a) { return tool::hash_uint64(std::bit_cast<uint64_t>(a.radians)) + uint32_t(a.unit); }
uint32_t hash_of(float n) { return tool::hash_uint32(std::bit_cast<uint32_t>(n)); }

// An unset angle counts as 0, and the unit is that of the end: from unset to 90 degrees, 0.5 gives
// 45 degrees, held in radians.
tool::angle between(tool::angle from, tool::angle to, float progress) {
    double start = from.is_set() ? from.radians : 0, end = to.is_set() ? to.radians : 0;
    return {start + (end - start) * double(progress), to.unit};
}

// Percentages count of the border box.
gool::pointf resolved(view& v, const element& e, const size_v& x, const size_v& y) {
    // Reads the size that layout has left, so the result holds for that layout. A width of 200
    // with 10 of insets on both sides makes 220, and 50% of it 110.
    const layout_record& box = e.layout();
    gool::insets around = box.outer_insets();
    int width = box.width + around.horizontal(), height = box.height + around.vertical();
    return {pixels(v, e, x, width, height).x(), pixels(v, e, y, width, height).y()};
}

}  // namespace

// ---- Translation
void x_translation::apply(view& v, const element& e, affine_t& m) const {
    gool::pointf by = resolved(v, e, x, y);
    m.multiply(affine_t::translation(by.x, by.y));
}
tool::handle<transform_t> x_translation::make_identity() const {
    tool::handle<x_translation> t = new x_translation;
    // A defined length of 0 pixels, not an undefined one, so that interpolate() has a length to
    // start from.
    t->x = t->y = size_v::ppx(0);
    return t;
}
bool x_translation::equals(const transform_t& o) const {
    // The kind is compared first, as the casts behind it are valid for this kind alone.
    return o.get_kind() == get_kind() && x == same_kind<x_translation>(o).x && y == same_kind<x_translation>(o).y;
}
void x_translation::interpolate(view& v, const element& e, const transform_t& from, const transform_t& to,
                                float progress) {
    const auto &a = same_kind<x_translation>(from), &b = same_kind<x_translation>(to);
    x = html::interpolate(a.x, b.x, double(progress), v, e);
    y = html::interpolate(a.y, b.y, double(progress), v, e);
}
uint32_t x_translation::hash() const { return x.hash() + y.hash(); }
tool::ustring x_translation::to_string() const {
    return tool::wformat("translate(%S,%S)", x.to_string(), y.to_string());
}
value x_translation::to_value() const { return value::make_function(u"translate", {x.to_value(), y.to_value()}); }

// ---- Rotation, about a point where one is given
void x_rotation::apply(view& v, const element& e, affine_t& m) const {
    affine_t turn = affine_t::rotation(angle.is_set() ? float(angle.radians) : 0);
    // Half a point is no point: with one coordinate missing, the turn is about the origin of the
    // coordinates.
    if (!origin_x.is_defined() || !origin_y.is_defined()) {
        m.multiply(turn);
        return;
    }
    gool::pointf about = resolved(v, e, origin_x, origin_y);
    // What is multiplied later acts later: the point moves to the origin, the turn happens, and
    // the point moves back. A point at (50, 50) turned about (50, 50) goes to (0, 0), stays there
    // and returns.
    m.multiply(affine_t::translation(-about.x, -about.y))
        .multiply(turn)
        .multiply(affine_t::translation(about.x, about.y));
}
tool::handle<transform_t> x_rotation::make_identity() const {
    tool::handle<x_rotation> t = new x_rotation;
    // No origin is needed, since a turn by 0 leaves everything in place about whatever point.
    t->angle = {0, tool::angle_unit::rad};
    return t;
}
bool x_rotation::equals(const transform_t& o) const {
    if (o.get_kind() != get_kind()) return false;
    const auto& r = same_kind<x_rotation>(o);
    return angle.radians == r.angle.radians && origin_x == r.origin_x && origin_y == r.origin_y;
}
void x_rotation::interpolate(view&, const element&, const transform_t& from, const transform_t& to, float progress) {
    // Just the angle changes. The origin remains the one this object already has, so it must have
    // the right one before.
    angle = between(same_kind<x_rotation>(from).angle, same_kind<x_rotation>(to).angle, progress);
}
uint32_t x_rotation::hash() const { return origin_x.hash() + origin_y.hash() + hash_of(angle); }
tool::ustring x_rotation::to_string() const { return tool::wformat("rotate(%S)", value(angle).to_string()); }
value x_rotation::to_value() const { return value::make_function(u"rotate", {value(angle)}); }

// ---- Scaling
void x_scaling::apply(view&, const element&, affine_t& m) const { m.multiply(affine_t::scaling(sx, sy)); }
bool x_scaling::equals(const transform_t& o) const {
    return o.get_kind() == get_kind() && sx == same_kind<x_scaling>(o).sx && sy == same_kind<x_scaling>(o).sy;
}
void x_scaling::interpolate(view&, const element&, const transform_t& from, const transform_t& to, float progress) {
    const auto &a = same_kind<x_scaling>(from), &b = same_kind<x_scaling>(to);
    // Goes in a straight line: from 1 to 3, a progress of 0.25 gives 1.5.
    sx = a.sx + (b.sx - a.sx) * progress;
    sy = a.sy + (b.sy - a.sy) * progress;
}
uint32_t x_scaling::hash() const { return hash_of(sx) + hash_of(sy); }
tool::ustring x_scaling::to_string() const { return tool::wformat("scale(%f,%f)", double(sx), double(sy)); }
value x_scaling::to_value() const { return value::make_function(u"scale", {value(double(sx)), value(double(sy))}); }

// ---- Skew
void x_skew::apply(view&, const element&, affine_t& m) const {
    auto slope = [](tool::angle a) { return a.is_set() ? float(std::tan(a.radians)) : 0; };
    // The numbers are in the order a, b, c, d, so the slope of y comes before that of x. With x at
    // 45 degrees the slope is 1, and a point at (0, 10) moves to (10, 10).
    m.multiply(affine_t{1, slope(y), slope(x), 1, 0, 0});
}
tool::handle<transform_t> x_skew::make_identity() const {
    tool::handle<x_skew> t = new x_skew;
    t->x = t->y = {0, tool::angle_unit::rad};
    return t;
}
bool x_skew::equals(const transform_t& o) const {
    return o.get_kind() == get_kind() && x.radians == same_kind<x_skew>(o).x.radians &&
           y.radians == same_kind<x_skew>(o).y.radians;
}
void x_skew::interpolate(view&, const element&, const transform_t& from, const transform_t& to, float progress) {
    const auto &a = same_kind<x_skew>(from), &b = same_kind<x_skew>(to);
    x = between(a.x, b.x, progress);
    y = between(a.y, b.y, progress);
}
uint32_t x_skew::hash() const { return hash_of(x) + hash_of(y); }
tool::ustring x_skew::to_string() const {
    return tool::wformat("skew(%S,%S)", value(x).to_string(), value(y).to_string());
}
value x_skew::to_value() const { return value::make_function(u"skew", {value(x), value(y)}); }

// ---- Matrix
void x_matrix::apply(view&, const element&, affine_t& m) const { m.multiply(matrix); }
bool x_matrix::equals(const transform_t& o) const {
    return o.get_kind() == get_kind() && matrix == same_kind<x_matrix>(o).matrix;
}
uint32_t x_matrix::hash() const {
    uint32_t h = 37;
    for (float n : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx, matrix.ty})
        h = tool::hash_combine(h, hash_of(n));
    return h;
}
tool::ustring x_matrix::to_string() const {
    return tool::wformat("matrix(%f,%f,%f,%f,%f,%f)", double(matrix.a), double(matrix.b), double(matrix.c),
                         double(matrix.d), double(matrix.tx), double(matrix.ty));
}
value x_matrix::to_value() const {
    return value::make_function(
        u"matrix", {value(double(matrix.a)), value(double(matrix.b)), value(double(matrix.c)), value(double(matrix.d)),
                    value(double(matrix.tx)), value(double(matrix.ty))});
}

// ---- The list
void transforms::apply(view& v, const element& e, affine_t& m) const {
    // The last function acts on the content first. With a move by 10 and then a scaling by 2 in
    // the list, a point at 5 is scaled to 10 and moved to 20; the other way round it would land at
    // 30. An empty list leaves the matrix as it is.
    for (int i = items.size(); i-- > 0;) items[i]->apply(v, e, m);
}
tool::handle<transforms> transforms::make_identity() const {
    tool::handle<transforms> list = new transforms;
    // Item by item, so that the result has the same length and kinds and passes is_compatible().
    for (const auto& item : items) list->items.push(item->make_identity());
    return list;
}
tool::handle<transforms> transforms::clone() const {
    tool::handle<transforms> list = new transforms;
    // The items are copied too, not shared: interpolate() writes into them, and the original must
    // not change with it.
    for (const auto& item : items) list->items.push(item->clone());
    return list;
}
bool transforms::is_compatible(const transforms& o) const {
    // Lists of different lengths are incompatible, and the order of the kinds counts. Two empty
    // lists are compatible.
    return std::equal(items.begin(), items.end(), o.items.begin(), o.items.end(),
                      [](const auto& a, const auto& b) { return a->get_kind() == b->get_kind(); });
}
bool transforms::equals(const transforms* o) const {
    // Null stands for no transform and is compared as the identity of this list, so a move by 0
    // pixels equals null, and so does an empty list. The handle keeps the identity alive while the
    // reference below is in use.
    tool::handle<transforms> identity = o ? nullptr : make_identity();
    const transforms& other = o ? *o : *identity;
    return std::equal(items.begin(), items.end(), other.items.begin(), other.items.end(),
                      [](const auto& a, const auto& b) { return a->equals(*b); });
}
void transforms::interpolate(view& v, const element& e, const transforms& from, const transforms& to, float progress) {
    // Both lists must have at least as many items as this one, with matching kinds at each place;
    // is_compatible() tells beforehand.
    for (int i = 0; i < items.size(); ++i) items[i]->interpolate(v, e, *from.items[i], *to.items[i], progress);
}
uint32_t transforms::hash() const {
    uint32_t h = uint32_t(items.size());
    for (const auto& item : items) h = tool::hash_combine(h, item->hash());
    return h;
}
value transforms::to_value() const {
    value list = value::make_array();
    for (const auto& item : items) list.append(item->to_value());
    return list;
}

}  // namespace html
