// What the classes of points, sizes and rectangles have in common.
#pragma once

#include "script/binding/class_table.h"

#include <cmath>

namespace qjs {

// Members work on whatever can be read as their shape.
template <class Shape>
Shape shape_of_self(call& c, JSValueConst self) {
    return to_shape<Shape>(c.context, self);
}
template <auto Get>
constexpr auto shape_getter(const char* name) {
    return getter<Get>(name, listed);
}

inline gool::rectf in_order(const gool::rectf& r) {
    return {std::min(r.left, r.right), std::min(r.top, r.bottom), std::max(r.left, r.right), std::max(r.top, r.bottom)};
}

inline float length(gool::pointf p) { return std::hypot(p.x, p.y); }

// Within 2^-23, whatever the size of the numbers.
inline bool are_close(gool::pointf a, gool::pointf b) {
    constexpr float tolerance = 0x1p-23f;
    return std::abs(a.x - b.x) < tolerance && std::abs(a.y - b.y) < tolerance;
}

inline gool::pointf closest_on_segment(gool::pointf p, gool::pointf start, gool::pointf end) {
    const gool::pointf way = end - start, there = p - start;
    const float square = way.x * way.x + way.y * way.y;
    const float part = square > 0 ? std::clamp((there.x * way.x + there.y * way.y) / square, 0.0f, 1.0f) : 0;
    return {start.x + part * way.x, start.y + part * way.y};
}

}  // namespace qjs
