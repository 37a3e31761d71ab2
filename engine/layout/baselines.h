// Where an element's text stands, for those who line boxes up by it.
#pragma once

#include "dom/element.h"

namespace html::layout {

// Around the first baseline, measured from the edges of the margin box.
struct line_box {
    int ascent = 0, descent = 0;
};
// Without text, and where the content scrolls, the box stands on the baseline.
line_box get_line_box(view&, element&);

}  // namespace html::layout
