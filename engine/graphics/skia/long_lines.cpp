#include "graphics/skia/long_lines.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkPaint.h"
#include "include/core/SkPathBuilder.h"

#include <algorithm>

namespace xskia {

namespace {

constexpr size_t piece = 32;

// Between one and two pixels wide, as lines of one are at 125 %, a thousand points take Skia fifty times as long as
// otherwise. The time grows with the square of their number.
bool is_slow(const SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    if (paint.getStyle() != SkPaint::kStroke_Style || path.points().size() < 2 * piece) return false;
    const float width = paint.getStrokeWidth() * canvas.getTotalMatrix().mapRadius(1);
    const bool is_plain = paint.isAntiAlias() && paint.getAlpha() == 0xFF && paint.isSrcOver() && !paint.getShader() &&
                          !paint.getPathEffect();
    const bool is_one_line = path.getSegmentMasks() == SkPath::kLine_SegmentMask &&
                             path.verbs().size() == path.points().size() &&
                             std::ranges::count(path.verbs(), SkPathVerb::kMove) == 1;
    return width > 1 && width < 2 && is_plain && is_one_line;
}

}  // namespace

void draw_path(SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    if (!is_slow(canvas, path, paint)) return canvas.drawPath(path, paint);
    // Pieces meet between two points, so that all corners are as they were.
    const SkSpan<const SkPoint> points = path.points();
    SkPoint start = points[0];
    for (size_t i = 1; i < points.size();) {
        SkPathBuilder some;
        some.moveTo(start);
        for (const size_t end = std::min(i + piece, points.size()); i < end; ++i) some.lineTo(points[i]);
        if (i < points.size()) some.lineTo(start = (points[i - 1] + points[i]) * 0.5f);
        canvas.drawPath(some.detach(), paint);
    }
}

}  // namespace xskia
