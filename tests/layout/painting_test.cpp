// What a page looks like: single pixels of its picture.
#include "foundation/text_convert.h"
#include "layout/paint/list_markers.h"
#include "style/computed_style.h"
#include "style/numerals.h"
#include "tests/layout/picture.h"

#include <gtest/gtest.h>

namespace {

using tests::black, tests::blue, tests::green, tests::laid_out_page, tests::picture, tests::red, tests::white;

// The border box is 50px high, with borders at 0 to 9 and 40 to 49. The margin of -5px puts the
// child at 5 to 54, over both.
TEST(Painting, PutsBordersOverWhatTheyCutOff) {
    const std::string child = "<div style='margin:-5px;height:50px;background:#00f'></div></div>";
    picture hidden("<div style='overflow:hidden;border:10px solid #f00;height:30px'>" + child);
    // Row 8 belongs to the border and to the child. With "hidden" the child is cut at the inner
    // edge, with "visible" it covers the border and also reaches row 52, below the box.
    EXPECT_EQ(hidden.at(50, 8), red);
    EXPECT_EQ(hidden.at(50, 20), blue);
    EXPECT_EQ(hidden.at(50, 55), white);
    picture visible("<div style='overflow:visible;border:10px solid #f00;height:30px'>" + child);
    EXPECT_EQ(visible.at(50, 8), blue);
    EXPECT_EQ(visible.at(50, 52), blue);
}

TEST(Painting, ShowsAllBesideAScrollBarOnTheLeft) {
    picture page(
        "<div dir=rtl style='height:50px;overflow:auto'><div style='height:90px;background:#00f'></div></div>");
    // The bar takes the left edge. The content begins beside it and must still reach the right
    // edge, so it may not be shifted out by the width of the bar.
    EXPECT_NE(page.at(5, 20), blue);
    EXPECT_EQ(page.at(20, 20), blue);
    EXPECT_EQ(page.at(98, 20), blue);
}

TEST(Painting, JoinsBordersOfTwoColoursAtAnAngle) {
    picture triangle("<div style='width:0;height:0;border:40px solid transparent;border-bottom-color:#f00'></div>");
    // Four borders of 40px around nothing meet at (40, 40). The lower one is a triangle from there
    // to the base at 80. In row 50 it spans 30 to 50, so 10 and 70 lie in its transparent
    // neighbours.
    EXPECT_EQ(triangle.at(40, 60), red);
    EXPECT_EQ(triangle.at(10, 50), white);
    EXPECT_EQ(triangle.at(70, 50), white);
    // Without a seam between those of one colour; the width is the default one.
    picture frame("<div style='height:40px;border:solid #00f;border-width:-1px;border-bottom:10px solid #f00'></div>");
    // A negative width is invalid and dropped. The corner pixels are where the left and the top
    // border meet, and a seam would let white through.
    EXPECT_EQ(frame.at(0, 0), blue);
    EXPECT_EQ(frame.at(1, 1), blue);
    EXPECT_EQ(frame.at(50, 45), red);
}

TEST(Painting, KeepsNoStyleThatShowsAGradient) {
    tool::handle<const html::style> shown;
    {
        tests::laid_out_page page("<p style='background: linear-gradient(red, red)'>");
        tests::canvas canvas({100, 100});
        page.view->render(*canvas.graphics, {});
        shown = page.find(u"p")->used_style_handle();
    }
    EXPECT_EQ(shown.reset(), 0);
}

// Letters that were there before are copied without asking their fonts.
TEST(Painting, ShowsTheSameTextAgain) {
    for (const std::string& markup :
         {"Various <b>words</b> of <i style='color:#00f;font-size:13.3px'>different</i> kinds, and 😀",
          "<div style='overflow:hidden;width:30px;height:25px'>words that are cut off",
          "<div style='opacity:0.5'>pale <u style='color:#0008'>words</u>",
          "<div style='transform:translate(0.5px,3px) scale(1.1)'>words that are moved",
          "<div style='margin-left:-6px;font-size:0.9em'>words at the edge"}) {
        laid_out_page page(markup, {100, 100});
        const auto paint = [&](html::view& v) {
            tests::canvas frame({100, 100});
            v.render(*frame.graphics, {});
            std::vector<uint32_t> pixels;
            for (int i = 0; i < 100 * 100; ++i) pixels.push_back(frame.at(i % 100, i / 100));
            return pixels;
        };
        const std::vector<uint32_t> first = paint(*page.view);
        // This picture is dropped. The third is compared with the first, so that repeated use of
        // kept letters must not drift either.
        paint(*page.view);
        EXPECT_EQ(paint(*page.view), first) << markup;
        // Moves the text and colours it, so that letters kept for the old place and colour can't
        // simply be repeated.
        page.find(u"body")->set_attribute(html::attr::style, u"margin:3px;color:#f00", page.view.get());
        // The body of a test page has an inline "margin:0", which a rule beats only with
        // !important. The colour has no such rival.
        const laid_out_page other("<style>body{margin:3px!important;color:#f00}</style>" + markup, {100, 100});
        EXPECT_EQ(paint(*page.view), paint(*other.view)) << markup << " elsewhere";
    }
}

TEST(Painting, ShowsSymbolsAsTextUnlessTheyAskForTheEmoji) {
    auto is_coloured = [](const char* text) {
        const picture page(std::string("<p style='margin:0;font-size:60px'>") + text);
        for (int i = 0; i < 100 * 100; ++i) {
            const uint32_t c = page.at(i % 100, i / 100), blue = c & 255;
            // Black text on white gives equal channels even at its soft edges. A single pixel with
            // unequal ones proves a coloured glyph.
            if ((c >> 8 & 255) != blue || (c >> 16 & 255) != blue) return true;
        }
        return false;
    };
    EXPECT_FALSE(is_coloured("✉"));
    // U+FE0F asks for the emoji form of the character before it. The envelope is text without it,
    // while the face is an emoji by default.
    EXPECT_TRUE(is_coloured("✉\uFE0F"));
    EXPECT_TRUE(is_coloured("😀"));
}

TEST(Painting, FitsRadiiIntoTheBox) {
    // 80 and 80 on a width of 100 become 50 each: a half circle on top.
    picture round("<div style='width:100px;height:90px;background:#0f0;border-radius:80px 80px 0 0'></div>");
    EXPECT_EQ(round.at(50, 1), green);
    // With the centre of the arc at (50, 50), this pixel is about 53 away and so outside the
    // radius of 50. Unreduced radii would give another curve.
    EXPECT_EQ(round.at(12, 12), white);
    EXPECT_EQ(round.at(87, 12), white);
    // Right below the arc, where the side is already straight. The lower corners have no radius
    // and stay filled up to the edge.
    EXPECT_EQ(round.at(1, 51), green);
    EXPECT_EQ(round.at(0, 89), green);
}

TEST(Painting, FillsTheViewWithThePagesBackground) {
    picture page("<style>html{background:#0f0;margin:10px;padding:10px} body{background:#00f}</style>");
    // The background of the root covers the whole canvas, so it shows in its margin at 2 as well
    // as in its padding at 15.
    EXPECT_EQ(page.at(2, 2), green);
    EXPECT_EQ(page.at(15, 15), green);
    EXPECT_EQ(page.at(50, 50), blue);
    picture body("<style>html{margin:10px} body{background:#00f}</style>");
    // A root without a background takes that of the body, which then fills the margin too.
    EXPECT_EQ(body.at(2, 2), blue);
    // A window with round corners stays one.
    picture round("<style>html{background:#0f0;border-radius:30px}</style>");
    // About 39 away from the centre of the corner at (30, 30), so outside the radius of 30.
    // Filling the whole view here would make the corner square.
    EXPECT_EQ(round.at(2, 2), white);
    EXPECT_EQ(round.at(50, 50), green);
}

TEST(Painting, InterruptsTheBorderBehindALegend) {
    picture page(
        "<fieldset style='margin:0;border:4px solid #f00;padding:10px;background:#0f0'><legend style='padding:0'>"
        "<div style='width:30px;height:20px'></div></legend><div style='height:50px'></div></fieldset>");
    // The legend is 20px high and the border 4px, so the line runs through its middle, at 8 to 11.
    // Above it there is no fieldset yet.
    EXPECT_EQ(page.at(2, 5), white);
    EXPECT_EQ(page.at(2, 10), red);
    EXPECT_EQ(page.at(60, 10), red);
    // The legend lies at 14 to 43, behind border and padding. There the line is left out and the
    // background shows.
    EXPECT_EQ(page.at(30, 10), green);
    // 20 for the legend, 10 of padding, 50 of content and 10 of padding put the lower border at 90
    // to 93.
    EXPECT_EQ(page.at(30, 92), red);
}

TEST(Painting, SetsOutlinesOff) {
    picture page("<div style='margin:20px;width:40px;height:40px;outline:2px solid #f00;outline-offset:4px'></div>");
    // From the box at 20 the offset leads to 16 and the width to 14, so columns 14 and 15 are
    // painted and their neighbours are not.
    EXPECT_EQ(page.at(14, 40), red);
    EXPECT_EQ(page.at(15, 40), red);
    EXPECT_EQ(page.at(13, 40), white);
    EXPECT_EQ(page.at(17, 40), white);
}

TEST(Painting, FollowsTheZIndex) {
    const std::string at = "<div style='position:absolute;left:0;top:0;width:50px;height:50px;z-index:";
    picture page(
        "<div style='position:relative;height:100px;background:transparent'><div style='height:20px;"
        "background:#000'></div>" +
        at + "2;background:#f00'></div>" + at + "1;background:#00f'></div>" + at +
        "-1;width:80px;background:#0f0'></div></div>");
    // Red comes before blue in the markup but has the higher index. The box with -1 lies even
    // below the black block of the flow, and shows where that block ends.
    EXPECT_EQ(page.at(10, 40), red);
    EXPECT_EQ(page.at(60, 10), black);
    EXPECT_EQ(page.at(60, 40), green);

    const std::string item = "<div style='height:20px;background:";
    // The three children share one place. The index lifts the first over the later ones, and only
    // the third, 30px high, reaches row 25.
    picture stack("<div style='flow:stack'>" + item + "#f00;z-index:1'></div>" + item + "#0f0'></div>" + item +
                  "#00f;height:30px'></div></div>");
    EXPECT_EQ(stack.at(5, 5), red);
    EXPECT_EQ(stack.at(5, 25), blue);
}

TEST(Painting, DrawsShadowsAroundTheBoxOnly) {
    picture page("<div style='margin:20px;width:30px;height:30px;box-shadow:0 0 0 10px #f00'></div>");
    EXPECT_EQ(page.at(15, 35), red);
    // The shadow is left out under the box, so a box without a background shows the page and not
    // the red.
    EXPECT_EQ(page.at(35, 35), white);
    EXPECT_EQ(page.at(5, 35), white);
}

// A picture of all of it would be larger than any memory.
TEST(Painting, DrawsWhatIsSeenOfALargeShadow) {
    const std::string circle =
        "<style>html{overflow:hidden}</style><div "
        "style='position:absolute;left:50px;top:-100000px;width:200000px;height:200000px;";
    picture outside(circle + "border-radius:50%;background:#0f0;box-shadow:0 0 20px #f00'></div>");
    // The centre is at (100050, 0) and the radius 100000, so within the view the edge is
    // practically a vertical line at 50. The blur of 20px fades out before column 20.
    EXPECT_EQ(outside.at(60, 30), green);
    EXPECT_NE(outside.at(46, 30), white);
    EXPECT_EQ(outside.at(20, 30), white);
    picture inside(circle + "border-radius:50%;background:#0f0;box-shadow:inset 0 0 20px #f00'></div>");
    EXPECT_EQ(inside.at(90, 30), green);
    // Turned inwards, the shadow tints the circle next to its edge, is gone at 90, and leaves the
    // outside alone.
    EXPECT_NE(inside.at(54, 30), green);
    EXPECT_EQ(inside.at(46, 30), white);
}

// Softer ones are made of all letters at once, only where they are seen, and look no different.
TEST(Painting, ShadowsOfTextFadeEvenly) {
    const auto shown = [](const std::string& more, int blur) {
        // The margin of -900px and the width of 1900px centre the letters on column 50, with most
        // of the line outside the view. As the text is transparent, whatever is dark comes from
        // the shadow.
        return picture(
            "<html style='overflow:hidden'><p style='margin:0 -900px;width:1900px;text-align:center;color:transparent;"
            "white-space:nowrap;font:bold 60px/100px sans-serif;text-shadow:0 0 " +
            std::to_string(blur) + "px #000;" + more + "'>" + std::string(9, 'M'));
    };
    const picture letters = shown("", 80), together = shown("", 100);
    const picture moved = shown("transform:translate(0,40px);", 100);
    const auto darkness = [](const picture& p, int y) { return 255 - int(p.at(50, y) & 255); };
    EXPECT_GT(darkness(together, 50), 20);
    // The same darkness spread further must be paler in the middle, also across a change in the
    // way it is made.
    EXPECT_LT(darkness(together, 50), darkness(letters, 50));
    EXPECT_GT(darkness(together, 50), darkness(together, 99) + 5);
    EXPECT_NEAR(darkness(together, 10), darkness(together, 90), 12);
    // Moved down by 40px, row 40 must look like row 0 did. A shadow made only for the visible part
    // must not depend on which part that is.
    for (int y = 40; y < 100; y += 10) EXPECT_NEAR(darkness(moved, y), darkness(together, y - 40), 3) << y;
}

TEST(Painting, TurnsBoxesWithTheirText) {
    picture page(
        "<div style='position:absolute;left:100px;top:0;width:100px;height:20px;transform-origin:0 0;"
        "transform:rotate(90deg);background:#00f;font:bold 40px/20px sans-serif'>"
        "&nbsp;&nbsp;&nbsp;&nbsp;&#x2588;</div>");
    // Turned about its upper left corner at (100, 0), the box covers columns 80 to 99 and rows 0
    // to 99.
    EXPECT_EQ(page.at(90, 5), blue);
    EXPECT_EQ(page.at(70, 5), white);
    bool has_text = false;
    // The text now runs downwards. The spaces push the block character past row 30, where it has
    // to interrupt the blue.
    for (int y = 30; y < 100; ++y) has_text = has_text || page.at(90, y) != blue;
    EXPECT_TRUE(has_text);
}

TEST(Painting, KeepsLinesAtScaledText) {
    picture page(
        "<p style='position:absolute;margin:0;top:40px;font:10px/10px monospace;transform:scale(2);transform-origin:0 "
        "0;"
        "text-decoration:underline "
        "#00f;text-decoration-thickness:2px;text-underline-offset:2px'>&nbsp;&nbsp;&nbsp;</p>");
    std::vector<int> rows;
    for (int y = 0; y < 100; ++y) {
        if (page.at(10, y) == blue) rows.push_back(y);
    }
    ASSERT_FALSE(rows.empty());
    // The line of text covers rows 40 to 59 after scaling. Offset and thickness must double as
    // well and be measured from the scaled baseline. The spaces leave no pixels that could be
    // mistaken for the line.
    EXPECT_GT(rows.front(), 55) << "below the baseline";
    EXPECT_LT(rows.back(), 65);
}

TEST(Painting, FadesElementsInLines) {
    const std::string text = "<p style='margin:0;font:20px/20px monospace'><span style='color:#000;opacity:";
    auto darkest = [&](const char* opacity) {
        picture page(text + opacity + "'>&#x2588;&#x2588;</span>");
        uint32_t least = white;
        // Greys with the same top byte are ordered like their brightness, so the smallest value is
        // the darkest pixel.
        for (int y = 0; y < 20; ++y) least = std::min(least, page.at(10, y));
        return least & 0xFF;
    };
    EXPECT_EQ(darkest("0"), 255u);
    EXPECT_NEAR(int(darkest("0.5")), 127, 3);
    EXPECT_EQ(darkest("1"), 0u);
    // Hidden ones take the boxes in them along.
    picture hidden(
        "<span style='visibility:hidden'><i style='display:inline-block;width:20px;height:20px;"
        "background:#000'></i></span>");
    EXPECT_EQ(hidden.at(10, 10), white);
}

TEST(Painting, NumbersListItems) {
    // Written as m, cm, xc, iv. A number without a Roman form gives an empty text.
    EXPECT_EQ(html::to_roman(1994), u"mcmxciv");
    EXPECT_EQ(html::to_roman(-3), u"");
    EXPECT_EQ(html::to_letters(26), u"z");
    // Letters have no zero: after z at 26 comes aa at 27, so 28 is ab.
    EXPECT_EQ(html::to_letters(28), u"ab");
}

// The boxes of these stay where they are.
TEST(Painting, ShowsTextsOfAChangedPageAsThoseOfANewOne) {
    const struct {
        const char *markup, *before, *after;
    } rows[] = {
        {"<div id=e><button style='padding-left:10%'>a", "", "text-decoration:underline"},
        {"<style>input::before{content:none}</style><input id=e value=a>", "display:grid", "display:grid;color:red"},
        {"<ol id=e><li>a", "", "font-family:serif"},
        {"<div id=e><div style='display:flex'><q>a", "", "color:red"},
    };
    for (const auto& row : rows) {
        auto make = [&row](std::string style) {
            std::string page = row.markup;
            return page.insert(page.find("id=e") + 4, " style='" + style + "'");
        };
        laid_out_page changed(make(row.before)), fresh(make(row.after));
        tests::canvas first({100, 100}), now({100, 100}), wanted({100, 100});
        // Paints the old state first, so that whatever painting keeps is there when the style
        // changes. This picture itself isn't compared.
        changed.view->render(*first.graphics, {});
        changed.find(u"#e")->set_attribute(html::attr::style, tool::utf8::to_wide_string(tool::chars(row.after)),
                                           changed.view.get());
        for (const auto& [page, on] : {std::pair(&changed, &now), std::pair(&fresh, &wanted)}) {
            page->view->update();
            page->view->render(*on->graphics, {});
        }
        int differences = 0;
        for (int i = 0; i < 100 * 100; ++i) differences += now.at(i % 100, i / 100) != wanted.at(i % 100, i / 100);
        EXPECT_EQ(differences, 0) << row.markup;
    }
}

TEST(Painting, RoundsPicturesWithTheirBoxes) {
    picture portrait(
        "<img style='display:block;border:4px solid #f00;border-radius:50%;width:40px;height:40px' "
        "src=\"data:image/svg+xml,"
        "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'><path d='M0 0H1V1H0Z' fill='%230f0'/></svg>\">");
    // The "%23" in the address is an escaped "#", which would otherwise end the picture and start
    // a fragment.
    EXPECT_EQ(portrait.at(24, 24), green);
    EXPECT_EQ(portrait.at(2, 24), red);
    // The box is 48px wide with a radius of 24, and this pixel is about 26 from its centre. The
    // square picture begins at 4 and would show here if it weren't cut to the curve.
    EXPECT_EQ(portrait.at(5, 5), white);
}

}  // namespace
