/*
 * Repeats short strings a thousand times behind an x and checks what cut makes of them. Where
 * letters keep ending, the text comes back unchanged; where the repeats join into one letter
 * without end, its tail turns into U+2060. The length stays the same either way.
 */
#include "layout/text/endless_letters.h"

#include <gtest/gtest.h>

TEST(EndlessLetters, LoseOnlyWhatNobodyReads) {
    const struct {
        const char16_t* repeated;
        bool ends;
    } rows[] = {{u"\u0301", false},
                {u"\u200D", false},
                {u"\U0001F468\u200D", false},
                {u"\u1100", false},
                {u"\u0915\u094D", false},
                {u"e\u0323\u0302", true},
                {u"\uAC00\uAC01", true},
                {u"\u1112\u1161\u11AB", true},
                {u"\u0939\u093F\u0928\u094D\u0926\u0940", true},
                {u"\u0E01\u0E49\u0E33", true},
                {u"\U0001F468\u200D\U0001F469\u200D\U0001F467", true},
                {u"\u0628\u0650\u4E00\U00020000", true}};
    for (const auto& row : rows) {
        std::u16string text = u"x";
        for (int i = 0; i < 1000; ++i) text += row.repeated;
        html::endless_letters letters;
        const std::u16string cut(letters.cut(text));
        EXPECT_EQ(cut.size(), text.size());
        EXPECT_EQ(cut.substr(0, 99), text.substr(0, 99));
        EXPECT_EQ(cut == text, row.ends) << &row - rows;
        EXPECT_EQ(cut.back() == u'\u2060', !row.ends) << &row - rows;
    }
    std::u16string turns;
    for (int i = 0; i < 100'000; ++i) turns += u"\u05D0 a";
    const std::u16string cut(html::endless_letters().cut(turns + u'\n'));
    EXPECT_EQ(cut.substr(0, 9999), turns.substr(0, 9999));
    // Before the cut these three were a space, an a and the line feed: only the a gives way.
    EXPECT_EQ(cut.substr(cut.size() - 3), u" \u2060\n");
}
