/*
 * Lays out tables from short pieces of markup and compares where cells and rows end up, often as
 * text of the form x,y WxH in the order of the markup. Three of the tests run rows of data through
 * one loop, so a new case there is a new row. Others change an attribute of a finished page and
 * look again, or ask the grid which cell is where.
 */
#include "layout/table_queries.h"
#include "layout/width_pass.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// Cells are images of their content: no font has a say.
std::string table(std::string_view attributes, std::string_view content) {
    // The end tag is left to the parser. The attributes are style declarations, and they come
    // last, so a border-spacing among them replaces the 0.
    return "<table style='border-spacing:0;padding:0;" + std::string(attributes) + "'>" + std::string(content);
}

TEST(Table, PlacesItsCells) {
    const std::string w = "<div style='height:10px;width:";
    const std::string cell50 = "<td style='padding:0'>" + w + "50px'></div></td>";
    const std::string cell100 = "<td style='padding:0'>" + w + "100px'></div></td>";
    const struct {
        const char* name;
        // Two rows as examples: of 800, 25% are 200, and the other 600 go to two equal contents,
        // 300 each. With collapsed borders of 2 a cell has half of one on each side, 1 + 10 + 1 =
        // 12, and the next begins at 1 + 12 = 13.
        std::string markup, expected;
    } rows[] = {
        {"as wide as the content", table("", "<tr>" + cell50 + cell100), "0,0 50x10 / 50,0 100x10"},
        {"a spanning cell widens empty columns alike",
         table("",
               "<tr><td style='padding:0'></td><td style='padding:0'></td></tr><tr><td colspan=2 style='padding:0'>" +
                   w + "200px'></div></td>"),
         "0,0 100x0 / 100,0 100x0 / 0,0 200x10"},
        {"percentages of the table, the rest in proportion to the content",
         table("width:800px", "<tr><td style='width:25%;padding:0'></td>" + cell50 + cell50),
         "0,0 200x10 / 200,0 300x10 / 500,0 300x10"},
        {"a heading takes what its columns have, and spans end with the columns",
         table("", "<thead><tr><th colspan=99 style='padding:0'>" + w + "120px'></div></thead><tr>" + cell50 + cell100),
         "0,10 50x10 / 50,10 100x10"},
        {"no table is narrower than its words", table("width:20px", "<tr>" + cell50 + cell100),
         "0,0 50x10 / 50,0 100x10"},
        {"a maximum makes none wider", table("max-width:80%", "<tr>" + cell50 + cell100), "0,0 50x10 / 50,0 100x10"},
        {"spacing, from the right",
         "<table dir=rtl style='border-spacing:7px 5px;padding:0;width:155px'><tr>" + cell50 + cell100 + "<tr>" +
             cell50,
         "110,7 50x10 / 5,7 100x10 / 110,24 50x10"},
        {"rows hold the cells that span them, but no more rows than there are",
         table("",
               "<tr><td rowspan=9 style='padding:0'>" + w + "9px;height:60px'></div></td>" + cell50 + "<tr>" + cell100),
         "0,0 9x60 / 9,0 100x30 / 9,30 100x30"},
        {"a cell that spans a collapsed row keeps its height",
         "<table style='border-spacing:5px 0;padding:0'><tr><td rowspan=2 style='padding:0'>" + w +
             "9px;height:60px'></div></td></tr><tr style='visibility:collapse'></tr><tr>" + cell50,
         "0,5 50x60 / 0,70 50x10"},
        {"a collapsed border is shared",
         "<table style='border-collapse:collapse;border:2px solid'><tr>" +
             std::string("<td style='border:2px solid;padding:0'>" + w + "10px'></div></td>") +
             "<td style='border:2px solid;padding:0'>" + w + "10px'></div></td>",
         "1,1 12x12 / 13,1 12x12"},
        {"beside a float", "<div style='float:left;width:30px;height:50px'></div>" + table("", "<tr>" + cell50),
         "30,0 50x10"},
        {"feet last, bodies before them",
         table("", "<tfoot><tr>" + cell50 + "</tfoot><tbody><tr>" + cell100 + "</tbody>"), "0,10 100x10 / 0,0 100x10"},
        {"a group without rows takes no space",
         "<table style='border-spacing:5px;padding:0'><tr>" + cell50 + "</tbody><tbody></tbody><tbody><tr>" + cell50,
         "5,5 50x10 / 5,20 50x10"},
    };
    // The first length of border-spacing is expected between rows and the second between columns:
    // with 7px 5px the second row is at 7 + 10 + 7 = 24, and the columns need 5 + 100 + 5 + 50 + 5
    // = 165, more than the 155 asked for.
    for (const auto& row : rows)
        EXPECT_EQ(tests::laid_out_page(row.markup, {800, 300}).boxes(u"td"), row.expected) << row.name;
}

TEST(Table, SharesTheWidthThatItIsGiven) {
    const struct {
        // Of 600, the widths 60 and 10% leave 480 for weights of 2, 1 and 1: 240, 120, 120. A
        // hidden column has no spacing either: 600 - 3 * 10 = 570, split 2 to 1 into 380 and 190.
        // Where there are only percentages they fill the table in proportion, so 10% and 20%
        // become 200 and 400.
        const char *name, *attributes, *content, *expected;
    } rows[] = {
        {"springs by their weight, and one for a column that says nothing", "class=fixed",
         "<tr><td width=60><td width='10%'><td width='2*'><td width='1*'><td>",
         "0,0 60x9 / 60,0 60x9 / 120,0 240x9 / 360,0 120x9 / 480,0 120x9"},
        {"columns are springs as their cells are", "", "<col width='2*'><col width='1*'><tr><td>a<td>long",
         "0,0 400x9 / 400,0 200x9"},
        {"percentages give way to widths", "class=fixed style='width:200px'", "<tr><td width=150><td width='50%'>",
         "0,0 150x9 / 150,0 50x9"},
        {"a column without a cell that is seen, spanned by others, from the right",
         "class=fixed dir=rtl style='border-spacing:0 10px'",
         "<tr><td colspan=2 width='2*'><td width='1*'><tr><td><td hidden width=90><td><tr><td><td colspan=2>",
         "210,0 380x9 / 10,0 190x9 / 210,9 380x9 / 10,9 190x9 / 210,18 380x9 / 10,18 190x9"},
        {"the same without fixed columns", "style='border-spacing:0 10px'",
         "<tr><td colspan=2 width='50%'><td><tr><td hidden><td><td>",
         "10,0 285x9 / 305,0 285x9 / 10,9 285x9 / 305,9 285x9"},
        {"one hidden cell hides no others, and one that is shown has room", "class=fixed",
         "<tr><td colspan=2><td><td><tr><td hidden><td hidden><td hidden><td><tr><td hidden><td hidden><td>",
         "0,0 200x9 / 200,0 200x9 / 400,0 200x9 / 400,9 200x9 / 200,18 200x9"},
        {"a collapsed column takes nothing of what is left", "",
         "<col width='10%'><col style='visibility:collapse'><col width='20%'><tr><td><td><td>",
         "0,0 200x9 / 200,0 0x9 / 200,0 400x9"},
    };
    for (const auto& row : rows) {
        const std::string sheet =
            "<style>table{width:600px;border-spacing:0}.fixed{table-layout:fixed}td{padding:0;height:9px;font-size:1px}"
            "</style>";
        tests::laid_out_page page(sheet + "<table " + row.attributes + ">" + row.content, {800, 300});
        // Hidden cells have no entry: seven cells with one hidden give six boxes. A cell in a
        // collapsed column has one, 0 wide.
        EXPECT_EQ(page.boxes(u"td", true), row.expected) << row.name;
    }
}

TEST(Table, FollowsChangesOfItsCells) {
    tests::laid_out_page page(table("",
                                    "<tr><td style='padding:0'><div style='width:30px;height:10px'></div></td>"
                                    "<td style='padding:0'><div style='width:30px;height:10px'></div></td>"));
    // The first cell now covers three columns and pushes the second to the fourth. The width of 90
    // set below is all that these three have, and the second cell grows with its row to the new
    // height of 20.
    page.find(u"td")->set_attribute(html::attr::colspan, u"3", page.view.get());
    page.find(u"div")->set_attribute(html::attr::style, u"width:90px;height:20px", page.view.get());
    EXPECT_EQ(page.boxes(u"td"), "0,0 90x20 / 90,0 30x20");
}

TEST(Table, LaysOutOnlyTheRowsThatChange) {
    std::string rows;
    for (int i = 0; i < 50; ++i) rows += "<tr><td>cell<td>cell";
    tests::laid_out_page page(table("", rows));
    const unsigned before = html::layout::elements_laid_out();
    page.find(u"td")->set_attribute(html::attr::style, u"height:90px", page.view.get());
    // Asked for before the counter is read again, so that layout put off until then is counted
    // too. Ten is far below the 150 rows and cells of the table.
    EXPECT_EQ(page.boxes(u"tr").substr(0, 4), "0,0 ");
    EXPECT_LT(html::layout::elements_laid_out() - before, 10u);
}

TEST(Table, PlacesItsRows) {
    const std::string cell = "<td style='padding:0'><div style='height:10px'></div>";
    const std::string flexible = "<td style='padding:0;height:";
    const struct {
        // Both are styles, of the table and of the row group. Of 100, two rows of 10 leave 80 for
        // 1*, while 0.5* alone takes 50 and leaves the rest free. The second row of the fixed
        // table stands at 10 + 10 = 20, as only the larger of the margins 10 and 4 counts, and
        // stays 10 high though it holds 50.
        const char *name, *attributes, *group;
        std::string rows, expected;
    } rows[] = {
        {"a flexible cell takes what is free of the group's height", "", "height:100px",
         "<tr>" + cell + "<tr>" + flexible + "1*'><tr>" + cell, "0 10 / 10 80 / 90 10"},
        {"half a spring takes half of it", "", "height:100px", "<tr>" + flexible + "0.5*'>", "0 50"},
        {"collapsed rows keep their place", "border-spacing:2px", "",
         "<tr>" + cell + "<tr style='visibility:collapse'>" + cell + "<tr style='visibility:hidden'>" + cell,
         "0 10 / 10 0 / 12 10"},
        {"in fixed tables all are like the first, with margins", "flow:table-fixed;border-spacing:2px", "",
         "<tr style='margin-bottom:10px'>" + cell + "<tr style='margin-top:4px'>" + cell + cell +
             "<div style='height:50px'></div>",
         "0 10 / 20 10"},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page(
            table(row.attributes, "<tbody style='" + std::string(row.group) + "'>" + row.rows + "</tbody>"));
        std::string given;
        // The places are those within the group: with a spacing of 2 the first row still begins at
        // 0. Collapsed rows are listed too, with a height of 0.
        for (const tool::handle<html::element>& tr : page.view->root()->select_all(u"tr"))
            given += (given.empty() ? "" : " / ") + std::to_string(tr->layout().y) + " " +
                     std::to_string(tr->layout().height);
        EXPECT_EQ(given, row.expected) << row.name;
    }
}

TEST(Table, GivesItsHeightToHeadAndFootWithoutABody) {
    tests::laid_out_page page("<table style='border-spacing:0;height:100px'><thead><tr><td><tfoot><tr><td></table>");
    EXPECT_EQ(page.boxes(u"tr"), "0,0 2x50 / 0,50 2x50");
}

TEST(Table, LeavesRoomForTheBarOfItsRows) {
    tests::laid_out_page page(
        "<table style='border-spacing:0'><tbody style='height:30px;overflow:auto'><tr><td><p "
        "style='height:90px'></table>");
    const html::layout_record& body = page.find(u"tbody")->layout();
    // Makes sure that there is a bar; with a room of 0 the next check would hold for a table
    // without one as well.
    EXPECT_GT(body.scrollbar_room().right, 0);
    EXPECT_EQ(page.find(u"td")->layout().border_box().right, body.width - body.scrollbar_room().right);
}

TEST(Table, KnowsItsCells) {
    using namespace html::layout;
    tests::laid_out_page page(
        table("", "<tbody><tr><td>a<td rowspan=2 colspan=2><b>b</b><tr><td>c<tr><td>d<td>e<td>f"));
    const html::element& group = *page.find(u"tbody");
    // The bold text serves to find its cell, which covers rows 0 and 1 in columns 1 and 2.
    html::element* wide = page.find(u"b")->parent();
    gool::size size;
    EXPECT_TRUE(table_grid_size(group, size));
    EXPECT_EQ(size, (gool::size{3, 3}));
    EXPECT_EQ(cell_at(group, 0, 1), wide);
    // This place is covered by the wide cell, but the cell begins at 0,1, and only the beginning
    // counts here. cell_covering finds it from this place too.
    EXPECT_EQ(cell_at(group, 1, 2), nullptr);
    table_area area;
    EXPECT_EQ(cell_covering(group, 1, 2, &area), wide);
    // Something inside a cell stands for that cell, here with last row 1 and last column 2, so 1 *
    // 10 + 2 = 12. A row is in none of the group's cells, and asking for it fails.
    EXPECT_TRUE(cell_extent(group, *page.find(u"b"), area));
    EXPECT_EQ(area.last_row * 10 + area.last_column, 12);
    EXPECT_FALSE(cell_extent(group, *page.find(u"tr"), area));
}

}  // namespace
