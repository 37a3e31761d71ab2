#include "script/graphics/graphics_class.h"

#include "graphics/font_families.h"
#include "script/graphics/color_class.h"
#include "script/graphics/geometry_classes.h"
#include "script/graphics/image_class.h"
#include "script/graphics/text_class.h"

namespace qjs {

namespace {

constinit const auto graphics_members = members(tag("Graphics2D"));
constinit const auto graphics_statics = functions(method<gool::font_families>("fontFamilies", 0));
constinit const script_class graphics_class{.name = "Graphics",
                                            .engine_name = "Graphics2D",
                                            .constructor = unbound,
                                            .members = graphics_members,
                                            .statics = graphics_statics};

}  // namespace

void declare_graphics_classes(JSContext* c) {
    declare(c, graphics_class);
    declare_color_class(c);
    declare(c, rect_class);
    declare(c, point_class);
    declare(c, size_class);
    declare_image_class(c);
    declare_text_class(c);
}

}  // namespace qjs
