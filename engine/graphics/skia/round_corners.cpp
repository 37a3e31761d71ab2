/*
 * Fills rounded boxes and rings by copying ready corners into a frame in memory and filling the
 * straight parts between them. `fill` checks whether transform, pixel edges, corner size and frame
 * allow this, has `coverage_of` find or draw a small sample of the shape, and puts the sample's
 * quarters at the corners of the real box. Samples are kept per thread and hold no colour, so one
 * serves all colours. Where `fill` declines, `gool::fill_ring` lets the canvas draw the shape.
 */
#include "graphics/skia/round_corners.h"

#include "graphics/skia/plain_frame.h"
#include "graphics/skia/skia_access.h"

#include "include/core/SkRRect.h"

#include <algorithm>
#include <cmath>

namespace xskia {

namespace {

SkRRect round_rect(const gool::rounded_box& b) {
    const gool::corner_radii& r = b.radii;
    const SkVector radii[] = {to_sk(r.top_left), to_sk(r.top_right), to_sk(r.bottom_right), to_sk(r.bottom_left)};
    SkRRect box;
    box.setRectRadii(to_sk(b.box), radii);
    return box;
}

gool::corner_radii scaled(const gool::corner_radii& r, float by) {
    const auto scale = [by](gool::pointf p) { return gool::pointf{p.x * by, p.y * by}; };
    return {scale(r.top_left), scale(r.top_right), scale(r.bottom_right), scale(r.bottom_left)};
}

// Where its edges lie between pixels, there is none.
gool::rect on_pixels(const SkMatrix& place, const gool::rect& box) {
    // At scale 1.25, a box from 8 to 16 lies on pixels 10 to 20 and passes; one from 10 to 20
    // would begin at 12.5 and gives an empty box.
    const SkRect exact = place.mapRect(to_sk(box));
    const SkIRect whole = exact.round();
    return SkRect::Make(whole) == exact ? gool::rect{whole.left(), whole.top(), whole.right(), whole.bottom()}
                                        : gool::rect();
}

// How far from the edges of the box anything is still bowed, inside or outside. With an outer
// radius of 8, a border of 5 and an inner radius of 6, the inner bow ends at 5 + 6 = 11, and that
// counts.
SkSize largest_corner(const gool::corner_radii& outer, const gool::insets& widths, const gool::corner_radii& inner) {
    return {std::max({outer.top_left.x, outer.bottom_left.x, outer.top_right.x, outer.bottom_right.x,
                      float(widths.left) + std::max(inner.top_left.x, inner.bottom_left.x),
                      float(widths.right) + std::max(inner.top_right.x, inner.bottom_right.x)}),
            std::max({outer.top_left.y, outer.top_right.y, outer.bottom_left.y, outer.bottom_right.y,
                      float(widths.top) + std::max(inner.top_left.y, inner.top_right.y),
                      float(widths.bottom) + std::max(inner.bottom_left.y, inner.bottom_right.y)})};
}

// What is left of a box when each corner has taken a quarter of the sample.
gool::rect between_corners(const gool::rect& box, gool::size sample) {
    // An odd size gives the extra pixel to the left and top: of a sample 33 wide, the left corners
    // take 17 and the right ones 16. A box just as wide has nothing left between them.
    const int left = (sample.width + 1) / 2, top = (sample.height + 1) / 2;
    return {box.left + left, box.top + top, box.right - sample.width + left, box.bottom - sample.height + top};
}

void copy_corners(const plain_frame& frame, SkColor color, const uint8_t* coverage, gool::size sample,
                  const gool::rect& box) {
    const gool::rect middle = between_corners(box, sample);
    const int x = middle.left - box.left, y = middle.top - box.top;
    // Each quarter is a mask that begins inside the sample but keeps the sample's row size. With a
    // sample of 33 by 20, the bottom right one starts at column 17 of row 10.
    const auto copy = [&](const SkIRect& to, int from_x, int from_y) {
        frame.copy({coverage + from_y * sample.width + from_x, uint32_t(sample.width), to}, color);
    };
    copy({box.left, box.top, middle.left, middle.top}, 0, 0);
    copy({middle.right, box.top, box.right, middle.top}, x, 0);
    copy({box.left, middle.bottom, middle.left, box.bottom}, 0, y);
    copy({middle.right, middle.bottom, box.right, box.bottom}, x, y);
}

void draw_ring(SkCanvas& canvas, gool::argb color, const gool::rounded_box& outer, const gool::rounded_box& inner) {
    SkPaint paint;
    paint.setColor(to_sk(color));
    paint.setAntiAlias(true);
    if (inner.box.is_empty())
        canvas.drawRRect(round_rect(outer), paint);
    else
        canvas.drawDRRect(round_rect(outer), round_rect(inner), paint);
}

}  // namespace

round_corners& round_corners::of_thread() {
    // One set for each thread, so the samples need no lock.
    static thread_local round_corners all;
    return all;
}

bool round_corners::fill(SkCanvas& canvas, gool::argb color, const gool::rounded_box& outer,
                         const gool::rounded_box& inner) {
    const SkMatrix place = canvas.getTotalMatrix();
    const float scale = place.getScaleX();
    // One positive scale for both directions keeps the radii in proportion; a turned, mirrored or
    // stretched box goes to the canvas.
    if (!place.isScaleTranslate() || scale != place.getScaleY() || scale <= 0) return false;
    const gool::rect box = on_pixels(place, outer.box), hole = on_pixels(place, inner.box);
    const bool is_ring = !inner.box.is_empty();
    // A ring needs a hole that lies on whole pixels, a full box must have none.
    if (box.is_empty() || hole.is_empty() == is_ring) return false;
    const gool::insets widths = is_ring ? gool::insets{hole.left - box.left, hole.top - box.top, box.right - hole.right,
                                                       box.bottom - hole.bottom}
                                        : gool::insets();
    const gool::corner_radii round = scaled(outer.radii, scale), inside = scaled(inner.radii, scale);
    const SkSize corner = largest_corner(round, widths, inside);
    constexpr float largest = 32;
    // Square corners of a full box end here too, as their size is zero. The upper limit keeps the
    // samples small.
    if (corner.isEmpty() || corner.width() > largest || corner.height() > largest) return false;
    const plain_frame frame(canvas);
    if (!frame.is_ready()) return false;

    // The drawing library is less exact with narrow shapes, and where a bow goes on as another one.
    constexpr int between = 4, narrow = 33;
    // A radius of 8 needs 2 * 8 + 4 = 20 pixels, which is the height; the width is raised to 33.
    const int width = std::max(2 * int(std::ceil(corner.width())) + between, narrow),
              height = 2 * int(std::ceil(corner.height())) + between;
    // Boxes of 100 by 40 and 300 by 200 with the same radii and borders thus share one sample. A
    // box smaller than that is its own sample, and the parts filled below may then be empty.
    const gool::rect small{0, 0, std::min(width, box.width()), std::min(height, box.height())};
    // Points into the kept samples, so it has to be used before another shape is asked for, which
    // may clear them.
    const uint8_t* const coverage =
        coverage_of({small, round}, {is_ring ? small.deflated(widths) : gool::rect(), inside});
    copy_corners(frame, SkColor(color), coverage, small.size(), box);

    const gool::rect middle = between_corners(box, small.size());
    const auto fill_part = [&](int left, int top, int right, int bottom) {
        frame.fill({left, top, right, bottom}, SkColor(color));
    };
    // The parts meet without overlapping each other or the corners, since a translucent colour
    // would show twice where they did. Top and bottom run between the corners. In a full box the
    // third part takes the whole width in between; in a ring it is the left side only, and the
    // right one follows.
    fill_part(middle.left, box.top, middle.right, is_ring ? hole.top : middle.top);
    fill_part(middle.left, is_ring ? hole.bottom : middle.bottom, middle.right, box.bottom);
    fill_part(box.left, middle.top, is_ring ? hole.left : box.right, middle.bottom);
    if (is_ring) fill_part(hole.right, middle.top, box.right, middle.bottom);
    return true;
}

const uint8_t* round_corners::coverage_of(const gool::rounded_box& outer, const gool::rounded_box& inner) {
    for (const sample& s : samples_) {
        if (s.outer == outer && s.inner == inner) return s.coverage.data();
    }
    constexpr size_t most = 64;
    // Cleared before the new sample is added, so that the pointer returned stays good.
    if (samples_.size() == most) samples_.clear();
    const int width = outer.box.width(), height = outer.box.height();
    // Starts as zeros, which is no coverage, since the ring is drawn over it without clearing.
    std::vector<uint8_t> coverage(size_t(width) * size_t(height));
    // Only alpha is stored, so opaque black leaves exactly the coverage of the smoothed edges.
    draw_ring(*SkCanvas::MakeRasterDirect(SkImageInfo::MakeA8(width, height), coverage.data(), size_t(width)),
              gool::argb::black, outer, inner);
    return samples_.emplace_back(outer, inner, std::move(coverage)).coverage.data();
}

}  // namespace xskia

void gool::fill_ring(graphics& g, argb color, const rounded_box& outer, const rounded_box& inner) {
    SkCanvas* const canvas = xskia::canvas_of(g);
    if (canvas && !xskia::round_corners::of_thread().fill(*canvas, color, outer, inner))
        xskia::draw_ring(*canvas, color, outer, inner);
}
