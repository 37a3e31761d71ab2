// Draws text with the colours of the moment. Text styles hold ink numbers in place of colours, so that a new colour
// needs neither shaping nor new lines.
#pragma once

#include "foundation/patience.h"
#include "graphics/skia/ready_letters.h"
#include "layout/text/searchable_text.h"
#include "layout/text/text_inks.h"
#include "layout/text/wide_shadows.h"

#include "include/core/SkBlurTypes.h"
#include "include/core/SkCanvas.h"
#include "include/core/SkMaskFilter.h"
#include "include/core/SkPathBuilder.h"
#include "modules/skparagraph/include/ParagraphPainter.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace html {

class text_painter final : public skia::textlayout::ParagraphPainter {
public:
    // Draws a line of text, which has its baseline there.
    text_painter(SkCanvas& canvas, std::span<const SkColor> inks, std::span<const text_inks::measure> measures,
                 float baseline, bool is_printed, xskia::ready_letters& letters)
        : canvas_(canvas),
          letters_(letters),
          is_printed_(is_printed),
          inks_(inks),
          measures_(measures),
          baseline_(canvas.getTotalMatrix().mapPoint({0, baseline})) {}

    // Where the library takes nothing but a colour, the number stands in its bits; opaque, so that it is drawn at all.
    static SkColor as_color(int ink) { return 0xFF000000 | unsigned(ink); }

    void drawTextBlob(const sk_sp<SkTextBlob>& blob, SkScalar x, SkScalar y, const SkPaintOrID& paint) override {
        if (blob && !letters_.draw(canvas_, *blob, {x, y}, paint_of(paint)))
            canvas_.drawTextBlob(blob, x, y, paint_of(paint));
        const PaintID* ink = std::get_if<PaintID>(&paint);
        if (const text_inks::measure* line = blob && ink ? measure_of(*ink) : nullptr; line && line->pixels > 0) {
            SkPaint around = paint_of(*ink + 1);
            around.setStroke(true);
            around.setStrokeWidth(line->pixels);
            draw_once_more(blob, x, y, around);
        }
    }
    void drawTextShadow(const sk_sp<SkTextBlob>& blob, SkScalar x, SkScalar y, SkColor ink, SkScalar sigma) override {
        if (!blob || tool::patience::is_over_for_page()) return;
        SkPaint paint = paint_of(int(ink & 0xFFFFFF));
        if (is_wide_shadow(*blob, sigma)) return draw_wide_shadow(canvas_, *blob, {x, y}, paint, sigma);
        if (sigma > 0) paint.setMaskFilter(SkMaskFilter::MakeBlur(kNormal_SkBlurStyle, sigma, false));
        draw_once_more(blob, x, y, paint);
    }
    // A background, which is as high as the font and lies in the middle of its line.
    void drawRect(const SkRect& r, const SkPaintOrID& paint) override {
        const PaintID* ink = std::get_if<PaintID>(&paint);
        const text_inks::measure* own = ink ? measure_of(*ink) : nullptr;
        const SkScalar height = own ? own->pixels : r.height();
        const SkScalar top = own ? std::round(r.centerY() - height / 2) : r.top();
        canvas_.drawRect(SkRect::MakeXYWH(r.left(), top, r.width(), height), paint_of(paint));
    }
    void drawFilledRect(const SkRect& own, const DecorationStyle& style) override {
        SkPaint paint = paint_of(style);
        paint.setStroke(false);
        const int ink = int(style.skPaint().getColor() & 0xFFFFFF);
        const bool has_place = measure_of(ink);
        // Letters from another font, as emoji, don't make the line thicker or thinner.
        const bool goes_on = std::exchange(line_ink_, ink) == ink && std::abs(own.left() - line_.right()) < 1;
        const SkScalar height = goes_on ? line_.height() : own.height();
        const SkRect r = SkRect::MakeXYWH(own.left(), own.centerY() - height / 2, own.width(), height);
        // The second of two lines goes with the first.
        const bool is_second = r.left() == line_.left() && r.right() == line_.right() && r.top() > line_.top();
        if (!is_second) line_shift_ = shift_of(r.centerY(), style);
        line_ = r;
        canvas_.drawRect(on_whole_pixels(r.makeOffset(0, line_shift_), has_place), paint);
    }
    void drawPath(const SkPath& path, const DecorationStyle& style) override {
        const SkRect& r = path.getBounds();
        const bool is_wave = r.height() > 0;
        SkPaint paint = paint_of(style);
        if (is_wave) paint.setStrokeWidth(std::max<SkScalar>(1.5f, paint.getStrokeWidth()));
        const SkPath line = is_wave ? wave(r, paint.getStrokeWidth()) : path;
        canvas_.drawPath(line.makeOffset(0, shift_of(r.centerY(), style)), paint);
    }
    void drawLine(SkScalar x0, SkScalar y0, SkScalar x1, SkScalar y1, const DecorationStyle& style) override {
        const SkScalar shift = shift_of(y0, style);
        canvas_.drawLine(x0, y0 + shift, x1, y1 + shift, paint_of(style));
    }
    void clipRect(const SkRect& r) override { canvas_.clipRect(r); }
    void translate(SkScalar dx, SkScalar dy) override { canvas_.translate(dx, dy); }
    void save() override { canvas_.save(); }
    void restore() override { canvas_.restore(); }

private:
    void draw_once_more(const sk_sp<SkTextBlob>& blob, SkScalar x, SkScalar y, const SkPaint& paint) {
        if (is_printed_)
            canvas_.drawPath(shape_of(*blob).makeOffset(x, y), paint);
        else
            canvas_.drawTextBlob(blob, x, y, paint);
    }
    const text_inks::measure* measure_of(int ink) const {
        for (const text_inks::measure& m : measures_) {
            if (m.ink == ink) return &m;
        }
        return nullptr;
    }
    // Of the line, in the coordinates of the moment, which the library moves from one stretch to the next. Text that is
    // neither scaled nor turned stands on whole pixels.
    SkScalar baseline() const {
        const SkMatrix now = canvas_.getTotalMatrix();
        if (now.isTranslate()) return std::round(baseline_.y()) - now.getTranslateY();
        SkMatrix back;
        return now.invert(&back) ? back.mapPoint(baseline_).y() : 0;
    }
    // How far the middle of an underline has to go, where it has a place of its own.
    SkScalar shift_of(SkScalar middle, const DecorationStyle& style) const {
        const text_inks::measure* place = measure_of(int(style.skPaint().getColor() & 0xFFFFFF));
        if (!place) return 0;
        const SkScalar natural = middle - baseline();
        const bool is_underline = natural > place->text_shift;
        return is_underline ? place->pixels + style.getStrokeWidth() / 2 - natural : 0;
    }
    // High enough to be seen as one under small text, too; the library's own is as high as its line is thick.
    static SkPath wave(const SkRect& along, SkScalar thickness) {
        const SkScalar y = along.centerY() + thickness, bend = 3 * thickness;
        const int count = std::max(1, int(std::lround(along.width() / (4 * thickness))));
        const SkScalar length = along.width() / SkScalar(count);
        SkPathBuilder path;
        path.moveTo(along.left(), y);
        for (int i = 0; i < count; ++i) {
            const SkScalar x = along.left() + length * SkScalar(i), middle = x + length / 2;
            path.cubicTo({middle, y + bend}, {middle, y - bend}, {x + length, y});
        }
        return path.detach();
    }
    // Lines under and through text are as sharp as the text, and don't touch its feet, unless they are told where to
    // stand. They are drawn after the text.
    SkRect on_whole_pixels(const SkRect& r, bool has_place) const {
        const SkMatrix matrix = canvas_.getTotalMatrix();
        if (!matrix.isTranslate()) return r;
        const SkScalar dy = matrix.getTranslateY(), feet = baseline();
        const bool is_at_feet = !has_place && r.centerY() > feet - std::max(2.f, 2.5f * r.height());
        const SkScalar top = is_at_feet ? feet + 1 : std::round(r.top() + dy) - dy;
        return SkRect::MakeXYWH(r.left(), top, r.width(), std::max(1.f, std::round(r.height())));
    }
    SkPaint paint_of(int ink) const {
        SkPaint paint;
        paint.setAntiAlias(true);
        paint.setColor(size_t(ink) < inks_.size() ? inks_[size_t(ink)] : SK_ColorBLACK);
        return paint;
    }
    SkPaint paint_of(const SkPaintOrID& paint) const {
        const PaintID* ink = std::get_if<PaintID>(&paint);
        return ink ? paint_of(*ink) : std::get<SkPaint>(paint);
    }
    SkPaint paint_of(const DecorationStyle& style) const {
        SkPaint paint = style.skPaint();
        paint.setColor(paint_of(int(paint.getColor() & 0xFFFFFF)).getColor());
        return paint;
    }

    SkCanvas& canvas_;
    xskia::ready_letters& letters_;
    const bool is_printed_;
    std::span<const SkColor> inks_;
    std::span<const text_inks::measure> measures_;
    const SkPoint baseline_;             // in device pixels
    SkRect line_ = SkRect::MakeEmpty();  // at the text, drawn last
    SkScalar line_shift_ = 0;
    int line_ink_ = -1;
};

}  // namespace html
