/*
 * Tells from Unicode's joining types whether a letter connects to the text before it.
 */
#include "layout/text/joined_letters.h"

#include <unicode/uchar.h>

namespace html {

static int joining_type(char16_t c) { return u_getIntPropertyValue(c, UCHAR_JOINING_TYPE); }

bool joins_letter(std::u16string_view before, char16_t next) {
    constexpr char16_t first = 0x600;  // nothing joins below
    if (next < first || before.empty() || before.back() < first) return false;
    // A right-joining letter connects only to the one before it, a left-joining one only to the
    // next.
    if (const int type = joining_type(next); type != U_JT_DUAL_JOINING && type != U_JT_RIGHT_JOINING) return false;
    // Vowels stand above the letters that join.
    while (!before.empty() && joining_type(before.back()) == U_JT_TRANSPARENT) before.remove_suffix(1);
    if (before.empty()) return false;
    // Beh before alef joins; alef before beh doesn't, since alef is right-joining.
    const int type = joining_type(before.back());
    return type == U_JT_DUAL_JOINING || type == U_JT_LEFT_JOINING;
}

}  // namespace html
