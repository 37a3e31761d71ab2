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
// Of text at an edge of its line: how far below that of the element which says so.
float get_baseline_shift(view&, const element& container, const element&);
// How far "top" and "bottom" move inline elements from their place in the line, which stays as it is.
float get_relative_shift(view&, const element& container, const element&);
// Both: where the text is seen.
float get_seen_shift(view&, const element& container, const element&);

// Text with "vertical-align: top" or "bottom", and all that is written in it, stands where its line ends.
enum class line_edge : uint8_t { none, top, bottom };
line_edge get_line_edge(const element&);
// How far that text is moved down, in a line that reaches so far around its baseline.
float get_line_edge_shift(view&, const element&, float line_above, float line_below);

}  // namespace html::layout
