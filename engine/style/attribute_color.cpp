/*
 * Reads trimmed text as a CSS colour first and, where that fails, turns its characters into hex
 * digits and those into red, green and blue.
 */
#include "style/attribute_color.h"

#include "css/css_parser.h"

#include <algorithm>

namespace html {

color_v parse_attribute_color(tool::wchars text) {
    text = text.trim();
    if (const color_v color = parse_color_text(text); color.is_defined() || text.is_empty()) return color;
    if (text[0] == '#') text = text.skip(1);

    // Three parts of equal length, of which the first two digits count that aren't 0 in all of them.
    tool::array<int> digits;
    for (char16_t c : text.sub(0, int(std::min<size_t>(text.length(), 128)))) {
        const int letter = (c | 0x20) - 'a';
        // What is no hex digit counts as 0, so "chucknorris" becomes c00c0000000, gets a twelfth
        // digit and ends as 192, 0, 0.
        digits.push(c >= '0' && c <= '9' ? c - '0' : letter >= 0 && letter < 6 ? letter + 10 : 0);
    }
    while (digits.is_empty() || digits.size() % 3) digits.push(0);
    const int length = digits.size() / 3;
    int start = std::max(0, length - 8);
    while (length - start > 2 && !digits[start] && !digits[length + start] && !digits[2 * length + start]) ++start;
    auto part = [&](int i) {
        const int first = digits[i * length + start];
        // A part of one digit isn't doubled: f gives 15, not 255.
        return uint8_t(length == 1 ? first : first * 16 + digits[i * length + start + 1]);
    };
    return gool::color(part(0), part(1), part(2));
}

}  // namespace html
