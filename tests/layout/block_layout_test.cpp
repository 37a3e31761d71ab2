// Boxes in the block flows: margins, springs, floats and positioned elements.
#include "layout/width_pass.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// Lays out small pieces of markup and compares the resulting boxes, written as text, with numbers
// worked out by hand. Many tests fill a table of these cases and pass it to expect_boxes, which
// gives every case a page of its own and asks for the elements of class b. The helpers box and
// inside build the markup: the first makes boxes that are listed, the second wrappers that aren't.
// A box reads as left,top and then width x height, and boxes follow each other in the order of the
// markup. Where no case sets another size, the numbers rest on a view of 400x300.
struct layout_case {
    const char* name;
    std::string markup, expected;
};

void expect_boxes(tool::slice<layout_case> cases) {
    // A case that differs doesn't end the loop, so one run names all the cases that fail.
    for (const layout_case& c : cases) EXPECT_EQ(tests::laid_out_page(c.markup).boxes(u".b"), c.expected) << c.name;
}

// The style stands between single quotes, so it can't hold any itself.
std::string box(std::string_view style) { return "<div class=b style='" + std::string(style) + "'></div>"; }
// Has no class, so the wrapper shows only by what it does to the boxes in it.
std::string inside(std::string_view style, const std::string& content) {
    return "<div style='" + std::string(style) + "'>" + content + "</div>";
}

TEST(BlockLayout, CollapsesMargins) {
    // Both boxes are 10 high. The first argument is the lower margin of the upper box, the second
    // the upper margin of the lower one.
    auto apart = [](const char* below, const char* above) {
        return box("height:10px;margin-bottom:" + std::string(below)) +
               box("height:10px;margin-top:" + std::string(above));
    };
    // The largest positive margin and the lowest negative one are added. 20 and 30 put the second
    // box at 10 + 30 = 40, -10 and 30 at 10 + 30 - 10 = 30, and -10 and -5 at 10 - 10 = 0. A row
    // gap of 20 meets a margin of 10 and wins, which gives 30 and not 40. The margin of 9 on the
    // element that displays only its content has no effect.
    const layout_case cases[] = {
        {"the larger one counts", apart("20px", "30px"), "0,0 400x10 / 0,40 400x10"},
        {"a negative one is taken off", apart("-10px", "30px"), "0,0 400x10 / 0,30 400x10"},
        {"of two negative ones the lower counts", apart("-10px", "-5px"), "0,0 400x10 / 0,0 400x10"},
        {"a row gap counts as one more, a column gap doesn't",
         inside("row-gap:20px;column-gap:30px", apart("10px", "0")), "0,0 400x10 / 0,30 400x10"},
        {"children lend theirs to boxes without an edge",
         box("height:10px;margin-bottom:5px") + inside("", box("height:10px;margin-top:20px")),
         "0,0 400x10 / 0,30 400x10"},
        {"what a cell's content has lent stays above it",
         "<table style='padding:0;border-spacing:0'><td style='padding:0;vertical-align:top'>" +
             inside("", box("width:50px;height:10px;margin-top:20px")),
         "0,20 50x10"},
        {"they meet across an anchor",
         box("height:10px;margin-bottom:20px") + "<a id=here></a>" + box("height:10px;margin-top:30px"),
         "0,0 400x10 / 0,40 400x10"},
        {"what displays only its content has no edge for them",
         "<div style='display:contents;margin:9px'>" + box("height:10px;margin-bottom:5px") + "</div>" +
             box("height:10px;margin-top:20px"),
         "0,0 400x10 / 0,30 400x10"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, SharesRoomAmongSprings) {
    // Springs get room by their weight: 1* and 2* share 300 as 100 and 200. Two side margins of
    // equal weight halve what the box leaves, (300 - 100) / 2 = 100. With automatic margins, a box
    // that only has a max-width ends up in the same place.
    const layout_case cases[] = {
        {"down", inside("flow:vertical;height:300px", box("height:1*") + box("height:2*")),
         "0,0 400x100 / 0,100 400x200"},
        {"across", inside("flow:horizontal;width:300px", box("width:1*;height:5px") + box("width:2*;height:5px")),
         "0,0 100x5 / 100,0 200x5"},
        {"margins on both sides", inside("width:300px", box("width:100px;height:5px;margin:0 *")), "100,0 100x5"},
        {"a width isn't one", inside("width:300px", box("width:100px;max-width:200px;height:5px")), "0,0 100x5"},
        {"automatic ones too", inside("width:300px", box("max-width:100px;height:5px;margin:0 auto")), "100,0 100x5"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, LimitsWidthsByTheRoomAroundTheirContainer) {
    const std::string limited = "width:400px;max-width:100%;height:5px";
    // The percentage goes through the plain block between to the 300 outside, so 400 becomes 300.
    // A min-width of 350 then wins over that maximum. In the float, whose own width comes from its
    // content, the limit has to be taken from the 500 around it, and 400 stays.
    const layout_case cases[] = {
        {"a block between is no wider", inside("width:300px", inside("", box(limited))), "0,0 300x5"},
        {"a minimum holds", inside("width:300px", inside("", box(limited + ";min-width:350px"))), "0,0 350x5"},
        {"floats are as wide as they may", inside("width:500px", inside("float:left", box(limited))), "0,0 400x5"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, ShowsPicturesThatPagesCallInline) {
    // Inline elements that hold text ignore width and height. A picture has to keep both, whatever
    // its display says.
    const char* picture = "<img class=b style='display:inline;width:20px;height:60px'>";
    EXPECT_EQ(tests::laid_out_page(picture).boxes(u".b"), "0,0 20x60");
}

TEST(BlockLayout, LetsContentFlowBesideFloats) {
    const std::string floating = box("float:left;width:100px;height:20px");
    // Two floats of 100 fit into 250, and the third starts a row at 20. A box with its own floats
    // gets the remaining 150. A left margin of -100% is -250, which takes the side column back
    // from the end of the full row to 0. Of the two right floats of 60 in a line of 100, the first
    // stands at 40 beside the letter, and the second finds no room there and goes to the next
    // line, at 20. The block in an inline element starts below the first line, so its float stands
    // at 20 and at 400 - 9 = 391.
    const layout_case cases[] = {
        {"what doesn't fit stands below the first", inside("width:250px", floating + floating + floating),
         "0,0 100x20 / 100,0 100x20 / 0,20 100x20"},
        {"a box with its own floats stands beside them",
         inside("width:250px", floating + box("overflow:hidden;height:5px")), "0,0 100x20 / 100,0 150x5"},
        {"clear goes below", inside("width:250px", floating + box("clear:left;height:5px")), "0,0 100x20 / 0,20 250x5"},
        {"a side column is moved over the margin of a full row",
         inside("width:250px",
                box("float:left;width:100%;height:20px") + box("float:left;width:50px;height:5px;margin-left:-100%")),
         "0,0 250x20 / 0,0 50x5"},
        {"where a row is full, nothing finds room beside it",
         "<div style='float:left;width:100%;height:20px'></div>" +
             inside("clear:left;padding-left:20px", box("float:left;width:10px;height:5px;margin-left:-20px")),
         "0,20 10x5"},
        {"and so does what is generated before a box",
         "<style>p{margin:0} p::before{content:'';display:block;clear:both}</style>" + floating + "<p>" +
             box("height:5px"),
         "0,0 100x20 / 0,20 400x5"},
        {"a float met in a line stands below it, as wide as its content",
         inside("width:250px;font:10px/20px monospace",
                "a<i class=b style='float:left'><u style='display:inline-block;width:30px'></u>" +
                    std::string("<u style='display:inline-block;width:30px'></u></i>")),
         "0,20 60x20"},
        {"but in it at its far side, while there is room",
         inside("width:100px;font:10px/20px monospace",
                "a" + box("float:right;width:60px;height:9px") + " b<i class=b style='float:right;width:60px'></i>"),
         "40,0 60x9 / 40,20 60x0"},
        {"a block in an inline element keeps its floats",
         inside("font:10px/20px monospace",
                "a<span><div>" + box("float:right;width:9px;height:9px") + "b</div></span>"),
         "391,20 9x9"},
        {"what is wider than its container has whole lines",
         inside("width:20px;font:10px/20px monospace", "<p class=b style='width:100px;margin:0'>ten letter</p>"),
         "0,0 100x20"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, PlacesPositionedElements) {
    const std::string root = "position:relative;width:300px;height:200px";
    // Equal springs halve the free 200, which gives 100. From the right and bottom it is 300 - 10
    // - 50 = 240 and 200 - 20 - 10 = 170. Without a width and height, the four sides decide: 300 -
    // 30 = 270 and 200 - 20 = 180. A relative box moves by 7,3, but the next one still stands at
    // 10, as if it hadn't moved.
    const layout_case cases[] = {
        {"between springs", inside(root, box("position:absolute;left:1*;right:1*;top:0;width:100px;height:10px")),
         "100,0 100x10"},
        {"by right and bottom", inside(root, box("position:absolute;right:10px;bottom:20px;width:50px;height:10px")),
         "240,170 50x10"},
        {"stretched by all sides", inside(root, box("position:absolute;left:10px;right:20px;top:5px;bottom:15px")),
         "10,5 270x180"},
        {"relative ones leave their place to nobody",
         box("position:relative;left:7px;top:3px;height:10px") + box("height:10px"), "7,3 400x10 / 0,10 400x10"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, PutsLegendsOnTheBorder) {
    const std::string legend = "<legend class=b style='padding:0'><div style='width:50px;height:20px'></div></legend>";
    // Stays open after "height:", so that each case adds its height and closes the quote and the
    // tag.
    const std::string style = "<fieldset class=b style='margin:0;border:4px solid;padding:10px;height:";
    // Border and padding make 14 on each side, so the content is 400 - 28 = 372 wide. The legend
    // takes the place of the upper border: content starts at 20 + 10 = 30, and the whole is 30 + 5
    // + 10 + 4 = 49 high. With a height of 100 the outside is 128, and the spring gets what lies
    // between 30 and 128 - 14 = 114, which is 84.
    const layout_case cases[] = {
        {"it begins at the upper edge, and the padding comes after it",
         style + "auto'>" + legend + box("height:5px") + "</fieldset>", "0,0 400x49 / 14,0 50x20 / 14,30 372x5"},
        {"where heights are shared", style + "100px'>" + legend + box("height:1*") + "</fieldset>",
         "0,0 400x128 / 14,0 50x20 / 14,30 372x84"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, HidesAllButTheSummaryOfClosedDetails) {
    tests::laid_out_page page("<details>text<summary style='height:20px'></summary><b>bold</b> text</details>");
    html::element* details = page.find(u"details");
    // Only the 20 of the summary count, although text stands before and behind it in the markup.
    EXPECT_EQ(page.boxes(u"details"), "0,0 400x20");
    const int open = html::attr::id_of_name("open");
    // An empty value opens the element too: what counts is that the attribute is there. The open
    // height depends on the font, so the test only asks that it differs, and that removing the
    // attribute brings the first one back.
    details->set_attribute(open, u"", page.view.get());
    EXPECT_NE(page.boxes(u"details"), "0,0 400x20");
    details->remove_attribute(open, page.view.get());
    EXPECT_EQ(page.boxes(u"details"), "0,0 400x20");
}

TEST(BlockLayout, PlacesThePageInItsView) {
    const auto page = [](const std::string& style, const std::string& content = "") {
        return tests::laid_out_page("<style>html{" + style + "}</style>" + content).boxes(u"body,p");
    };
    // The body is 200 - 2 * 10 = 180 wide and centred at (400 - 180) / 2 = 110. From above it
    // loses 20 + 5 + 10 = 35, and the same from below, which leaves 300 - 70 = 230.
    EXPECT_EQ(page("max-width:200px;margin:20px auto;border:5px solid;padding:10px"), "110,35 180x230");
    EXPECT_EQ(page("width:50%;margin-left:auto"), "200,0 200x300");
    EXPECT_EQ(page("padding:10px", "<p style='margin:0;height:9px'>"), "10,10 380x280 / 10,10 380x9");
    // Its scroll bars stand at the edge of the view, and take nothing from a page that leaves them room there.
    const std::string high =
        "<p style='margin:0;height:900px'><p style='position:fixed;right:0;top:0;margin:0;width:9px;height:9px'>";
    // A page of 900 in a view of 300 scrolls, but it is still centred in the full 400, at 100, and
    // the fixed box ends at 391 + 9 = 400.
    EXPECT_EQ(page("width:200px;margin:auto", high), "100,0 200x900 / 100,0 200x900 / 391,0 9x9");
}

TEST(BlockLayout, ScrollsWhatIsTooWide) {
    const std::string wide = "<div style='width:600px;height:10px'></div>";
    // The scrolling box is 27 high, 10 for its content and 17 for the bar, while the empty box
    // before it stays at 400 although 600 lie beside it. Without overflow the box itself grows to
    // 600.
    const layout_case cases[] = {
        {"the page doesn't grow, the box does by its bar",
         box("") + "<div class=b style='overflow:auto'>" + wide + "</div>", "0,0 400x0 / 0,0 400x27"},
        {"paddings aren't scrolled", inside("overflow:auto;padding:10px", box("height:10px")), "10,10 380x10"},
        {"without overflow, boxes are as wide as they must be", "<div class=b>" + wide + "</div>", "0,0 600x10"},
    };
    expect_boxes(cases);
}

TEST(BlockLayout, GuessesThatALongPageScrolls) {
    std::string lines;
    for (int i = 0; i < 100; ++i) lines += "<p>line</p>";
    // The counter runs on from page to page, so only the difference says something. Laying out a
    // hundred paragraphs first without a bar and then again with one would count them twice and
    // pass the limit of 150.
    const unsigned before = html::layout::elements_laid_out();
    tests::laid_out_page long_page(lines);
    EXPECT_LT(html::layout::elements_laid_out() - before, 150u);
    // The first seven characters hold the position and the width, 400 less a bar of 17. The height
    // is left out because it depends on the font.
    EXPECT_EQ(long_page.boxes(u"body").substr(0, 7), "0,0 383");
    // The guess was wrong, and leaves nothing behind.
    tests::laid_out_page short_page("<div style='height:100px;overflow:hidden'>" + lines + "</div>");
    EXPECT_EQ(short_page.boxes(u"div"), "0,0 400x100");
}

TEST(Floats, AreAsWideAsAPictureMayBe) {
    const struct {
        // The picture is 16 wide by itself. The 100% must come from the outer 10, not from the
        // floating paragraph, whose own width depends on the picture. The paragraph has to end up
        // exactly as large as the picture.
        const char *limit, *expected;
    } rows[] = {{"", "0,0 16x16"}, {"max-width:8px", "0,0 8x8"}, {"max-width:100%", "0,0 10x10"}};
    for (const auto& row : rows) {
        tests::laid_out_page page(std::string("<div style='width:10px'><p style='float:left;margin:0'><img src="
                                              "fenlow:busy.png style='display:block;") +
                                  row.limit + "'>");
        page.view->update();
        EXPECT_EQ(page.boxes(u"img"), row.expected) << row.limit;
        EXPECT_EQ(page.boxes(u"p"), row.expected) << row.limit;
    }
}

TEST(Floats, TakeNoMoreRoomThanWhatTheyHold) {
    const std::string word = "<i style='display:inline-block;width:80px;height:9px;vertical-align:top'></i>";
    // Each of these styles has to end at the 80 of the word. A max-width of 300 is only a limit,
    // and 100% of a float that fits its content is no more than that content.
    const char* styles[] = {"width:80px;max-width:300px",
                            "width:300px;max-width:80px",
                            "width:100%;max-width:300px",
                            "display:inline-block;max-width:300px",
                            "display:inline-block;width:80px;max-width:300px",
                            "display:inline-block;width:100%;max-width:300px"};
    for (const std::string style : styles) {
        tests::laid_out_page page("<div class=b style='float:left;font-size:1px'><div style='vertical-align:top;" +
                                  style + "'>" + word + "</div></div>");
        EXPECT_EQ(page.boxes(u".b"), "0,0 80x9") << style;
    }
}

// As the heads and columns of letters are made.
TEST(Floats, GiveTablesTheirShareOfTheRoom) {
    // A cell holds two words of 40. It is 80x9 when they stand side by side, and can shrink to
    // 40x18 when they stand one below the other.
    auto table = [](const std::string& attributes) {
        return "<table class=b cellspacing=0 " + attributes +
               "><tr><td style='padding:0;height:9px;font-size:1px'><u></u><u></u></table>";
    };
    const std::string words = "<style>u{display:inline-block;width:40px;height:9px;vertical-align:top}</style>";
    const std::string halves = table("align=left width='50%'") + table("align=right width='50%'");
    // 5% would be 20, which is less than a word, so the table stops at 40 and becomes 18 high. 60%
    // and 40% are 240 and 160 and just fill a row, while 60% and 100% don't, so the second table
    // starts at 9. In a float without a width, 100% gives the 80 of the content.
    const layout_case cases[] = {
        {"the whole", words + table("align=left width='100%'"), "0,0 400x9"},
        {"up to a limit, from the right", words + table("align=right width='100%' style='max-width:300px'"),
         "100,0 300x9"},
        {"halves", words + halves, "0,0 200x9 / 200,0 200x9"},
        {"no less than a word", words + table("align=left width='5%'") + table("align=left width=20"),
         "0,0 40x18 / 40,0 40x18"},
        {"in a line", words + table("width='50%' style='display:inline-table;vertical-align:top'"), "0,0 200x9"},
        {"of the whole, beside others", words + table("align=left width='60%'") + table("width='40%'"),
         "0,0 240x9 / 240,0 160x9"},
        {"below those that leave less", words + table("align=left width='60%'") + table("width='100%'"),
         "0,0 240x9 / 0,9 400x9"},
        {"up to a limit that the content doesn't reach",
         words + inside("float:left", table("width='100%' style='max-width:300px'")), "0,0 80x9"},
        {"of a box as wide as its content", words + inside("float:left", table("align=left width='100%'")), "0,0 80x9"},
    };
    expect_boxes(cases);
}

}  // namespace
