// Margins that meet become one.
#pragma once

#include "dom/element.h"

namespace html::layout {

// The space between two boxes: pixels, and how much it asks of the free room (thousandths).
struct gap {
    int pixels = 0;
    int flex = 0;
};

// The larger positive one, less the larger negative one.
int collapse_margins(int a, int b);
// Whether the margin of a box becomes one with that of its first (side 1) or last child (side 3).
bool shares_margin_with_child(const element&, int side);
// Nothing keeps the margins above and below such a box apart.
bool is_empty_through(view&, element&);

// The legend that stands on the upper border of its fieldset; null when there is none.
element* find_legend(view&, const element& fieldset);

// Between two neighbours, or between one and the edge of their container, where the other is null.
// Empty where the margin belongs to the container itself.
gap collapse_vertical_margins(view&, element& container, element* before, element* after);
gap collapse_horizontal_margins(view&, element& container, element* before, element* after);

}  // namespace html::layout
