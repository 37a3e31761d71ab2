// Margins, borders and paddings in pixels, where nothing but the style decides on them: no container, no view. They are
// worked out once for all elements that share the style.
#pragma once

#include "graphics/geometry.h"

namespace html {

struct plain_insets {
    gool::insets margin, border, padding;
    // What they were worked out for.
    gool::size pixels_per_inch;
    int root_font_size = 0;  // where a length counts in it
    bool scales_values = false;
    bool is_complete = false;  // otherwise some of them depend on more than the style
};

}  // namespace html
