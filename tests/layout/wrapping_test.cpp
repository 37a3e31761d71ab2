/*
 * Checks where boxes end up in containers that wrap them into rows or columns or hand them to the
 * shortest column. Each case of a table becomes a small page, whose paragraphs are laid out and
 * written as one line of places and sizes to compare with the line expected. Cases share nothing,
 * so they can be added or moved freely.
 */
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// Makes a paragraph without margins, so that the places expected follow from the sizes alone. The
// extra style comes last and can therefore override the size.
std::string box(int width, int height, std::string_view style = "") {
    return "<p style='margin:0;width:" + std::to_string(width) + "px;height:" + std::to_string(height) + "px;" +
           std::string(style) + "'></p>";
}

TEST(Wrapping, PlacesItsBoxes) {
    // In the first case 60 + 40 fill the 100 pixels exactly and share a row. The next box, 120
    // wide, fits nowhere and gets a row of its own, which begins at 20, below the tallest box of
    // the first. In the waterfall, the third box goes to the second column, 50 high against 100;
    // then both are 100 high, and the first column gets the fourth.
    const struct {
        const char* name;
        // Expected are the boxes in document order, each as "x,y widthxheight", with " / " between
        // them. Spaces count, as strings are compared.
        std::string style, items, expected;
    } rows[] = {
        {"a row ends where the width does", "flow:horizontal-wrap;width:100px",
         box(60, 10) + box(40, 20) + box(120, 10) + box(10, 10), "0,0 60x10 / 60,0 40x20 / 0,20 120x10 / 0,30 10x10"},
        {"from the right, with gaps", "flow:horizontal-wrap;width:100px;gap:5px;direction:rtl",
         box(50, 10) + box(45, 10) + box(1, 10), "50,0 50x10 / 0,0 45x10 / 99,15 1x10"},
        {"clear begins and ends a row", "flow:horizontal-wrap;width:100px",
         box(10, 10) + box(10, 10, "clear:left") + box(10, 10, "clear:right") + box(10, 10),
         "0,0 10x10 / 0,10 10x10 / 10,10 10x10 / 0,20 10x10"},
        {"raised and lowered boxes make room above and below the line", "flow:horizontal-wrap;width:100px;font-size:20px",
         box(10, 20, "vertical-align:baseline") + box(10, 20, "vertical-align:super;baseline-shift:50%") +
             box(10, 20, "vertical-align:sub;baseline-shift:-5px") + box(90, 10),
         "0,10 10x20 / 10,0 10x20 / 20,0 10x20 / 0,35 90x10"},
        {"springs share the rest of their row, and flexible rows that of the height",
         "flow:horizontal-wrap;width:100px;height:100px",
         "<p style='margin:0;width:1*;height:1*'></p>" + box(40, 10) + box(80, 10),
         "0,0 60x90 / 60,0 40x10 / 0,90 80x10"},
        {"a column without a height ends after 150 pixels", "flow:vertical-wrap",
         box(30, 100) + box(20, 50) + box(20, 50), "0,0 30x100 / 0,100 20x50 / 30,0 20x50"},
        {"columns of a given height share the boxes", "flow:vertical-wrap;width:100px;height:20px",
         box(50, 10) + box(50, 10) + box(50, 10), "0,0 50x10 / 0,10 50x10 / 50,0 50x10"},
        {"boxes without a width stand in one column", "flow:vertical-wrap;width:100px;height:20px",
         box(0, 10) + box(0, 10), "0,0 0x10 / 0,10 0x10"},
        {"the shortest column gets the next box", "flow:waterfall;width:100px",
         box(50, 100) + box(50, 50) + box(50, 50) + box(50, 10), "0,0 50x100 / 50,0 50x50 / 50,50 50x50 / 0,100 50x10"},
        {"a waterfall of empty boxes has one column", "flow:waterfall;width:100px", box(0, 10) + box(0, 10),
         "0,0 0x10 / 0,10 0x10"},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page("<div style='" + row.style + "'>" + row.items + "</div>");
        // The name tells which case failed, since they all share this line.
        EXPECT_EQ(page.boxes(u"p"), row.expected) << row.name;
    }
    // The container itself, not its content: without a height it is 150 pixels high even around a
    // box of 9, and it takes the 400 pixels of width that the page offers.
    EXPECT_EQ(tests::laid_out_page("<div style='flow:vertical-wrap'>" + box(9, 9)).boxes(u"div"), "0,0 400x150");
}

}  // namespace
