/*
 * Registers everything that scripts draw with in one script context. Graphics is declared with
 * little more than its tag; its prototype is then filled from tables that other files define. The
 * path, brush, geometry, colour, image and text classes follow, some of them published as members
 * of Graphics.
 */
#include "script/graphics/graphics_class.h"

#include "graphics/font_families.h"
#include "script/graphics/brush_class.h"
#include "script/graphics/color_class.h"
#include "script/graphics/geometry_classes.h"
#include "script/graphics/graphics_members.h"
#include "script/graphics/image_class.h"
#include "script/graphics/path_class.h"
#include "script/graphics/text_class.h"
#include "script/object_properties.h"

namespace qjs {

namespace {

// Only the tag stands here. The other members come from the groups that are installed one by one
// below.
constinit const auto graphics_members = members<of_context>(tag("Graphics2D"));
// They need no context.
constinit const auto gradient_functions = functions(method<make_linear_gradient>("createLinearGradient", 4),
                                                    method<make_radial_gradient>("createRadialGradient", 3));
constinit const auto graphics_statics = functions(method<gool::font_families>("fontFamilies", 0));

constinit const script_class graphics_class{.name = "Graphics",
                                            .engine_name = "Graphics2D",
                                            .holds = holds<drawing_context>,
                                            .constructor = unbound,
                                            .members = graphics_members,
                                            .statics = graphics_statics};

}  // namespace

void declare_graphics_classes(JSContext* c) {
    // Graphics goes first: its prototype is fetched next, and Path and Image are published on it
    // by name.
    declare(c, graphics_class);
    // JS_GetClassProto returns a reference that the caller owns; hvalue holds it until the
    // function ends.
    hvalue prototype(JS_GetClassProto(c, graphics_class.id));
    // A new group of members needs its extern declaration in graphics_members.h and a place in
    // this list; without the latter it links, but scripts don't see it.
    for (const member_rows* group : {&shape_drawing_members, &drawing_style_members, &drawing_state_members,
                                     &text_drawing_members, &layer_members, &image_drawing_members})
        install(c, prototype.get(), *group);
    install(c, prototype.get(), gradient_functions);
    declare_color_class(c);
    declare(c, path_class);
    publish(c, path_class, "Graphics", "Path");
    publish(c, path_class, "", "Path2D");
    declare(c, brush_class);
    declare(c, rect_class);
    declare(c, point_class);
    declare(c, size_class);
    declare_image_class(c);
    declare_text_classes(c);
}

}  // namespace qjs
