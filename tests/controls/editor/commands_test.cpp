// What typing, Enter, formats and pasting make of a page, and that all of it can be taken back.
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/text_insertion.h"
#include "tests/controls/editor/editor_page.h"

#include <gtest/gtest.h>

namespace html::behavior {
namespace {

using command = std::function<bool(tests::editor_page&, range_action&)>;

// A page with "[" and "]" around what is selected, or "|" for the caret, before and after a command.
struct edit {
    const char* before;
    command change;
    const char* after;
};

void try_all(std::initializer_list<edit> edits) {
    for (const edit& e : edits) {
        tests::editor_page page(e.before);
        EXPECT_EQ(page.now(), e.before);
        page.history().run_transaction(*page.view, u"x", [&](range_action& entry) { return e.change(page, entry); });
        EXPECT_EQ(page.now(), e.after) << "from " << e.before;
        if (!page.history().can_undo()) continue;
        EXPECT_TRUE(page.history().undo(*page.view));
        EXPECT_EQ(page.now(), e.before) << "undone";
        EXPECT_TRUE(page.history().redo(*page.view));
        EXPECT_EQ(page.now(), e.after) << "redone";
    }
}

command type(const char16_t* text) {
    return [=](tests::editor_page& p, range_action& entry) {
        return insert_text_at(*p.view, p.editor, entry, p.selected(), text);
    };
}

bool enter(tests::editor_page& p, range_action& entry) {
    return insert_break_at(*p.view, p.editor, entry, p.selected());
}
bool shift_enter(tests::editor_page& p, range_action& entry) {
    return insert_soft_break(*p.view, p.editor, entry, p.selected());
}
bool control_enter(tests::editor_page& p, range_action& entry) {
    return insert_block_break(*p.view, p.editor, entry, p.selected());
}

TEST(EditorCommands, InsertText) {
    try_all({
        {"<p>a[b]c</p>", type(u"x"), "<p>ax|c</p>"},
        {"<p>one|two</p>", type(u"a\r\nb"), "<p>onea</p><p>b|two</p>"},
        {"<p>one|</p>", type(u"a\n"), "<p>onea|</p>"},
        {"<pre>one|two</pre>", type(u"a\r\nb"), "<pre>onea\nb|two</pre>"},
        {"<table><tbody><tr><td>a|b</td></tr></tbody></table>", type(u"1\n2"),
         "<table><tbody><tr><td>a1<p>2|b</p></td></tr></tbody></table>"},
    });
}

TEST(EditorCommands, BreakParagraphs) {
    try_all({
        {"<p class=\"c\">one| two</p>", enter, "<p class=\"c\">one</p><p class=\"c\">| two</p>"},
        {"<h1 id=\"t\">Title|</h1>", enter, "<h1 id=\"t\">Title</h1><p>|</p>"},
        {"<h1>|Title</h1>", enter, "<p></p><h1>|Title</h1>"},
        {"<ul><li>a|</li></ul>", enter, "<ul><li>a</li><li>|</li></ul>"},
        {"<ul><li>a|<ul><li>b</li></ul></li></ul>", enter, "<ul><li>a</li><li>|<ul><li>b</li></ul></li></ul>"},
        {"<ul><li>a</li><li>|</li><li>b</li></ul>", enter, "<ul><li>a</li></ul><p>|</p><ul><li>b</li></ul>"},
        {"<ul><li>a<ul><li>|</li><li>b</li></ul></li></ul>", enter, "<ul><li>a</li><li>|<ul><li>b</li></ul></li></ul>"},
        {"<dl><dt>a</dt><dd>|</dd></dl>", enter, "<dl><dt>a</dt></dl><p>|</p>"},
        {"<blockquote><p>a</p><p>|</p></blockquote>", enter, "<blockquote><p>a</p></blockquote><p>|</p>"},
        {"<table><tbody><tr><td>ab|</td></tr></tbody></table>", enter,
         "<table><tbody><tr><td>ab<p>|</p></td></tr></tbody></table>"},
        {"<pre>a|b</pre>", enter, "<pre>a\n|b</pre>"},
        {"<pre>ab|</pre>", enter, "<pre>ab\n|\n</pre>"},
        {"<div>a|<p>b</p></div>", control_enter, "<div>a<p>|</p><p>b</p></div>"},
        {"<p>a|b</p>", control_enter, "<p>a</p><p>|b</p>"},
        {"<p>a|b</p>", shift_enter, "<p>a<br/>|b</p>"},
        {"<p>ab|</p>", shift_enter, "<p>ab<br/>|<br/></p>"},
    });
}

TEST(EditorCommands, GiveEmptyParagraphsALine) {
    tests::editor_page page("<p>a|</p>");
    page.history().run_transaction(*page.view, u"x", [&](range_action& entry) { return enter(page, entry); });
    const auto heights = [&] {
        return std::pair(page.find(u"p")->layout().height, page.find(u"p + p")->layout().height);
    };
    page.view->update();
    EXPECT_GT(heights().first, 0);
    EXPECT_EQ(heights().first, heights().second);
}

}  // namespace
}  // namespace html::behavior
