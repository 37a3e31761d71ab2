// Pictures of which only a part shows.
#pragma once

#include "graphics/drawing_interface.h"

namespace html {

// Scaled to fill one box, and seen in another one, to which the drawing is clipped already. What is hidden doesn't mix
// with the pixels at the edge.
void draw_cropped(gool::graphics&, gool::image&, const gool::rectf& whole, const gool::rectf& seen);

}  // namespace html
