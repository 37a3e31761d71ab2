/*
 * Gives scripts the brushes of the graphics library: static functions make solid, gradient and
 * image brushes, and a member adds colours to the gradients. Gradients start without stops, so a
 * script makes one first and then calls addColorStop on it for each colour.
 */
#include "script/graphics/brush_class.h"

#include "graphics/image.h"
#include "script/graphics/color_class.h"

namespace qjs {

using gool::brush;

tool::handle<brush> make_linear_gradient(float x1, float y1, float x2, float y2) {
    return new gool::linear_brush({x1, y1}, {x2, y2});
}
tool::handle<brush> make_radial_gradient(float x, float y, float radius, std::optional<float> end_x,
                                         std::optional<float> end_y, std::optional<float> end_radius) {
    // With one circle, it is the outer one. With two, the first becomes the focus and the second
    // the outer one: 10, 10, 5, 50, 50, 40 gives a centre at 50, 50 with radius 40, and a focus at
    // 10, 10 with radius 5.
    if (!end_radius) return new gool::radial_brush({x, y}, radius, radius);
    const tool::handle<gool::radial_brush> made = new gool::radial_brush({*end_x, *end_y}, *end_radius, *end_radius);
    made->focus = {x, y};
    made->focal_radius = radius;
    return made;
}

namespace {

tool::handle<brush> make_solid(const html::color_v& color) { return new gool::solid_brush(color.to_color().to_argb()); }

tool::handle<brush> make_tile(JSValueConst image) {
    return new gool::image_brush(find_native<gool::image>(native_in(image)));
}

// The numbers that scripts know; the engine's own are others.
enum codes { hollow = 0, solid = 1, linear = 2, radial = 3, conic = 4, tile = 5, expand = 6 };

int type(brush& b) {
    switch (b.get_kind()) {
        case brush::kind::solid: return solid;
        case brush::kind::linear: return linear;
        case brush::kind::radial: return radial;
        case brush::kind::conic: return conic;
        case brush::kind::image: return tile;
        default: return hollow;
    }
}

same_object add_color_stop(brush* b, float position, const html::color_v& color) {
    // The cast below relies on this test, as only gradients have stops.
    if (!b || !b->is_gradient()) throw om::type_error("not a gradient brush");
    static_cast<gool::gradient_brush*>(b)->add_stop(position, color.to_color().to_argb());
    // What was prepared for drawing with the earlier stops no longer fits, so it is dropped.
    b->backend_shader = nullptr;
    return {};
}

constinit const auto brush_members =
    members(tag("Brush"), getter<type>("type"), method<add_color_stop>("addColorStop", 2));

constexpr auto code(const char* name, int value) { return constant(name, value, 0); }
constinit const auto brush_statics =
    functions(code("HOLLOW", hollow), code("SOLID", solid), code("LINEAR", linear), code("RADIAL", radial),
              code("TILE", tile), code("EXPAND", expand), method<make_linear_gradient>("createLinearGradient", 4),
              method<make_radial_gradient>("createRadialGradient", 3), method<make_solid>("createSolid", 1),
              method<make_tile>("createTile", 1));

}  // namespace

// The to_value function hands out the brush itself as a resource. A class without one is refused
// by hand_over in foreign_page.cpp.
constinit const script_class brush_class{
    .name = "Brush",
    .published_on = "Graphics",
    .holds = holds<brush>,
    .members = brush_members,
    .statics = brush_statics,
    .to_value = [](JSContext*, JSValueConst v) { return tool::value::make_resource(&unwrap<brush>(v)); }};

}  // namespace qjs
