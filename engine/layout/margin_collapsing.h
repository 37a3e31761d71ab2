// Margins that meet become one.
#pragma once

#include "dom/element.h"

#include <algorithm>

namespace html::layout {

// The space between two boxes: pixels, and how much it asks of the free room (thousandths).
struct gap {
    int pixels = 0;
    int flex = 0;
};

// Margins that are one: the largest of those above 0, less the largest of those below.
struct joined_margins {
    int above_zero = 0, below_zero = 0, flex = 0;

    void add(const joined_margins& m) {
        above_zero = std::max(above_zero, m.above_zero), below_zero = std::min(below_zero, m.below_zero);
        flex = std::max(flex, m.flex);
    }
    int pixels() const { return above_zero + below_zero; }
};
int collapse_margins(int a, int b);
// Whether the margin of a box becomes one with that of its first (side 1) or last child (side 3).
bool shares_margin_with_child(const element&, int side);
// Nothing keeps the margins above and below such a box apart.
bool is_empty_through(view&, element&, int levels = 8);
// All the margins of such a box, with those of the empty ones in it.
joined_margins get_empty_margins(view&, element&);
// The margin below a box, with those of its last children that meet it.
joined_margins get_margins_below(view&, element&);

// The legend that stands on the upper border of its fieldset; null when there is none.
element* find_legend(view&, const element& fieldset);

// Between two neighbours, or between one and the edge of their container, where the other is null.
// Empty where the margin belongs to the container itself.
// Margins of empty boxes may lie between them.
gap collapse_vertical_margins(view&, element& container, element* before, element* after, joined_margins between = {});
gap collapse_horizontal_margins(view&, element& container, element* before, element* after);

}  // namespace html::layout
