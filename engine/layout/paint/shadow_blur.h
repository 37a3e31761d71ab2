// The blur of box shadows: each value becomes the average of its neighbours, weighted by a triangle.
#pragma once

#include "graphics/geometry.h"

#include <cstddef>
#include <cstdint>

namespace html {

// Along the rows, then along the columns; what lies beyond an edge counts as the edge. A radius below 1 changes
// nothing.
void blur(uint8_t* values, gool::size, int horizontal_radius, int vertical_radius);

}  // namespace html
