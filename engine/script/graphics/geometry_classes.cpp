/*
 * Gives scripts points, sizes and rectangles of floats. Each class pairs a native value with a
 * function that makes it from the constructor's numbers and a table of getters; there are no
 * setters, so a script makes a new value to change one. A rectangle is made from a corner and
 * lengths but kept as four edges.
 */
#include "script/graphics/geometry_classes.h"

#include <cmath>

namespace qjs {

namespace {

using gool::pointf, gool::rectf, gool::sizef;

pointf make_point(float x, float y) { return {x, y}; }
float x(pointf p) { return p.x; }
float y(pointf p) { return p.y; }
sizef make_size(float width, float height) { return {width, height}; }
float width(sizef s) { return s.width; }
float height(sizef s) { return s.height; }

// Edges are not put in order: Rect(10, 20, 5, -3) has top 20 and bottom 17, and height_of still
// answers 3.
rectf make_rect(float x, float y, float width, float height) { return {x, y, x + width, y + height}; }
// The member pointer is a template argument, so each edge gets a plain function of its own that
// getter can take.
template <float rectf::* Edge>
float edge(rectf r) {
    return r.*Edge;
}
float width_of(rectf r) { return std::abs(r.width()); }
float height_of(rectf r) { return std::abs(r.height()); }

constinit const auto point_members = members(tag("Point"), getter<x>("x"), getter<y>("y"));
constinit const auto size_members = members(tag("Size"), getter<width>("width"), getter<height>("height"));
constinit const auto rect_members =
    members(tag("Rect"), getter<edge<&rectf::left>>("x"), getter<edge<&rectf::top>>("y"), getter<width_of>("width"),
            getter<height_of>("height"), getter<edge<&rectf::left>>("left"), getter<edge<&rectf::top>>("top"),
            getter<edge<&rectf::right>>("right"), getter<edge<&rectf::bottom>>("bottom"));

}  // namespace

constinit const script_class point_class{
    .name = "Point", .holds = holds<pointf>, .constructor = made_by<make_point>, .members = point_members};
constinit const script_class rect_class{
    .name = "Rect", .holds = holds<rectf>, .constructor = made_by<make_rect>, .members = rect_members};
constinit const script_class size_class{
    .name = "Size", .holds = holds<sizef>, .constructor = made_by<make_size>, .members = size_members};

}  // namespace qjs
