// Where an element is, how large its boxes are, and what lies under a point.
#include "layout/offset_measures.h"
#include "tests/layout/laid_out_page.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

using html::element;
using html::origin;
using tests::laid_out_page;

// Compares the boxes and positions that elements report, and the elements found under points, with
// numbers worked out from the styles. Each test lays out pages of its own and asks their elements,
// in the element's own coordinates, which begin at its content box, or with origin::view in those
// of the view. Several tests ask both ways: where an element is, and whether a point there leads
// back to it. Rectangles are written here by their edges, left,top and right,bottom, not by
// position and size. The right and bottom edges no longer belong to the box.
std::string text_of(const gool::rect& r) {
    return tool::format("%d,%d %d,%d", r.left, r.top, r.right, r.bottom).c_str();
}

TEST(BoxGeometry, PutsBoxesAroundEachOther) {
    laid_out_page page("<div id=e style='margin:-5px 0 0 20px;border:1px solid;padding:2px;width:100px;height:50px'>");
    element& e = *page.find(u"#e");
    html::view& v = *page.view;
    // The content begins at 0,0, and what surrounds it has negative coordinates: border and
    // padding make 1 + 2 = 3. The left margin adds 20 to that, -23. The upper margin of -5 moves
    // its edge inwards, from -3 to 2.
    EXPECT_EQ(text_of(e.get_content_box(v)), "0,0 100,50");
    EXPECT_EQ(text_of(e.get_border_box(v)), "-3,-3 103,53");
    EXPECT_EQ(text_of(e.get_margin_box(v)), "-23,2 103,53");
    EXPECT_EQ(e.get_hit_box(v), e.get_border_box(v));
    EXPECT_EQ(e.get_ink_box(v), e.get_border_box(v));
    // The negative margin counts here as well, -3 - 5 = -8, so that the area to be painted again
    // takes in what the box has been drawn over.
    EXPECT_EQ(e.get_refresh_box(v).top, -8) << "what stands above may be covered";
    EXPECT_EQ(e.get_border_box(v, origin::view).left, 20);
}

TEST(BoxGeometry, KeepsRoomForOutlinesAndShadows) {
    // An outline changes only the ink, and its offset of 3 moves every edge by 3, from 35 to 38.
    // The hit margin changes only where the mouse hits. A shadow reaches its offset, spread and
    // blur and one pixel more: -20 - 2 - 5 - 1 = -28 on the left, and 50 + 10 + 2 + 5 + 1 = 68
    // below. On the other two sides it stays behind the box, whose own edges count there. A shadow
    // that is inset adds nothing outside.
    const struct {
        const char *style, *hit, *ink;
    } rows[] = {
        {"outline:2px solid", "0,0 100,50", "-35,-35 135,85"},
        {"outline:2px solid;outline-offset:3px", "0,0 100,50", "-38,-38 138,88"},
        {"hit-margin:4px", "-4,-4 104,54", "0,0 100,50"},
        {"box-shadow:-20px 10px 5px 2px", "0,0 100,50", "-28,0 100,68"},
        {"box-shadow:10px 10px", "0,0 100,50", "0,0 111,61"},
        {"box-shadow:10px 10px inset", "0,0 100,50", "0,0 100,50"},
    };
    for (const auto& row : rows) {
        laid_out_page page("<div id=e style='width:100px;height:50px;" + std::string(row.style) + "'>");
        EXPECT_EQ(text_of(page.find(u"#e")->get_hit_box(*page.view)), row.hit) << row.style;
        EXPECT_EQ(text_of(page.find(u"#e")->get_ink_box(*page.view)), row.ink) << row.style;
    }
}

TEST(BoxGeometry, FindsElementsInScrolledAndAlignedContent) {
    laid_out_page page(R"(<div id=outer style="height:100px;overflow:auto">
        <div style="height:50px"></div>
        <div id=relative style="position:relative;left:5px;height:200px">
            <div id=absolute style="position:absolute;left:10px;top:20px;width:10px;height:10px"></div>
            <p style="margin:0">one <b id=word>word</b></p></div></div>
        <div id=fixed style="position:fixed;left:200px;top:150px;width:10px;height:10px"></div>
        <div style="height:1000px"></div>)");
    html::view& v = *page.view;
    // Asks anew at each call, so the same names can be compared before and after scrolling.
    auto at = [&](tool::wchars id) { return page.find(id)->get_border_box(v, origin::view).origin(); };
    EXPECT_EQ(at(u"#relative"), (gool::point{5, 50}));
    // Counted from its relative container at 5,50: 5 + 10 = 15 and 50 + 20 = 70.
    EXPECT_EQ(at(u"#absolute"), (gool::point{15, 70}));
    const gool::point word = at(u"#word");
    // The letters before it have a width that depends on the font, so the exact place is only kept
    // for the comparison below.
    EXPECT_GT(word.x, 20);

    element& outer = *page.find(u"#outer");
    ASSERT_TRUE(html::set_scroll_position(v, outer, {0, 30}));
    // The first round looks at content that was laid out and then scrolled, the second at content
    // laid out again while it is scrolled by 30. Both must give the same: 50 - 30 = 20 and 70 - 30
    // = 40.
    for (bool anew : {false, true}) {
        EXPECT_EQ(at(u"#relative"), (gool::point{5, 20})) << "laid out while scrolled: " << anew;
        EXPECT_EQ(at(u"#absolute"), (gool::point{15, 40})) << anew;
        EXPECT_EQ(at(u"#word"), (gool::point{word.x, word.y - 30})) << anew;
        // One pixel inside the absolute box, which begins at 15,40 now. The way from a point to an
        // element has to take scrolling into account just as the way back does.
        EXPECT_EQ(v.root()->element_at_point(v, {16, 41}), page.find(u"#absolute")) << anew;
        v.request_full_relayout(outer);
        v.update();
    }
    // The page itself moves by 100 here, and the fixed element keeps both its place and its hits.
    html::set_scroll_position(v, *v.root(), {0, 100});
    EXPECT_EQ(at(u"#fixed"), (gool::point{200, 150}));
    EXPECT_EQ(v.root()->element_at_point(v, {205, 155}), page.find(u"#fixed"));
}

TEST(BoxGeometry, KeepsLettersInTheirEditor) {
    laid_out_page page(R"(<htmlarea style="display:block;margin:50px;width:100px;height:100px">
        <div style="position:fixed;left:-40px;top:-40px;width:500px;height:500px"></div></htmlarea>)");
    html::view& v = *page.view;
    // The fixed box is large enough to reach this point, but the editor begins only at 50 and cuts
    // it off. At 80,80, inside the editor, the same box is found.
    EXPECT_EQ(v.root()->element_at_point(v, {20, 20}), page.find(u"body"));
    EXPECT_EQ(v.root()->element_at_point(v, {80, 80}), page.find(u"htmlarea > div"));
}

TEST(BoxGeometry, FindsElementsInTheirColumn) {
    laid_out_page page(R"(<div id=columns style="columns:2;column-gap:0;width:200px">
        <div style="height:20px"></div><p id=next style="margin:0;height:20px"><b id=box
        style="display:block;margin-left:10px;height:5px"></b></p></div>)");
    html::view& v = *page.view;
    // The first block fills the first column of 100, so the paragraph begins at the top of the
    // second one, and its inner box at 100 + 10 = 110. The point 115,3 is therefore 5,3 in that
    // box.
    EXPECT_EQ(page.boxes(u"#next, #box"), "100,0 100x20 / 110,0 90x5");
    EXPECT_EQ(v.root()->element_at_point(v, {115, 3}), page.find(u"#box"));
    EXPECT_EQ(page.find(u"#box")->view_to_local(v, {115, 3}), (gool::point{5, 3}));
}

TEST(BoxGeometry, FindsTheElementUnderAPoint) {
    const std::string box = "width:100px;height:50px;";
    // A box of 100x50 turned by a quarter about its middle at 50,25 reaches from 25 to 75 across
    // and from -25 to 75 down: 50,70 hits it, and 5,25 no longer does. With a radius of 25, the
    // point 1,1 lies outside the round corner. In the reversed column of three boxes of 20, the
    // first one stands at the bottom, from 40 to 60. Pixel 50 below a box of 50 already belongs to
    // the next one. Boxes without a hit are called "no" in the markup.
    const struct {
        const char* name;
        std::string markup;
        gool::point at;
        const char16_t* expected;  // none: the page itself
    } rows[] = {
        {"the deepest", "<div><div id=hit style='" + box + "'>", {50, 25}, u"#hit"},
        {"a link in a text", "<div id=no style='font-size:40px'><a id=hit href=x>MMM</a></div>", {30, 25}, u"#hit"},
        {"a menu that hangs out of its button",
         "<div style='position:relative;width:20px;height:20px'><div id=hit style='position:absolute;top:100px;" + box +
             "'></div></div>",
         {50, 120},
         u"#hit"},
        {"what is cut off isn't there",
         "<div style='overflow:hidden;width:20px;height:20px'><div id=no style='" + box + "'></div></div>",
         {50, 25},
         nullptr},
        {"the one on top",
         "<div id=no style='position:absolute;" + box + "'></div><div id=hit style='position:absolute;" + box + "'>",
         {50, 25},
         u"#hit"},
        {"below the flow",
         "<div style='position:relative;z-index:0;" + box + "'><div id=hit style='position:absolute;z-index:-1;" + box +
             "'></div></div>",
         {50, 25},
         u"#hit"},
        {"a float that is moved",
         "<div id=hit style='float:left;position:relative;top:100px;" + box + "'></div>",
         {50, 140},
         u"#hit"},
        {"in a column from below",
         "<div style='display:flex;flex-direction:column-reverse'><b id=hit style='height:20px'>a</b><b "
         "style='height:20px'>b</b><b style='height:20px'>c",
         {5, 45},
         u"#hit"},
        {"outlines of others take nothing",
         "<div id=hit style='" + box + "'></div><div style='outline:3px solid;" + box + "'></div>",
         {50, 48},
         u"#hit"},
        {"round corners", "<div id=no style='border-radius:25px;" + box + "'>", {1, 1}, nullptr},
        {"turned by a quarter", "<div id=hit style='transform:rotate(90deg);" + box + "'>", {50, 70}, u"#hit"},
        {"what was there before", "<div id=no style='transform:rotate(90deg);" + box + "'>", {5, 25}, nullptr},
        {"flattened", "<div id=no style='transform:scale(0,1);" + box + "'>", {50, 25}, nullptr},
        {"the mouse passes through",
         "<div id=hit style='" + box + "'><div style='pointer-events:none;height:50px'><p>x</p></div></div>",
         {50, 25},
         u"#hit"},
        {"but for what asks for it",
         "<div style='pointer-events:none'><p id=hit style='margin:0;pointer-events:auto;" + box + "'>x</p></div>",
         {50, 25},
         u"#hit"},
        {"beside the letters of a link that looks like a button",
         "<p style='margin:20px'><a id=hit style='padding:8px 20px;border:2px solid'>b</a></p>",
         {25, 14},
         u"#hit"},
        {"the mouse passes through a part of a text",
         "<p id=hit style='margin:0;font-size:40px'><i style='pointer-events:none'>MMM<b>MMM</b></i></p>",
         {100, 25},
         u"#hit"},
        {"seen in what is hidden",
         "<div style='visibility:hidden'><p>a</p><p id=hit style='visibility:visible;margin:0;" + box + "'>b</p></div>",
         {50, 60},
         u"#hit"},
        {"hidden with all that lies in it",
         "<div style='visibility:hidden'><p id=no style='" + box + "'>b</p></div>",
         {50, 30},
         nullptr},
        {"at the top of its line",
         "<b id=hit style='display:inline-block;vertical-align:top;width:50px;height:20px'></b>"
         "<b style='display:inline-block;height:90px'></b>",
         {25, 10},
         u"#hit"},
        {"below the last pixel of a box",
         "<div id=no style='" + box + "'></div><div id=hit style='" + box + "'>",
         {5, 50},
         u"#hit"},
        {"beside the last pixel of a box", "<div id=no style='" + box + "'></div>", {100, 5}, nullptr},
        {"in a generated text that has a line of its own",
         "<style>a::before{content:'x';display:block}</style><p><a id=hit>link</a>",
         {3, 25},
         u"#hit"},
        {"a link above the box that an earlier one holds",
         "<a style='position:relative'><b style='position:absolute;left:0;" + box +
             "'></b></a><a id=hit style='position:relative'>xxx</a>",
         {5, 5},
         u"#hit"},
    };
    for (const auto& row : rows) {
        laid_out_page page(row.markup);
        element* found = page.view->root()->element_at_point(*page.view, row.at);
        // Even where no box is hit, the page itself must be found, so null is wrong in every row.
        // Stopping here also keeps the message below from reading the name through a null pointer.
        ASSERT_TRUE(found) << row.name;
        if (row.expected)
            EXPECT_EQ(found, page.find(row.expected)) << row.name << ": " << found->debug_name().c_str();
        else
            EXPECT_NE(found, page.find(u"#no")) << row.name;
    }
    laid_out_page page("<button id=b disabled style='" + box + "'>");
    // The search starts at the button itself and the point lies within it, and still a disabled
    // button gives null. Unlike in the rows above, there is no page around it to fall back on.
    EXPECT_EQ(page.find(u"#b")->element_at_point(*page.view, {5, 5}, 1), nullptr);
}

TEST(BoxGeometry, PlacesElementsAnewWhenTheirContainerIsNoneAnyMore) {
    laid_out_page page(R"(<div id=outer style="position:relative;margin-top:10px">
        <div style="height:20px"></div><div id=inner style="position:relative">x<b id=e style="position:absolute;top:5px">
        </b></div></div>)");
    element &e = *page.find(u"#e"), &inner = *page.find(u"#inner"), &outer = *page.find(u"#outer");
    // Goes there and back, because both directions have to drop the container found before. The
    // inner element begins at 10 + 20 = 30, so the box stands at 30 + 5 = 35. Once that isn't
    // positioned any more, it is counted from the outer one, 10 + 5 = 15.
    for (bool is_positioned : {true, false, true}) {
        inner.set_attribute(html::attr::style, is_positioned ? u"position:relative" : u"", page.view.get());
        // The new style reaches the positions by this update, so it comes before both questions.
        page.view->update();
        EXPECT_EQ(e.positioned_container(*page.view), is_positioned ? &inner : &outer);
        EXPECT_EQ(e.position_in_view(*page.view).y, is_positioned ? 35 : 15);
    }
}

TEST(BoxGeometry, PutsNoPageIntoItself) {
    laid_out_page page("");
    element& root = *page.view->root();
    root.set_attribute(html::attr::style, u"position:fixed", page.view.get());
    // Nothing encloses the root, so a fixed root has no container, and whoever asks for one must
    // be ready for null. The test stops here otherwise, as the layout below relies on it.
    ASSERT_EQ(root.positioned_container(*page.view), nullptr);
    root.clear(page.view.get());
    page.view->update();
    EXPECT_EQ(root.position_in_view(*page.view), gool::point());
}

TEST(BoxGeometry, AnswersScripts) {
    laid_out_page page(R"(<div id=outer style="position:relative;margin:10px;border:2px solid;padding:3px;width:50px">
        <div><div id=e style="margin-left:-5px;border:1px solid;width:20px;height:10px"></div></div></div>)");
    html::view& v = *page.view;
    element &e = *page.find(u"#e"), &outer = *page.find(u"#outer");
    // The div between them isn't positioned and is passed over.
    EXPECT_EQ(e.offset_parent(v), &outer);
    // From the inner edge of the container's border to the outer edge of the element's: a padding
    // of 3 less the margin of 5 is -2 across, and 3 down. The size includes both borders, 20 + 2
    // and 10 + 2.
    EXPECT_EQ(html::layout::get_offset_position(v, e), (gool::pointf{-2, 3}));
    EXPECT_EQ(html::layout::get_offset_position(v, outer), (gool::pointf{10, 10}));
    EXPECT_EQ(html::layout::get_offset_size(v, e), (gool::sizef{22, 12}));
    // The container's own border of 2 is what the position above leaves out.
    EXPECT_EQ(html::layout::get_border_origin(v, outer), (gool::pointf{2, 2}));
}

TEST(BoxGeometry, MeasuresInlineElementsWithTheirFrames) {
    laid_out_page page(
        "<p style='margin:0;font:20px/30px monospace;width:200px'>a <a style='padding:4px 10px;border:1px solid'>b"
        "<br><i>cccc</i></a> d");
    html::view& v = *page.view;
    const gool::rect link = page.find(u"a")->get_border_box(v, origin::view),
                     text = page.find(u"a")->get_content_box(v, origin::view),
                     inner = page.find(u"i")->get_border_box(v, origin::view);
    // This is no rectangle but four distances, put into one only to be written in a line. Above
    // and below, padding and border make 4 + 1 = 5. On the right they make 10 + 1 = 11, behind the
    // last letter of the second line. The left one is the edge of the link itself.
    EXPECT_EQ(text_of(gool::rect{link.left, text.top - link.top, link.right - inner.right, link.bottom - text.bottom}),
              "0,5 11,5");
    // The left part of the frame stays in the first line, so the second one begins at 0 without
    // it.
    EXPECT_EQ(inner.left, 0);
}

TEST(BoxGeometry, MapsPointsThroughTransforms) {
    laid_out_page page("<div style='transform:rotate(30deg) scale(2)'><div id=e style='margin:10px;width:100px'>x");
    element& e = *page.find(u"#e");
    // The last point lies left of the element, so the mapping has to hold outside its box too.
    for (gool::point p : {gool::point{0, 0}, {40, 7}, {-30, 90}}) {
        gool::point back = e.view_to_local(*page.view, e.local_to_view(*page.view, p));
        // Points are whole numbers and get rounded on both ways, hence up to 2 pixels for both
        // directions together.
        EXPECT_LE(std::abs(back.x - p.x) + std::abs(back.y - p.y), 2);
    }
}

}  // namespace
