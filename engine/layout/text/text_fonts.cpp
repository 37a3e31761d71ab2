/*
 * Turns a style and a size into a ready font, and keeps it for the next text that asks for the
 * same. The number in known_as comes from words_, so forget_old() has to drop fonts and words
 * together. A reference from find() lasts only until the list grows or is cleared, so it must not
 * be kept across another call.
 */
#include "layout/text/text_fonts.h"

#include "graphics/skia/font_pool.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/text/text_styles.h"

namespace html {

text_fonts& text_fonts::of_thread() {
    static thread_local text_fonts fonts;
    return fonts;
}

void text_fonts::forget_old() {
    // Styles that change all the time, such as growing text, ask for ever new ones.
    constexpr size_t most_fonts = 500;
    const int generation = xskia::assets().generation();
    if (generation_ == generation && !words_.has_many() && fonts_.size() <= most_fonts) return;
    generation_ = generation;
    fonts_.clear();
    words_.forget();
}

const text_font& text_fonts::find(const style& s, float size) {
    const SkFontStyle face = font_style_of(s);
    const bool subpixel = has_subpixel_text(s);
    const font_features features = font_features_of(s);
    auto fits = [&](const text_font& f) {
        return f.font.getSize() == size && f.face == face && f.font.isSubpixel() == subpixel &&
               f.features == features && f.family == s.font_family;
    };
    if (last_ < fonts_.size() && fits(fonts_[last_])) return fonts_[last_];
    // Without a match last_ is the old size, which is the index of the font appended below: with 3
    // fonts it is 3, and the next call tries that one first.
    last_ = size_t(std::find_if(fonts_.begin(), fonts_.end(), fits) - fonts_.begin());
    if (last_ < fonts_.size()) return fonts_[last_];

    text_font added{s.font_family, face, features, SkFont(xskia::find_typeface(s.font_family, face), size), {}, 0};
    added.font.setEdging(SkFont::Edging::kSubpixelAntiAlias);
    added.font.setHinting(skia::textlayout::TextStyle().getFontHinting());
    added.font.setSubpixel(subpixel);
    added.font.getMetrics(&added.metrics);
    added.known_as = words_.number_of(added.font, features);
    return fonts_.emplace_back(std::move(added));
}

}  // namespace html
