// A page that changes must look as if it had always been so.
#include "dom/document.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "layout/width_pass.h"
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

namespace {

using tests::laid_out_page;

// Gives a laid out page a style and takes it away again. With the style it must equal a page
// parsed with it, without it the page must be back at its own earlier boxes.
TEST(LayoutChanges, LeaveNothingBehind) {
    const std::string page =
        "<div id=o><p>one</p><p id=a>two <b>three</b></p><div id=b><p>four</p>five</div></div>"
        "<table id=t><tr><td id=c>six<td>seven<tr><td>eight<td>nine</table>";
    const struct {
        std::string id, style;
    } changes[] = {{"a", "display:inline"},
                   {"a", "display:none"},
                   {"a", "float:left"},
                   {"b", "display:flex"},
                   {"b", "flow:vertical"},
                   {"b", "position:absolute"},
                   {"b", "height:90%"},
                   {"c", "display:none"},
                   {"c", "width:200px"},
                   {"a", "visibility:collapse"},
                   {"a", "direction:rtl"},
                   {"o", "display:inline"},
                   {"t", "flow:vertical;height:90px"},
                   {"t", "display:inline"}};
    for (const auto& change : changes) {
        const std::string attribute = "id=" + change.id;
        std::string styled = page;
        // Writes the style into the markup right behind the id: "id=a" becomes "id=a
        // style='float:left'". The ids differ in their one letter, so the first match is the right
        // tag.
        styled.replace(styled.find(attribute), attribute.size(), attribute + " style='" + change.style + "'");
        laid_out_page plain(page), fresh(styled);
        // Leaves out elements without a box of their own or not visible, so that "display:none"
        // compares what is shown and not what a hidden element last measured.
        const std::string before = plain.boxes(u"*", true), expected = fresh.boxes(u"*", true);
        html::element* e = plain.view->root()->find_by_id(tool::utf8::to_wide_string(tool::chars(change.id)));
        e->set_attribute(html::attr::style, tool::utf8::to_wide_string(tool::chars(change.style)), plain.view.get());
        EXPECT_EQ(plain.boxes(u"*", true), expected) << change.id << " " << change.style;
        e->remove_attribute(html::attr::style, plain.view.get());
        EXPECT_EQ(plain.boxes(u"*", true), before) << change.id << " without " << change.style;
    }
}

// Whoever asks for a style may be walking over them.
TEST(LayoutChanges, LeaveTheBoxesUntilTheNextLayout) {
    laid_out_page page("<div id=o><p>one</p><p>two</p></div>");
    html::element& outer = *page.find(u"#o");
    // A bare pointer that owns nothing. It is compared as an address below and must not be
    // followed.
    const html::element* first = outer.layout().items.at(0).get();
    outer.set_attribute(html::attr::style, u"display:flex", page.view.get());
    // Works out the new "display:flex" without a layout. A caller may be in the middle of the
    // items at this moment, so they have to stay the same objects until the next update.
    outer.used_style(*page.view);
    EXPECT_EQ(outer.layout().items.at(0).get(), first);
}

// Rows that stay keep their boxes, and text beside those that come or go becomes one text, or two.
TEST(LayoutChanges, OfOneRowLookAsIfAllWereNew) {
    // The three lists mix what makes neighbours depend on one another: texts between blocks,
    // hidden and floating and empty rows, and a cell that spans two rows.
    const std::string pages[] = {
        "<section><div>one</div>two<div>three</div><p>four</p> <b>five</b><div>six</div>seven</section>",
        "<section><div hidden>one</div><div style='float:left'>two</div><div>three</div><div></div>four</section>",
        "<table><tbody><tr><td>one<td>two<tr><td>three<td rowspan=2>four<tr><td>five<tr><td>six</table>"};
    for (const std::string& markup : pages) {
        const int count = laid_out_page(markup).find(u"section, tbody")->child_count();
        // Two rounds for each child: the even one removes it, the odd one also puts something in
        // its place. With i = 5, child 2 goes and a clone of the last element comes in at index 2.
        for (int i = 0; i < 2 * count; ++i) {
            laid_out_page page(markup);
            html::view& v = *page.view;
            html::element& list = *page.find(u"section, tbody");
            // Taken before the insertion, which moves the row one place on. The handle keeps the
            // row alive while it is being removed.
            const tool::handle<html::node> row = list.children()[size_t(i / 2)];
            if (i % 2) list.insert_child(i / 2, list.last_element()->clone(), &v);
            row->remove(true, &v);
            const std::string changed = page.boxes(u"*", true);
            // The expected page is parsed from what the changed tree now says, so no result has to
            // be written down for any round. It also joins neighbouring texts, as a parser would.
            const tool::string now = tool::utf8::from_wchars(html::inner_markup(*page.find(u"body")));
            EXPECT_EQ(changed, laid_out_page(now.c_str()).boxes(u"*", true)) << now.c_str();
        }
    }
}

// Goes from one style straight to another and compares with a page that had the second from the
// start. Whatever the first style left in widths, floats or table borders would show as a
// different box.
TEST(LayoutChanges, DoNotDependOnWhatWas) {
    const struct {
        const char *markup, *before, *after;
    } rows[] = {
        {"<div id=e><p>a</p><p style='height:90px'>b</div>", "display:flex", "flow:horizontal"},
        {"<div style='flow:vertical-wrap'><p id=e>six more words</p><div><p>seven eight</div></div>", "",
         "height:40px"},
        {"<ul id=e><li style='float:right;width:60px'>a</ul>b", "display:table", "clear:both"},
        {"<div id=e><p>seven eight</p>nine</div>b", "overflow:auto;height:50px", "width:80px"},
        {"<div id=e><p style='max-height:30px;overflow-y:auto'>seven eight</div>b", "width:60px", "width:80px"},
        {"<div style='height:50%'>a</div><div id=e>b</div>c", "", "float:right"},
        {"<p id=e>a <b><i style='display:block'>b</i> c</b>", "", "flow:vertical"},
        {"a <span><i id=e>b</i></span>", "display:block", "display:block;height:50%"},
        {"<p style='position:absolute'>a <b id=e>b</b>", "", "position:fixed;top:9px"},
        {"<table id=e><tr style='border-collapse:collapse'><td style='border:3px solid'>c<td>d d</table>",
         "border-collapse:collapse", "position:absolute"},
        {"<table><tr id=e><td>a<td>b<tr><td>c c<td>d</table>", "", "position:absolute"},
        {"<table style='border-collapse:collapse'><tbody style='display:inline'><tr><td id=e>c<td>d d</table>",
         "border:3px solid", "margin-top:-9px"},
        {"<div id=e><p style='position:absolute;right:0'>a</div>", "", "opacity:0.5"},
        {"<table><tr><td id=e>a<td style='max-height:30px;overflow-y:auto'><p>b</table>", "", "height:90px"},
        {"<span><p id=e>a</span>b", "", "visibility:collapse"},
        {"<details id=e><summary>a</summary>b</details>", "columns:2", "position:fixed"},
        {"<div id=e>a</div><span><div><p>b</p>c</div></span>d", "", "display:inline"},
        {"<table style='border-collapse:collapse'><tr><td>a<td id=e>b<tr><td>c</table>", "",
         "border:2px solid;padding:0"},
        {"<table><tbody><div id=e>a</div><tr><td>b</table>", "", "height:50%"},
        {"<table id=e><tr><td style='vertical-align:baseline'><p>a</table>", "", "height:90px"},
    };
    for (const auto& row : rows) {
        auto styled = [&row](const char* style) {
            std::string page = row.markup;
            // The 4 is the length of "id=e", so the attribute lands behind the id and inside the
            // tag. An empty style gives "style=''", which changes nothing.
            return page.insert(page.find("id=e") + 4, std::string(" style='") + style + "'");
        };
        laid_out_page page(styled(row.before)), fresh(styled(row.after));
        page.boxes(u"*");
        page.find(u"#e")->set_attribute(html::attr::style, tool::utf8::to_wide_string(tool::chars(row.after)),
                                        page.view.get());
        EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true)) << row.markup;
    }
}

// What lies below all floats isn't placed again, until one reaches down to it.
TEST(LayoutChanges, MoveTextsBesideFloats) {
    // The negative top margins pull later paragraphs up, so that texts far behind the float in the
    // markup can still come to stand beside it.
    const std::string page =
        "<div id=f style='float:left;width:60px;height:20px'></div><p id=p>one two three four five</p>"
        "<div><p>six seven eight nine</p><p style='margin-top:-30px'>ten eleven twelve</p></div><p>thirteen "
        "fourteen</p>"
        "<div style='padding:1px'><p style='margin-top:-50px'>fifteen sixteen</p></div>";
    // One page goes through the five heights in turn, and so carries the traces of each step into
    // the next, while its counterpart is new in each round.
    laid_out_page changed(page);
    for (const char* height : {"90px", "20px", "150px", "0", "60px"}) {
        std::string markup = page;
        // The first "20px" in the markup is the height of the float. The replacement works on a
        // copy, as `page` is needed again in the next round.
        laid_out_page fresh(markup.replace(markup.find("20px"), 4, height));
        const tool::ustring style =
            tool::utf8::to_wide_string(tool::chars(("float:left;width:60px;height:" + std::string(height)).c_str()));
        changed.find(u"#f")->set_attribute(html::attr::style, style, changed.view.get());
        EXPECT_EQ(changed.boxes(u"*", true), fresh.boxes(u"*", true)) << height;
        // A longer text makes more lines beside a float that stays as it is, so both pages get it
        // after their heights agree.
        for (laid_out_page* each : {&changed, &fresh})
            each->find(u"#p")->set_text(u"one two three four five six seven eight nine ten", each->view.get());
        EXPECT_EQ(changed.boxes(u"*", true), fresh.boxes(u"*", true)) << height << " with more text";
        // Back to the text of the markup, or the next round would compare a long text with the
        // short one of a new page.
        changed.find(u"#p")->set_text(u"one two three four five", changed.view.get());
    }
}

// An inline-block places its floats by itself. The floating item therefore has to leave the
// surroundings of the page, where it pushed the text of the paragraph aside, and go with its list.
TEST(LayoutChanges, TakeFloatsAlongToAnotherRoot) {
    const std::string after =
        "<ul style='display:inline-block'><li style='float:right;width:60px'>a<li>b</ul><p id=p>c";
    laid_out_page page("<ul><li style='float:right;width:60px'>a<li>b</ul><p id=p>c"), fresh(after);
    page.boxes(u"*", true);
    page.find(u"ul")->set_attribute(html::attr::style, u"display:inline-block", page.view.get());
    EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true));
    // Takes the paragraph out of the flow on both pages. The items are then compared alone, to see
    // that the list keeps its float when its former neighbour goes.
    page.find(u"#p")->set_attribute(html::attr::style, u"position:absolute", page.view.get());
    fresh.find(u"#p")->set_attribute(html::attr::style, u"position:absolute", fresh.view.get());
    EXPECT_EQ(page.boxes(u"li", true), fresh.boxes(u"li", true));
}

// Lines that are made again for another colour stand where they did, also beside floats that come after them.
TEST(LayoutChanges, OfColoursLeaveTheLinesWhereTheyAre) {
    // Long enough for several lines at 200px, with the bold word at the end, where a wrong break
    // in any earlier line would move it.
    const std::string text = "one two three four five six seven eight nine ten eleven twelve <b>thirteen</b>";
    // The float follows the text in all three, yet stands beside its lines: the 10px height of the
    // paragraph, its margin of -30px below or the float's own -20px above bring it up. Lines made
    // again must not shrink for it if they didn't before.
    for (const std::string& markup :
         {"<p>" + text + "</p><div id=u></div>", "<div><p>" + text + "</p></div><div id=u></div>",
          "<section>" + text + "<div id=u style='margin-top:-20px'></div></section>"}) {
        tests::script_page page(
            "<style>main{width:200px} p{margin:0;height:10px} div p{height:auto;margin-bottom:-30px}"
            "#u{float:right;width:150px;height:80px}</style><main>" +
            markup);
        // Measures first and colours afterwards. `places` and `before` stay in the script for the
        // two calls below, which compare the corners as joined numbers.
        page.eval(
            "const places = () => ['b', '#u'].map(e => document.$(e).getBoundingClientRect())"
            ".map(r => [r.left, r.top]).join(); const before = places(); document.$('b').style.color = 'red'");
        EXPECT_EQ(page.eval("places()"), page.eval("before")) << markup;
    }
}

// Both boxes are positioned without a z-index, so the later one in the document lies on top. That
// is the generated one of the paragraph, although the div becomes positioned after it.
TEST(LayoutChanges, KeepWhatIsGeneratedInItsOrder) {
    const tool::ustring on_top = u"position:absolute;left:0;top:0;width:50px;height:50px";
    laid_out_page page("<style>p::after{content:'';" + std::string(tool::utf8::from_wchars(on_top).view()) +
                       "}</style><div></div><p>");
    page.find(u"div")->set_attribute(html::attr::style, on_top, page.view.get());
    page.view->update();
    // The point lies in both 50px boxes. A hit on generated content counts for its element, so the
    // answer is the paragraph, and would be the div if the newcomer were simply put last.
    EXPECT_EQ(page.view->root()->element_at_point(*page.view, {10, 10}), page.find(u"p"));
}

TEST(LayoutChanges, ReachTextBesideNewBoxes) {
    const std::string text = "<div>two</div>three<div>four</div><p>five</p>";
    laid_out_page page("<section>" + text), fresh("<section style='font-size:30px'>" + text + "<p></p>");
    html::element& section = *page.find(u"section");
    // The new box and the new font size come without a layout between them. One update has to
    // build the box and still make the texts again that lie between the blocks.
    section.insert_child(section.child_count(), new html::element(html::tag::p), page.view.get());
    section.set_attribute(html::attr::style, u"font-size:30px", page.view.get());
    EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true));
}

// A block inside inline elements splits the line around it. The change happens in the bold
// element, but the lines belong to the paragraph two levels above.
TEST(LayoutChanges, ReachTheTextAroundInlineElements) {
    laid_out_page page("<p>one <span><b>two</b></span>"),
        fresh("<p>one <span><b><i style='display:block'>new</i>two</b></span>");
    tool::handle<html::element> block = new html::element(html::tag::i);
    // No view is passed, since the element isn't in a page yet. It gets its style and text first
    // and enters the tree complete.
    block->set_attribute(html::attr::style, u"display:block");
    block->append_child(new html::text(u"new"));
    page.find(u"b")->insert_child(0, block, page.view.get());
    EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true));
}

TEST(LayoutChanges, ReachTheTextAroundFormerBoxes) {
    // The class turns both around: ".t" and ".t b" outweigh "div" and "div b", so the div changes
    // from inline to block and the bold element from block to inline.
    const std::string rules =
        "<style>div { display: inline } div b, .t { display: block } .t b { display: inline }</style>";
    laid_out_page page(rules + "<div><b>one</b><button></button></div>"),
        fresh(rules + "<div class=t><b style='margin-left:20px'>one</b><button></button></div>");
    page.find(u"div")->set_attribute(html::attr::class_, u"t", page.view.get());
    // Lays out with the class alone. The margin then meets an element that has just lost its own
    // box, and must reach the line that holds it now.
    page.boxes(u"*");
    page.find(u"b")->set_attribute(html::attr::style, u"margin-left:20px", page.view.get());
    EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true));
}

// The fixed row is laid out apart from the table it stands in. After a change in the row that
// stayed, a change in the one that left must still find its way.
TEST(LayoutChanges, ReachRowsThatHaveLeftTheirTable) {
    laid_out_page page("<table style='position:absolute'><tr style='position:fixed'><td><p>a</p><tr><td>b</table>"),
        fresh("<table style='position:absolute'><tr style='position:fixed'><td><p>longer</p><tr><td>wider</table>");
    page.boxes(u"*");
    page.find(u"tr + tr > td")->set_text(u"wider", page.view.get());
    // Separates the two changes, so that each is answered by its own layout.
    page.boxes(u"*");
    page.find(u"p")->set_text(u"longer", page.view.get());
    EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true));
}

// Whoever counts with the width, the lines or the margins of a text is laid out again when they change, and nobody
// else.
TEST(LayoutChanges, OfOneTextReachThoseThatItConcerns) {
    const std::string neighbours = "<p>the longest one of all the texts</p>";
    // `alone` says that the changed text is the sole element laid out again. "other words" is one
    // line and narrower than its neighbours, so a float keeps its width. A longer text widens the
    // float and with it everything inside, an empty one loses its line, and columns have to be
    // balanced anew.
    const struct {
        const char *around, *other_text;
        bool alone;
    } rows[] = {
        {"<section>*", "other words", true},
        {"<section>*", "of two lines, however long the text of the neighbours may be in this place", false},
        {"<section>*", "", false},
        {"<div style='float:left'>*", "other words", true},
        {"<div style='float:left'>*", "a text that is longer than those around it", false},
        {"<div style='position:absolute;right:0'>*", "a text that is longer than those around it", false},
        {"<table><tr><td>*<td>cell</table>", "a text that is longer than those around it", false},
        {"<main style='display:flex'><div>*</div><div>item</div></main>", "a text that is longer than those", false},
        {"<div style='width:90px'>*", "incomprehensibilities", false},
        {"<ul><li>*</ul>", "other words", true},
        {"<section style='columns:2'>*</section>", "other words", false},
    };
    for (const auto& row : rows) {
        // Puts the text between two long neighbours, which set the width of the container as long
        // as they are the widest.
        const auto markup = [&](const std::string& text) {
            std::string page = row.around;
            return page.replace(page.find('*'), 1, neighbours + "<p><b id=e>" + text + "</b></p>" + neighbours);
        };
        laid_out_page page(markup("words")), fresh(markup(row.other_text));
        // The counter runs on over all pages, so it is read after both are built, and only the
        // difference counts.
        const unsigned before = html::layout::elements_laid_out();
        page.find(u"#e")->set_text(tool::utf8::to_wide_string(tool::chars(row.other_text)), page.view.get());
        page.view->update();
        EXPECT_EQ(html::layout::elements_laid_out() - before == 1, row.alone) << row.around << ": " << row.other_text;
        EXPECT_EQ(page.boxes(u"*", true), fresh.boxes(u"*", true)) << row.around << ": " << row.other_text;
    }
}

// A caret blinks, and the page goes on growing.
TEST(LayoutChanges, ComeAfterABoxWasPaintedAgain) {
    laid_out_page page("<b style='display: inline-block; width: 9px; height: 9px'></b><div></div>");
    // Asks for a repaint right before the text changes, with no update in between. The small
    // request must not stand in for the larger one that the text needs.
    page.view->request_repaint(*page.find(u"b"));
    page.find(u"div")->set_text(u"more", page.view.get());
    // The div has to fill the width of the default view, 400. The blank before the number keeps
    // 1400 from passing; the height depends on the font and is left open.
    EXPECT_NE(page.boxes(u"div").find(" 400x"), std::string::npos) << page.boxes(u"div");
}

// A change in one of thousands must not have all columns measured and painted.
TEST(LayoutChanges, ArePaintedInTheColumnsThatShowThem) {
    // The positioned and transformed variants are painted in another way than plain blocks, but
    // have to name the same columns as dirty.
    for (const char* in_columns : {"", "position: relative", "position: absolute; left: 5px", "transform: rotate(9deg)"}) {
        laid_out_page page(
            "<style>body { margin: 0 } div { columns: 4; column-gap: 0; width: 400px; transform: translate(0, 3px) }"
            "p { height: 30px; margin: 0; background: green } .other { background: red }</style>"
            "<div><p><p><p><p><p style='height: 45px; " + std::string(in_columns) + "'><p><p></div>");
        tests::canvas repainted({400, 200}), fresh({400, 200});
        // The full first picture is the ground on which the partial one is painted later.
        page.view->render(*repainted.graphics, {});
        page.find(u"p:nth-child(5)")->set_attribute(html::attr::class_, u"other", page.view.get());
        // The dirty area is read after the update, which has to turn the new class into places on
        // the screen.
        page.view->update();
        const gool::rect dirty = page.view->dirty_area();
        // Four columns of 100px make 400, so a width below 350 can't cover them all.
        EXPECT_LT(dirty.width(), 350) << in_columns;
        // Paints nothing outside the dirty area. Green pixels that should be red but were not
        // reported remain here and differ from the fresh picture.
        page.view->render(*repainted.graphics, dirty);
        page.view->render(*fresh.graphics, {});
        int wrong = 0;
        for (int x = 0; x < 400; ++x)
            for (int y = 0; y < 200; ++y) wrong += repainted.at(x, y) != fresh.at(x, y);
        EXPECT_EQ(wrong, 0) << in_columns;
    }
}

// Bars that come and go in each of them must not double the work of the one around it.
TEST(LayoutChanges, CostNoMoreThanTheirDepthAllows) {
    for (const char* style : {"overflow: scroll; width: 90%", "overflow: auto; height: 100%"}) {
        std::string markup;
        // The tags stay open, so the 30 boxes lie inside one another.
        for (int i = 0; i < 30; ++i) markup += std::string("<div style='") + style + "'>text";
        const unsigned before = html::layout::elements_laid_out();
        tests::laid_out_page page(markup);
        // If each level laid its content out twice, the innermost would be reached 2^30 times,
        // about a billion. The limit allows some 333 layouts for each level. The count starts
        // before the page is made, since its constructor lays out.
        EXPECT_LT(html::layout::elements_laid_out() - before, 10'000u) << style;
    }
}

}  // namespace
