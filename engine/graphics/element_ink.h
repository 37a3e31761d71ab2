// Where vector images get their colours from. layout/paint implements it.
#pragma once

#include "graphics/drawing_interface.h"

namespace html {

// Fills and strokes as the style says that the graphics paints with; lengths are scaled, gradients span the box. What
// the style leaves open is filled in the text's colour, or not at all. Answers the width of the stroke, 0 without one.
float apply_fill_and_stroke(gool::graphics&, const gool::rectf& box, float scale, int opacity,
                            bool fills_by_default = true);

}  // namespace html
