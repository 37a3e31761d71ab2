// Commands of an editor, and the way back.
#include "controls/editor/commands/character_deletion.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "foundation/error.h"
#include "tests/controls/editor/editor_page.h"

#include <gtest/gtest.h>

namespace html::behavior {
namespace {

using tests::editor_page;

TEST(EditingCore, DeletesRangesOfAnyExtent) {
    const struct {
        const char *before, *expected;
    } cases[] = {
        {"<h2 id=\"a\">on[e <i>two</i> th]ree</h2>", "<h2 id=\"a\">on|ree</h2>"},
        {"<p id=\"a\">one [two</p><hr/><p id=\"b\">three ]four</p><p>x</p>", "<p id=\"a\">one |four</p><p>x</p>"},
        {"<p><b id=\"a\">o[ne</b></p><p><b id=\"b\">t]wo</b></p>", "<p><b id=\"a\">o</b><b id=\"b\">|wo</b></p>"},
        {"<p "
         "id=\"a\">o[ne</p><table><tbody><tr><td>1</td><td>tw]o</td></tr><tr><td>3</td><td>4</td></tr></tbody></table>",
         "<p id=\"a\">o|</p><table><tbody><tr><td></td><td>o</td></tr><tr><td>3</td><td>4</td></tr></tbody></table>"},
        {"<p>[one</p><p>two]</p>", "|"},
        {"<p>a[b</p><ul><li>c</li>]</ul>", "<p>a|</p>"},
        {"<ul>[<li>a</li></ul><p>t]wo</p>", "<p>|wo</p>"},
        {"<ul>[<li>a</li></ul><ul><li>b</li>]</ul>", "|"},
        {"<ul><li>a</li></ul><dl>[<dt>b</dt>]</dl><ul><li>c</li></ul>", "<ul><li>a</li></ul><ul><li>|c</li></ul>"},
    };
    for (const auto& c : cases) {
        editor_page page(c.before);
        EXPECT_TRUE(delete_selection(*page.view, page.editor, page.history()));
        EXPECT_EQ(page.now(), c.expected);
        EXPECT_TRUE(page.history().undo(*page.view));
        EXPECT_EQ(page.now(), c.before);
        EXPECT_FALSE(page.history().is_modified());
    }
}

// What Backspace does at the start of a line, and Delete at the end of one.
TEST(EditingCore, JoinsLinesAcrossBorders) {
    const std::string table = "<table><tbody><tr><td>1</td></tr></tbody></table>",
                      nested = "<ul><li>a<ul><li>b</li></ul></li></ul>";
    const struct {
        std::string before, backspace, after, del;
    } cases[] = {
        // The same border from behind, and from before.
        {"<p>a</p><ul><li>|b</li></ul>", "<p>a|b</p>", "<p>a|</p><ul><li>b</li></ul>", "<p>a|b</p>"},
        {"<ul><li>a<ul><li>b</li></ul></li></ul><p>|c</p>", "<ul><li>a<ul><li>b|c</li></ul></li></ul>",
         "<ul><li>a<ul><li>b|</li></ul></li></ul><h2>c</h2>", "<ul><li>a<ul><li>b|c</li></ul></li></ul>"},
        {"<ul><li>x</li></ul><ol><li>|y</li></ol>", "<ul><li>x|y</li></ul>", "<ul><li>x|</li></ul><ol><li>y</li></ol>",
         "<ul><li>x|y</li></ul>"},
        {"<p>x</p><ul><li>|a<ul><li>b</li></ul></li></ul>", "<p>x|a</p><ul><li>b</li></ul>", "<p>x|</p>" + nested,
         "<p>x|a</p><ul><li>b</li></ul>"},
        {"<ul><li>x</li><li>|a<ul><li>b</li></ul></li></ul>", "<ul><li>x|a<ul><li>b</li></ul></li></ul>",
         "<blockquote><p>x|</p></blockquote>" + nested, "<blockquote><p>x|a</p></blockquote><ul><li>b</li></ul>"},
        {"<p>a</p><hr/><ul><li>|b</li></ul>", "<p>a</p><ul><li>|b</li></ul>", "<p>a|</p><hr/><p>b</p>",
         "<p>a|</p><p>b</p>"},
        {"<figure><img width=\"5\"/></figure><p>|a</p>", "<p>|a</p>", "<p>a|</p><figure><img width=\"5\"/></figure>",
         "<p>a|</p>"},
        // Text stays in its cell.
        {table + "<p>|a</p>", table + "<p>|a</p>", "<p>a|</p>" + table, "<p>a|</p>" + table},
        {"<p>a</p><table><tbody><tr><td>|1</td></tr></tbody></table>",
         "<p>a</p><table><tbody><tr><td>|1</td></tr></tbody></table>",
         "<table><tbody><tr><td>1|</td></tr></tbody></table><hr/>",
         "<table><tbody><tr><td>1|</td></tr></tbody></table><hr/>"},
        {table + "<p>|</p>", "<table><tbody><tr><td>1|</td></tr></tbody></table>", "<p>|</p>" + table,
         "<table><tbody><tr><td>|1</td></tr></tbody></table>"},
        // With nothing before it, an item leaves its list. From between blocks, the caret goes into the text.
        {"<ul><li>|a</li><li>b</li></ul>", "<p>|a</p><ul><li>b</li></ul>", "<ul><li>a</li><li>b|</li></ul>",
         "<ul><li>a</li><li>b|</li></ul>"},
        {"<ul><li>a</li>|</ul>", "<ul><li>a|</li></ul>", "<ul>|<li>a</li></ul>", "<ul><li>|a</li></ul>"},
        // An emptied line stays, whatever is below it.
        {"<ul><li>a|<ul><li>b</li></ul></li></ul>", "<ul><li>|<ul><li>b</li></ul></li></ul>",
         "<ul><li>|a<ul><li>b</li></ul></li></ul>", "<ul><li>|<ul><li>b</li></ul></li></ul>"},
    };
    const auto press = [](const std::string& before, bool forwards) {
        editor_page page(before);
        delete_character(*page.view, page.editor, page.history(), forwards);
        return page.now();
    };
    for (const auto& c : cases) {
        EXPECT_EQ(press(c.before, false), c.backspace) << "Backspace in " << c.before;
        EXPECT_EQ(press(c.after, true), c.del) << "Delete in " << c.after;
    }
}

TEST(EditingCore, MakesOneStepOfWhatGoesOn) {
    editor_page page("<p>ab|cdef</p>");
    undo_history& history = page.history();
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(delete_character(*page.view, page.editor, history, true));
    EXPECT_EQ(history.size(), 1);
    EXPECT_EQ(page.now(), "<p>ab|f</p>");
    for (const char16_t* letter : {u"1", u" ", u" ", u"2"}) {
        history.run_transaction(*page.view, u"insert text", [&](range_action& entry) {
            return entry.caret = insert_text(*page.view, entry, page.editor.caret, letter), true;
        });
    }
    EXPECT_EQ(history.size(), 2);
    EXPECT_EQ(page.now(), "<p>ab1 &nbsp;2|f</p>");
    history.undo(*page.view);
    EXPECT_EQ(page.now(), "<p>ab|f</p>");
    delete_character(*page.view, page.editor, history, true);
    EXPECT_EQ(history.size(), 2) << "what could be done again stays as it was";
    history.undo(*page.view), history.undo(*page.view);
    EXPECT_EQ(page.now(), "<p>ab|cdef</p>");
}

TEST(EditingCore, WritesBesidePictures) {
    editor_page page("<p>|<img/></p>");
    page.history().run_transaction(*page.view, u"insert text", [&](range_action& entry) {
        entry.caret = insert_text(*page.view, entry, page.find(u"img")->start_position(), u"a");
        return true;
    });
    EXPECT_EQ(page.now(), "<p>a|<img/></p>");
}

TEST(EditingCore, TakesBackWhatFails) {
    editor_page page("<p>a|bc</p>");
    undo_history& history = page.history();
    const tool::handle<element> p = page.find(u"p");
    auto fail = [&](bool throws) {
        return history.run_transaction(*page.view, u"x", [&](range_action& entry) -> bool {
            delete_range(*page.view, page.editor, entry, p->start_position(), p->end_position());
            if (throws) throw tool::error("no");
            return false;
        });
    };
    EXPECT_FALSE(fail(false));
    EXPECT_FALSE(fail(true));
    EXPECT_EQ(page.now(), "<p>a|bc</p>");
    EXPECT_EQ(page.find(u"p"), p.get());
    EXPECT_FALSE(history.can_undo());

    // Somebody changes the text past the history.
    delete_character(*page.view, page.editor, history, true);
    p->set_text(u"other", page.view.get());
    EXPECT_FALSE(history.undo(*page.view));
    EXPECT_EQ(p->get_text_content(), u"other");
    EXPECT_TRUE(history.can_undo());
    // Or while a command is at work.
    EXPECT_FALSE(history.run_transaction(*page.view, u"x", [&](range_action& entry) {
        insert_text(*page.view, entry, p->end_position(), u"more");
        p->set_text(u"new", page.view.get());
        return false;
    }));
    EXPECT_EQ(p->get_text_content(), u"new");
}

TEST(EditingCore, BringsBackEverything) {
    constexpr const char* pages[] = {
        "<h1 id=t>Title</h1><p>one <b>two <i>three</i></b> four<br>five</p>loose "
        "<u>text</u><ul><li>a</li><li>b<ol><li>c</"
        "ol></ul>",
        "<p>x</p><table><tr><td>1<td>2<tr><td colspan=2><p>3</p><p>4</p></table><p><img width=5 height=5>y</p>",
    };
    for (unsigned seed = 0; seed < 60; ++seed)
        EXPECT_EQ(tests::difference_after_undo(pages[seed % std::size(pages)], seed), "") << seed;
}

}  // namespace
}  // namespace html::behavior
