#include "view/scrolling/scrollbar.h"

#include "tests/layout/picture.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(Scrollbar, KeepsItsPositionInTheRange) {
    const struct {
        bool from_end;
        int min, max, page, to;
        bool may_exceed;
        int expected;
    } rows[] = {
        {false, 0, 100, 10, 150, false, 90}, {false, 0, 100, 10, 150, true, 150}, {false, 0, 100, 10, -5, false, 0},
        {false, 0, 99, 100, 50, false, 0},   {true, 0, 100, 10, 30, false, 30},   {true, -50, 100, 10, -80, false, -50},
    };
    for (const auto& row : rows) {
        scrollbar bar(true, row.from_end);
        bar.set_range(row.min, row.max, row.page);
        bar.set_position(row.to, row.may_exceed);
        EXPECT_EQ(bar.position(), row.expected) << row.to;
    }
}

// In bytes of a large file, say.
TEST(Scrollbar, TakesAnyUnitsOfThePage) {
    scrollbar bar(true, false);
    bar.set_range(-2'000'000'000, 2'000'000'000, 1000);
    EXPECT_TRUE(bar.can_scroll());
    bar.set_position(INT_MAX);
    EXPECT_EQ(bar.position(), 1'999'999'000);
}

TEST(Scrollbar, StaysAtTheEndOfContentThatGrowsThere) {
    scrollbar from_start(true, false), from_end(true, true);
    for (scrollbar* bar : {&from_start, &from_end}) {
        bar->set_range(0, 100, 10);
        bar->set_range(0, 500, 10);
    }
    EXPECT_EQ(from_start.position(), 0);
    EXPECT_EQ(from_end.position(), 490);
}

TEST(Scrollbar, LiesThinOverTheContentAsAnIndicator) {
    const struct {
        const char *slider, *background;
        uint32_t expected;
    } rows[] = {
        {".slider { background: blue }", "white", 0xFF0000FF},
        {"", "white", 0xFFBFBFBF},
        {"", "black", 0xFF808080},
    };
    for (const auto& row : rows) {
        tests::picture page(
            tool::format("<style>@set mine { .base { width: 12px; min-width: 3px } %s }</style>"
                         "<div style='vertical-scrollbar: mine; overflow: scroll-indicator; height: 60px;"
                         "background: %s'><p style='height: 100px'>",
                         row.slider, row.background)
                .c_str());
        EXPECT_EQ(page.at(97, 5), row.expected) << row.slider << row.background;
        EXPECT_EQ(page.at(95, 5), page.at(50, 5));
    }
}

}  // namespace
}  // namespace html
