/*
 * Splits a text into stretches that can each be written with one text style. find_end looks for
 * the end of a stretch and notes in is_other_ whether it needs a font other than the first; style
 * answers for that stretch, so it is asked before the next find_end. The font in other_ is tried
 * again first when the next one is needed.
 */
#include "layout/text/letter_fonts.h"

#include "graphics/skia/paragraph_fonts.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

namespace html {

namespace {

// Signs that belong to the letter before them.
bool is_attached(char32_t c) { return U_GET_GC_MASK(UChar32(c)) & (U_GC_M_MASK | U_GC_CF_MASK); }

std::vector<sk_sp<SkTypeface>> find_fonts(const skia::textlayout::TextStyle& s, const std::vector<SkString>& families) {
    return xskia::paragraph_fonts()->findTypefaces(families, s.getFontStyle(), s.getFontArguments());
}

}  // namespace

letter_fonts::letter_fonts(const skia::textlayout::TextStyle& s)
    : style_(s), own_(find_fonts(s, s.getFontFamilies())) {}

bool letter_fonts::lacks(char32_t c) const {
    constexpr char32_t first_rare = 0x250;
    // Without a font of its own nothing counts as lacking, nor do digits and spaces, for which
    // u_isalpha is false.
    return c >= first_rare && !own_.empty() && u_isalpha(UChar32(c)) && !own_[0]->unicharToGlyph(SkUnichar(c));
}

// One that can be asked for by its name, and has a space.
bool letter_fonts::find_other(char32_t c) {
    auto has_it = [c](const sk_sp<SkTypeface>& f) { return f && f->unicharToGlyph(SkUnichar(c)); };
    if (has_it(other_)) return true;
    const auto own = std::ranges::find_if(own_, has_it);
    other_ = own != own_.end() ? *own
                               : xskia::paragraph_fonts()->defaultFallback(SkUnichar(c), style_.getFontFamilies(),
                                                                           style_.getFontStyle(), style_.getLocale(),
                                                                           style_.getFontArguments());
    if (!has_it(other_) || !other_->unicharToGlyph(' ')) return other_ = nullptr, false;
    SkString name;
    other_->getFamilyName(&name);
    const auto named = find_fonts(style_, {name});
    // The style can only pass on a family name, so the name must lead back to the very same
    // typeface.
    if (named.empty() || named[0]->uniqueID() != other_->uniqueID()) other_ = nullptr;
    return other_ != nullptr;
}

size_t letter_fonts::find_end(std::u16string_view text, size_t at) {
    is_other_ = false;
    size_t end = at;
    for (size_t next = at; next < text.size();) {
        const size_t start = next;
        char32_t c;
        U16_NEXT(text, next, text.size(), c);
        const bool is_lacking = lacks(c);
        // Only the first letter picks the font. Where none is found, the whole rest is one stretch
        // in the own style.
        if (start == at && is_lacking && !(is_other_ = find_other(c))) return text.size();
        if (!is_other_) {
            if (is_lacking && start != at) return start;
        } else if (is_attached(c) || (is_lacking && other_->unicharToGlyph(SkUnichar(c)))) {
            // Spaces don't move the end, so those behind the last word stay outside: with X for a
            // lacking letter, "XX X a" ends at 4.
            end = next;
        } else if (c != ' ') {
            return end;
        }
    }
    return is_other_ ? end : text.size();
}

const skia::textlayout::TextStyle& letter_fonts::style() {
    if (!is_other_) return style_;
    for (const auto& [font, style] : other_styles_) {
        if (font == other_->uniqueID()) return style;
    }
    // A forward_list doesn't move its elements, so references given out before stay valid.
    skia::textlayout::TextStyle& s = other_styles_.emplace_front(other_->uniqueID(), style_).second;
    SkString name;
    other_->getFamilyName(&name);
    std::vector<SkString> families = style_.getFontFamilies();
    families.insert(families.begin(), name);
    s.setFontFamilies(std::move(families));
    return s;
}

}  // namespace html
