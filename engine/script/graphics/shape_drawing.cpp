// Shapes on a drawing context: its current path, paths of their own, rectangles and polygons.
#include "graphics/path_mapping.h"
#include "script/graphics/graphics_members.h"
#include "script/graphics/path_class.h"
#include "script/graphics/shape_members.h"

namespace qjs {

namespace {

using gool::paint_mode, gool::path, gool::pointf, gool::rectf;

// ---- The current path

same_object begin_path(drawing_context& c) {
    // Without a surface the current path keeps what it had.
    if (c.surface()) c.path.clear();
    return {};
}
same_object arc_to_point(drawing_context& c, pointf corner, pointf ahead, float radius) {
    path_of(c).arc_to_tangent(corner, ahead, radius);
    return {};
}
same_object ellipse(drawing_context& c, float x, float y, float rx, float ry, float rotation, float start, float end,
                    bool anticlockwise) {
    // The path takes a start and a sweep, not two end angles, so arc_sweep folds the direction
    // into the second number.
    path_of(c).arc({{x, y}, rx, ry, rotation}, start, arc_sweep(start, end, anticlockwise));
    return {};
}
same_object rect(drawing_context& c, float x, float y, float width, float height) {
    path_of(c).rect(rectf::at({x, y}, {width, height}));
    return {};
}

// ---- Painting

path* path_in(JSValueConst v) { return find_native<path>(native_in(v)); }

// Paths keep the rule that they were last filled with.
path& choose_path(call& c, drawing_context& on, const gool::graphics& g, JSValueConst first, JSValueConst second) {
    // The path is optional and shifts the rule by one place: with ("evenodd") own is null and the
    // rule is the first argument, with (p, "evenodd") it is the second. Any word other than
    // "evenodd" and "nonzero", or no string at all, leaves the rule of the chosen path as it was.
    path* own = path_in(first);
    const JSValueConst rule = own ? second : first;
    const tool::string word = JS_IsString(rule) ? to_string(c.context, rule) : tool::string();
    const bool is_even_odd = word == "evenodd";
    if (own) {
        if ((is_even_odd || word == "nonzero") && gool::fills_even_odd(*own) != is_even_odd)
            own->set_fill_rule(is_even_odd);
        return *own;
    }
    // The rule goes to the current path before seen_under is asked for it under the surface's
    // transform. A path of its own is returned above as it is, without that step.
    if (is_even_odd || word == "nonzero") on.path.set_fill_rule(is_even_odd);
    return on.path.seen_under(g.transform());
}

same_object stroke(drawing_context& on, JSValueConst shape) {
    gool::graphics* g = on.surface();
    const path* own = path_in(shape);
    if (g) g->draw_path(own ? *own : on.path.seen_under(g->transform()), paint_mode::stroke);
    return {};
}
same_object fill(call& c, drawing_context& on, JSValueConst first, JSValueConst second) {
    gool::graphics* g = on.surface();
    // The arguments are looked at only when there is a surface, so without one even a path given
    // here keeps its old rule.
    const path* shape = g ? &choose_path(c, on, *g, first, second) : nullptr;
    if (shape) g->draw_path(*shape, paint_mode::fill);
    return {};
}
same_object clip(call& c, drawing_context& on, JSValueConst first, JSValueConst second) {
    gool::graphics* g = on.surface();
    const path* shape = g ? &choose_path(c, on, *g, first, second) : nullptr;
    if (shape) g->clip_path(*shape);
    return {};
}

template <paint_mode Mode>
same_object draw_rect(drawing_context& c, loose<rectf> r) {
    // Negative sizes leave the edges swapped; in_order sorts them, so that left 10 and right 6
    // become 6 and 10.
    if (gool::graphics* g = c.surface()) g->rectangle(in_order(r), Mode);
    return {};
}

// NaN is tested first, because clamp lets it through and its conversion to int is undefined. The
// limit of 2^28 leaves room for adding a size to a position: the largest sum is 2^29, which an int
// still holds. Halves round away from zero, so 2.5 gives 3 and -2.5 gives -3.
int whole(float n) {
    constexpr float most = 1 << 28;
    return std::isnan(n) ? 0 : int(std::round(std::clamp(n, -most, most)));
}

same_object clear_rect(drawing_context& c, float x, float y, float width, float height) {
    // Position and size are rounded apart from each other: x 1.4 with width 1.6 gives 1 and 2.
    const gool::point at{whole(x), whole(y)};
    if (gool::graphics* g = c.surface()) g->clear_rect(gool::rect::at(at, {whole(width), whole(height)}));
    return {};
}

// Two numbers make a point; what isn't a number is one. A lone number at the end is left out.
template <paint_mode Mode>
same_object draw_polygon(call& c, drawing_context& on) {
    const tool::handle<gool::graphics> g = on.surface();  // getters may have the page painted
    if (!g) return {};
    tool::array<pointf> points;
    // A number takes the argument after it as its y, hence the second step of i inside the loop.
    // The arguments 1, 2, {x: 3, y: 4}, 5 give the points (1, 2) and (3, 4); at the 5, i reaches
    // the count and nothing is added.
    for (int i = 0; i < c.count; ++i) {
        const JSValueConst v = c.arguments[i];
        if (!JS_IsNumber(v))
            points.push(to_shape<pointf>(c.context, v));
        else if (++i < c.count)
            points.push({float(to_double(c.context, v)), float(to_double(c.context, c.arguments[i]))});
    }
    g->polygon(points, Mode);
    return {};
}

constinit const auto members_of_shapes = path_building_members<of_context, drawing_context>(
    method<begin_path>("beginPath", 0), method<arc_to_point, tangent_arc<drawing_context>>("arcTo", 10),
    method<ellipse>("ellipse", 8), method<rect>("rect", 4), method<stroke>("stroke", 1), method<fill>("fill", 2),
    method<clip>("clip", 2), method<draw_rect<paint_mode::fill>>("fillRect", 1),
    method<draw_rect<paint_mode::stroke>>("strokeRect", 1), method<clear_rect>("clearRect", 4),
    method<draw_polygon<paint_mode::fill>>("fillPolygon", 1),
    method<draw_polygon<paint_mode::stroke>>("strokePolygon", 1));

}  // namespace

const member_rows shape_drawing_members = members_of_shapes;

}  // namespace qjs
