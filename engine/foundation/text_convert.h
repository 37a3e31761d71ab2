// Text between encodings, and numbers out of text.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace tool {

namespace utf8 {

void encode_codepoint(char32_t, array<byte>& out);
void encode(wchars, array<byte>& out, bool with_bom = false);
string from_wchars(wchars);

// Appends the UTF-16 form. Whatever is no character of UTF-8 (also overlong forms) becomes U+FFFD once for each
// bad sequence, and what breaks a sequence off is read again. Answers whether all was well; a strict call stops
// at the first that isn't. A byte-order mark at the start of an empty target disappears.
bool decode(bytes, array<char16_t>& out, bool strict = false);
ustring to_wide_string(bytes);
ustring to_wide_string(chars);

// The next character of a UTF-8 text, which isn't empty; U+FFFD for a bad sequence.
char32_t pop_codepoint(bytes& text, bool* malformed = nullptr);

}  // namespace utf8

// ASCII widened unit by unit.
ustring widen_ascii(std::string_view);

// With references for the characters that mean something in markup, and for control characters.
ustring xml_escape(wchars);

// Numbers at the front of a text, which is advanced past them. False, with the text untouched but for white space,
// when there is none or it exceeds the type, so that a caller may read a float instead.
// Radix 0 takes it from the text: 0x…, 0… or decimal.
bool parse_int(wchars& text, int& out, int radix = 10);
bool parse_uint(wchars& text, uint32_t& out, int radix = 10);
bool parse_int64(wchars& text, int64_t& out, int radix = 10);
bool parse_uint64(wchars& text, uint64_t& out, int radix = 10);
bool parse_int(chars& text, int& out, int radix = 10);
bool parse_decimal(chars& text, int& out);

// Rounded once. Beyond the type's range: zero or an infinity with the number's sign.
bool parse_double(wchars& text, double& out);
bool parse_double(chars& text, double& out);

// The integer that a text begins with, 0 when there is none.
int to_int(wchars text, int radix = 0);

}  // namespace tool
