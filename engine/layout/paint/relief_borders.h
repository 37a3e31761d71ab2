// Borders of more than one line or colour: double ones, and those that look raised or sunk in.
#pragma once

#include "graphics/drawing_interface.h"

#include <array>

namespace html {

struct border_look {
    int style = 0;
    gool::color color;
    friend bool operator==(const border_look&, const border_look&) = default;
};
using border_looks = std::array<border_look, 4>;  // by side; those that draw nothing have no colour

bool is_relief(int border_style);
// The other sides are solid. Sides of different looks meet where the corners of the box and of its inside are joined.
void paint_relief(gool::graphics&, const border_looks&, const gool::rect& border_box, const gool::insets& widths,
                  const gool::corner_radii&);

}  // namespace html
