// The direction of lines. Where they run down the page, layout still sees them run from left to right: the sides of
// boxes are turned to what they are for the lines, and the whole is turned back when it is shown.
#pragma once

#include "style/computed_style.h"

#include <array>

namespace html {

// A code of writing_mode.
int get_writing_mode(const style&);
int get_mode_around(const element&);  // of the lines that its box stands among
inline bool is_vertical(int mode) { return mode != writing_mode::horizontal_tb; }

// For the sides left, top, right and bottom of lines: which sides of the page they are.
std::array<int, 4> sides_of_lines(int mode);

// All that a style says of sides and sizes, from the page's to those of the lines, and back.
void turn_to_lines(style&, int mode);
void turn_to_page(style&, int mode);

// What happens on the page whatever its lines do: transforms, shadows, the places of backgrounds.
void turn_effects_to_lines(style&, int mode);

// For vertical lines: from the place among them to that on the page, and back.
gool::affine_t lines_to_page(int mode);
gool::affine_t page_to_lines(int mode);

}  // namespace html
