// The straight stripes of borders, outlines and tree lines.
#pragma once

#include "graphics/drawing_interface.h"
#include "style/style_codes.h"

namespace html {

// Dotted, dashed, or else solid.
inline void paint_stripe(gool::graphics& g, gool::argb color, const gool::rect& stripe, bool is_vertical, int style) {
    if (stripe.is_empty()) return;
    const int width = is_vertical ? stripe.width() : stripe.height();
    const bool is_dotted = style == border_style::dotted;
    if (!is_dotted && style != border_style::dashed) return g.fill_rect(color, stripe);
    const int dash = is_dotted ? width : 3 * width, period = is_dotted ? 2 * width : 5 * width;
    if (is_vertical)
        g.draw_dashed_vline(color, stripe, dash, period, 0);
    else
        g.draw_dashed_hline(color, stripe, dash, period, 0);
}

}  // namespace html
