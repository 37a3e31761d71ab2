/*
 * Goes through a text once and blanks out what would make shaping it too expensive: the signs from
 * the hundredth on that are joined to one letter, and what follows after too many changes of
 * direction. Counts and the last character live on between calls, so a letter or a run that is
 * spread over several texts is still seen as one. Texts must therefore come in their order.
 */
#include "layout/text/endless_letters.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace html {

namespace {

int kind_of(char32_t c) { return u_getIntPropertyValue(UChar32(c), UCHAR_GRAPHEME_CLUSTER_BREAK); }

bool belongs_to(char32_t before, char32_t c) {
    const int kind = kind_of(c), kind_before = kind_of(before);
    switch (kind) {
        case U_GCB_EXTEND:
        case U_GCB_ZWJ:
        case U_GCB_SPACING_MARK: return true;
        case U_GCB_CONTROL: return false;
        case U_GCB_V:
        case U_GCB_T: return u_hasBinaryProperty(UChar32(before), UCHAR_ALPHABETIC);  // of a Korean syllable
    }
    constexpr int joins_next = 9;  // between the consonants of Indian scripts
    return kind_before == U_GCB_ZWJ || kind_before == U_GCB_PREPEND || kind_before == U_GCB_L ||
           u_getCombiningClass(UChar32(before)) == joins_next;
}

}  // namespace

void endless_letters::follow_direction(char32_t c) {
    const UCharDirection own = u_charDirection(UChar32(c));
    const bool runs_left = own == U_RIGHT_TO_LEFT || own == U_RIGHT_TO_LEFT_ARABIC;
    // Digits, spaces and other characters without a strong direction never count as a turn.
    if (runs_left == runs_left_ || (!runs_left && own != U_LEFT_TO_RIGHT)) return;
    runs_left_ = runs_left;
    ++turns_;
}

std::u16string_view endless_letters::cut(std::u16string_view text) {
    constexpr char32_t first_mark = 0x300, first_to_left = 0x590;
    constexpr char16_t shows_nothing = 0x2060;
    constexpr int longest = 100;
    bool is_changed = false;
    for (size_t i = 0, end; i < text.size(); i = end) {
        end = i;
        char32_t c;
        U16_NEXT(text, end, text.size(), c);
        length_ = c >= first_mark && belongs_to(before_, c) ? length_ + 1 : 0;
        before_ = c;
        if (runs_left_ || c >= first_to_left) follow_direction(c);
        // The count is 0 at the letter itself, so 99 marks stay and the hundredth is replaced.
        // Spaces and control characters are kept even then.
        if ((length_ < longest && turns_ < most_turns) || c <= ' ') continue;
        if (!is_changed) text_ = text;
        is_changed = true;
        // Both units of a surrogate pair are filled, so that positions stay the same.
        std::fill(text_.begin() + std::ptrdiff_t(i), text_.begin() + std::ptrdiff_t(end), shows_nothing);
    }
    return is_changed ? text_ : text;
}

}  // namespace html
