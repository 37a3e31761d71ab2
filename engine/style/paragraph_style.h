// The inherited paragraph properties of a computed style.
#pragma once

#include "style/effects/image_ref.h"
#include "style/style_fields.h"

namespace html {

// One list from which code is generated for each property: FIELD gets the type first and then the
// name. A new property is a new line here, and whatever expands the list picks it up. A type with
// a comma of its own would be split into two arguments.
#define PARA_STYLE_FIELDS(FIELD)                                          \
    FIELD(enum_v<css_keywords::text_align>, text_align)                   \
    FIELD(size_v, text_indent)                                            \
    FIELD(gool::image_ref, list_style_image)                              \
    FIELD(enum_v<css_keywords::list_style_position>, list_style_position) \
    FIELD(enum_v<css_keywords::list_style_type>, list_style_type)         \
    FIELD(color_v, list_marker_color)                                     \
    FIELD(size_v, list_marker_size)                                       \
    FIELD(enum_v<css_keywords::border_style>, list_marker_style)          \
    FIELD(tool::string, style_set)                                        \
    FIELD(tool::string, style_set_base)                                   \
    FIELD(enum_v<css_keywords::appearance>, appearance)                   \
    FIELD(tool::string, vertical_scrollbar)                               \
    FIELD(tool::string, horizontal_scrollbar)                             \
    FIELD(enum_v<css_keywords::content_isolate>, content_isolate)

// The members stand in the order of the list, so moving a line there moves the member.
struct para_style {
    PARA_STYLE_FIELDS(STYLE_MEMBER)
};

}  // namespace html
