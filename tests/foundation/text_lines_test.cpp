#include "foundation/text_lines.h"

#include <gtest/gtest.h>

namespace {

using tool::wchars;

TEST(TextLines, EndAtAnyBreak) {
    wchars text(u"a\r\nb\rc\n\nd"), line;
    std::u16string all;
    while (next_line(text, line)) (all += line.view()) += u'|';
    EXPECT_EQ(all, u"a|b|c||d|");
}

TEST(TextLines, LongTextsComeInPieces) {
    std::u16string line_text(50'000, u'x');
    wchars text(line_text), piece;
    std::vector<size_t> lengths;
    for (bool ends = true; next_line_capped(text, piece, ends); lengths.push_back(piece.length())) EXPECT_FALSE(ends);
    EXPECT_EQ(lengths, (std::vector<size_t>{24'000, 24'000, 2'000}));

    std::u16string sentences(40'000, u'x');
    sentences[30'000] = u'.';
    text = wchars(sentences);
    ASSERT_TRUE(next_text_chunk(text, piece));
    EXPECT_EQ(piece.length(), 30'001u);
    ASSERT_TRUE(next_text_chunk(text, piece));
    EXPECT_TRUE(text.is_empty());
}

}  // namespace
