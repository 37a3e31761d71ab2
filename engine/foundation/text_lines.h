// Cutting text into lines and pieces.
#pragma once

#include "foundation/text.h"

namespace tool {

// The halves of a character beyond U+FFFF, between which no text is cut.
constexpr bool is_high_surrogate(char16_t c) { return c >= 0xD800 && c < 0xDC00; }
constexpr bool is_low_surrogate(char16_t c) { return c >= 0xDC00 && c < 0xE000; }

// As one character, or as the halves of one.
inline void append_codepoint(std::u16string& text, char32_t c) {
    if (c > 0xFFFF) text += char16_t(0xD7C0 + (c >> 10));
    text += char16_t(c > 0xFFFF ? 0xDC00 + (c & 0x3FF) : c);
}

// Each call answers the next piece and advances the text behind it; false when there is none left.
// A line ends at CR, LF or both together, which belong to no line.
bool next_line(wchars& text, wchars& line);
// A line longer than 24,000 characters comes in several calls. Tells whether a line end follows anywhere.
bool next_line_capped(wchars& text, wchars& line, bool& ends);
// Up to 32,767 characters, and no more than the last full stop among them, unless that is the first.
bool next_text_chunk(wchars& text, wchars& chunk);

}  // namespace tool
