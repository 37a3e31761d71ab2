// A font on a typeface of the system, of a style sheet or of the host.
#pragma once

#include "graphics/font.h"

#include "include/core/SkFont.h"

namespace xskia {

class font final : public tool::resource_x<font, gool::font> {
public:
    font(gool::font_description, sk_sp<SkTypeface>);

    const gool::font_description& description() const override { return description_; }
    const metrics& get_metrics() const override { return metrics_; }
    int glyph_of(char32_t c) const override { return sk_font_.unicharToGlyph(SkUnichar(c)); }
    float glyph_advance(int glyph) const override;
    const SkFont& sk_font() const { return sk_font_; }

private:
    const gool::font_description description_;
    SkFont sk_font_;
    metrics metrics_;
};

}  // namespace xskia
