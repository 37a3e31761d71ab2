/*
 * Wraps a Skia font and measures it once, when it is made.
 */
#include "graphics/skia/skia_font.h"

#include "include/core/SkFontMetrics.h"

namespace xskia {

// description_ is declared before sk_font_, so its size is already set here.
font::font(gool::font_description description, sk_sp<SkTypeface> typeface)
    : description_(std::move(description)), sk_font_(std::move(typeface), description_.size) {
    sk_font_.setEdging(SkFont::Edging::kSubpixelAntiAlias);
    sk_font_.setSubpixel(true);
    SkFontMetrics m;
    // Skia measures upwards as negative, so an ascent of -11.6 gives trunc(12.1), which is 12.
    sk_font_.getMetrics(&m);
    // Whole pixels, so that lines and carets stand on them.
    if (m.fLeading > 0)
        metrics_ = {std::floor(0.5f - m.fTop), std::ceil(m.fBottom + 0.5f), m.fLeading, std::ceil(m.fXHeight)};
    else
        metrics_ = {std::trunc(0.5f - m.fAscent), std::trunc(m.fDescent + 0.5f), 0, std::trunc(m.fXHeight + 0.5f)};
}

float font::glyph_advance(int glyph) const { return sk_font_.getWidth(SkGlyphID(glyph)); }

}  // namespace xskia
