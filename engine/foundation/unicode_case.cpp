/*
 * Answers for characters from 0x80 on with ICU's tables, after the header's inline functions have
 * dealt with ASCII.
 */
#include "foundation/unicode_case.h"

#include <unicode/uchar.h>

namespace tool::uchar {

char32_t to_upper_beyond_ascii(char32_t c) {
    switch (u_charType(c)) {
        case U_UPPERCASE_LETTER: return c;
        // ǆ (U+01C6) becomes ǅ (U+01C5) here, and Ǆ (U+01C4) only when asked again.
        case U_LOWERCASE_LETTER: return u_totitle(c);
        default: return u_toupper(c);
    }
}

char32_t to_lower_beyond_ascii(char32_t c) { return u_charType(c) == U_LOWERCASE_LETTER ? c : u_tolower(c); }

bool is_space_beyond_ascii(char32_t c) { return u_isUWhiteSpace(c); }
bool is_letter_or_digit_beyond_ascii(char32_t c) { return u_isalnum(c); }

}  // namespace tool::uchar
