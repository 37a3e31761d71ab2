/*
 * Checks the line breaks found by the short way against those of the Unicode library, over eight
 * chosen texts and 3000 random ones. The short way may decline a random text but must answer the
 * chosen ones, and each answer has to match exactly.
 */
#include "layout/text/line_breaks.h"
#include "foundation/text_convert.h"
#include "graphics/skia/paragraph_fonts.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Where a line may begin, as the Unicode library has it.
std::vector<int> expected_breaks(std::u16string_view text) {
    const auto lines = xskia::unicode_service()->makeBreakIterator(SkUnicode::BreakType::kLines);
    lines->setText(text.data(), int(text.size()));
    std::vector<int> places;
    // Neither the start nor the end counts as a place: "a b" has breaks at 2 and 3, and 2 is kept.
    for (int at = lines->next(); at < int(text.size()) && !lines->isDone(); at = lines->next()) places.push_back(at);
    return places;
}

// The library has the last word: whatever is answered without it must be its own answer.
TEST(LineBreaks, AreThoseOfTheLibrary) {
    std::vector<std::u16string> texts = {u"Plain words, in a sentence.",
                                         u"It's a (well-known) \"old\" one: 3.14, isn't it?",
                                         u"two\nlines\n",
                                         u" a  b ",
                                         u"x -1 -y a- b",
                                         u"\n\n",
                                         u"a.b,c:d;e 1,000 #1 a=b",
                                         u"Élan – “don’t” © 1996–2026 a—b…"};
    const size_t known = texts.size();
    // The fixed seed repeats the same texts in each run.
    std::mt19937 random(1);
    constexpr std::u16string_view characters = u"aaabZ09  ..,:;!?'\"()[]{}/-_=$%|+\\\n\té→¶“”‘’–—…\u00A0";
    for (int i = 0; i < 3000; ++i) {
        std::u16string text(1 + random() % 12, ' ');
        for (char16_t& c : text) c = characters[random() % characters.size()];
        texts.push_back(text);
    }
    size_t answered = 0;
    for (size_t i = 0; i < texts.size(); ++i) {
        const std::string shown(tool::utf8::from_wchars(texts[i]).view());
        std::vector<int> own;
        if (!html::find_simple_line_breaks(texts[i], own)) {
            // Declining is allowed from index `known` on, where the random texts begin.
            EXPECT_GE(i, known) << shown;
            continue;
        }
        ++answered;
        ASSERT_EQ(own, expected_breaks(texts[i])) << shown;
    }
    // Without this, a function that declined nearly everything would pass.
    EXPECT_GT(answered, texts.size() / 4);
}

}  // namespace
