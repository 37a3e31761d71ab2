// Finds the glyphs of words, by HarfBuzz.
#pragma once

#include "foundation/array.h"

#include "include/core/SkFont.h"
#include "include/core/SkPoint.h"

#include <memory>
#include <string_view>

struct hb_buffer_t;
struct hb_font_t;

namespace html {

struct word_glyph {
    SkGlyphID id;
    uint16_t unit;  // of the word, where its character begins
    float x;        // from the start of the word
    SkPoint offset;
};

// Knows one font at one size. The words run from left to right, and their characters take one unit each.
class word_shaper {
public:
    // Shares what another one knows of the same typeface.
    explicit word_shaper(const SkFont&, const word_shaper* relative = nullptr);

    // Appends the glyphs, and answers how wide they are.
    float shape(std::u16string_view word, tool::array<word_glyph>& out) const;

private:
    std::shared_ptr<hb_font_t> typeface_, font_;
    std::shared_ptr<hb_buffer_t> buffer_;
};

}  // namespace html
