/*
 * Defines the script class GraphicsPath by the functions behind its members and the table that
 * names them. Arcs by angles and plain rectangles go through a path_builder without a transform,
 * while other calls reach the path directly. The table adds these functions to the members that
 * paths share with drawing contexts. Building members answer the object itself, so scripts can
 * chain them.
 */
#include "script/graphics/path_class.h"

#include "foundation/patience.h"
#include "graphics/combining_work.h"
#include "graphics/path_data.h"
#include "graphics/path_mapping.h"
#include "platform/application.h"

namespace qjs {

namespace {

using gool::path, gool::pointf, gool::rectf;

// Of a text, or a copy. Whatever else is given makes an empty path.
tool::handle<path> make(call& c) {
    tool::handle<path> made = gool::application::instance().create_path();
    // The figures are appended to a path of its own, and the fill rule is set in a separate step.
    if (const path* other = c.count == 1 ? find_native<path>(native_in(c.arguments[0])) : nullptr) {
        gool::append_path(*made, *other, {});
        made->set_fill_rule(gool::fills_even_odd(*other));
    }
    // Both checks ask for exactly one argument, so two or more give an empty path.
    if (c.count == 1 && JS_IsString(c.arguments[0]) &&
        !html::svg::parse_path_data(held_text(c.context, c.arguments[0]).characters(), *made))
        throw om::type_error("wrong path initialization format");
    return made;
}

// As in SVG; rotation in radians.
same_object arc_to(path& p, float rx, float ry, float rotation, bool large, bool clockwise, float x, float y) {
    // Scripts give the end point last, the path takes it first.
    p.arc_to(x, y, rx, ry, rotation, large, clockwise);
    return {};
}
// Goes from one angle straight to the other; anticlockwise only exchanges them.
same_object ellipse(path& p, float x, float y, float rx, float ry, float rotation, float start, float end,
                    bool anticlockwise) {
    // From 0 to π/2 anticlockwise becomes a start at π/2 and a sweep of -π/2, the same quarter
    // drawn backwards. The difference doesn't pass through arc_sweep as it does for `arc`.
    if (anticlockwise) std::swap(start, end);
    path_of(p).arc({{x, y}, rx, ry, rotation}, start, end - start);
    return {};
}
same_object rect(path& p, loose<rectf> r) {
    path_of(p).rect(r);
    return {};
}
same_object round_rect(path& p, float x, float y, float width, float height, float rx, float ry) {
    // An ry of 0 stands for rx, so 8 and 0 round the corners by 8 both ways.
    const pointf corner{rx, ry == 0 ? rx : ry};
    const gool::corner_radii radii{corner, corner, corner, corner};
    p.add_rounded_rect(rectf::at({x, y}, {width, height}), radii.fitted(std::abs(width), std::abs(height)));
    return {};
}

bool is_point_inside(path& p, loose<pointf> at) { return p.fill_contains(at.x, at.y); }
bool is_point_on_stroke(path& p, float width, loose<pointf> at) { return p.stroke_contains(at.x, at.y, width) > 0; }
rectf box(path& p) { return p.bounds(); }
// The same rectangle as `box`, but as an array of its four edges, not of a position and an extent.
std::vector<float> bounds(path& p) {
    const rectf r = p.bounds();
    return {r.left, r.top, r.right, r.bottom};
}
void set_even_odd(path& p, bool even_odd) { p.set_fill_rule(even_odd); }

tool::handle<path> combine(path& p, const tool::string& how, path& other) {
    using enum path::boolean_operation;
    // The words of scripts and the enumerators differ: "exclude" subtracts, while the enumerator
    // exclude belongs to "xor".
    const struct {
        const char* name;
        path::boolean_operation operation;
    } ways[] = {{"union", unite}, {"intersect", intersect}, {"xor", exclude}, {"exclude", subtract}};
    for (const auto& way : ways) {
        if (how != way.name) continue;
        // Refused before the work starts, and only while patience has an end. Without one, even a
        // long combination is carried out.
        if (tool::patience::has_end() && gool::takes_long_to_combine(p, other))
            throw om::range_error("the paths have too many lines that cross");
        return p.combine(way.operation, other);
    }
    throw om::type_error("wrong path combining mode");
}

// Two functions share the name arcTo: one takes two points and a radius, the other the seven
// values of an SVG arc.
constinit const auto path_members = path_building_members<native_self, path>(
    tag("Graphics.Path"), method<tangent_arc<path>, arc_to>("arcTo", 10), method<ellipse>("ellipse", 8),
    method<rect>("rect", 1), method<round_rect>("roundRect", 6), method<close<path>>("close", 0),
    method<is_point_inside>("isPointInside", 1), method<is_point_on_stroke>("isPointOnStroke", 2),
    method<bounds>("bounds", 0), getter<box>("box", listed), method<combine>("combine", 2),
    accessor<gool::fills_even_odd, set_even_odd>("fillEvenOdd", listed));

}  // namespace

constinit const script_class path_class{
    .name = "GraphicsPath",
    .published_on = nullptr,
    .holds = holds<path>,
    .constructor = made_by<make>,
    .members = path_members,
    .to_value = [](JSContext*, JSValueConst v) { return tool::value::make_resource(&unwrap<path>(v)); }};

}  // namespace qjs
