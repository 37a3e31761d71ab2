#include "graphics/skia/long_lines.h"

#include "foundation/patience.h"
#include "graphics/skia/path_segment.h"

#include "include/core/SkBlender.h"
#include "include/core/SkCanvas.h"
#include "include/core/SkMatrix.h"
#include "include/core/SkPaint.h"
#include "include/core/SkPathEffect.h"
#include "include/core/SkShader.h"
#include "include/core/SkStrokeRec.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace xskia {

namespace {

constexpr size_t piece = 32;

bool is_plain(const SkPaint& paint) { return paint.getAlpha() == 0xFF && paint.isSrcOver() && !paint.getShader(); }

// Between one and two pixels wide, as lines of one are at 125 %, a thousand points take Skia fifty times as long as
// otherwise. The time grows with the square of their number.
bool is_slow(const SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    if (paint.getStyle() != SkPaint::kStroke_Style || path.points().size() < 2 * piece) return false;
    const float width = paint.getStrokeWidth() * canvas.getTotalMatrix().mapRadius(1);
    const bool is_one_line = path.getSegmentMasks() == SkPath::kLine_SegmentMask &&
                             path.verbs().size() == path.points().size() &&
                             std::ranges::count(path.verbs(), SkPathVerb::kMove) == 1;
    return width > 1 && width < 2 && paint.isAntiAlias() && is_plain(paint) && !paint.getPathEffect() && is_one_line;
}

void draw_line(SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    // Pieces meet between two points, so that all corners are as they were.
    const SkSpan<const SkPoint> points = path.points();
    SkPoint start = points[0];
    for (size_t i = 1; i < points.size() && !tool::patience::is_over();) {
        SkPathBuilder some;
        some.moveTo(start);
        for (const size_t end = std::min(i + piece, points.size()); i < end; ++i) some.lineTo(points[i]);
        if (i < points.size()) some.lineTo(start = (points[i - 1] + points[i]) * 0.5f);
        canvas.drawPath(some.detach(), paint);
    }
}

// ---- Tangles: the time grows with the square of the lines that one row of pixels crosses

bool is_tangle(const SkPath& path, float stroke_width) { return lines_in_row(path, stroke_width) > 300; }

// Strokes a path a few lines at a time.
class tangle_drawing {
public:
    tangle_drawing(SkCanvas& canvas, const SkPaint& paint) : canvas_(canvas), paint_(paint), cut_(paint) {
        cut_.setStrokeCap(SkPaint::kButt_Cap);
    }

    void draw(const SkPath& path) {
        SkPathIter all = path.iter();
        while (const auto next = all.next()) {
            if (tool::patience::is_over()) return;
            if (next->fVerb == SkPathVerb::kMove) draw_contour(false);
            if (next->fVerb != SkPathVerb::kMove) contour_.emplace_back(*next);
            if (next->fVerb == SkPathVerb::kClose) draw_contour(true);
        }
        draw_contour(false);
        draw_short_ones();
    }

private:
    void draw_contour(bool is_closed) {
        const size_t count = contour_.size();
        if (count > piece)
            draw_long_one(is_closed);
        else if (count) {
            short_ones_.moveTo(contour_[0].points[0]);
            for (const segment& s : contour_) s.add_to(short_ones_);
            if (is_closed) short_ones_.close();
            if ((in_short_ones_ += count) >= piece) draw_short_ones();
        }
        contour_.clear();
    }

    void draw_short_ones() {
        canvas_.drawPath(short_ones_.detach(), paint_);
        in_short_ones_ = 0;
    }

    // Each piece begins with the last line of the one before, so that all corners are as they were. Where it closes,
    // that is the first line.
    void draw_long_one(bool is_closed) {
        const size_t count = contour_.size(), end = count + is_closed;
        for (size_t i = 0; i < end && !tool::patience::is_over(); i += piece) {
            const size_t first = i ? i - 1 : 0;
            SkPathBuilder some;
            some.moveTo(contour_[first].points[0]);
            for (size_t k = first; k < std::min(i + piece, end); ++k) contour_[k % count].add_to(some);
            canvas_.drawPath(some.detach(), cut_);
        }
        if (is_closed || paint_.getStrokeCap() == SkPaint::kButt_Cap) return;
        for (const SkPoint& at : {contour_.front().points[0], contour_.back().end()}) {
            SkPathBuilder dot;
            dot.moveTo(at).lineTo(at);
            canvas_.drawPath(dot.detach(), paint_);
        }
    }

    SkCanvas& canvas_;
    const SkPaint& paint_;
    SkPaint cut_;  // for pieces whose ends lie within the line
    std::vector<segment> contour_;
    SkPathBuilder short_ones_;
    size_t in_short_ones_ = 0;
};

void draw_tangle(SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    if (is_plain(paint)) return tangle_drawing(canvas, paint).draw(path);
    // Where pieces lie above each other, nothing shows through them.
    SkPaint layer;
    layer.setBlender(paint.refBlender());
    const SkAutoCanvasRestore restore(&canvas, false);
    canvas.saveLayer(nullptr, &layer);
    SkPaint shape = paint;
    shape.setShader(nullptr);
    shape.setColor(SK_ColorBLACK);
    shape.setBlendMode(SkBlendMode::kSrcOver);
    tangle_drawing(canvas, shape).draw(path);
    SkPaint ink = paint;
    ink.setStyle(SkPaint::kFill_Style);
    ink.setBlendMode(SkBlendMode::kSrcIn);
    canvas.drawPaint(ink);
}

}  // namespace

float lines_in_row(const SkPath& path, float stroke_width) {
    constexpr size_t simple = 100;
    const float height = path.getBounds().height() + stroke_width;
    if (path.points().size() < simple || height <= 0) return 0;
    float heights = 0;
    SkPathIter all = path.iter();
    while (const auto s = all.next()) {
        const auto [top, bottom] = std::ranges::minmax(s->fPoints, {}, &SkPoint::fY);
        heights += bottom.fY - top.fY + stroke_width;
    }
    return heights / height;
}

bool takes_too_long(const SkPath& path) {
    constexpr size_t most = 3000;  // some tenths of a second
    return path.points().size() > most && tool::patience::has_end() && lines_in_row(path, 0) > float(most);
}

void draw_path(SkCanvas& canvas, const SkPath& path, const SkPaint& paint) {
    if (paint.getStyle() != SkPaint::kStroke_Style) return takes_too_long(path) ? void() : canvas.drawPath(path, paint);
    if (is_slow(canvas, path, paint)) return draw_line(canvas, path, paint);
    if (!paint.getPathEffect())
        return is_tangle(path, paint.getStrokeWidth()) ? draw_tangle(canvas, path, paint)
                                                       : canvas.drawPath(path, paint);
    // How many there are is known once they are made, and as finely measured as the canvas would.
    const SkMatrix matrix = canvas.getTotalMatrix();
    const float scale =
        std::max(std::hypot(matrix.getScaleX(), matrix.getSkewY()), std::hypot(matrix.getSkewX(), matrix.getScaleY()));
    SkPathBuilder dashes;
    SkStrokeRec stroke(paint, scale > 0 && std::isfinite(scale) ? scale : 1);
    const SkRect seen = canvas.getLocalClipBounds();
    SkPaint plain = paint;
    plain.setPathEffect(nullptr);
    // Where there would be millions, Skia draws the whole line.
    if (!paint.getPathEffect()->filterPath(&dashes, path, &stroke, &seen, matrix))
        return draw_path(canvas, path, plain);
    const SkPath dashed = dashes.detach();
    if (!is_tangle(dashed, paint.getStrokeWidth())) return canvas.drawPath(path, paint);
    stroke.applyToPaint(&plain);
    draw_tangle(canvas, dashed, plain);
}

}  // namespace xskia
