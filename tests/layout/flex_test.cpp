// Flexible rows and columns share their length as web pages expect it.
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// The styles in items and container are added to those that a whole table shares. An
// initializer_list only refers to its strings' array, which lives as long as the table, so a row
// must not be copied out of it.
struct flex_case {
    const char *name, *container;
    std::initializer_list<const char*> items;
    const char* expected;
};

// A case's own styles come after the shared ones and win over them: "margin:0 5px" replaces the
// margin of 0, and "width:299px" the width of 300px. The boxes are listed in the order of the
// markup as "x,y widthxheight", also where a reversed direction shows them the other way round.
void expect_boxes(tool::slice<flex_case> cases, const std::string& container, const std::string& item) {
    for (const flex_case& c : cases) {
        std::string markup = "<div style='display:flex;" + container + c.container + "'>";
        for (const char* style : c.items) markup += "<p style='margin:0;" + item + style + "'></p>";
        EXPECT_EQ(tests::laid_out_page(markup).boxes(u"p"), c.expected) << c.name;
    }
}

// In the first case 200 of the 300 pixels are left above two bases of 50, and shares of 1 and 3
// add 50 and 150. In the third 300 are missing, and sizes of 200 and 400 give up 100 and 200. With
// limits, equal parts of 100 break both: the minimum of 200 is settled first, then the other two
// share the last 100 as 50 and 50.
TEST(FlexibleRow, SharesItsWidth) {
    const flex_case cases[] = {
        {"what is left, above the basis", "", {"flex:1 1 50px", "flex-grow:3;width:50px"}, "0,0 100x10 / 100,0 200x10"},
        {"from nothing, whatever the width", "", {"flex:1;width:200px", "flex:2"}, "0,0 100x10 / 100,0 200x10"},
        {"what is missing, by size", "", {"width:200px", "width:400px"}, "0,0 100x10 / 100,0 200x10"},
        {"except those that keep theirs",
         "",
         {"width:200px;flex-shrink:0", "flex:none;width:50px", "width:400px"},
         "0,0 200x10 / 200,0 50x10 / 250,0 50x10"},
        {"limits hold",
         "",
         {"flex:1;max-width:50px", "flex:1;min-width:200px", "flex:1"},
         "0,0 50x10 / 50,0 200x10 / 250,0 50x10"},
        {"part of it, when the shares are less than one", "", {"flex:0.5 1 100px"}, "0,0 200x10"},
        {"margins and gaps add up",
         "gap:10px",
         {"width:20px;margin:0 5px", "width:20px;margin:0 5px"},
         "5,0 20x10 / 45,0 20x10"},
        {"automatic margins take the rest",
         "",
         {"width:20px", "width:20px;margin-left:auto"},
         "0,0 20x10 / 280,0 20x10"},
        {"in rows that wrap", "flex-wrap:wrap", {"flex:1 0 200px", "flex:1 0 200px"}, "0,0 300x10 / 0,10 300x10"},
        {"four quarters, though each is rounded up",
         "flex-wrap:wrap;width:299px",
         {"flex:0 0 auto;width:25%", "flex:0 0 auto;width:25%", "flex:0 0 auto;width:25%", "flex:0 0 auto;width:25%"},
         "0,0 75x10 / 75,0 75x10 / 150,0 75x10 / 225,0 74x10"},
    };
    // The last case sets 299px instead: a quarter is 74.75, and four times 75 would be one pixel
    // too long. The fourth item must get 74 and stay in the row rather than wrap.
    expect_boxes(cases, "width:300px;", "height:10px;");
}

// Its body has "flex: 1" and scrolls, and nobody says how high the dialog is.
TEST(FlexibleColumn, ShowsABodyThatScrolls) {
    // "flex:1" starts from a height of nothing, so without a limit the body must fall back on its
    // content of 50px. With 30px at most, the header's 10 leave 20 for it, and the rest scrolls.
    for (const auto& [limit, height] : {std::pair("", 50), std::pair("max-height:30px", 20)}) {
        tests::laid_out_page page("<div style='display:flex;flex-direction:column;" + std::string(limit) +
                                  "'><header style='height:10px'></header><p style='flex:1;overflow:auto;margin:0'>"
                                  "<b style='display:block;height:50px'></b></p></div>");
        EXPECT_EQ(page.find(u"p")->layout().height, height) << limit;
    }
}

// While the width of the float is still being looked for, 1% of it means nothing, so the first
// item has to count with its content: 30 + 20 = 50. In those 50 pixels its basis is only half a
// pixel, and growing brings it back to 30.
TEST(FlexibleRow, IsAsWideAsItsContentWhenNobodySaysMore) {
    for (const char* wrap : {"wrap", "nowrap"}) {
        tests::laid_out_page page(std::string("<div style='float:left;display:flex;flex-wrap:") + wrap +
                                  "'><p style='flex:1 1 auto;width:1%;min-width:0;margin:0'><b style='display:block;"
                                  "width:30px;height:10px'></b></p><p style='width:20px;margin:0'></p></div>");
        EXPECT_EQ(page.boxes(u"p"), "0,0 30x10 / 30,0 20x10") << wrap;
    }
}

TEST(FlexibleRow, LeavesControlsTheirWidth) {
    tests::laid_out_page page(
        "<div style='display:flex;width:100px'><input type=checkbox><p>words that take more than one line</p>"
        "<select><option>English</select></div><input type=checkbox><select><option>English</select>");
    for (const char16_t* selector : {u"input", u"select"}) {
        // The first match stands in the narrow row beside a long text, the second is the same
        // control outside of it, which shows the width it has by itself.
        const auto both = page.view->root()->select_all(selector);
        EXPECT_EQ(both[0]->layout().width, both[1]->layout().width);
    }
}

// A percentage needs a height that is settled before the content is measured, by stretching, a
// track or two edges. In the last two rows there is none, and a minimum doesn't count as one: the
// paragraph stays at its own 10px. The <i> of 20px is there to tell this from taking the height
// that the row ends up with.
TEST(FlexibleRow, GivesItsHeightToPercentages) {
    const struct {
        const char *around, *row;
        int height;
    } rows[] = {
        {"display:flex;flex-direction:column;height:80px", "flex:1", 80},
        {"display:flex;height:70px", "", 70},
        {"display:grid;grid-template-rows:60px", "", 60},
        {"position:relative;height:50px", "position:absolute;top:0;bottom:0", 50},
        // As high as its content.
        {"", "", 10},
        {"display:flex;flex-direction:column", "flex:1;min-height:80px", 10},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page(std::string("<div style='") + row.around + "'><div style='display:flex;" + row.row +
                                  "'><p style='margin:0;height:100%'><b style='display:block;height:10px'></b></p>"
                                  "<i style='display:block;width:5px;height:20px'></i></div></div>");
        EXPECT_EQ(page.find(u"p")->layout().height, row.height) << row.around;
    }
}

// Two items leave 260 of 300 pixels: half of it goes before them in the center, and a quarter, 65,
// on each side of each item when it is spread around. Rows that wrap in a height of 60 leave 40,
// so each becomes 30 high and its item ends at 30 or 60. With "space-between" they stay 10 high
// and the 40 go between them.
TEST(FlexibleRow, PlacesWhatIsSmaller) {
    const flex_case cases[] = {
        {"center", "justify-content:center", {"", ""}, "130,0 20x10 / 150,0 20x10"},
        {"end", "justify-content:flex-end", {"", ""}, "260,0 20x10 / 280,0 20x10"},
        {"between", "justify-content:space-between", {"", "", ""}, "0,0 20x10 / 140,0 20x10 / 280,0 20x10"},
        {"around", "justify-content:space-around", {"", ""}, "65,0 20x10 / 215,0 20x10"},
        {"reversed", "flex-direction:row-reverse", {"", ""}, "280,0 20x10 / 260,0 20x10"},
        {"rows that wrap take the same of the height",
         "flex-wrap:wrap;height:60px;width:20px;align-items:end",
         {"", ""},
         "0,20 20x10 / 0,50 20x10"},
        {"and rows stand apart",
         "flex-wrap:wrap;height:60px;width:20px;align-content:space-between",
         {"", ""},
         "0,0 20x10 / 0,50 20x10"},
        {"down, by margins", "height:50px", {"margin:auto 0", "margin-top:auto"}, "0,20 20x10 / 20,40 20x10"},
        {"down",
         "height:50px;align-items:center",
         {"align-self:auto", "align-self:flex-end"},
         "0,20 20x10 / 20,40 20x10"},
    };
    expect_boxes(cases, "width:300px;", "width:20px;height:10px;");
}

// Texts are no whole pixels wide: rounded each by itself, twenty would be up to twenty pixels longer.
TEST(Texts, AreAsLongSideBySideAsInOneLine) {
    // Both blocks float, so each is as wide as its content. Each piece begins and ends with a
    // letter, because a space at the edge of an item would collapse and make the row shorter than
    // the line.
    const auto page_of = [](std::string_view style, std::string_view row, std::string_view item) {
        std::string markup = "<style>p{margin:0}td{padding:0}</style><div id=line style='float:left'>";
        for (int i = 0; i < 20; ++i) markup += "l l";
        markup += "</div><div style='clear:both'></div><div id=row style='float:left;" + std::string(style) + "'>";
        markup += row;
        // Items are not closed: the next <p> or <td> ends the one before, which makes them
        // siblings.
        for (int i = 0; i < 20; ++i) markup += std::string(item) + "l l";
        return markup;
    };
    const struct {
        const char *style, *row, *item;
    } rows[] = {
        {"display:flex", "", "<p>"},
        {"display:flex;flex-wrap:wrap", "", "<p>"},
        {"", "<table style='border-spacing:0'><tr>", "<td>"},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page(page_of(row.style, row.row, row.item));
        const html::layout_record &line = page.find(u"#line")->layout(), &shown = page.find(u"#row")->layout();
        EXPECT_EQ(shown.width, line.width) << row.style << row.item;
        // If rounding made the items longer than their row, the last would wrap and the row would
        // become two lines high.
        EXPECT_EQ(shown.height, line.height) << row.style << row.item;
    }
}

// Between the bars 100 - 10 - 20 = 70 pixels are left. Reversed, the first item ends at the
// bottom, at 80, and the next stands above it at 70. When columns wrap, a third item of 40 would
// reach 120, so it begins another; the two columns share the 60 spare pixels of the width, and the
// second starts at 50.
TEST(FlexibleColumn, SharesItsHeight) {
    const flex_case cases[] = {
        {"between bars", "", {"height:10px", "flex:1", "height:20px"}, "0,0 40x10 / 0,10 40x70 / 0,80 40x20"},
        {"what is missing", "", {"height:100px", "height:100px"}, "0,0 40x50 / 0,50 40x50"},
        {"in the middle", "justify-content:center", {"height:20px"}, "0,40 40x20"},
        {"reversed", "flex-direction:column-reverse", {"height:20px", "height:10px"}, "0,80 40x20 / 0,70 40x10"},
        {"across", "align-items:flex-end", {"height:9px;width:50%;max-width:30px"}, "20,0 20x9"},
        {"automatic margins", "", {"height:20px", "height:20px;margin-top:auto"}, "0,0 40x20 / 0,80 40x20"},
        {"in columns that are full before the next begins",
         "flex-wrap:wrap;width:100px",
         {"width:20px;height:40px", "width:20px;height:40px", "width:20px;height:40px"},
         "0,0 20x40 / 0,40 20x40 / 50,0 20x40"},
    };
    expect_boxes(cases, "flex-direction:column;width:40px;height:100px;", "");
}

TEST(Panes, ScrollInTheRoomThatThereIs) {
    // The markup in tall also closes the paragraph that scrolled opens below, so neither can be
    // used without the other.
    const std::string tall = "<b style='display:block;height:500px'></b></p>", bar = "<i style='height:10px'></i>";
    // Builds a bar above a row, which holds a pane and a column with a second bar and pane. The
    // three closing tags belong to the column, the row and the outer box.
    auto window = [&](std::string_view outer, std::string_view row, std::string_view column, std::string_view pane) {
        auto div = [](std::string_view style) { return "<div style='" + std::string(style) + "'>"; };
        const std::string scrolled = "<p style='margin:0;overflow:auto;" + std::string(pane) + "'>" + tall;
        return div(outer) + bar + div(row) + scrolled + div(column) + bar + scrolled + "</div></div></div>";
    };
    const std::string pages[] = {
        window("flow:vertical;width:200px;height:100px", "flow:horizontal;height:*", "flow:vertical;width:1*;height:*",
               "width:1*;height:*"),
        window("display:flex;flex-direction:column;width:200px;height:100px", "display:flex;flex:1;min-height:0",
               "display:flex;flex-direction:column;flex:1", "flex:1"),
    };
    // Both ways of writing it must give the same boxes. The first bar leaves 90 of 100 pixels and
    // the second 80, however much the 500px of content would like to have.
    for (const std::string& page : pages)
        EXPECT_EQ(tests::laid_out_page(page).boxes(u"p"), "0,10 100x90 / 100,20 100x80") << page;
}

}  // namespace
