// Computed styles in the words of the paragraph library.
#pragma once

#include "layout/baselines.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_inks.h"
#include "layout/text/word_shaping.h"

#include "modules/skparagraph/include/TextStyle.h"

namespace html {

class text_fonts;
class view;

// Of a stretch of text inside a block.
skia::textlayout::TextStyle make_text_style(view&, const element& block, const struct text_look&, text_inks&);

// What of a style takes room.
struct text_measures {
    int font = 0;  // among the known ones
    float spacing = 0, word_spacing = 0;
    bool wraps = true;
    bool breaks_spaces = false;    // which take room at the end of a line as anywhere else
    bool breaks_anywhere = false;  // between any two characters
    bool keeps_words = false;      // also where a language has no spaces
    line_height height;
    layout::line_edge edge = layout::line_edge::none;

    bool operator==(const text_measures&) const = default;
};
bool has_fixed_line_height(const style&);  // not the font's own
text_measures measure_text_style(view&, const element& block, element&, const style&, text_fonts&);
SkFontMetrics font_metrics_of(view&, element&);
int get_own_line_height(view&, element&);  // of a line that only holds the element's own text

// What shows where a word is broken at a soft hyphen.
inline constexpr std::u16string_view hyphen = u"-";
float hyphen_width_of(view&, element&);

SkFontStyle font_style_of(const style&);
font_features font_features_of(const style&);
bool has_subpixel_text(const style&);

// Whether its capitals have to stand in for small ones, which the font hasn't got.
bool makes_small_capitals(view&, const element&, const style&);
// Of a first letter that is a box of its own.
tool::handle<const style> boxed_letter_style(view&, element& block);

line_rules make_line_rules(view&, element& block);
// Of the first line, in a block of that width.
float text_indent_of(view&, element& block, int width);

}  // namespace html
