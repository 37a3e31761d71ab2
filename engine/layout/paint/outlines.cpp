/*
 * Paints the outline around an element's box. paint_outline settles width, colour and offset first
 * and gives up early where nothing would show. It then derives an outer and an inner rectangle and
 * picks by style: a glow, a hatched ring, a relief, a plain rounded ring or four straight stripes.
 * Corner radii are grown by the same distances as the rectangles, so that the curves follow the
 * box.
 */
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_filters.h"
#include "graphics/rounded_box.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shadows.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/line_stripes.h"
#include "layout/paint/relief_borders.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

// Diagonal lines, one in each direction, that repeat every eight pixels.
tool::handle<gool::image> hatch(bool rises) {
    constexpr int period = 8, thickness = 2;
    auto make = [](bool rising) {
        tool::handle<gool::bitmap> tile = new gool::bitmap({period, period}, true);
        uint32_t* pixels = tile->mutable_pixels();
        for (int y = 0; y < period; ++y) {
            for (int x = 0; x < period; ++x) {
                // Along a rising line x + y stays the same, along a falling one x - y. That goes
                // down to -7, so the added period keeps the remainder from being negative. Row 1
                // gets columns 7 and 0 when rising, 1 and 2 when falling, and the lines go on
                // unbroken into the next tile.
                int at = (rising ? x + y : x - y + period) % period;
                if (at < thickness) pixels[y * period + x] = uint32_t(gool::argb::black);
            }
        }
        return tool::handle<gool::image>(tile);
    };
    // Made on first use and kept. The tiles stay black, since paint_outline puts the colour on
    // with a filter.
    static const tool::handle<gool::image> falling = make(false), rising = make(true);
    return rises ? rising : falling;
}

}  // namespace

bool has_outline(const style& s) { return s.outline_style.or_default() != border_style::none; }

void paint_outline(view& v, element& e, gool::graphics& g, const gool::rect& box) {
    const style& s = e.used_style();
    if (!has_outline(s)) return;
    const int width = int(pixels(v, e, s.outline_width).x());
    if (width < 1) return;
    color_v declared = s.outline_color;
    if (!declared.is_defined() || declared.is_current()) declared = s.color;
    const gool::color color = declared.to_color().with_opacity(s.opacity.or_opaque());
    if (!color.alpha()) return;

    const int offset =
        s.outline_offset.is_defined() ? pixels(v, e, s.outline_offset, box.width(), box.height()).get_px_x() : 0;
    // With an offset of 2 and a width of 3, outer lies 5 outside the box and inner 2. A negative
    // offset moves both inwards.
    const gool::rect outer = box.inflated(offset + width), inner = outer.inflated(-width);
    gool::corner_radii radii;
    const bool is_rounded = s.get_used_corner_radii(v, e, radii, box.size());
    // Negative insets make the helper for inner radii give those of a larger box.
    auto grown = [&radii](int by) { return inner_radii(radii, {-by, -by, -by, -by}); };

    switch (int style = s.outline_style) {
        case border_style::glow: return paint_glow(v, e, g, box, width, offset, color);
        case border_style::nwse_hatch:
        case border_style::nesw_hatch: {
            tool::handle<gool::image> pattern =
                hatch(style == border_style::nesw_hatch)->filtered(gool::make_colorize(color));
            tool::handle<gool::path> ring = ring_path(outer.to_rectf(), is_rounded ? grown(width + offset) : radii,
                                                      inner.to_rectf(), is_rounded ? grown(offset) : radii);
            return g.fill_path(*pattern, *ring);
        }
        default:
            if (is_relief(style)) {
                border_looks looks;
                looks.fill({style, color});
                return paint_relief(g, looks, outer, {width, width, width, width},
                                    is_rounded ? grown(width + offset) : gool::corner_radii());
            }
            if (is_rounded)
                return gool::fill_ring(g, color.to_argb(), {outer, grown(width + offset)}, {inner, grown(offset)});
            // The upright stripes take the corners and the level ones only fill in between, so
            // that a translucent colour isn't laid on twice there.
            paint_stripe(g, color.to_argb(), {outer.left, outer.top, inner.left, outer.bottom}, true, style);
            paint_stripe(g, color.to_argb(), {inner.right, outer.top, outer.right, outer.bottom}, true, style);
            paint_stripe(g, color.to_argb(), {inner.left, outer.top, inner.right, inner.top}, false, style);
            paint_stripe(g, color.to_argb(), {inner.left, inner.bottom, inner.right, outer.bottom}, false, style);
    }
}

}  // namespace html
