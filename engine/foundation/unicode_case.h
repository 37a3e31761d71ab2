// Characters one by one: case mapping, letters and white space. ASCII is answered without a table.
#pragma once

namespace tool::uchar {

char32_t to_upper_beyond_ascii(char32_t);
char32_t to_lower_beyond_ascii(char32_t);
bool is_space_beyond_ascii(char32_t);
bool is_letter_or_digit_beyond_ascii(char32_t);

// A lower-case letter's title-case form, a title-case letter's upper-case form; other characters unchanged.
constexpr char32_t to_upper(char32_t c) {
    if (c < 0x80) return c >= 'a' && c <= 'z' ? c - 32 : c;
    return to_upper_beyond_ascii(c);
}
constexpr char32_t to_lower(char32_t c) {
    if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
    return to_lower_beyond_ascii(c);
}

// Unicode's white space, the no-break space included.
constexpr bool is_space(char32_t c) {
    if (c < 0x80) return c == ' ' || (c >= 9 && c <= 13);
    return is_space_beyond_ascii(c);
}

constexpr bool is_digit(char32_t c) { return c >= '0' && c <= '9'; }
constexpr bool is_letter_or_digit(char32_t c) {
    if (c < 0x80) return is_digit(c) || ((c | 32) >= 'a' && (c | 32) <= 'z');
    return is_letter_or_digit_beyond_ascii(c);
}

}  // namespace tool::uchar
