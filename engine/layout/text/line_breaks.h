// Where a line of text may end, for the text that most pages are made of.
#pragma once

#include "foundation/text.h"

#include <string_view>
#include <vector>

namespace html {

// Writes where a new line may begin, without the start and the end of the text. False, with nothing promised about the
// places, where the rules are not as simple as words between spaces: then the Unicode library has to be asked.
bool find_simple_line_breaks(std::u16string_view text, std::vector<int>& places);

// How strict "line-break" wants to be, beside "auto" and "anywhere".
struct line_strictness {
    enum : int { loose = 2, normal = 3, strict = 4 };
};
// As that library says, by the habits of a language.
void find_line_breaks(std::u16string_view text, tool::wchars language, int line_break, std::vector<int>& places);
// Whether the paragraph library, which knows neither languages nor "line-break", would break the text elsewhere.
bool has_breaks_of_language(std::u16string_view text, int line_break);
// Whether both sides of such a place belong to one word, where "word-break: keep-all" keeps those together.
bool is_between_letters(std::u16string_view text, size_t place);
// Browsers keep addresses and paths whole.
inline bool is_in_path(std::u16string_view text, size_t place) {
    const char16_t behind = place < text.size() ? text[place] : u' ';
    const bool is_letter = (behind >= '0' && behind <= '9') || ((behind | 0x20) >= 'a' && (behind | 0x20) <= 'z');
    return place && text[place - 1] == '/' && is_letter;
}
// Whether "word-break: break-all" may end a line there, within a word: not between a letter and the marks behind it.
bool may_divide_word(std::u16string_view text, size_t place);

}  // namespace html
