// Where an element's text stands, for those who line boxes up by it.
#pragma once

#include "dom/element.h"
#include "layout/layout_flow.h"

namespace html::layout {

// Around a baseline, measured from the edges of the margin box.
struct line_box {
    int ascent = 0, descent = 0;
};
// Boxes in a row stand by their first line, and those in a text by their last one. Without text, and where the content
// scrolls, the box stands on the baseline.
line_box get_line_box(view&, element&, text_line = text_line::first);

// How far below the container's text that of the element stands, by every baseline-shift on the way; negative above it.
float get_baseline_shift(view&, const element& container, const element&);

}  // namespace html::layout
