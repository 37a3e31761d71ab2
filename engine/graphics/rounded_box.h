// Boxes with round corners, and the borders around them.
#pragma once

#include "foundation/color.h"
#include "graphics/geometry.h"
#include "graphics/path.h"

namespace gool {

class graphics;

struct rounded_box {
    rect box;
    corner_radii radii;
    friend constexpr bool operator==(const rounded_box&, const rounded_box&) = default;
};

// What lies between two boxes; all of the outer one where the other is empty.
void fill_ring(graphics&, argb, const rounded_box& outer, const rounded_box& inner);

}  // namespace gool
