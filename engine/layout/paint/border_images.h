// An image around a box, in place of its border lines: cut in nine, of which the corners keep their shape.
#pragma once

#include "dom/element.h"

namespace html {

// False where there is none, or it hasn't arrived.
bool paint_border_image(view&, element&, gool::graphics&, const gool::rect& border_box);
// How far it reaches out of the border box.
gool::insets border_image_outset(view&, element&);

}  // namespace html
