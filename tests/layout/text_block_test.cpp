// Inline content: what of it is shown, and in which lines it stands.
#include "layout/text/text_block.h"
#include "foundation/text_convert.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_layout.h"
#include "layout/used_sizes.h"
#include "tests/graphics/canvas.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// Brings the layout up to date before it takes the text, so call it again after a change. The
// selector has to match, as what it finds is used at once.
html::text_flow& text_of(tests::laid_out_page& page, tool::wchars selector = u".t") {
    page.view->update();
    return *html::ensure_text(*page.view, *page.find(selector));
}

// "first line|second line"
std::string lines_of(html::text_flow& text) {
    std::string all;
    for (const html::placed_line& line : text.paragraph->lines()) {
        // No bar stands before the first line, nor after leading lines without characters, which
        // leave no trace in the result.
        if (!all.empty()) all += '|';
        tool::wchars characters = text.characters.to_slice();
        all += tool::utf8::from_wchars({characters.data() + line.start, size_t(line.end - line.start)}).view();
    }
    return all;
}

TEST(TextBlock, CollapseWhiteSpaceAcrossElements) {
    // A break at the very end opens no further line. Greek capitals lose their accents. The bytes
    // ED A0 80 encode half of a surrogate pair, which is no character, and come out as U+FFFD, EF
    // BF BD.
    constexpr struct {
        const char *markup, *text;
    } cases[] = {
        {"<p class=t>a  \n  b", "a b"},
        {"<p class=t> a <b> b </b> c ", "a b c"},
        {"<p class=t>a<b>b</b><i> c</i>", "ab c"},
        {"<pre class=t>a  b\nc</pre>", "a  b|c"},
        {"<p class=t>a<br> b<br></p>", "a|b"},
        {"<style>p::before{content:'('} p::after{content:attr(id) ')'}</style><p class=t id=x>a", "(ax)"},
        {"<p class=t style='text-transform:capitalize'>don't stop", "Don't Stop"},
        {"<p class=t lang=el style='text-transform:uppercase'>Αποθήκευση, τιμή.", "ΑΠΟΘΗΚΕΥΣΗ, ΤΙΜΗ."},
        {"<p class=t>\xED\xA0\x80x", "\xEF\xBF\xBDx"},
    };
    for (const auto& c : cases) {
        tests::laid_out_page page(c.markup);
        EXPECT_EQ(lines_of(text_of(page)), c.text) << c.markup;
    }
}

TEST(TextBlock, GiveBlocksLinesOfTheirOwn) {
    tests::laid_out_page page("<pre class=t>a<b>b<i style='display:block'>i</i>c</b></pre>");
    EXPECT_EQ(text_of(page).paragraph->lines().size(), 3);
}

TEST(TextBlock, EndALineBehindABoxThatIsWiderThanIt) {
    const std::string box = "<b style='display:inline-block;width:120px'></b>";
    const struct {
        // The box is 120 wide in a line of 100. A break behind it must end that line and not stand
        // alone on the next, which would make 3. Two breaks leave an empty line between, hence 3;
        // so does an empty box, which no longer fits and wraps.
        std::string content;
        int lines;
    } rows[] = {
        {box + "<br>x", 2},
        {box + " <br>x", 2},
        {"<i style='padding-right:5px'>" + box + "</i><br>x", 2},
        {"<i style='word-break:break-all'>" + box + "<br>x</i>", 2},
        {box + "<br><br>x", 3},
        {box + "<b style='display:inline-block'></b><br>x", 3},
        {box + " x", 2},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page("<p class=t style='width:100px'>" + row.content);
        EXPECT_EQ(text_of(page).paragraph->lines().size(), row.lines) << row.content;
    }
}

TEST(TextBlock, MayHaveLinesWithoutHeight) {
    tests::laid_out_page page("<p class=t style='line-height:0'>one<br>two");
    const auto& lines = text_of(page).paragraph->lines();
    EXPECT_EQ(lines[0].y, lines[1].y);
}

TEST(TextBlock, AlignLinesInTheirBoxBesideLongerOnes) {
    tests::laid_out_page page(
        "<pre class=t style='width:100px;text-align:right'>A line that is much longer\nend</pre>");
    const auto& lines = text_of(page).paragraph->lines();
    // A line too long for its box starts at the left edge instead of sticking out there; the short
    // one ends at 100.
    EXPECT_EQ(lines[0].x, 0);
    EXPECT_NEAR(lines[1].x + lines[1].width, 100, 0.1);
}

TEST(TextBlock, RunBesideFloats) {
    tests::laid_out_page page(
        "<div style='width:300px;font:10px/20px monospace'><div style='float:left;width:80px;height:30px'></div>"
        "<p class=t style='margin:0'>one two three four five six seven eight nine ten eleven twelve thirteen "
        "fourteen fifteen sixteen seventeen eighteen</div>");
    const auto& lines = text_of(page).paragraph->lines();
    ASSERT_GE(lines.size(), 3);
    // Lines are 20 high and the float 30, so the second, from 20 to 40, is still beside it and the
    // third is free. 300 - 80 leaves 220 for the text.
    EXPECT_EQ(lines[0].x, 80);
    EXPECT_EQ(lines[1].x, 80);
    EXPECT_EQ(lines[2].x, 0);
    EXPECT_LE(lines[0].width, 220);

    // No word is cut while there is room below the float.
    tests::laid_out_page narrow(
        "<div style='width:100px;font:10px/20px monospace'><div style='float:left;width:80px;height:50px'></div>"
        "<p class=t style='margin:0'>internationalisation");
    // Only 20 are free beside the float, too few for ten letters, so the word moves below it, to
    // 50 or more, and begins there with the full width of 100.
    EXPECT_EQ(lines_of(text_of(narrow)).substr(0, 10), "internatio");
    EXPECT_GE(text_of(narrow).paragraph->lines()[0].y, 50);
}

TEST(TextBlock, NeedNoMoreWidthThanTheirWords) {
    tests::laid_out_page page(
        "<p class=t>A longword here</p><p class=anywhere style='overflow-wrap:anywhere;padding:0 3px'>A longword</p>"
        "<p class=letter>w</p><p class=broken style='overflow-wrap:break-word'>A longword here");
    auto least = [&](tool::wchars selector) {
        html::element& e = *page.find(selector);
        return html::layout::get_min_content_width(*page.view, e);
    };
    EXPECT_GT(least(u".t"), 10);
    EXPECT_LT(least(u".t"), html::layout::get_max_content_width(*page.view, *page.find(u".t")));
    // With anywhere, the least width is that of the widest letter, w, and the padding of 3px isn't
    // counted. break-word allows the same cuts but doesn't make the least width smaller.
    EXPECT_EQ(least(u".anywhere"), least(u".letter"));
    EXPECT_EQ(least(u".broken"), least(u".t"));
    // The first line begins further right.
    tests::laid_out_page indented("<p class=t style='text-indent:9px'>Word</p><p class=plain>Word</p>");
    EXPECT_EQ(html::layout::get_max_content_width(*indented.view, *indented.find(u".t")),
              html::layout::get_max_content_width(*indented.view, *indented.find(u".plain")) + 9);
    // The width of a border box holds the padding.
    tests::laid_out_page boxes(
        "<p class=t style='float:left;clear:left;box-sizing:border-box;padding:0 9px'>Two words"
        "</p><p class=t style='float:left;clear:left;padding:0 9px'>Two words");
    const std::string both = boxes.boxes(u"p");
    // Compares the sizes of the first and the last box, cut out as the six characters from the
    // space before each. Both must have 9 + 9 of padding around the same words, whichever box the
    // width means.
    EXPECT_EQ(both.substr(both.find(' '), 6), both.substr(both.rfind(' '), 6));
}

TEST(TextBlock, KnowWhatLiesUnderAPoint) {
    tests::laid_out_page page("<p class=t style='font:20px/20px monospace;margin:0'>ab<a>cd<br>e</a>f");
    html::element &block = *page.find(u".t"), *link = page.find(u"a");
    // Called for its effect: the lines have to be placed before a point can be looked up.
    text_of(page);
    auto at = [&](int x, int y) { return html::find_in_text(*page.view, block, {x, y}, 0); };
    // Null stands both for the block's own letters, as here, and for a place behind the end of a
    // line, as at 200.
    EXPECT_EQ(at(5, 10), nullptr);
    EXPECT_EQ(at(30, 10), link);
    EXPECT_EQ(at(5, 30), link);
    EXPECT_EQ(at(17, 30), nullptr);
    EXPECT_EQ(at(200, 10), nullptr);
}

TEST(TextBlock, TabsReachTheNextColumn) {
    tests::laid_out_page page("<pre class=t>a\tX\n\tX\nabcdefgh\tX\n<b>ab</b> \t\tX</pre>");
    html::text_flow& text = text_of(page);
    html::glyph_box letter, found;
    ASSERT_TRUE(text.paragraph->glyph_at(*page.view, 0, letter));
    std::string columns;
    for (int i = 0; i < text.characters.length(); ++i) {
        if (text.characters[size_t(i)] != 'X') continue;
        ASSERT_TRUE(text.paragraph->glyph_at(*page.view, i, found));
        // Counted in letter widths, as a monospaced font gives each the same. A tab goes to the
        // next multiple of 8: after one letter to 8, after eight on to 16, and after ab and a
        // space two tabs reach 8 and then 16.
        columns += std::to_string(std::lround(found.box.left() / letter.box.width())) + ' ';
    }
    EXPECT_EQ(columns, "8 8 16 16 ");
}

TEST(TextBlock, AreShapedOnce) {
    tests::laid_out_page page("<p class=t>Text that stands in several lines when it has to, or in one.");
    const auto* shaped = text_of(page).paragraph.get();
    // Kept as a number, since the paragraph stays the same object and its lines change with the
    // size.
    const int lines = text_of(page).paragraph->lines().size();
    page.view->on_size({100, 300});
    EXPECT_GT(text_of(page).paragraph->lines().size(), lines);
    EXPECT_EQ(text_of(page).paragraph.get(), shaped);
}

// Painting them all would never end.
TEST(TextBlock, HaveNoMoreWavesThanAScreen) {
    // Ten million pixels follow each letter, so the wavy line would be tens of millions long on a
    // canvas of 100. Getting to the end of the test is the main check.
    tests::laid_out_page page("<p style='text-decoration:underline wavy red;letter-spacing:1e7px'>abc def");
    const tests::canvas canvas({100, 50});
    page.view->render(*canvas.graphics, {});
    EXPECT_GT(page.find(u"p")->get_border_box(*page.view).width(), 0);
}

TEST(TextBlock, FindAGlyphForEveryScript) {
    // Latin, Greek, Cyrillic, Arabic, Hebrew, Devanagari, Thai, Chinese, Japanese, Korean, emoji.
    tests::laid_out_page page("<p class=t>Dog Σκύλος собака كلب כלב कुत्ता สุนัข 狗 いぬ 개 🐕");
    const html::text_flow& text = text_of(page);
    const html::glyph_lines glyphs(*page.view, *page.find(u".t"), text, {}, 0, text.characters.length());
    EXPECT_EQ(glyphs.missing_glyphs(), 0);
}

TEST(TextBlock, MayHaveLettersThatNobodyWritesTogether) {
    const char* const texts[] = {
        // cut where it is justified
        ("<p style='font:20px serif;-webkit-line-clamp:2;text-align:justify;width:100px'>"
         "&#1505;&#56238;&#1707;&#1701;&#59;&#55557;&#1601;\n&#55402;"),
        // This font has no space, which would stand for the mark between its letters.
        "<p style='font-family:Noto Sans Tamil Supplement'>&#x11FC0;&#x200F;&#x11FC0;",
        // a keycap that the font lacks, on half of its ligature
        "<p style='font-family:Noto Sans'>f&#x2028;&#xFFFD;ff&#x20E3;",
        // a mark on nothing but a space
        "<p dir=rtl style='font-family:Noto Sans Limbu'>&#x3000;&#x336;",
        // from the right, where one mark belongs to two letters' glyphs
        "<p>&#x202B;&#x94D;&#x200C;&#x94D;",
        "<p>x<pre dir=rtl>&#9;&#x651;",
        "<p>&#xFB1D;&#xE35;&#x200F;&#xE35;&#x200C;&#xE35;",
    };
    for (const char* text : texts) {
        tests::laid_out_page page(text);
        const tests::canvas canvas({400, 80});
        page.view->render(*canvas.graphics, {});
        const auto pixels = canvas.pixels->pixels();
        // What is drawn depends on the fonts, so the test asks only that rendering came back and
        // left something on the canvas.
        EXPECT_TRUE(std::ranges::any_of(pixels, [](uint32_t c) { return c != tests::white; })) << text;
    }
}

TEST(TextLayout, LooksLikeTextInItsParent) {
    tests::laid_out_page page("<style>text.big { font-size: 40px }</style><p style='font: 20px/30px monospace'>");
    // Styled like an element called text within the paragraph: it inherits 20px/30px, and the rule
    // for text.big applies once the class is set.
    gool::text_layout text(u"ab cd", page.find(u"p"));
    EXPECT_EQ(text.get_lines().size(), 1);
    EXPECT_EQ(text.get_size().height, 30);
    const int width = text.get_size().width;
    text.set_width(width - 10);
    ASSERT_EQ(text.get_lines().size(), 2);
    EXPECT_EQ(text.get_lines()[1].start, 3);
    text.set_class(u"big");
    EXPECT_GT(text.max_width(), width * 3 / 2);
    // A font set directly wins over the class, which still says 40px.
    text.set_font(u"10px serif");
    EXPECT_LT(text.max_width(), width);

    tests::canvas canvas({20, 20});
    gool::text_layout block(u"\u2588", page.find(u"p"));
    // A letter of 20 in a line of 30 has about 5 above it, so drawn at -5 the full block starts
    // near the top edge and covers 8,8.
    canvas.graphics->draw_text(block, 4, -5, gool::argb(0xFF00FF00));
    EXPECT_EQ(canvas.at(8, 8), 0xFF00FF00);
    EXPECT_EQ(gool::text_layout(u"x").get_size(), gool::size());
}

TEST(TextBlock, IsHitBetweenItsLetters) {
    tests::laid_out_page page("<b>By the window</b>");
    // Goes pixel by pixel to meet the seams between letters and the spaces too, where the bold
    // element must be hit and not what is around it.
    for (int x = 1; x < 60; ++x) EXPECT_EQ(page.view->hit_test({x, 8}), page.find(u"b")) << x;
}

}  // namespace
