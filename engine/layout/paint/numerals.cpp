#include "foundation/text_format.h"
#include "layout/paint/list_markers.h"

namespace html {

// An underscore stands for the line over a numeral that multiplies it by a thousand.
tool::ustring to_roman(int n) {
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
        for (const char* p = patterns[n / d.value % 10]; *p; ++p)
            text.append(*p == '1' ? d.one : *p == '5' ? d.five : d.ten);
    }
    return text;
}

tool::ustring to_letters(int n) {
    tool::ustring text;
    for (; n > 0; n = (n - 1) / 26) {
        const char16_t letter = char16_t('a' + (n - 1) % 26);
        text = tool::ustring(&letter, 1) + text;
    }
    return text;
}

}  // namespace html
