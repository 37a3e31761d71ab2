// Draws text with the colours of the moment. Text styles hold ink numbers in place of colours, so that a new colour
// needs neither shaping nor new lines.
#pragma once

#include "include/core/SkBlurTypes.h"
#include "include/core/SkCanvas.h"
#include "include/core/SkMaskFilter.h"
#include "modules/skparagraph/include/ParagraphPainter.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace html {

class text_painter final : public skia::textlayout::ParagraphPainter {
public:
    text_painter(SkCanvas& canvas, std::span<const SkColor> inks) : canvas_(canvas), inks_(inks) {}

    // Where the library takes nothing but a colour, the number stands in its bits; opaque, so that it is drawn at all.
    static SkColor as_color(int ink) { return 0xFF000000 | unsigned(ink); }

    void drawTextBlob(const sk_sp<SkTextBlob>& blob, SkScalar x, SkScalar y, const SkPaintOrID& paint) override {
        if (blob) canvas_.drawTextBlob(blob, x, y, paint_of(paint));
        baseline_ = std::round(y + canvas_.getTotalMatrix().getTranslateY());
    }
    void drawTextShadow(const sk_sp<SkTextBlob>& blob, SkScalar x, SkScalar y, SkColor ink, SkScalar sigma) override {
        if (!blob) return;
        SkPaint paint = paint_of(int(ink & 0xFFFFFF));
        if (sigma > 0) paint.setMaskFilter(SkMaskFilter::MakeBlur(kNormal_SkBlurStyle, sigma, false));
        canvas_.drawTextBlob(blob, x, y, paint);
    }
    void drawRect(const SkRect& r, const SkPaintOrID& paint) override { canvas_.drawRect(r, paint_of(paint)); }
    void drawFilledRect(const SkRect& r, const DecorationStyle& style) override {
        SkPaint paint = paint_of(style);
        paint.setStroke(false);
        canvas_.drawRect(on_whole_pixels(r), paint);
    }
    void drawPath(const SkPath& path, const DecorationStyle& style) override {
        canvas_.drawPath(path, paint_of(style));
    }
    void drawLine(SkScalar x0, SkScalar y0, SkScalar x1, SkScalar y1, const DecorationStyle& style) override {
        canvas_.drawLine(x0, y0, x1, y1, paint_of(style));
    }
    void clipRect(const SkRect& r) override { canvas_.clipRect(r); }
    void translate(SkScalar dx, SkScalar dy) override { canvas_.translate(dx, dy); }
    void save() override { canvas_.save(); }
    void restore() override { canvas_.restore(); }

private:
    // Lines under and through text are as sharp as the text, and don't touch its feet. They are drawn after the text.
    SkRect on_whole_pixels(const SkRect& r) const {
        const SkMatrix matrix = canvas_.getTotalMatrix();
        if (!matrix.isTranslate()) return r;
        const SkScalar dy = matrix.getTranslateY();
        const bool is_at_feet = std::abs(r.centerY() + dy - baseline_) < std::max(2.f, 2.5f * r.height());
        const SkScalar top = is_at_feet ? baseline_ + 1 : std::round(r.top() + dy);
        return SkRect::MakeXYWH(r.left(), top - dy, r.width(), std::max(1.f, std::round(r.height())));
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
    std::span<const SkColor> inks_;
    SkScalar baseline_ = 0;  // of the text drawn last, in device pixels
};

}  // namespace html
