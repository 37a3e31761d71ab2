// Which letters of a text its first font lacks, and what writes them.
//
// Left to itself, the paragraph library makes a run of each such word and one of each space, and a run takes as much
// memory as a dozen letters. Here the spaces between such words come from the font of the words.
#pragma once

#include "modules/skparagraph/include/TextStyle.h"

#include <forward_list>
#include <string_view>

namespace html {

class letter_fonts {
public:
    explicit letter_fonts(const skia::textlayout::TextStyle&);

    // Up to where the text from here on stays in one font.
    size_t find_end(std::u16string_view text, size_t at);
    // Of the stretch that was found last. It stays.
    const skia::textlayout::TextStyle& style();

private:
    bool lacks(char32_t letter) const;
    bool find_other(char32_t letter);

    const skia::textlayout::TextStyle& style_;
    std::vector<sk_sp<SkTypeface>> own_;
    sk_sp<SkTypeface> other_;
    bool is_other_ = false;  // what writes the stretch
    std::forward_list<std::pair<SkTypefaceID, skia::textlayout::TextStyle>> other_styles_;
};

}  // namespace html
