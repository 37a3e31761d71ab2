// A caret on its way through laid-out pages.
#include "dom/markup_writer.h"
#include "dom/range_writer.h"
#include "dom/selection_ctx.h"
#include "dom/text_marks.h"
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/spelling.h"
#include "platform/application.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Moves a caret through laid-out pages and checks where it stops, where it is drawn, what text
// lies between two places and how marks on text behave. A place is a bookmark: a node, a position
// in it, and whether the caret stands after what is there. end gives the first or last place of
// the page, and walk repeats one move from a place and keeps all it passes, which tests compare as
// text or use as a numbered list. Other tests turn a place into a rectangle by get_caret_rect and
// a point back into a place, and expect both ways to agree.
struct page : tests::laid_out_page {
    using laid_out_page::laid_out_page;

    bookmark end(caret_move which) {
        // move_position writes the new place into this bookmark, so the start of the page is only
        // where the search begins, also for moves to its end.
        bookmark at = view->root()->start_position();
        EXPECT_TRUE(view->root()->move_position(*view, at, which, {}));
        return at;
    }

    // All places until there is no way on.
    std::vector<bookmark> walk(bookmark at, caret_move how) {
        std::vector<bookmark> way = {at};
        // The limit ends a walk that goes round in circles. The point passed along has 0 as its
        // left side, so moves up and down aim at the beginning of each line.
        while (way.size() < 1'000 && view->root()->move_position(*view, at, how, {0, get_caret_rect(*view, at).top}))
            way.push_back(at);
        return way;
    }
};

// By the character that each place is named after, and the side of it.
std::string text_of(const std::vector<bookmark>& way) {
    std::string text;
    for (const bookmark& at : way) {
        const element* e = at.node->as_element();
        // An element such as hr is named by its tag, a text by the one character at the position.
        const std::string name(e ? tag::name_of_id(e->tag).view()
                                 : tool::utf8::from_wchars(at.node->chars().sub_range(at.pos, at.pos + 1)).view());
        // The sign shows the side: "^A" is before the letter and "A^" behind it.
        text += (text.empty() ? "" : " ") + (at.after ? name + "^" : "^" + name);
    }
    return text;
}

TEST(Caret, PassesTheSamePlacesBothWays) {
    // Nobody can stand in what is hidden or generated.
    page p(
        R"(<style>i::before, td::after { content: "~"; display: inline-block } b { padding: 0 5px; margin: 0 3px }</style>
        <h1>A <b>b</b></h1><script>x</script> <p>one <span style="display:inline-block">in<br>so</span>, 2
        <i>a</i><select><option>o</select></p><table><tr><td>t<td>u</table><hr><ul><li>x<li>y</ul><pre>k

l
</pre>)");
    std::vector<bookmark> there = p.walk(p.end(caret_move::start), caret_move::forward);
    EXPECT_EQ(
        text_of(there),
        "^A A^  ^ b^ ^o o^ n^ e^  ^ ^i i^ n^ ^s s^ o^ ^, ,^  ^ 2^ \n^ ^a a^ p^ ^t t^ ^u u^ ^hr hr^ ^x x^ ^y y^ ^k k^ "
        "^\n ^l l^");
    // Starts where the way there has ended and is read from its end, so both ways must have the
    // same places in the same order.
    std::vector<bookmark> back = p.walk(there.back(), caret_move::backward);
    EXPECT_EQ(text_of({back.rbegin(), back.rend()}), text_of(there));
    EXPECT_EQ(there.back(), p.end(caret_move::end));
    // Moving and asking about a single place must follow the same rule for where a caret may
    // stand.
    for (const bookmark& at : there) EXPECT_TRUE(at.node->is_caret_stop(at, false)) << text_of({at});

    std::vector<bookmark> down = p.walk(there.front(), caret_move::down);
    // One place for each line: the second cell of the row and the second line within the inline
    // block are left out, while the empty line of the preformatted text has its own.
    EXPECT_EQ(text_of(down), "^A ^o ^t ^hr ^x ^y ^k ^\n ^l");
    std::vector<bookmark> up = p.walk(down.back(), caret_move::up);
    EXPECT_EQ(text_of({up.rbegin(), up.rend()}), text_of(down));
}

TEST(Caret, StandsWhereTheMouseHasPutIt) {
    const char *mixed =
                   "<div>ab <a style='margin:0 9px;border:2px solid'>cd</a><p>e<br>f</p>gh<div "
                   "style='position:absolute;left:200px;top:9px'>ij</div></div>",
               *columns = "<div style='column-count:2;width:300px'>a<br>b<p>c<br>d</p>e</div>";
    for (const char* markup : {mixed, columns}) {
        page p(markup);
        for (const bookmark& at : p.walk(p.end(caret_move::start), caret_move::forward)) {
            const gool::rect caret = get_caret_rect(*p.view, at);
            // Half the height of the caret keeps the point clear of the lines above and below.
            const bookmark found = p.view->root()->position_at(*p.view, {caret.left, (caret.top + caret.bottom) / 2});
            // The rectangles are compared, not the bookmarks, since the end of one letter and the
            // beginning of the next can be the same spot on the screen.
            EXPECT_EQ(get_caret_rect(*p.view, found), caret) << text_of({at, found});
        }
    }
    page p(mixed);
    // The text behind the paragraph belongs directly to the outer div, so a point on its first
    // letter has to find that one.
    const gool::rect g = get_caret_rect(*p.view, {p.find(u"p")->next_sibling(), 0});
    EXPECT_EQ(p.view->root()->element_at_point(*p.view, {g.left + 1, g.bottom - 3}), p.find(u"div"));
}

TEST(Caret, StandsAtTheEndOfALineThatIsPressedBeside) {
    // The direction of the paragraph decides, not that of its letters: pressed on the left, a
    // paragraph from right to left gives its end, 3 for "abc". Hebrew letters in a paragraph from
    // left to right give 0 there. In the mixed line the end is 4 + 1 + 3 = 8.
    const struct {
        const char* markup;
        int left, right;  // what it finds there
    } rows[] = {
        {"<p>abc</p>", 0, 3},  {"<p dir=rtl>abc</p>", 3, 0},      {"<p dir=rtl>שלום</p>", 4, 0},
        {"<p>שלום</p>", 0, 4}, {"<p dir=rtl>שלום abc</p>", 8, 0},
    };
    for (const auto& row : rows) {
        page p((std::string("<style>p { margin: 0 50px; text-align: center }</style>") + row.markup).c_str());
        // The margin is 50, so 52 is 2 pixels inside the left edge of the paragraph, and its width
        // + 48 is 2 inside the right one. The text is centred, so both points lie beside it.
        const auto place = [&](int x) { return p.view->root()->position_at(*p.view, {x, 5}).linear(); };
        EXPECT_EQ(place(52), row.left) << row.markup;
        EXPECT_EQ(place(p.find(u"p")->layout().width + 48), row.right) << row.markup;
    }
}

// People have written them there, and go on behind them.
TEST(Caret, StandsBehindTheBlanksThatEndALine) {
    // Two letters and two blanks before the line break give 4. In "one two" the width of 2em
    // breaks the line, and the end is 3, before the blank at which it was broken.
    const struct {
        const char* text;
        int end;
    } rows[] = {{"ab  \ncd", 4}, {"ab  ", 4}, {"  \ncd", 2}, {"one two", 3}, {"אב  \ncd", 4}};
    for (const auto& row : rows) {
        page p((std::string("<div style='white-space: pre-wrap; width: 2em'>") + row.text + "</div>").c_str());
        element* block = p.find(u"div");
        bookmark at(block->children()[0].get(), 0);
        EXPECT_TRUE(block->move_position(*p.view, at, caret_move::line_end, {}));
        EXPECT_EQ(at.linear(), row.end) << row.text;
        // Far to the right of the first line, the mouse has to find the same end as the key.
        EXPECT_EQ(find_position(*p.view, *block, {500, 5}).linear(), row.end) << row.text;
    }
}

TEST(Caret, GoesToTheEndsOfWordsAndLines) {
    // The view is wide enough that only the br breaks the line.
    page p("<p>It's <b>a</b>bc, ünder 1.5 <br>x", {2000, 100});
    const bookmark start = p.end(caret_move::start);
    // The numbers count places, not characters. "It's " takes 0 to 5, so "abc" ends at 8, and its
    // word goes on across the end of the bold part. The comma is 9, and "ünder" ends at 15. "1.5"
    // is one word that ends at 19, as does the line, because the blank before the break has no
    // place. "x" ends the page at 21.
    const struct {
        int from;
        caret_move how;
        int to;
    } rows[] = {
        {6, caret_move::word_end, 8},    {6, caret_move::word_start, 5}, {8, caret_move::word_end, 8},
        {5, caret_move::word_start, 5},  {9, caret_move::word_end, 15},  {9, caret_move::word_start, 8},
        {12, caret_move::line_start, 0}, {0, caret_move::line_end, 19},  {3, caret_move::paragraph_end, 21},
        {16, caret_move::word_end, 19},
    };
    const std::vector<bookmark> places = p.walk(start, caret_move::forward);
    for (const auto& row : rows) {
        bookmark at = places[size_t(row.from)];
        EXPECT_TRUE(p.view->root()->move_position(*p.view, at, row.how, {}));
        // A place that isn't in the list gives the length of the list, which no row expects.
        EXPECT_EQ(std::find(places.begin(), places.end(), at) - places.begin(), row.to) << row.from;
    }
}

TEST(Caret, EnclosesText) {
    page p("<p>one <b>t</b>wo</p><p>three</p>");
    const bookmark start = p.end(caret_move::start), end = p.end(caret_move::end);
    EXPECT_EQ(range_text(*p.view, start, end), u"one two\r\nthree");
    // The ends are passed the wrong way round on purpose: the box must not depend on their order.
    const gool::rect all = get_range_box(*p.view, end, start);
    // What both have in common is the whole caret, so the caret lies inside the box.
    EXPECT_TRUE(get_caret_rect(*p.view, start).intersect(all) == get_caret_rect(*p.view, start));
    EXPECT_EQ(all.bottom, get_caret_rect(*p.view, end).bottom);
}

// An emoji has two characters. Whoever drags a text that ends behind it has both of them.
TEST(Caret, PassesALetterAsAWhole) {
    page p("<p>x\xF0\x9F\x98\x80yz");
    const node* text = p.view->root()->select_first(u"p")->children()[0].get();
    // The emoji takes the characters 1 and 2. The end stands after character 1, in its middle, and
    // has to count as 3, the place behind it.
    const bookmark start(text, 0), end(text, 1, true);
    EXPECT_EQ(get_range_box(*p.view, start, end).right, get_range_box(*p.view, start, bookmark(text, 3)).right);
    const tool::string mark = "a";
    // One for the letter and two for the emoji.
    EXPECT_EQ(add_marks(*p.view, start, end, {&mark, 1}), 3);
}

// Whoever copies a form takes along what they see of it.
TEST(Caret, CopiesNoPasswords) {
    // The same word stands in the password and in a hidden element, so one search covers both. The
    // type is in capitals because its case mustn't matter.
    page p("<table><td>Ann <input type=PASSWORD value=secret><b style='display: none'>secret</b></table>");
    ustring_stream copied, cells;
    write_cells(cells, p.view->root()->select_all(u"td"));
    // Makes sure that the field was copied at all, as an empty result would pass the next check
    // too.
    EXPECT_TRUE(cells.characters.to_slice().index_of(tool::wchars(u"<input")) >= 0);
    EXPECT_TRUE(cells.characters.to_slice().index_of(tool::wchars(u"secret")) < 0);
    write_range(copied, p.end(caret_move::start), p.end(caret_move::end), p.view->root());
    EXPECT_TRUE(copied.characters.to_slice().index_of(tool::wchars(u"<input")) >= 0);
    EXPECT_TRUE(copied.characters.to_slice().index_of(tool::wchars(u"secret")) < 0);
}

// Of a line of thousands of letters, only what somebody looks at gets glyphs, also where it is a single word.
TEST(Caret, FindsItsPlaceInVeryLongLines) {
    for (const char* part : {"word ", "wordy"}) {
        std::string line;
        for (int i = 0; i < 1000; ++i) line += part;
        page p("<pre style='margin: 0'>" + line + "end</pre>");
        element* block = p.find(u"pre");
        const node* text = block->children()[0].get();
        auto x_of = [&](int letter) { return get_caret_rect(*p.view, bookmark(text, letter)).left; };
        // A hundred letters are 20 of the parts, so this is the width of one part of five letters.
        const float width = float(x_of(100)) / 20;
        for (int letter : {5, 995, 1000, 1005, 2500, 4995, 5000}) {
            // Places far off may be estimated: the tolerance grows by a pixel for every 100
            // letters, up to 1 + 50 at letter 5000.
            EXPECT_NEAR(float(x_of(letter)), float(letter) / 5 * width, 1 + float(letter) / 100) << part << letter;
            const bookmark found = find_position(*p.view, *block, {x_of(letter) + 1, 5});
            // Whatever the estimate was, the way back from its point has to give exactly the same
            // letter.
            EXPECT_EQ(found.linear(), letter) << part;
        }
        EXPECT_EQ(get_range_box(*p.view, bookmark(text, 0), bookmark(text, 5000)).right, x_of(5000)) << part;
    }
}

struct painted_caret final : selection_ctx {
    // Draws nothing and keeps the rectangle, so the test can see where painting would have put the
    // caret.
    void draw_caret(html::view&, gool::graphics&, const caret_info& c) override { rect = c.rect(); }
    gool::rect rect;
};

TEST(Caret, IsPaintedInItsText) {
    page p("<div style='margin: 10px; padding: 5px'>a<p>b<b>c</b>", {100, 100});
    painted_caret selection;
    selection.caret = p.end(caret_move::end);
    p.view->current_selection = &selection;
    tool::handle<gool::bitmap> picture = new gool::bitmap({100, 100}, false);
    // The rectangle is filled in while the page is painted, so this comes before the comparisons.
    p.view->render(*p.view->application().create_graphics_for_image(*picture, {}), {});
    EXPECT_EQ(selection.rect, get_caret_rect(*p.view, selection.caret));
    // Margin and padding put the first line at 10 + 5 = 15, and the caret belongs further down, in
    // the paragraph.
    EXPECT_GT(selection.rect.top, 20);
}

TEST(TextMarks, CoverARange) {
    page p("<p>one <b>two</b> three");
    const bookmark start = p.end(caret_move::start), end = p.end(caret_move::end);
    std::vector<bookmark> places = p.walk(start, caret_move::forward);
    const tool::string a = "a", b = "b";
    // From place 9 back to place 2, which marks the 7 letters between them. The second mark covers
    // 5 to 13 and overlaps the first.
    EXPECT_EQ(add_marks(*p.view, places[9], places[2], {&a, 1}), 7);
    EXPECT_EQ(add_marks(*p.view, places[5], end, {&b, 1}), 8);
    marked_text found;
    EXPECT_TRUE(find_marked_text(places[9], "a", found));
    // The mark goes from 2 to 9, but what is found stays within the text behind the bold part,
    // which begins at 7.
    EXPECT_EQ(found.text, u" t");
    EXPECT_FALSE(find_marked_text(start, "a", found));
    EXPECT_EQ(get_marks(start, end).count(), 2);
    // Takes away only the mark named here and leaves the other, even where both cover the same
    // letters.
    remove_marks(*p.view, start, end, {&a, 1});
    EXPECT_EQ(get_marks(start, end).count(), 1);
    // An empty list of names stands for all marks, and again the ends may come in either order.
    remove_marks(*p.view, end, start, {});
    EXPECT_TRUE(get_marks(start, end).is_empty());
}

TEST(TextMarks, MoveLettersOnlyWhereTheyMust) {
    page p("<style>p::mark(tint) { background: #ff0 } p::mark(big) { font-size: 2em }</style><p>one two", {100, 100});
    const bookmark start = p.end(caret_move::start), end = p.end(caret_move::end);
    tool::handle<gool::bitmap> picture = new gool::bitmap({100, 100}, false);
    auto has_yellow = [&] {
        p.view->render_to_image(*picture);
        const auto pixels = picture->pixels();
        // The #ff0 of the style with full opacity.
        return std::find(pixels.begin(), pixels.end(), 0xFFFFFF00) != pixels.end();
    };
    EXPECT_FALSE(has_yellow());
    const tool::string tint = "tint", big = "big";
    add_marks(*p.view, start, end, {&tint, 1});
    // A mark that changes only the colour must show without a new layout. The one that changes the
    // size of the letters has to make the layout invalid.
    EXPECT_TRUE(p.view->root()->is_layout_valid());
    EXPECT_TRUE(has_yellow());
    // Measured before the second mark is added, as there is nothing to compare with afterwards.
    const int width = get_range_box(*p.view, start, end).width();
    add_marks(*p.view, start, end, {&big, 1});
    EXPECT_FALSE(p.view->root()->is_layout_valid());
    EXPECT_GT(get_range_box(*p.view, start, end).width(), width);
}

TEST(TextMarks, ShowWhatIsMisspelt) {
    page p("<p>teh cat <b>teh</b> <span style='display: inline-block'>teh</span>");
    int texts = 0;
    // Counts how often it is asked, and reports the first misspelt word of a text by its position
    // and its length of 3.
    auto check = [&texts](tool::wchars text, const std::function<void(int, int)>& wrong) {
        ++texts;
        if (int at = text.index_of(tool::wchars(u"teh")); at >= 0) wrong(at, 3);
    };
    check_spelling(*p.view, *p.view->root(), check);
    marked_text found;
    EXPECT_TRUE(find_marked_text(p.end(caret_move::start), "misspell", found));
    EXPECT_EQ(found.text, u"teh");
    for (int i = 0; i < 2; ++i) {
        p.view->flush_updates();
        check_spelling(*p.view, *p.view->root(), check);
        // The count is 8 after the second check and still 8 after the third, so the third has
        // asked about nothing.
        EXPECT_EQ(texts, 8) << "unchanged texts are checked once more at the most";
    }
}

}  // namespace
}  // namespace html
