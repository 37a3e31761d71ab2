/*
 * Turns bytes into base64 text and back, three bytes to four digits. Both directions use the same
 * row of digits, the decoder through a table made from it at compile time.
 */
#include "foundation/base64.h"

#include <array>

namespace tool {

namespace {

constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int line_length = 80;
constexpr size_t bytes_per_line = line_length / 4 * 3;

constexpr auto values = [] {
    std::array<signed char, 256> table;
    // Marks the characters that aren't digits, which the decoder skips.
    table.fill(-1);
    for (size_t i = 0; i < digits.size(); ++i) table[byte(digits[i])] = static_cast<signed char>(i);
    return table;
}();

}  // namespace

string base64_encode(bytes data) {
    string result;
    // The exact length, line breaks included: 61 bytes give 84 characters and one break. A full
    // last line has a break too.
    result.set_length(int((data.size() + 2) / 3 * 4 + data.size() / bytes_per_line), false);
    char* out = result.mutable_chars();
    for (size_t i = 0; i < data.size(); i += 3) {
        size_t count = std::min(data.size() - i, size_t(3));
        uint32_t group = uint32_t(data[i]) << 16;
        if (count > 1) group |= uint32_t(data[i + 1]) << 8;
        if (count > 2) group |= data[i + 2];
        // A last group of one byte gives two digits and "==", one of two bytes three digits and
        // "=".
        for (size_t digit = 0; digit < 4; ++digit)
            *out++ = digit <= count ? digits[group >> (18 - 6 * digit) & 63] : '=';
        if (count == 3 && (i + 3) % bytes_per_line == 0) *out++ = '\n';
    }
    return result;
}

array<byte> base64_decode(chars text) {
    array<byte> result;
    result.reserve(int(text.size() / 4 * 3 + 3));
    uint32_t group = 0;
    int bits = 0;
    for (char c : text) {
        int value = values[byte(c)];
        if (value < 0) continue;
        group = group << 6 | uint32_t(value);
        bits += 6;
        // The cast cuts off bits already used. Fewer than 8 bits left at the end are dropped, so
        // "=" needs no care.
        if (bits >= 8) result.push(byte(group >> (bits -= 8)));
    }
    return result;
}

}  // namespace tool
