// The fonts that styles ask for, and the words known in them.
#pragma once

#include "layout/text/known_words.h"
#include "style/computed_style.h"

#include "include/core/SkFontMetrics.h"

namespace html {

struct text_font {
    tool::ustring family;  // as in style sheets
    SkFontStyle face;
    font_features features;
    SkFont font;  // of the first family that there is
    SkFontMetrics metrics;
    int known_as = 0;  // among the fonts of the words
};

class text_fonts {
public:
    static text_fonts& of_thread();

    // Between two texts: what is out of date, and with it the numbers of all fonts.
    void forget_old();
    const text_font& find(const style&, float size);
    known_words& words() { return words_; }

private:
    std::vector<text_font> fonts_;
    known_words words_;
    int generation_ = -1;
    size_t last_ = 0;
};

}  // namespace html
