/*
 * Reads values out of a text as a format directs. wscanf walks the format: white space and plain
 * characters are matched right there, while a conversion is parsed by read_conversion and carried
 * out by convert on a view no longer than its width. The readers move the front of that view past
 * what they took, and wscanf moves the input by the same distance. An undefined value means
 * failure and ends the scan, with the values found so far as the result.
 */
#include "foundation/text_scan.h"

#include "foundation/text_convert.h"

#include <cmath>

namespace tool {

namespace {

// 99 is above every radix used here, so one comparison with the radix turns away foreign
// characters and digits that are too large.
int digit_of(char16_t c) {
    if (uchar::is_digit(c)) return c - '0';
    char16_t lower = c | 0x20;
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : 99;
}

struct conversion {
    bool is_dropped = false;
    size_t width = SIZE_MAX;
    char16_t kind = 0;
    wchars set;  // what stands between the brackets
};

// Takes what follows the percent sign.
conversion read_conversion(wchars& format) {
    conversion c;
    if (format.starts_with(u"*")) c.is_dropped = format.pop_front();
    if (!format.is_empty() && uchar::is_digit(format[0])) {
        uint32_t width = 0;
        if (parse_uint(format, width)) c.width = width;
    }
    while (!format.is_empty() && wchars(u"hlL").contains(format[0])) format.pop_front();
    c.kind = format.pop_front();
    if (c.kind == '[') {
        // A bracket at the beginning belongs to the set.
        size_t length = format.starts_with(u"^") ? 1 : 0;
        if (length < format.length() && format[length] == ']') ++length;
        while (length < format.length() && format[length] != ']') ++length;
        c.set = {format.data(), length};
        format = format.skip(length + 1);
    }
    return c;
}

bool is_in_set(wchars set, char16_t c) {
    bool is_negated = set.starts_with(u"^"), found = false;
    if (is_negated) set.pop_front();
    for (size_t i = 0; i < set.length() && !found; ++i) {
        // A hyphen makes a range only between two characters in rising order: "a-z" is one, while
        // in "a-" or "z-a" each character stands for itself.
        bool is_range = i + 2 < set.length() && set[i + 1] == '-' && set[i + 2] >= set[i];
        found = is_range ? c >= set[i] && c <= set[i + 2] : c == set[i];
        if (is_range) i += 2;
    }
    return found != is_negated;
}

// Each of these takes what fits off the front of the text, and answers undefined when nothing does.

value read_integer(wchars& text, int radix) {  // 0: as the prefix says
    // Works on a copy, so that a sign without digits leaves the text where it was.
    wchars rest = text;
    bool is_negative = rest.starts_with(u"-");
    if (is_negative || rest.starts_with(u"+")) rest.pop_front();
    // The prefix counts only with a hexadecimal digit behind it: by %i "0x1f" gives 31, but "0xg"
    // gives 0 and leaves "xg".
    bool has_prefix = rest.length() > 2 && rest[0] == '0' && (rest[1] | 0x20) == 'x' && digit_of(rest[2]) < 16;
    if (has_prefix && (radix == 0 || radix == 16))
        rest = rest.skip(2), radix = 16;
    else if (radix == 0)
        radix = rest.starts_with(u"0") ? 8 : 10;
    if (rest.is_empty() || digit_of(rest[0]) >= radix) return {};
    // Summed as a double, so that many digits cost precision instead of overflowing; what is
    // beyond INT32_MAX in size stays a double.
    double n = 0;
    while (!rest.is_empty() && digit_of(rest[0]) < radix) n = n * radix + digit_of(rest.pop_front());
    text = rest;
    if (is_negative) n = -n;
    return std::abs(n) <= INT32_MAX ? value(int(n)) : value(n);
}

value read_float(wchars& text, bool may_be_integer) {
    size_t at = 0;
    auto skip_digits = [&] {
        size_t start = at;
        while (at < text.length() && uchar::is_digit(text[at])) ++at;
        return at - start;
    };
    auto is_at = [&](char16_t a, char16_t b) { return at < text.length() && (text[at] == a || text[at] == b); };
    if (is_at('-', '+')) ++at;
    size_t digits = skip_digits();
    bool is_integer = true;
    if (is_at('.', '.')) {
        ++at;
        digits += skip_digits();
        is_integer = false;
    }
    // Digits on one side of the point will do, as in ".5" and "5.", but not the point alone.
    if (!digits) return {};
    if (is_at('e', 'E')) {
        ++at;
        if (is_at('-', '+')) ++at;
        // An exponent without digits spoils the whole number: "1e" isn't read as 1.
        if (!skip_digits()) return {};
        is_integer = false;
    }
    wchars token(text.data(), at);
    text = text.skip(at);
    if (is_integer && may_be_integer) return read_integer(token, 10);
    if (token.starts_with(u"+")) token.pop_front();
    double n = 0;
    parse_double(token, n);
    return n;
}

template <class Belongs>
value read_characters(wchars& text, Belongs&& belongs) {
    size_t length = 0;
    while (length < text.length() && belongs(text[length])) ++length;
    wchars read(text.data(), length);
    text = text.skip(length);
    return length ? value(read) : value();
}

value convert(const conversion& c, wchars& text) {
    switch (c.kind) {
        case 'd':
        case 'u': return read_integer(text, 10);
        case 'i': return read_integer(text, 0);
        case 'o': return read_integer(text, 8);
        case 'b': return read_integer(text, 2);
        case 'x':
        case 'X': return read_integer(text, 16);
        case 'e':
        case 'E':
        case 'f':
        case 'g':
        case 'G': return read_float(text, false);
        case 'N': return read_float(text, true);
        case 's': return read_characters(text, [](char16_t ch) { return !uchar::is_space(ch); });
        case 'c': return read_characters(text, [](char16_t) { return true; });
        case '[': return read_characters(text, [&](char16_t ch) { return is_in_set(c.set, ch); });
        default: return {};
    }
}

}  // namespace

array<value> wscanf(wchars& input, wchars format) {
    array<value> found;
    const char16_t* start = input.data();
    while (!format.is_empty()) {
        char16_t c = format.pop_front();
        if (uchar::is_space(c)) {
            input = input.trim_left();
            continue;
        }
        if (c != '%' || format.starts_with(u"%")) {
            if (c == '%') format.pop_front();
            if (input.is_empty() || input[0] != c) break;
            input.pop_front();
            continue;
        }
        conversion wanted = read_conversion(format);
        if (wanted.kind == 'n') {
            // Counts from where the input began, skipped white space included, and takes nothing.
            if (!wanted.is_dropped) found.push(int(input.data() - start));
            continue;
        }
        if (wanted.kind == 'c' && wanted.width == SIZE_MAX) wanted.width = 1;
        // %c and %[ take white space as it comes; the others skip it first, and it stays skipped
        // even if they then fail.
        if (wanted.kind != 'c' && wanted.kind != '[') input = input.trim_left();
        // Nothing beyond the width is looked at.
        wchars text(input.data(), std::min(wanted.width, input.length()));
        // By "%2d" the text "1234" gives 12 and leaves "34".
        value read = convert(wanted, text);
        if (read.is_undefined()) break;
        input = input.skip(size_t(text.data() - input.data()));
        if (!wanted.is_dropped) found.push(std::move(read));
    }
    return found;
}

}  // namespace tool
