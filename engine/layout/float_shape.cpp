/*
 * Turns the outline of a float into one horizontal span for each pixel row of its margin box, and
 * tells how far these spans reach between two heights. make() takes the outline from an image,
 * else from a basic shape, else from one of the float's boxes, and widens the spans at the end by
 * the margin. Rows count from the top of the margin box and spans from its left edge; get_reach()
 * adds the place of that box again. As a row holds a single span, gaps and hollows inside of a
 * shape are filled.
 */
#include "layout/float_shape.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/clip_shape.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

#include <cmath>

namespace html {

void float_shape::row::include(float from, float to) {
    // Lines that run to the left hand in their ends the other way round; unswapped, the row would
    // count as empty.
    if (from > to) std::swap(from, to);
    left = is_empty() ? from : std::min(left, from);
    right = is_empty() ? to : std::max(right, to);
}

// What the outline touches of each row; nothing inside of it reaches any farther.
void float_shape::add_line(gool::pointf from, gool::pointf to) {
    if (from.y > to.y) std::swap(from, to);
    // Parts above the first row or below the last one are cut off here, which also keeps the index
    // below in range.
    const float first = std::max(from.y, 0.0f), last = std::min(to.y, float(rows_.size()));
    const float slope = to.y > from.y ? (to.x - from.x) / (to.y - from.y) : 0;
    for (int y = int(first); y < int(rows_.size()) && float(y) < last; ++y) {
        const float upper = std::max(float(y), first), lower = std::min(float(y + 1), last);
        // A line from (0, 0.5) to (4, 2.5) has a slope of 2: it gives row 0 the span 0 to 1, row 1
        // the span 1 to 3 and row 2 the span 3 to 4.
        rows_[size_t(y)].include(from.x + (upper - from.y) * slope, from.x + (lower - from.y) * slope);
    }
}

void float_shape::add_path(view& v, element& e, const gool::rectf& box, int box_code, gool::point origin) {
    const tool::value& shape = e.used_style().rare->shape_outside;
    tool::handle<gool::path> path;
    if (shape.is_defined())
        path = make_basic_shape(v, e, shape, box);
    else if (!(path = inner_shape(v, e, clip_area(e, box_code).translated(origin), box_code)))
        path = rounded_path(box, {});
    // A basic shape that can't be made leaves the rows empty, so get_reach() finds nothing in the
    // way. Without a basic shape there is at least the plain box.
    if (!path) return;
    gool::pointf at, start;
    auto go_to = [&](gool::pointf p) { add_line(at, p), at = p; };
    for (const gool::path::segment& s : path->segments()) {
        using kind = gool::path::segment_kind;
        // A copy, because go_to() moves the current point while the curve's formula still needs
        // the one where it began.
        const gool::pointf from = at, *p = s.points;
        constexpr int steps = 24;
        switch (s.kind) {
            case kind::move: at = start = p[0]; break;
            case kind::line: go_to(p[0]); break;
            case kind::close: go_to(start); break;
            case kind::quadratic:
            case kind::cubic:
                for (int i = 1; i <= steps; ++i) {
                    // Curves become 24 straight pieces whose ends lie on the curve. Halfway, at t
                    // = 0.5, a quadratic one weighs its three points by 0.25, 0.5 and 0.25.
                    const float t = float(i) / steps, u = 1 - t;
                    if (s.kind == kind::quadratic)
                        go_to({u * u * from.x + 2 * u * t * p[0].x + t * t * p[1].x,
                               u * u * from.y + 2 * u * t * p[0].y + t * t * p[1].y});
                    else
                        go_to(
                            {u * u * u * from.x + 3 * u * u * t * p[0].x + 3 * u * t * t * p[1].x + t * t * t * p[2].x,
                             u * u * u * from.y + 3 * u * u * t * p[0].y + 3 * u * t * t * p[1].y +
                                 t * t * t * p[2].y});
                }
        }
    }
}

// Where it is more opaque than the threshold, as large as the box.
void float_shape::add_image(element& e, gool::image& image, const gool::rect& box, int threshold) {
    if (box.is_empty()) return;
    // Gradients ask whose they are.
    const tool::handle<gool::bitmap> nothing = new gool::bitmap({1, 1}, true);
    const tool::handle<gool::graphics> g = application::instance().create_graphics_for_image(*nothing, gool::color());
    if (g) g->current_element = &e;
    const tool::handle<gool::bitmap> picture = image.get_bitmap(g.get(), box.size());
    if (!picture) return;
    const gool::size own = picture->get_size();
    for (int y = std::max(0, box.top); y < std::min(int(rows_.size()), box.bottom); ++y) {
        // The bitmap may have another size than the box: with 50 rows for a box 100 high, the row
        // 30 below its top reads row 15.
        const uint32_t* pixels = picture->row((y - box.top) * own.height / box.height());
        // Alpha is the highest byte; a pixel that just equals the threshold still counts as clear.
        auto is_solid = [&](int x) { return int(pixels[x] >> 24) > threshold; };
        // The span is half open. In a row that is clear throughout, the two ends meet and nothing
        // is included.
        int first = 0, last = own.width;
        while (first < last && !is_solid(first)) ++first;
        while (last > first && !is_solid(last - 1)) --last;
        const float scale = float(box.width()) / float(own.width);
        if (first < last)
            rows_[size_t(y)].include(float(box.left) + float(first) * scale, float(box.left) + float(last) * scale);
    }
}

void float_shape::widen(float margin) {
    // Reads from a copy: a row that has just been widened would otherwise pass its new width on to
    // the next ones.
    const std::vector<row> before = rows_;
    const int reach = int(std::ceil(margin));
    for (int y = 0; y < int(before.size()); ++y) {
        const row& own = before[size_t(y)];
        if (own.is_empty()) continue;
        for (int to = std::max(0, y - reach); to < std::min(int(rows_.size()), y + reach + 1); ++to) {
            // Between the nearer edges of the two rows.
            const float away = float(std::max(0, std::abs(to - y) - 1));
            if (away >= margin) continue;
            // The margin is the radius of a circle: with a margin of 5, a row 4 further down has 3
            // rows between, and grows by the root of 25 - 9, which is 4.
            const float by = std::sqrt(margin * margin - away * away);
            rows_[size_t(to)].include(own.left - by, own.right + by);
        }
    }
}

tool::handle<const float_shape> float_shape::make(view& v, element& e, const gool::rect& margin_box) {
    const style& s = e.used_style();
    if (!s.rare.is_set() || margin_box.is_empty()) return nullptr;
    const rare_box_style& rare = *s.rare;
    const bool has_image = rare.shape_image.is_set();
    if (!has_image && !rare.shape_outside.is_defined() && !rare.shape_box.is_set()) return nullptr;
    tool::handle<float_shape> made = new float_shape;
    made->area_ = margin_box;
    // At most 16384 rows are kept; a higher float has no shape below them.
    made->rows_.resize(size_t(std::min(margin_box.height(), 1 << 14)));
    // Where the content box stands in the margin box: 115 less 100 gives 15.
    const gool::point origin = gool::point{e.layout().x, e.layout().y} - margin_box.origin();
    const int code = has_image ? int(clip::content_box) : rare.shape_box.or_default(clip::margin_box);
    const gool::rect box = clip_area(e, code).translated(origin);
    if (!has_image)
        made->add_path(v, e, box.to_rectf(), code, origin);
    else if (gool::image* image = rare.shape_image.image())
        made->add_image(e, *image, box, rare.shape_image_threshold.or_default());
    if (rare.shape_margin.is_defined())
        made->widen(pixels(v, e, rare.shape_margin, margin_box.width(), margin_box.height()).x());
    return made;
}

// Heights and results are in the root's coordinates, with the bottom exclusive. Where it returns
// false, left and right are untouched.
bool float_shape::get_reach(int top, int bottom, int& left, int& right) const {
    row all;
    for (int y = std::max(top - area_.top, 0); y < std::min(bottom - area_.top, int(rows_.size())); ++y) {
        const row& r = rows_[size_t(y)];
        if (!r.is_empty()) all.include(r.left, r.right);
    }
    if (all.is_empty()) return false;
    // Never out of the margin box.
    left = area_.left + std::max(0, int(std::lround(all.left)));
    right = std::min(area_.right, area_.left + int(std::lround(all.right)));
    return true;
}

}  // namespace html
