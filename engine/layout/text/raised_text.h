// Text of inline elements with a position, which lies above the boxes that come before it in the same paragraph.
#pragma once

#include "layout/positioned_elements.h"

namespace html {

struct raised_text {
    gool::rect area;       // in the coordinates of the block's content
    const element* above;  // the last box that it covers
};
// Nearly always none. Such text is painted, and found by the mouse, with that box.
std::vector<raised_text> find_raised_text(view&, element& block, const std::vector<layout::stacked_element>&);

}  // namespace html
