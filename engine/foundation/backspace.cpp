/*
 * Goes through the code points of a sign and answers its whole length if one of them marks an
 * emoji or flag, otherwise the length of the last code point.
 */
#include "foundation/backspace.h"

#include "foundation/text_convert.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

namespace tool {

int length_to_erase(wchars sign) {
    constexpr UChar32 keycap = 0x20E3;
    const int length = int(sign.length());
    UChar32 last = 0;
    for (int i = 0; i < length;) {
        U16_NEXT(sign.data(), i, length, last);
        const bool belongs_together = last == keycap || u_hasBinaryProperty(last, UCHAR_VARIATION_SELECTOR) ||
                                      u_hasBinaryProperty(last, UCHAR_REGIONAL_INDICATOR) ||
                                      u_hasBinaryProperty(last, UCHAR_EXTENDED_PICTOGRAPHIC);
        if (belongs_together) return length;
    }
    // For "e" with a combining accent this is 1, and the "e" stays.
    return length ? U16_LENGTH(last) : 0;
}

}  // namespace tool
