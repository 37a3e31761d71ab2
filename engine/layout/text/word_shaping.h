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

struct font_feature {
    uint32_t name;  // of four letters
    int value;
    bool operator==(const font_feature&) const = default;
};
using font_features = tool::array<font_feature>;

// Knows one font at one size. The words run from left to right, and their characters take one unit each.
class word_shaper {
public:
    // Shares what another one knows of the same typeface.
    explicit word_shaper(const SkFont&, const font_features& = {}, const word_shaper* relative = nullptr);
    const SkFont& font() const { return font_; }
    const font_features& features() const { return features_; }

    // Appends the glyphs, and answers how wide they are.
    float shape(std::u16string_view word, tool::array<word_glyph>& out) const;

private:
    SkFont font_;
    font_features features_;
    std::shared_ptr<hb_font_t> typeface_, sized_;
    std::shared_ptr<hb_buffer_t> buffer_;
};

}  // namespace html
