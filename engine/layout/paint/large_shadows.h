// Shadows that are too large to be kept as pictures.
#pragma once

#include "graphics/drawing_interface.h"

namespace html {

struct shadow_shape;

// Only what is seen of it is made, each time; the softer it is, the coarser.
void paint_large_shadow(gool::graphics&, const shadow_shape&, const gool::rect& box);

}  // namespace html
