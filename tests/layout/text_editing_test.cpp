// Text that somebody writes in is laid out as if it had always been so.
#include "layout/text/text_editing.h"
#include "graphics/bitmap.h"
#include "layout/text/shaped_text.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <random>

namespace html {
namespace {

// The box has a fixed size, so long lines wrap in it, and enough lines outgrow its 70 pixels of
// height.
constexpr const char* markup = "<textarea style='width: 90px; height: 70px; font: 13px sans-serif'></textarea>";

// Puts a layout into one string, so that two pages can be compared in one check and a failure
// shows where they part. It holds the range and place of the lines, some glyph boxes and the size
// of the content. Places are rounded to a tenth of a pixel, so smaller differences don't count.
std::string lines_of(view& v, element& e) {
    std::string all;
    const text_flow& flow = *ensure_text(v, e);
    for (const placed_line& l : flow.paragraph->lines())
        all += tool::format("%d-%d/%d %.1f,%.1f %.1f|", l.start, l.end, l.end_with_break, l.x, l.y, l.height).c_str();
    const gool::rect extent = e.layout().content_extent;
    glyph_box glyph;
    // A sample of the characters is enough here: 0, 7, 14 and so on. Those without a glyph are
    // left out.
    for (int i = 0; i < flow.characters.length(); i += 7) {
        if (flow.paragraph->glyph_at(v, i, glyph))
            all += tool::format(" %.1f,%.1f", glyph.box.left(), glyph.box.top()).c_str();
    }
    return all + tool::format(" %dx%d", extent.right, extent.bottom).c_str();
}

TEST(TextEditing, ShowsTheBarThatItNeeds) {
    tests::laid_out_page page(markup);
    element& e = *page.find(u"textarea");
    auto& own = static_cast<text&>(*e.children()[0]);
    // Three short lines and the empty one after the last break still fit. The two lines added
    // below make six, and at 13px these need more than 70 pixels.
    own.set_text(u"1\n2\n3\n", page.view.get());
    page.view->update();
    // Drawing leaves nothing dirty, so what is dirty at the end comes from the edit.
    page.view->render_to_image(*new gool::bitmap({200, 100}, false));
    EXPECT_TRUE(page.view->dirty_area().is_empty());
    own.replace_chars(0, 0, u"4\n5\n", nullptr);
    // The text has to be changed before this call, which is told what happened: at 0, nothing was
    // removed and four characters came in.
    ASSERT_TRUE(update_text(*page.view, e, own, 0, 0, 4));
    // The dirty area has to reach the right edge of the box, where the bar appears, and not just
    // the short lines of text.
    EXPECT_GE(page.view->dirty_area().right, e.get_border_box(*page.view, origin::view).right);
}

TEST(TextEditing, GivesTheLinesOfTheWholeText) {
    // Blanks, breaks, a tab, Hebrew written from the right, a character of two UTF-16 units and a
    // word that fits no line. Edits start at any unit, so they can also cut that pair in half.
    constexpr std::u16string_view parts[] = {u"a",
                                             u" ",
                                             u"\n",
                                             u"word",
                                             u"two words",
                                             u"\t",
                                             u"\u05E9\u05DC\u05D5\u05DD",
                                             u"\U0001F600",
                                             u"end.\n\nnew",
                                             u"verylongwordwithoutanyend"};
    tests::laid_out_page page(markup), whole(markup);
    element &e = *page.find(u"textarea"), &other = *whole.find(u"textarea");
    auto& own = static_cast<text&>(*e.children()[0]);
    own.set_text(u"one two three\nfour\n\nfive six seven eight nine\n", page.view.get());
    page.view->update();
    // The seed is fixed, so the edits are the same in each run and the number in a failure leads
    // back to the same one.
    std::minstd_rand random(7);
    auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    int kept = 0;
    constexpr int edits = 300;
    for (int i = 0; i < edits; ++i) {
        const int length = int(own.chars().length()), from = below(length + 1);
        // Two edits in three remove nothing, the others up to five characters, but no more than
        // there are: with 10 characters and a start at 8, at most two.
        const int removed = below(3) ? 0 : std::min(below(6), length - from);
        // Above 300 characters nothing is inserted, which keeps the text from growing without end.
        // Below that, one edit in four inserts nothing either.
        const std::u16string_view with =
            length > 300 || !below(4) ? std::u16string_view() : parts[below(std::size(parts))];
        own.replace_chars(from, from + removed, with, nullptr);
        // False means that the edit couldn't be worked into the old layout; then the element is
        // laid out anew, and the result must be the same.
        if (update_text(*page.view, e, own, from, removed, int(with.size())))
            ++kept;
        else
            page.view->request_full_relayout(e);
        page.view->update();
        // The second page gets the text as a whole after each edit and so gives the lines to
        // expect.
        static_cast<text&>(*other.children()[0]).set_text(own.chars(), whole.view.get());
        whole.view->update();
        ASSERT_EQ(lines_of(*page.view, e), lines_of(*whole.view, other)) << i << ": " << from << " " << removed;
    }
    // More than 225 of the 300 edits must go the short way. Without this check, an update_text
    // that always gave up would pass.
    EXPECT_GT(kept, edits * 3 / 4);
}

}  // namespace
}  // namespace html
