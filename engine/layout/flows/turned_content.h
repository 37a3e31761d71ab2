// Boxes whose lines run in another direction than those around them. Their content is laid out on a sheet, as if its
// lines ran from left to right, and the sheet is turned when it is shown.
#pragma once

#include "dom/element.h"

namespace html::layout {

// Wraps everything.
tool::array<tool::handle<node>> make_turned_sheet(view&, element& container, const tool::array<tool::handle<node>>&);
bool is_turned_sheet(const element&);
// The container's padding as the sheet's lines see it: what is positioned in the container may stand there.
gool::insets get_padding_around(const element& sheet);
// As the style of its container has it; 0 where the lines decide.
int get_turned_height(view&, const element& sheet);

// Pictures stand upright among lines of any direction: how to draw one that lies in that box.
gool::affine_t get_upright(const element& picture, const gool::rectf& box);

}  // namespace html::layout
