/*
 * Sets ranges and positions on scrollbars and checks where they come to stand, both when asked to
 * move and when only the range grows.
 */
#include "view/scrollbar.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(Scrollbar, KeepsItsPositionInTheRange) {
    const struct {
        bool from_end;
        int min, max, page, to;
        // Lifts the upper limit, which is otherwise max - page: 150 becomes 100 - 10 = 90. Where
        // that falls below min, as 99 - 100 = -1 does, min wins.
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

TEST(Scrollbar, StaysAtTheEndOfContentThatGrowsThere) {
    scrollbar from_start(true, false), from_end(true, true);
    for (scrollbar* bar : {&from_start, &from_end}) {
        bar->set_range(0, 100, 10);
        bar->set_range(0, 500, 10);
    }
    EXPECT_EQ(from_start.position(), 0);
    // No position was set in between: the new range alone takes it to 500 - 10.
    EXPECT_EQ(from_end.position(), 490);
}

}  // namespace
}  // namespace html
