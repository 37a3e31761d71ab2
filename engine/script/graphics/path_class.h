// Path, also known as Path2D: an outline that scripts build once, and draw, clip to or ask about as often as they like.
#pragma once

#include "graphics/path.h"
#include "script/binding/class_table.h"
#include "script/graphics/path_building.h"

namespace qjs {

extern const script_class path_class;

// ---- What paths and drawing contexts have in common: members that add to a path. Each answers the object itself.

template <class Owner>
same_object move_to(Owner& o, loose<gool::pointf> p) {
    path_of(o).move_to(p);
    return {};
}
template <class Owner>
same_object line_to(Owner& o, loose<gool::pointf> p) {
    path_of(o).line_to(p);
    return {};
}
template <class Owner>
same_object quadratic_by_points(Owner& o, gool::pointf control, gool::pointf end) {
    path_of(o).quadratic_to(control, end);
    return {};
}
template <class Owner>
same_object quadratic(Owner& o, float cx, float cy, float x, float y) {
    return quadratic_by_points(o, {cx, cy}, {x, y});
}
template <class Owner>
same_object cubic_by_points(Owner& o, gool::pointf control1, gool::pointf control2, gool::pointf end) {
    path_of(o).cubic_to(control1, control2, end);
    return {};
}
template <class Owner>
same_object cubic(Owner& o, float c1x, float c1y, float c2x, float c2y, float x, float y) {
    return cubic_by_points(o, {c1x, c1y}, {c2x, c2y}, {x, y});
}
template <class Owner>
same_object tangent_arc(Owner& o, float x1, float y1, float x2, float y2, float radius) {
    path_of(o).arc_to_tangent({x1, y1}, {x2, y2}, radius);
    return {};
}
template <class Owner>
same_object arc(Owner& o, float x, float y, float radius, float start, float end, bool anticlockwise) {
    path_of(o).arc({{x, y}, radius, radius}, start, arc_sweep(start, end, anticlockwise));
    return {};
}
template <class Owner>
same_object close(Owner& o) {
    path_of(o).close();
    return {};
}

template <class Rule, class Owner, class... Rows>
constexpr auto path_building_members(const Rows&... rows) {
    return members<Rule>(method<move_to<Owner>>("moveTo", 1), method<line_to<Owner>>("lineTo", 1),
                         method<quadratic_by_points<Owner>, quadratic<Owner>>("quadraticCurveTo", 10),
                         method<cubic_by_points<Owner>, cubic<Owner>>("bezierCurveTo", 10),
                         method<arc<Owner>>("arc", 6), method<close<Owner>>("closePath", 0), rows...);
}

}  // namespace qjs
