#include "layout/text/line_breaks.h"
#include "graphics/skia/paragraph_fonts.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using all_flags = skia_private::TArray<SkUnicode::CodeUnitFlags, true>;

// The library has the last word: whatever is answered without it must be its own answer.
TEST(LineBreaks, AreThoseOfTheLibrary) {
    std::vector<std::string> texts = {"Plain words, in a sentence.",
                                      "It's a (well-known) \"old\" one: 3.14, isn't it?",
                                      "two\nlines\n",
                                      " a  b ",
                                      "x -1 -y a- b",
                                      "\n\n",
                                      "a.b,c:d;e 1,000 #1 a=b"};
    const size_t known = texts.size();
    std::mt19937 random(1);
    constexpr std::string_view characters = "aaabZ09 ..,:;!?'\"()-_=\n";
    for (int i = 0; i < 3000; ++i) {
        std::string text(1 + random() % 12, ' ');
        for (char& c : text) c = characters[random() % characters.size()];
        texts.push_back(text);
    }
    size_t answered = 0;
    for (size_t i = 0; i < texts.size(); ++i) {
        all_flags own, expected;
        if (!html::find_simple_line_breaks(texts[i], own)) {
            EXPECT_GE(i, known) << texts[i];
            continue;
        }
        ++answered;
        std::string copy = texts[i];
        xskia::unicode_service()->computeCodeUnitFlags(copy.data(), int(copy.size()), false, &expected);
        ASSERT_EQ(own.size(), expected.size());
        for (int at = 0; at < own.size(); ++at)
            ASSERT_EQ(int(own[at]), int(expected[at])) << testing::PrintToString(texts[i]) << " at " << at;
    }
    EXPECT_GT(answered, texts.size() / 4);
}

}  // namespace
