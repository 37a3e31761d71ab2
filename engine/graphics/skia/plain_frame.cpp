/*
 * Writes colours straight into the pixels of a canvas, through masks or as filled rectangles, both
 * cut to the clip's bounds. Neither way checks for pixels, so callers ask `is_ready` first.
 */
#include "graphics/skia/plain_frame.h"

#include "src/core/SkBlitMask.h"
#include "src/core/SkBlitRow.h"
#include "src/core/SkMemset.h"

namespace xskia {

plain_frame::plain_frame(SkCanvas& canvas) : clip_(canvas.getDeviceClipBounds()) {
    SkImageInfo frame;
    SkIPoint origin;
    pixels_ = canvas.accessTopLayerPixels(&frame, &row_size_, &origin);
    // The bounds describe the clip fully only if it is a rectangle, and coordinates fit only if
    // the top layer starts at zero.
    if (frame.colorType() != kN32_SkColorType || frame.colorSpace() || !origin.isZero() || !canvas.isClipRect())
        pixels_ = nullptr;
}

void plain_frame::copy(const mask& m, SkColor color) const {
    SkIRect seen = m.area;
    if (!clip_.contains(seen) && !seen.intersect(clip_)) return;
    // A mask from x = 10 that is seen from x = 13 on is read from its fourth byte in each row.
    const uint8_t* const from =
        m.coverage + size_t(seen.top() - m.area.top()) * m.row_size + (seen.left() - m.area.left());
    SkOpts::blit_mask_d32_a8(at(seen.left(), seen.top()), row_size_, from, m.row_size, color, seen.width(),
                             seen.height());
}

void plain_frame::fill(SkIRect area, SkColor color) const {
    if (!area.intersect(clip_)) return;
    const SkPMColor pixel = SkPreMultiplyColor(color);
    // Opaque pixels replace what is there; others are blended with it, row by row.
    if (SkColorGetA(color) == 255)
        return SkOpts::rect_memset32(at(area.left(), area.top()), pixel, area.width(), row_size_, area.height());
    for (int y = area.top(); y < area.bottom(); ++y) SkBlitRow::Color32(at(area.left(), y), area.width(), pixel);
}

}  // namespace xskia
