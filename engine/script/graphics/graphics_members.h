// What Graphics.prototype has: each group of members is a table in the file of its name.
#pragma once

#include "script/binding/class_table.h"
#include "script/graphics/drawing_context.h"

namespace qjs {

extern const member_rows shape_drawing_members, drawing_style_members, drawing_state_members, text_drawing_members,
    layer_members, image_drawing_members;

// On an object that stands for no context they answer null. Where a context has no surface they do nothing.
using of_context = self_or_nothing<drawing_context>;

}  // namespace qjs
