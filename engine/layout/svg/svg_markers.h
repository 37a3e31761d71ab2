// Arrowheads and their kin: drawings that stand at the corners of a line.
#pragma once

#include "layout/svg/svg_painting.h"

namespace html::svg {

// In the plane of the shape; nothing when its style names none.
void paint_markers(view&, element& shape, const svg_element_data&, gool::graphics&);

}  // namespace html::svg
