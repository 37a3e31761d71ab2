#include "foundation/text_convert.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace tool {
namespace utf8 {

void encode_codepoint(char32_t c, array<byte>& out) {
    auto tail = [&](int shift) { out.push(byte(0x80 | (c >> shift & 0x3F))); };
    if (c < 0x80) {
        out.push(byte(c));
    } else if (c < 0x800) {
        out.push(byte(0xC0 | c >> 6));
        tail(0);
    } else if (c < 0x10000) {
        out.push(byte(0xE0 | c >> 12));
        tail(6), tail(0);
    } else if (c < 0x200000) {
        out.push(byte(0xF0 | c >> 18));
        tail(12), tail(6), tail(0);
    }
}

// Most text is ASCII for the most part: whole runs are copied. Answers whether there was one.
template <class From, class To>
static bool copy_ascii(slice<From>& text, array<To>& out) {
    size_t length = 0;
    while (length < text.length() && text[length] < 0x80) ++length;
    int before = out.size();
    out.resize(before + int(length));
    std::copy_n(text.begin(), length, out.begin() + before);
    text = text.skip(length);
    return length;
}

// Names and most other texts are ASCII, and need no buffer in between.
template <class From, class To>
static bool convert_ascii(slice<From> text, string_t<To>& out) {
    if (!std::all_of(text.begin(), text.end(), [](From c) { return c < 0x80; })) return false;
    if (out.set_length(int(text.length()), false)) std::copy(text.begin(), text.end(), out.mutable_chars());
    return true;
}

void encode(wchars text, array<byte>& out, bool with_bom) {
    out.reserve(out.size() + int(text.length()) + 3);
    if (with_bom) encode_codepoint(0xFEFF, out);
    while (!text.is_empty()) {
        if (!copy_ascii(text, out)) encode_codepoint(text.pop_codepoint(), out);
    }
}

string from_wchars(wchars text) {
    string ascii;
    if (convert_ascii(text, ascii)) return ascii;
    array<byte> out;
    encode(text, out);
    return string(reinterpret_cast<const char*>(out.data()), size_t(out.size()));
}

char32_t pop_codepoint(bytes& text, bool* malformed) {
    byte lead = text.pop_front();
    if (lead < 0x80) return lead;
    int length = lead >= 0xC2 && lead < 0xE0   ? 2
                 : lead >= 0xE0 && lead < 0xF0 ? 3
                 : lead >= 0xF0 && lead < 0xF5 ? 4
                                               : 0;
    char32_t c = lead & (0x7F >> length);
    // The second byte rules out overlong forms and what lies beyond Unicode. Surrogates pass: they are written too.
    byte least = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80, most = lead == 0xF4 ? 0x8F : 0xBF;
    for (int left = length - 1; left > 0; --left, least = 0x80, most = 0xBF) {
        if (text.is_empty() || text.front() < least || text.front() > most) {
            length = 0;
            break;
        }
        c = c << 6 | (text.pop_front() & 0x3F);
    }
    if (length) return c;
    if (malformed) *malformed = true;
    return 0xFFFD;
}

bool decode(bytes text, array<char16_t>& out, bool strict) {
    bool starts_empty = out.is_empty(), malformed = false;
    out.reserve(out.size() + int(text.length()));
    while (!text.is_empty()) {
        if (copy_ascii(text, out)) continue;
        char32_t c = pop_codepoint(text, &malformed);
        if (malformed && strict) return false;
        if (c == 0xFEFF && starts_empty && out.is_empty()) {
            starts_empty = false;
        } else if (c < 0x10000) {
            out.push(char16_t(c));
        } else {
            out.push(char16_t(0xD800 + ((c - 0x10000) >> 10)));
            out.push(char16_t(0xDC00 + (c & 0x3FF)));
        }
    }
    return !malformed;
}

ustring to_wide_string(bytes text) {
    ustring ascii;
    if (convert_ascii(text, ascii)) return ascii;
    array<char16_t> out;
    decode(text, out);
    return ustring(out.to_slice());
}

ustring to_wide_string(chars text) {
    return to_wide_string(bytes(reinterpret_cast<const byte*>(text.data()), text.length()));
}

}  // namespace utf8

ustring widen_ascii(std::string_view text) {
    ustring out;
    if (out.set_length(int(text.size()), false)) std::copy(text.begin(), text.end(), out.mutable_chars());
    return out;
}

ustring xml_escape(wchars text) {
    constexpr std::string_view special = "\"&'<>";
    constexpr std::string_view references[] = {"&quot;", "&amp;", "&apos;", "&lt;", "&gt;"};
    array<char16_t> escaped;
    escaped.reserve(int(text.length()) + 16);
    auto put = [&](std::string_view ascii) {
        for (char c : ascii) escaped.push(char16_t(c));
    };
    for (char16_t c : text) {
        size_t known = c < 0x80 ? special.find(char(c)) : special.npos;
        if (known != special.npos)
            put(references[known]);
        else if (c < 32)
            put("&#" + std::to_string(int(c)) + ";");
        else
            escaped.push(c);
    }
    return ustring(escaped.to_slice());
}

namespace {

int digit_value(char32_t c) {
    if (uchar::is_digit(c)) return int(c - '0');
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? int(c - 'a') + 10 : 99;
}

template <class T>
void skip_space(slice<T>& text) {
    text = text.trim_left();
}

// Digits into the widest type; false when there are none or they don't fit under the limit.
template <class T>
bool scan_digits(slice<T>& text, uint64_t& out, int radix, uint64_t limit) {
    slice<T> rest = text;
    bool any = false;
    auto prefix = [&] {
        return rest.length() > 2 && rest[0] == '0' && (rest[1] | 0x20) == 'x' && digit_value(char32_t(rest[2])) < 16;
    };
    if (radix == 16 || radix == 0) {
        if (prefix()) {
            rest = rest.skip(2);
            radix = 16;
        } else if (radix == 0) {
            radix = !rest.is_empty() && rest[0] == '0' ? 8 : 10;
        }
    }
    uint64_t value = 0;
    while (!rest.is_empty() && digit_value(char32_t(rest.front())) < radix) {
        uint64_t digit = uint64_t(digit_value(char32_t(rest.front())));
        if (value > (limit - digit) / uint64_t(radix)) return false;
        value = value * uint64_t(radix) + digit;
        rest.pop_front();
        any = true;
    }
    if (!any) return false;
    text = rest;
    out = value;
    return true;
}

template <class Int, class T>
bool scan_signed(slice<T>& text, Int& out, int radix) {
    slice<T> rest = text;
    bool negative = !rest.is_empty() && rest.front() == '-';
    if (negative || (!rest.is_empty() && rest.front() == '+')) rest.pop_front();
    skip_space(rest);
    using wide = std::make_unsigned_t<Int>;
    uint64_t most = uint64_t(std::numeric_limits<Int>::max()) + negative;
    // Hexadecimal digits that fill the type keep their bits: 0xFFFFFFFF is −1.
    bool hexadecimal = radix == 16 || (radix == 0 && rest.length() > 2 && rest[0] == '0' && (rest[1] | 0x20) == 'x');
    uint64_t value;
    if (!scan_digits(rest, value, radix, hexadecimal ? uint64_t(std::numeric_limits<wide>::max()) : most)) {
        if (text.is_empty() || uchar::is_space(char32_t(text.front()))) skip_space(text);
        return false;
    }
    text = rest;
    out = Int(negative ? wide(0) - wide(value) : wide(value));
    return true;
}

template <class Int, class T>
bool scan_unsigned(slice<T>& text, Int& out, int radix) {
    skip_space(text);
    uint64_t value;
    if (!scan_digits(text, value, radix, std::numeric_limits<Int>::max())) return false;
    out = Int(value);
    return true;
}

// Of a number that no double can hold: whether it is too small, not too large.
bool is_tiny(std::string_view number) {
    size_t e = number.find('e');
    std::string_view digits = number.substr(0, e);
    int exponent = 0;
    if (e != number.npos) {
        std::string_view power = number.substr(e + 1 + (number[e + 1] == '+'));
        if (std::from_chars(power.data(), power.data() + power.size(), exponent).ec != std::errc())
            return power[0] == '-';
    }
    size_t point = std::min(digits.find('.'), digits.size()), first = digits.find_first_not_of("0.");
    return double(exponent) + double(point) - double(std::min(first, digits.size())) < 0;
}

template <class T>
bool scan_double(slice<T>& text, double& out) {
    slice<T> rest = text.trim_left();
    char buffer[128];
    size_t length = 0;
    std::string longer;  // only for numbers beyond any sense
    auto put = [&](T c) {
        if (length < sizeof buffer && longer.empty()) {
            buffer[length++] = char(c);
        } else {
            if (longer.empty()) longer.assign(buffer, length);
            longer.push_back(char(c));
        }
    };
    bool negative = false, digits = false;
    if (!rest.is_empty() && (rest.front() == '-' || rest.front() == '+')) negative = rest.pop_front() == '-';
    auto take_digits = [&] {
        while (!rest.is_empty() && uchar::is_digit(char32_t(rest.front()))) {
            put(rest.pop_front());
            digits = true;
        }
    };
    take_digits();
    // Two dots are a range, no decimal point.
    if (!rest.is_empty() && rest.front() == '.' && !(rest.length() > 1 && rest[1] == '.')) {
        slice<T> before = rest;
        put(rest.pop_front());
        if (!digits && (rest.is_empty() || !uchar::is_digit(char32_t(rest.front())))) rest = before;
        take_digits();
    }
    if (!digits) return false;
    if (!rest.is_empty() && (rest.front() | 0x20) == 'e') {
        slice<T> exponent = rest.skip(1);
        char sign = '+';
        if (!exponent.is_empty() && (exponent.front() == '-' || exponent.front() == '+'))
            sign = char(exponent.pop_front());
        if (!exponent.is_empty() && uchar::is_digit(char32_t(exponent.front()))) {
            put('e'), put(T(sign));
            rest = exponent;
            take_digits();
        }
    }
    const char* first = longer.empty() ? buffer : longer.data();
    const char* last = first + (longer.empty() ? length : longer.size());
    double value = 0;
    if (std::from_chars(first, last, value).ec == std::errc::result_out_of_range)
        value = is_tiny({first, size_t(last - first)}) ? 0.0 : HUGE_VAL;
    out = negative ? -value : value;
    text = rest;
    return true;
}

}  // namespace

bool parse_int(wchars& text, int& out, int radix) { return scan_signed(text, out, radix); }
bool parse_int(chars& text, int& out, int radix) { return scan_signed(text, out, radix); }
bool parse_int64(wchars& text, int64_t& out, int radix) { return scan_signed(text, out, radix); }
bool parse_uint(wchars& text, uint32_t& out, int radix) { return scan_unsigned(text, out, radix); }
bool parse_uint64(wchars& text, uint64_t& out, int radix) { return scan_unsigned(text, out, radix); }

bool parse_decimal(chars& text, int& out) {
    skip_space(text);
    uint64_t value;
    if (!scan_digits(text, value, 10, std::numeric_limits<int>::max())) return false;
    out = int(value);
    return true;
}

bool parse_double(wchars& text, double& out) { return scan_double(text, out); }
bool parse_double(chars& text, double& out) { return scan_double(text, out); }

int to_int(wchars text, int radix) {
    int value = 0;
    parse_int(text, value, radix);
    return value;
}

}  // namespace tool
