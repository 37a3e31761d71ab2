#include "view/print_view.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "platform/application.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// How many lines of text a page shows: bands of rows with ink, or with so much of it.
int count_lines(print_view& v, int page, int least = 1) {
    // The picture is as large as a sheet and is drawn on white, so every pixel that isn't white
    // counts as ink.
    tool::handle<gool::bitmap> picture = new gool::bitmap(v.paper().client_size(), false);
    v.draw_page(*v.paper().application().create_graphics_for_image(*picture, gool::color(255, 255, 255)), page);
    int lines = 0;
    bool was_inked = false;
    for (int y = 0; y < picture->get_size().height; ++y) {
        int ink = 0;
        // The mask leaves the highest byte out, so only the colour decides.
        for (int x = 0; x < picture->get_size().width; ++x) ink += (picture->row(y)[x] & 0xFFFFFF) != 0xFFFFFF;
        const bool is_inked = ink >= least;
        // A band counts at its first inked row. Rows 10 to 20 and 30 to 40 with ink make 2,
        // however high each band is, and text side by side on the same rows counts once.
        lines += is_inked && !was_inked;
        was_inked = is_inked;
    }
    return lines;
}

// Holds a page that is already cut, and closes its paper at the end. The size must be set before
// the cut, since it decides how much a sheet holds.
struct printed {
    explicit printed(std::string_view markup) {
        view->paper().on_size({600, 500});  // 192 by 160 px
        const std::string page =
            "<style>html, body, p { margin: 0; padding: 0 } p { font: 32px/40px sans-serif }</style>" +
            std::string(markup);
        view->paper().load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "file:///page.html");
        pages = view->cut_into_pages();
    }
    ~printed() { view->paper().close(); }

    tool::handle<print_view> view = new print_view;
    int pages;
};

TEST(PrintView, ShowsOnEachPageOnlyItsLines) {
    // The div takes the first sheet and 40 px of the second, which leaves 160 - 40 = 120 px, or
    // three lines. The last two lines and the span go to the third.
    printed p("<div style='height: 200px'></div><p>x<br>x<br>x<br>x<br>x</p><span>x</span>");
    EXPECT_EQ(p.pages, 3);
    EXPECT_EQ(count_lines(*p.view, 1), 0);
    EXPECT_EQ(count_lines(*p.view, 2), 3);
    EXPECT_EQ(count_lines(*p.view, 3), 3);
}

// It is painted apart from its line.
TEST(PrintView, ShowsRaisedBoxesOnThePageOfTheirLine) {
    // After the first line the box would end at 40 + 130 = 170, past 160, so its line moves to the
    // second sheet. The box has to be painted there, and nothing of it on the first.
    printed p(
        "<p>x</p><p><b style='display: inline-block; width: 50px; height: 130px; background: red; opacity: 0.5'>");
    EXPECT_EQ(p.pages, 2);
    EXPECT_EQ(count_lines(*p.view, 1), 1);
    EXPECT_EQ(count_lines(*p.view, 2), 1);
}

TEST(PrintView, BreaksWhereItIsToldAndCutsNothing) {
    // A forced break starts the first box on sheet 2, and its 200 px reach into sheet 3. The
    // picture and the unbroken box would end at 170, so they move whole. The float begins at 80,
    // has room for two of its lines and takes the third to the next sheet.
    constexpr struct {
        const char* markup;
        int first, last;
    } rows[] = {
        {"<p>x</p><div class=t style='height: 200px; page-break-before: always'></div>", 2, 3},
        {"<p>x</p><img class=t style='display: block; width: 9px; height: 130px'>", 2, 2},
        {"<p>x</p><div class=t style='height: 130px; page-break-inside: avoid'></div>", 2, 2},
        {"<p>x<br>x</p><div class=t style='float: left'><p>x<br>x<br>x</p></div>", 1, 2},
    };
    for (const auto& row : rows) {
        printed p(row.markup);
        const layout_record& l = p.view->paper().root()->select_first(u".t")->layout();
        EXPECT_EQ(l.first_page, row.first) << row.markup;
        EXPECT_EQ(l.last_page, row.last) << row.markup;
    }
    // Rows stay whole, and have a line above and below on each sheet.
    printed table(
        "<style>table { border-collapse: collapse } td { border: 1px solid; padding: 0; width: 20px; height: 49px }"
        "</style><table><tr><td><tr><td><tr><td><tr><td>");
    EXPECT_EQ(table.pages, 2);
    // The sides of the cells give about two inked pixels in a row of the picture, the horizontal
    // borders more than 20, so this counts horizontal borders alone. Rows are 50 px apart: three
    // fit in 160 and show 4 borders, and the last row has 2 on its own sheet.
    constexpr int more_than_sides = 20;
    EXPECT_EQ(count_lines(*table.view, 1, more_than_sides), 4);
    EXPECT_EQ(count_lines(*table.view, 2, more_than_sides), 2);
    // Lines of different heights beside each other: each column ends with the last that has room.
    printed p(
        "<table style='border-spacing: 0'><tr><td><p>x<br>x<br>x<br>x<br>x<td><p style='line-height: "
        "50px'>x<br>x<br>x<br>x");
    EXPECT_EQ(p.pages, 2);
}

// On sheets that have room for four lines.
TEST(PrintView, ShowsEachLineOnce) {
    // Where a cell is 400 px high, its two lines in the middle begin at 160, just on sheet 2.
    // Twelve paragraphs in two columns are six rows, so 4 and 2. After the forced break one line
    // stands above four rows of columns, so three of them fit and one goes on. What is cut off
    // needs no sheet of its own.
    const struct {
        const char* name;
        std::string markup;
        std::vector<int> lines;  // of each sheet
    } cases[] = {
        {"in the middle of a high cell",
         "<table><tr><td style='height: 400px'><td style='vertical-align: middle'><p>x<br>x</p></table>",
         {0, 2, 0}},
        {"at the foot of a high cell",
         "<table><tr><td style='height: 310px'><td style='vertical-align: bottom'><p>x</p></table>",
         {0, 1}},
        {"in a cell beside several rows",
         "<table><tr><td rowspan=3 style='vertical-align: top'><p>x<br>x<br>x<br>x<br>x<br>x<td style='height: 80px'>"
         "<tr><td style='height: 80px'><tr><td style='height: 80px'></table>",
         {4, 2}},
        {"in columns",
         "<div style='column-count: 2'>" + std::string("<p>x</p><p>x</p><p>x</p>") +
             "<p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p></div>",
         {4, 2}},
        {"in columns on a new sheet",
         "<p>x</p><p style='page-break-before: always'>x</p><div style='column-count: 2'>" +
             std::string("<p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p><p>x</p></div>"),
         {1, 4, 1}},
        {"cut off", "<div style='height: 160px; overflow: hidden'><p>x<br>x<br>x<br>x<br>x<br>x</p></div>", {4}},
    };
    for (const auto& row : cases) {
        printed p("<style>table { border-spacing: 0 } td { padding: 0 }</style>" + row.markup);
        // Comparing the whole lists checks the number of sheets too, as one sheet too many or too
        // few changes the length.
        std::vector<int> lines;
        for (int page = 1; page <= p.pages; ++page) lines.push_back(count_lines(*p.view, page));
        EXPECT_EQ(lines, row.lines) << row.name;
    }
}

TEST(PrintView, FindsThePagesOfLongLists) {
    std::string lines;
    for (int i = 0; i < 150; ++i) lines += "<p>x</p>";
    // The div in the second page isn't closed, so the paragraphs become its children and lie
    // beside the tall box, not below it.
    printed below(lines), beside("<div style='flow: horizontal'><div class=tall style='height: 400px'></div>" + lines);
    const auto found = below.view->paper().root()->select_all(u"p");
    ASSERT_EQ(found.size(), 150);
    for (int i = 0; i < 150; ++i) {
        const layout_record& l = found[i]->layout();
        EXPECT_EQ(l.first_page, i / 4 + 1) << i;
        EXPECT_EQ(l.last_page, i / 4 + 1) << i;
    }
    // The tall box ends at 400 px, and two sheets reach to 320, so it ends on the third, however
    // many paragraphs are beside it.
    EXPECT_EQ(beside.view->paper().root()->select_first(u".tall")->layout().last_page, 3);
}

TEST(PrintView, EndsWithTheLastSheetThatShowsSomething) {
    // A break after the last content, or a margin that runs past the end (100 + 40 + 32 = 172),
    // must not add an empty sheet. Text after the break does, also when it floats or is
    // positioned, and so do padding with a background and a height of 200 px.
    constexpr struct {
        const char* markup;
        int pages;
    } rows[] = {
        {"<section class=last><p class=spaced>x</p></section>", 1},
        {"<section class=last><p class=spaced>x</p></section>\n<section class=last><p class=spaced>x</p></section>\n",
         2},
        {"<body style='padding: 20px; background: yellow'><p class=last>x</p>", 1},
        {"<div style='height: 100px'></div><p class=spaced>x</p>", 1},
        {"<section class=last><p class=spaced>x</p></section><p>x</p>", 2},
        {"<section class=last><p>x</p></section><div style='float: left'>x</div>", 2},
        {"<body style='padding-bottom: 20px; position: relative'><p class=last>x</p>"
         "<b style='position: absolute; top: 50px'>x</b>",
         2},
        {"<div style='background: yellow; padding-bottom: 200px'><p>x</p></div>", 2},
        {"<div style='height: 200px'><p>x</p></div>", 2},
    };
    for (const auto& row : rows) {
        const std::string styles = "<style>.last { page-break-after: always } .spaced { margin-bottom: 32px }</style>";
        // The temporary lives until the comparison is done, and then closes its paper before the
        // next row.
        EXPECT_EQ(printed(styles + row.markup).pages, row.pages) << row.markup;
    }
}

TEST(PrintView, WorksInTheStepsOfItsParent) {
    tool::handle<view> shown = new view;
    shown->on_size({100, 100});
    const tool::handle<print_view> printer = shown->application().create_print_view(shown.get());
    tool::handle<view> paper = &printer->paper();
    paper->on_size({600, 500});
    const std::string_view page = "<p>x</p>";
    paper->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "");
    tool::handle<gool::bitmap> picture = new gool::bitmap({100, 100}, false);
    auto paint = [&] {
        shown->update();
        shown->render(*shown->application().create_graphics_for_image(*picture, gool::color(255, 255, 255)), {});
    };
    // After this first painting nothing is dirty, so what is dirty later must come from the change
    // on the paper.
    paint();
    EXPECT_TRUE(shown->dirty_area().is_empty());

    int calls = 0;
    // The task is posted to the paper, but it is the parent's update that has to run it. The new
    // text must then make the parent's own area dirty.
    paper->post([&] { ++calls, paper->root()->select_first(u"p")->set_text(u"y", paper.get()); });
    shown->update();
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(shown->dirty_area().is_empty()) << "what it shows has changed";
    paint();
    EXPECT_EQ(shown->next_due_ms(), -1) << "nothing is left to do";

    // This task is still waiting when the paper closes, and the parent's next update must drop it,
    // not run it on a closed view.
    paper->post([&] { ++calls; });
    paper->close();
    shown->update();
    EXPECT_EQ(calls, 1) << "it is closed";
    paper = nullptr;
    shown->close();
}

}  // namespace
}  // namespace html
