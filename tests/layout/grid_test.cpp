// Boxes on grids and stacks.
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// Holds strings of its own, since the markup is put together by the helpers below and their
// results would be gone by the time it is read.
struct layout_case {
    const char* name;
    std::string markup, expected;
};

// Only elements of class b are compared, in the order of the markup; grids, stacks and other
// wrappers don't appear in the expected text.
void expect_boxes(tool::slice<layout_case> cases) {
    for (const layout_case& c : cases) EXPECT_EQ(tests::laid_out_page(c.markup).boxes(u".b"), c.expected) << c.name;
}

std::string boxes(int count, std::string_view style = "height:10px") {
    std::string all;
    while (count-- > 0) all += "<div class=b style='" + std::string(style) + "'></div>";
    return all;
}
std::string grid(std::string_view style, const std::string& content) {
    return "<div style='display:grid;" + std::string(style) + "'>" + content + "</div>";
}

// The case with exactly 300px needs three columns, so a column that fits without a pixel to spare
// still counts. With "auto-fit", five columns of 80 and four gaps make 440, and a sixth would not
// fit; -2 is then the fifth. The three empty ones vanish with their gaps, leaving (500 - 10) / 2 =
// 245 for each. Among the small shares, 0.1 of 90 is 9, but the content needs 10; half of the
// other 80 is 40, and the automatic row takes the last 50.
TEST(CssGrid, SizesItsTracks) {
    const layout_case cases[] = {
        {"by weight", grid("width:300px;grid-template-columns:1fr 2fr", boxes(2)), "0,0 100x10 / 100,0 200x10"},
        {"beside fixed ones, with gaps", grid("width:300px;gap:10px;grid-template-columns:100px 1fr", boxes(3)),
         "0,0 100x10 / 110,0 190x10 / 0,20 100x10"},
        {"as many as fit", grid("width:350px;grid-template-columns:repeat(auto-fill,100px)", boxes(4)),
         "0,0 100x10 / 100,0 100x10 / 200,0 100x10 / 0,10 100x10"},
        {"also when nothing is left over", grid("width:300px;grid-template-columns:repeat(auto-fill,100px)", boxes(4)),
         "0,0 100x10 / 100,0 100x10 / 200,0 100x10 / 0,10 100x10"},
        {"as many as fit, which share the rest",
         grid("width:360px;grid-template-columns:repeat(auto-fill,minmax(100px,1fr))", boxes(2)),
         "0,0 120x10 / 120,0 120x10"},
        {"as wide as their content, with the rest for the other",
         grid("width:300px;grid-template-columns:auto 1fr", boxes(2, "width:50px;height:10px") + boxes(2)),
         "0,0 50x10 / 50,0 50x10 / 0,10 50x10 / 50,10 250x10"},
        {"automatic ones share what nobody wants", grid("width:300px;grid-template-columns:auto auto", boxes(2)),
         "0,0 150x10 / 150,0 150x10"},
        {"apart from each other",
         grid("width:300px;height:40px;grid-template-columns:100px 100px;justify-content:space-between;"
              "align-content:space-around",
              boxes(3)),
         "0,5 100x10 / 200,5 100x10 / 0,25 100x10"},
        {"those that stay empty take no room, but keep their numbers",
         grid("width:500px;gap:10px;grid-template-columns:repeat(auto-fit,minmax(80px,1fr))",
              "<div class=b style='grid-column:2'></div><div class=b style='grid-column:-2'></div>"),
         "0,0 245x0 / 255,0 245x0"},
        {"shares of less than one take their part, and more when their content needs it",
         grid("height:100px;grid-template-rows:auto 0.1fr 0.5fr", boxes(3)), "0,0 400x10 / 0,50 400x10 / 0,60 400x10"},
        {"a box over several rows makes those higher that may grow",
         grid("grid-auto-rows:minmax(10px,auto);grid-template-columns:100px",
              "<div class=b style='grid-row:span 2;height:50px'></div><div class=b></div>"),
         "0,0 100x50 / 0,50 100x10"},
        {"a row ends with what is lower than its text",
         grid("width:100px;height:200px;align-content:start",
              "<div class=b><div style='height:20px'>1<br>2<br>3</div></div>"),
         "0,0 100x20"},
    };
    expect_boxes(cases);
}

// The place is written last, so a height in it replaces the 10px.
std::string at(std::string_view place) { return "<div class=b style='height:10px;" + std::string(place) + "'></div>"; }

// Places are given as lines counted from 1, or from -1 at the far end, so "2 / 4" covers columns
// two and three. In the case with spans, the last box goes to a third row although a cell at 0,10
// is free: without "dense", the search never turns back. An area's four numbers are first row,
// first column, last row and last column, each a line. The positioned box and the one after it
// both start at 0,0.
TEST(CssGrid, PlacesItems) {
    const std::string three = "width:300px;grid-template-columns:repeat(3,100px);";
    const std::string areas = "width:300px;grid-template-columns:100px 1fr;grid-template-areas:\"a a\" \"b c\"";
    const layout_case cases[] = {
        {"by lines, from both ends", grid(three, at("grid-column:2 / 4") + at("grid-column:1 / -1")),
         "100,0 200x10 / 0,10 300x10"},
        {"over several columns", grid(three, at("grid-column:span 2") + at("grid-column:2 / span 2") + at("")),
         "0,0 200x10 / 100,10 200x10 / 0,20 100x10"},
        {"over rows that the template leaves out",
         grid(three + "grid-template-rows:10px", at("grid-row:span 2") + at("")), "0,0 100x10 / 100,0 100x10"},
        {"by the names of lines",
         grid("width:300px;grid-template-columns:100px [main] 1fr 50px [end]", at("grid-column:main / end")),
         "100,0 200x10"},
        {"by four lines, or two", grid(three, at("grid-area:1 / 2 / 2 / 4") + at("grid-area:1 / 1")),
         "100,0 200x10 / 0,0 100x10"},
        {"by the names of areas",
         "<div style='display:grid;" + areas + "'>" + at("grid-area:c") + at("grid-area:a") + at("grid-area:b") +
             "</div>",
         "100,10 200x10 / 0,0 300x10 / 0,10 100x10"},
        {"as high as a part of their cell", grid(three + "height:90px;grid-auto-rows:40px", boxes(1, "height:50%")),
         "0,0 100x20"},
        {"pictures keep their size",
         grid("grid-template-columns:100px;grid-auto-rows:90px",
              "<img class=b src=\"data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='20' "
              "height='10'></svg>\">"),
         "0,0 20x10"},
        {"in free cells only", grid(three, at("grid-area:x;grid-column:1;grid-row:1") + at("") + at("")),
         "0,0 100x10 / 100,0 100x10 / 200,0 100x10"},
        {"column by column",
         grid(three + "grid-auto-flow:column dense;grid-template-rows:10px 10px", at("") + at("") + at("")),
         "0,0 100x10 / 0,10 100x10 / 100,0 100x10"},
        {"positioned ones take no cell", grid(three + "position:relative", at("position:absolute;width:5px") + at("")),
         "0,0 5x10 / 0,0 100x10"},
    };
    expect_boxes(cases);
}

// A start of 2000000000 plus a span as large is more than 32 bits hold, and nested repeats
// multiply to more tracks than memory could. The page must still be laid out, with the last box in
// a column of one pixel. In the second grid only names are repeated, 10000 three times over, so
// 7px remains the only column with a width.
TEST(CssGrid, TakesHostileNumbers) {
    const std::string huge = "grid-column:span 2000000000;grid-row:2000000000 / span 2000000000;";
    tests::laid_out_page page(grid("grid-template-columns:repeat(2000000000,repeat(2000000000,1px))",
                                   at(huge) + at(huge) + at("grid-column:-2000000000")));
    EXPECT_EQ(page.boxes(u".b:last-child"), "1,0 1x10");
    tests::laid_out_page empty(
        grid("grid-template-columns:repeat(10000,repeat(10000,repeat(10000,\"a\"))) 7px", at("")));
    EXPECT_EQ(empty.boxes(u".b"), "0,0 7x10");
}

std::string own_grid(std::string_view style, const std::string& content) {
    return "<div style='flow:grid;" + std::string(style) + "'>" + content + "</div>";
}
// Columns and rows count from 1, and "right" names the last column that is covered: from column 2
// to "right:3#" is 200px wide with columns of 100.
std::string at_cell(int column, int row, std::string_view style) {
    return at("left:" + std::to_string(column) + "#;top:" + std::to_string(row) + "#;" + std::string(style));
}

// A box with "left:0#" gets a row below those that are taken.
TEST(ConstraintGrid, PlacesItems) {
    const std::string equal = "width:300px;flow-columns:repeat(3,100px);";
    // A <p> goes to the first column and an <i> or <b> to the second. The div matches neither, so
    // it gets a row across both, and the next <p> begins another.
    const std::string rows = "<div style='width:300px;flow-columns:1* 2*;flow:row(p,i b)'>";
    const std::string paragraph = "<p class=b style='margin:0;height:10px'></p>";
    // In the picture, a letter repeated is one area over two columns, and 3 stands for the third
    // child, here beside both rows and 20 high. The fourth child isn't in it and follows below,
    // over the whole width.
    const layout_case cases[] = {
        {"one under the other", own_grid("width:300px;flow-columns:1*", boxes(3)),
         "0,0 300x10 / 0,10 300x10 / 0,20 300x10"},
        {"by numbers", own_grid(equal, at_cell(2, 1, "right:3#") + at_cell(1, 2, "") + at("left:0#")),
         "100,0 200x10 / 0,10 100x10 / 0,20 100x10"},
        {"by a row of tags", rows + paragraph + "<b class=b style='display:block'></b>" + at("") + paragraph + "</div>",
         "0,0 100x10 / 100,0 200x10 / 0,10 300x10 / 0,20 100x10"},
        {"by a picture",
         "<div style='flow:\"a a 3\" \"c c 3\";" + equal + "'>" + at("float:\"c\"") + at("float:\"a\"") + at("") +
             at("") + "</div>",
         "0,10 200x10 / 0,0 200x10 / 200,0 100x20 / 0,20 300x10"},
    };
    expect_boxes(cases);
}

// A "*" takes what fixed sizes leave: the margin gets 300 - 200 = 100. In the middle, 101 spare
// pixels put the first box at 50. Two columns of 20 are widened to 100 each by the 200px cell
// above them. Five equal parts of 400 would be 80, but one needs 200, so the others get 50.
// Margins of 60 + 60 are more than the 100px there are: the boxes shrink to 10 and 20, and the
// second starts at 60 + 10 + 60 = 130.
TEST(ConstraintGrid, SharesRoom) {
    // Puts each style into the next column of the first row, beginning with column 1.
    auto columns = [](const char* width, std::initializer_list<const char*> styles) {
        std::string cells;
        int column = 0;
        for (const char* style : styles) cells += at_cell(++column, 1, style);
        return own_grid("width:" + std::string(width), cells);
    };
    const layout_case cases[] = {
        {"by weight", columns("300px", {"width:1*", "width:2*"}), "0,0 100x10 / 100,0 200x10"},
        {"with springs between them", columns("300px", {"width:100px", "width:100px;margin-left:*"}),
         "0,0 100x10 / 200,0 100x10"},
        {"in the middle", columns("301px;content-horizontal-align:center", {"width:100px", "width:100px"}),
         "50,0 100x10 / 150,0 100x10"},
        {"a cell over two columns needs more than they have",
         own_grid("width:200px",
                  at_cell(1, 1, "right:2#;width:200px") + at_cell(1, 2, "width:20px") + at_cell(2, 2, "width:20px")),
         "0,0 200x10 / 0,10 100x10 / 100,10 100x10"},
        {"beside many springs, one keeps its minimum",
         columns("400px", {"width:1*;min-width:200px", "width:1*", "width:1*", "width:1*", "width:1*"}),
         "0,0 200x10 / 200,0 50x10 / 250,0 50x10 / 300,0 50x10 / 350,0 50x10"},
        {"spaces that don't fit leave everything as small as it can be",
         columns("100px", {"width:1*;min-width:10px;margin:0 60px", "width:1*;min-width:20px"}),
         "60,0 10x10 / 130,0 20x10"},
    };
    expect_boxes(cases);
}

// The highest box decides the height: 30px and two margins of 5 make 40, which "height:1*" then
// fills, while the first box keeps its 10. The same margins leave 190 of the 200 pixels in width.
// A box with an x but no y starts at the top.
TEST(Stack, LaysBoxesOverEachOther) {
    const std::string stack = "<div class=s style='flow:stack;width:200px'>";
    const layout_case cases[] = {
        {"each in the whole room", stack + at("") + at("height:1*") + at("height:30px;margin:5px"),
         "0,0 200x10 / 0,0 200x40 / 5,5 190x30"},
        {"where their attributes say",
         stack +
             "<div class=b x=10 y=20 width=30 height=5></div><div class=b x=10 style='width:50px;height:40px'></div>",
         "10,20 30x5 / 10,0 50x40"},
    };
    expect_boxes(cases);
}

}  // namespace
