#include "foundation/spell_check.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

TEST(SpellCheck, TellsMisspeltWords) {
    handle<spell_checker_factory> factory = create_spell_checker_factory();
    ASSERT_TRUE(factory);
    handle<spell_checker> english = factory->get_checker(u"en-US");
    ASSERT_TRUE(english);
    EXPECT_FALSE(factory->get_checker(u"xx"));
    EXPECT_TRUE(factory->get_checker(u"en"));

    const struct {
        const char16_t* text;
        std::vector<std::pair<unsigned, unsigned>> ranges;
    } rows[] = {
        {u"the cat", {}},
        {u"teh cat", {{0, 3}}},
        {u"\U0001F408 teh cta", {{3, 3}, {7, 3}}},
        {u"It doesn't, it doesn\u2019t: see www.fenlow.example, 123, x86", {}},
    };
    for (const auto& row : rows) {
        std::vector<std::pair<unsigned, unsigned>> found;
        bool is_well = english->check(row.text, [&](auto, unsigned start, unsigned length, const ustring&) {
            found.emplace_back(start, length);
        });
        EXPECT_EQ(found, row.ranges);
        EXPECT_EQ(is_well, row.ranges.empty());
    }
    EXPECT_TRUE(english->suggest(u"teh").contains(ustring(u"the")));
}

}  // namespace
