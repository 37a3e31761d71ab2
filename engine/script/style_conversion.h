// Colours and boxes between scripts and styles.
#pragma once

#include "foundation/value.h"
#include "graphics/geometry.h"
#include "script/script_calls.h"
#include "style/color_value.h"

namespace qjs {

// A text as in style sheets, or a Color. Anything else is no colour.
html::color_v to_color(JSContext*, JSValueConst);

// In the form that a script asks for: "xywh" (also "rectw" and "ltwh"), "position", "dimension", "left" … "height",
// "Rect", "Point", "Size"; any other gives [left, top, right, bottom]. Device pixels of the view become those of the
// page, unless they are.
JSValue rect_to_js(const xcontext&, const gool::rect&, tool::wchars form, bool is_in_page_pixels);

}  // namespace qjs
