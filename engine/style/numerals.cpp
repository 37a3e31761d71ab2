/*
 * Writes a number as the built-in list types show it. to_numeral picks the form by type; the
 * upper-case kinds are made from the lower-case text, and a type without a case of its own gets
 * plain decimal digits.
 */
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "style/numerals.h"
#include "style/style_codes.h"

namespace html {

// An underscore stands for the line over a numeral that multiplies it by a thousand.
tool::ustring to_roman(int n) {
    // The highest digit counts millions and has no signs for five or ten, so 3999999 is the
    // largest number that can be written.
    constexpr int first_without = 4'000'000;
    if (n <= 0) return {};
    if (n >= first_without) return u"???";
    struct digit {
        int value;
        const char16_t *one, *five, *ten;
    };
    constexpr digit digits[] = {{1000000, u"m_", u"", u""}, {100000, u"c_", u"d_", u"m_"}, {10000, u"x_", u"l_", u"c_"},
                                {1000, u"m", u"v_", u"x_"}, {100, u"c", u"d", u"m"},       {10, u"x", u"l", u"c"},
                                {1, u"i", u"v", u"x"}};
    // Each digit's pattern of ones, fives and tens.
    constexpr const char* patterns[] = {"", "1", "11", "111", "15", "5", "51", "511", "5111", "1t"};
    tool::ustring text;
    for (const digit& d : digits) {
        // For 1994 the digits 1, 9, 9 and 4 select "1", "1t", "1t" and "15", which makes m, cm, xc
        // and iv.
        for (const char* p = patterns[n / d.value % 10]; *p; ++p)
            text.append(*p == '1' ? d.one : *p == '5' ? d.five : d.ten);
    }
    return text;
}

tool::ustring to_letters(int n) {
    tool::ustring text;
    // Letters have no zero, so each step counts from n - 1: 26 is "z", and 28 gives "b", then "a"
    // in front of it.
    for (; n > 0; n = (n - 1) / 26) {
        const char16_t letter = char16_t('a' + (n - 1) % 26);
        text = tool::ustring(&letter, 1) + text;
    }
    return text;
}

// Greek letters have one more sigma than the alphabet needs.
static tool::ustring to_greek(int n) {
    constexpr int letters = 24, behind_rho = 17;
    tool::ustring text;
    for (; n > 0; n = (n - 1) / letters) {
        const int at = (n - 1) % letters;
        // U+03C2, the final sigma, lies between rho and sigma and is skipped from index 17 on.
        const char16_t letter = char16_t(u'\u03B1' + at + (at >= behind_rho));
        text = tool::ustring(&letter, 1) + text;
    }
    return text;
}

tool::ustring to_numeral(int type, int n) {
    auto upper = [](tool::ustring text) {
        for (int i = 0; i < text.length(); ++i)
            text.mutable_chars()[i] = char16_t(tool::uchar::to_upper(text[size_t(i)]));
        return text;
    };
    const bool starts_at_one = (type >= list_style_type::lower_roman && type <= list_style_type::upper_alpha) ||
                               type == list_style_type::lower_greek;
    // Roman and letter forms begin at 1, so 0 and negative numbers are shown as decimals instead
    // of as nothing.
    if (starts_at_one && n < 1) type = list_style_type::decimal;
    switch (type) {
        case list_style_type::none: return {};
        case list_style_type::disc: return u"\u2022";
        case list_style_type::circle: return u"\u25E6";
        case list_style_type::square: return u"\u25AA";
        case list_style_type::lower_roman: return to_roman(n);
        case list_style_type::upper_roman: return upper(to_roman(n));
        case list_style_type::lower_alpha: return to_letters(n);
        case list_style_type::upper_alpha: return upper(to_letters(n));
        case list_style_type::lower_greek: return to_greek(n);
        // The sign is written apart because it would count towards the width: -5 becomes "-05".
        case list_style_type::leading_zero: return tool::wformat(n < 0 ? "-%02d" : "%02d", std::abs(n));
        default: return tool::wformat("%d", n);
    }
}

}  // namespace html
