// Lines, boxes and paths: with the brushes of the state, or with a colour of their own.
#include "graphics/skia/long_lines.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_drawing.h"
#include "graphics/skia/skia_path.h"

#include "include/core/SkPathBuilder.h"
#include "include/core/SkRRect.h"
#include "include/core/SkShader.h"
#include "include/effects/SkDashPathEffect.h"

namespace xskia {

namespace {

SkPaint color_paint(gool::argb color, bool smooth) {
    SkPaint paint;
    paint.setColor(to_sk(color));
    paint.setAntiAlias(smooth);
    return paint;
}

SkPaint stroke_paint(gool::argb color, float width, bool smooth) {
    SkPaint paint = color_paint(color, smooth);
    paint.setStyle(SkPaint::kStroke_Style);
    // Zero is Skia's hairline, one pixel wide at whatever scale; a negative width becomes it too.
    paint.setStrokeWidth(std::max(width, 0.0f));
    return paint;
}

}  // namespace

// Unless the brush is an image, sets the paint up once and then only repeats whether there is
// something to draw. It lasts until is_ready is cleared, so a change of the state has no effect on
// the paint before that.
bool graphics::prepare(ready_paint& p, const paint_source& source) {
    // The pixels of an image may change between two shapes.
    if (p.is_ready && !(source.brush && source.brush->get_kind() == gool::brush::kind::image)) return p.paints;
    p.is_ready = true;
    p.paint.setAntiAlias(state_.antialiasing);
    p.paint.setBlendMode(shape_blending());
    // A source with neither colour nor brush gives false, and the shape is left out.
    if (source.color == gool::argb::none)
        return p.paints = source.brush && apply_brush(*source.brush, *this, sampling(), state_.opacity, p.paint);
    apply_color(source.color, state_.opacity, p.paint);
    return p.paints = true;
}

bool graphics::prepare_stroke() {
    // These have to be set before prepare() raises is_ready. An image brush makes prepare() run
    // its course again, but the stroke settings stay in the paint.
    if (!stroke_.is_ready) {
        stroke_.paint.setStyle(SkPaint::kStroke_Style);
        stroke_.paint.setStrokeWidth(state_.stroke_width);
        stroke_.paint.setStrokeMiter(state_.miter_limit);
        stroke_.paint.setStrokeCap(state_.cap);
        stroke_.paint.setStrokeJoin(state_.join);
        stroke_.paint.setPathEffect(state_.dashes);
    }
    return prepare(stroke_, state_.stroke);
}

template <class Draw>
void graphics::paint_shape(gool::paint_mode mode, Draw&& draw) {
    blend([&] {
        // The stroke comes second, so its inner half lies over the fill.
        if (fills(mode) && prepare(fill_, state_.fill)) draw(fill_.paint);
        if (strokes(mode) && prepare_stroke()) draw(stroke_.paint);
    });
}

void graphics::line(float x1, float y1, float x2, float y2) {
    paint_shape(gool::paint_mode::stroke, [&](const SkPaint& p) { canvas().drawLine(x1, y1, x2, y2, p); });
}
void graphics::rectangle(const gool::rectf& r, gool::paint_mode mode) {
    paint_shape(mode, [&, box = to_sk(r.to_rectf())](const SkPaint& p) { canvas().drawRect(box, p); });
}
void graphics::ellipse(float cx, float cy, float rx, float ry, gool::paint_mode mode) {
    paint_shape(mode, [&](const SkPaint& p) { canvas().drawOval({cx - rx, cy - ry, cx + rx, cy + ry}, p); });
}
void graphics::polygon(tool::slice<gool::pointf> points, gool::paint_mode mode) {
    if (points.is_empty()) return;
    SkPathBuilder builder;
    builder.moveTo(to_sk(points[0]));
    for (gool::pointf p : points.skip(1)) builder.lineTo(to_sk(p));
    // Closing gives the stroke a side and a corner between the last point and the first.
    SkPath shape = builder.close().detach();
    paint_shape(mode, [&](const SkPaint& p) { canvas().drawPath(shape, p); });
}
void graphics::draw_path(const gool::path& shape, gool::paint_mode mode) {
    paint_shape(mode, [&](const SkPaint& p) { xskia::draw_path(canvas(), sk_path(shape), p); });
}

// Skia fills what doesn't fit in 16 bits as a path, which takes much longer.
SkRect graphics::cut_to_clip(const SkRect& r) const {
    constexpr float far = 16'000;
    // Only what exceeds the limit is cut: a box 100,000 wide over a clip of 800 becomes about 800
    // wide, one of 15,000 from 0 stays whole.
    if (is_recorded_ || SkRect::MakeLTRB(-far, -far, far, far).contains(r)) return r;
    SkRect seen = canvas_->getLocalClipBounds();
    return seen.intersect(r) ? seen : SkRect::MakeEmpty();
}

// A line that is drawn smaller than it is may lie between two rows of pixels.
static bool may_vanish(const SkMatrix& m, const gool::rect& r) {
    // One unit at a scale of 0.5 covers half a pixel; without smoothing it could miss the centres
    // of the pixels.
    return float(r.width()) * std::abs(m.getScaleX()) < 1 || float(r.height()) * std::abs(m.getScaleY()) < 1;
}

void graphics::fill_rect(gool::argb color, const gool::rect& r) {
    const bool is_smooth = is_turned() || may_vanish(canvas_->getTotalMatrix(), r);
    const SkRect box = cut_to_clip(to_sk(r));
    // A box goes into waiting_ only with hard edges; where add() refuses it, or nothing collects,
    // it is drawn at once.
    if (is_smooth || !waiting_ || !waiting_->add(color, box)) canvas().drawRect(box, color_paint(color, is_smooth));
}
void graphics::fill_rect(const gool::brush& brush, const gool::rect& r) {
    SkPaint paint;
    paint.setAntiAlias(is_turned());
    // The opacity is 1 and not that of the state, unlike the shapes that go through prepare().
    if (apply_brush(brush, *this, sampling(), 1, paint)) canvas().drawRect(to_sk(r), paint);
}
void graphics::fill_rounded_rect(gool::argb color, const gool::rect& r, gool::size radii) {
    canvas().drawRRect(SkRRect::MakeRectXY(to_sk(r), float(radii.width), float(radii.height)),
                       color_paint(color, false));
}
void graphics::fill_path(gool::argb color, const gool::path& p) {
    // Curves and slopes are smoothed here whatever state_.antialiasing says.
    canvas().drawPath(sk_path(p), color_paint(color, true));
}
void graphics::fill_path(const gool::brush& brush, const gool::path& p) {
    SkPaint paint;
    paint.setAntiAlias(true);
    if (apply_brush(brush, *this, sampling(), 1, paint)) canvas().drawPath(sk_path(p), paint);
}
void graphics::stroke_path(gool::argb color, const gool::path& p, float width) {
    canvas().drawPath(sk_path(p), stroke_paint(color, width, true));
}
void graphics::line(gool::argb color, gool::pointf from, gool::pointf to, float width) {
    // As a hairline, a line of one pixel lies in the pixels of its coordinates and not between two rows.
    canvas().drawLine(to_sk(from), to_sk(to), stroke_paint(color, width > 1 ? width : 0, false));
}

void graphics::draw_dashed_line(gool::argb color, SkPoint from, SkPoint to, int thickness, int dash, int period,
                                float phase) {
    if (!gool::color(color).alpha() || period <= 0) return;
    SkPaint paint = stroke_paint(color, float(thickness), true);
    // Caps reach half the thickness beyond both ends of a dash.
    paint.setStrokeCap(thickness == 1 ? SkPaint::kSquare_Cap : SkPaint::kRound_Cap);
    // A thickness of 3, a dash of 9 and a period of 12 give 6 on and 6 off; the caps make it 9 and
    // 3 again. A dash of 1 gives 0 on, which leaves a dot of 3, and the gap of 11 stays.
    const float intervals[] = {float(std::max(0, dash - thickness)), float(period - dash + thickness)};
    paint.setPathEffect(SkDashPathEffect::Make(intervals, phase));
    canvas().drawLine(from, to, paint);
}
// How far the first dash has come. Half a pixel more, and dots of one pixel would be a grey line.
static float dash_phase(int length, int period, int offset) {
    // The division is of whole numbers, so the phase is whole too: a length of 100 and a period of
    // 6 give 16, then 8, plus the offset.
    return period > 0 ? float(length / period / 2 + gool::or_zero(offset)) : 0;
}

void graphics::draw_dashed_hline(gool::argb color, const gool::rect& r, int dash, int period, int offset) {
    const int thickness = std::abs(r.height());
    // The line runs along the middle, and its ends draw in by as much to leave room for the caps:
    // with a height of 4, a box from 0 to 100 gets a line from 2 to 98.
    const float middle = float(thickness) / 2, y = float(r.top) + middle;
    draw_dashed_line(color, {float(r.left) + middle, y}, {float(r.right) - middle, y}, thickness, dash, period,
                     dash_phase(std::abs(r.width()), period, offset));
}
void graphics::draw_dashed_vline(gool::argb color, const gool::rect& r, int dash, int period, int offset) {
    // Here the width is the thickness and the height the length that sets the phase.
    const int thickness = std::abs(r.width());
    const float middle = float(thickness) / 2, x = float(r.left) + middle;
    draw_dashed_line(color, {x, float(r.top) + middle}, {x, float(r.bottom) - middle}, thickness, dash, period,
                     dash_phase(std::abs(r.height()), period, offset));
}

}  // namespace xskia
