/*
 * Turns the three-dimensional transform functions into matrices, and blends, compares and writes
 * them. One class serves several kinds, and kind_ decides which fields in_space() reads; the
 * others keep their defaults, which lets equals(), hash() and interpolate() run over all fields
 * without asking. apply() is the way for a flat drawing: it builds the same matrix and keeps what
 * remains of it in the plane. make_identity() gives the neutral partner for an animation from or
 * to nothing.
 */
#include "style/effects/space_transform.h"

#include "foundation/hashes.h"
#include "style/length_resolution.h"

#include <bit>
#include <cmath>

namespace html {

using tool::value;

void space_transform::apply(view& v, const element& e, gool::affine_t& m) const {
    m.multiply(in_space(v, e).in_plane({}));
}

gool::space_matrix space_transform::in_space(view& v, const element& e) const {
    // A depth has no side of the box to take percentages of, so it is resolved without one.
    // Undefined counts as 0.
    auto depth = [&](const size_v& length) { return length.is_defined() ? double(pixels(v, e, length).x()) : 0; };
    switch (kind_) {
        case kind::movement_in_space: {
            const gool::pointf by = resolve_in_border_box(v, e, lengths[0], lengths[1]);
            return gool::space_matrix::translation(double(by.x), double(by.y), depth(lengths[2]));
        }
        case kind::scaling_in_space: return gool::space_matrix::scaling(numbers[0], numbers[1], numbers[2]);
        case kind::turn_in_space: return gool::space_matrix::rotation(numbers, angle.is_set() ? angle.radians : 0);
        case kind::perspective:
            // The matrix divides by the distance, so anything below one pixel is raised to 1: both
            // 0 and 0.25 give 1. Without a distance there is no perspective.
            return lengths[2].is_defined() ? gool::space_matrix::perspective(std::max(1.0, depth(lengths[2])))
                                           : gool::space_matrix();
        default: return matrix;
    }
}

bool space_transform::leaves_plane() const {
    switch (kind_) {
        // An expression has no number until it is resolved for an element, so it counts as leaving
        // the plane.
        case kind::movement_in_space: return lengths[2].value() != 0 || lengths[2].expression();
        case kind::scaling_in_space: return numbers[2] != 1;
        // Turns, perspectives and matrices are not looked into: even a turn about the z axis gives
        // true.
        default: return true;
    }
}

tool::handle<transform_t> space_transform::make_identity() const {
    tool::handle<space_transform> t = new space_transform(kind_);
    if (kind_ == kind::movement_in_space) t->lengths.fill(size_v::ppx(0));
    if (kind_ == kind::scaling_in_space) t->numbers = {1, 1, 1};
    // The axis is kept, because interpolate() blends it as well. Halfway from this to 90 degrees
    // about (0, 1, 0), the axis is still (0, 1, 0) and the angle 45 degrees.
    if (kind_ == kind::turn_in_space) t->numbers = numbers, t->angle = {0, tool::angle_unit::rad};
    return t;
}

bool space_transform::equals(const transform_t& other) const {
    if (other.get_kind() != kind_) return false;
    const auto& o = static_cast<const space_transform&>(other);
    return lengths == o.lengths && numbers == o.numbers && angle.radians == o.angle.radians && matrix == o.matrix;
}

void space_transform::interpolate(view& v, const element& e, const transform_t& from, const transform_t& to,
                                  float progress) {
    // Nothing checks the kinds here: from, to and this object must agree in theirs beforehand.
    const auto &a = static_cast<const space_transform&>(from), &b = static_cast<const space_transform&>(to);
    const double t = double(progress);
    for (size_t i = 0; i < 3; ++i) {
        lengths[i] = html::interpolate(a.lengths[i], b.lengths[i], t, v, e);
        numbers[i] = a.numbers[i] + (b.numbers[i] - a.numbers[i]) * t;
    }
    const double start = a.angle.is_set() ? a.angle.radians : 0, end = b.angle.is_set() ? b.angle.radians : 0;
    // The result is written in the unit of the end, though the numbers are blended in radians.
    angle = {start + (end - start) * t, b.angle.unit};
    for (size_t i = 0; i < matrix.parts.size(); ++i)
        matrix.parts[i] = a.matrix.parts[i] + (b.matrix.parts[i] - a.matrix.parts[i]) * t;
}

uint32_t space_transform::hash() const {
    uint32_t h = uint32_t(kind_);
    for (const size_v& length : lengths) h = tool::hash_combine(h, length.hash());
    auto add = [&h](double n) { h = tool::hash_combine(h, tool::hash_uint64(std::bit_cast<uint64_t>(n))); };
    for (double n : numbers) add(n);
    for (double n : matrix.parts) add(n);
    add(angle.radians);
    return h;
}

tool::ustring space_transform::to_string() const { return to_value().to_string(); }

value space_transform::to_value() const {
    tool::array<value> all;
    // Reads the arguments through a reference, so they have to be in the list before the call.
    auto call = [&](std::u16string_view name) {
        value made = value::make_function(name);
        for (const value& v : all) made.append_pair({}, v);
        return made;
    };
    switch (kind_) {
        case kind::movement_in_space:
            for (const size_v& length : lengths) all.push(length.to_value());
            return call(u"translate3d");
        case kind::scaling_in_space:
            for (double n : numbers) all.push(value(n));
            return call(u"scale3d");
        case kind::turn_in_space:
            for (double n : numbers) all.push(value(n));
            all.push(value(angle));
            return call(u"rotate3d");
        case kind::perspective: all.push(lengths[2].to_value()); return call(u"perspective");
        default:
            for (double n : matrix.parts) all.push(value(n));
            return call(u"matrix3d");
    }
}

}  // namespace html
