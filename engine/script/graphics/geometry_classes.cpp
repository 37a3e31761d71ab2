#include "script/graphics/geometry_classes.h"

namespace qjs {

namespace {

using gool::pointf, gool::sizef;

pointf make_point(float x, float y) { return {x, y}; }
float x(pointf p) { return p.x; }
float y(pointf p) { return p.y; }
sizef make_size(float width, float height) { return {width, height}; }
float width(sizef s) { return s.width; }
float height(sizef s) { return s.height; }

constinit const auto point_members = members(tag("Point"), getter<x>("x"), getter<y>("y"));
constinit const auto size_members = members(tag("Size"), getter<width>("width"), getter<height>("height"));

}  // namespace

constinit const script_class point_class{
    .name = "Point", .holds = holds<pointf>, .constructor = made_by<make_point>, .members = point_members};
constinit const script_class size_class{
    .name = "Size", .holds = holds<sizef>, .constructor = made_by<make_size>, .members = size_members};

}  // namespace qjs
