// Commands of an editor, and the way back.
#include "controls/editor/core/character_deletion.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "dom/markup_writer.h"
#include "foundation/error.h"
#include "foundation/text_convert.h"
#include "tests/controls/editor/random_edits.h"

#include <gtest/gtest.h>

namespace html::behavior {
namespace {

struct editor_page : tests::laid_out_page {
    explicit editor_page(const char* markup) : laid_out_page(markup), editor(*find(u"body")) {}

    // The markup with "|" for the caret.
    std::string now() {
        const bookmark at = editor.caret;
        ustring_stream out;
        if (at.is_valid() && at.node->is_text()) {
            auto& own = static_cast<text&>(*at.node);
            const int place = at.normalized().linear();
            own.replace_chars(place, place, u"|", nullptr);
            for (const auto& child : editor.root()->children()) child->emit_markup(out);
            own.replace_chars(place, place + 1, {}, nullptr);
        }
        return tool::utf8::from_wchars(out.characters).c_str();
    }
    // From a character of one element's text to one of another's.
    void select(const char16_t* from, int start, const char16_t* to, int end) {
        editor.select(*view, {find(to)->children().back().get(), end}, {find(from)->children().front().get(), start});
    }

    tests::plain_editor editor;
};

TEST(EditingCore, DeletesRangesOfAnyExtent) {
    const struct {
        const char* markup;
        const char16_t* from;
        int start;
        const char16_t* to;
        int end;
        const char* expected;
    } cases[] = {
        {"<h2 id=a>one <i>two</i> three</h2>", u"h2", 2, u"h2", 3, "<h2 id=\"a\">on|ree</h2>"},
        {"<p id=a>one two</p><hr><p id=b>three four</p><p>x</p>", u"#a", 4, u"#b", 6,
         "<p id=\"a\">one |four</p><p>x</p>"},
        {"<p><b id=a>one</b></p><p><b id=b>two</b></p>", u"#a", 1, u"#b", 1,
         "<p><b id=\"a\">o</b><b id=\"b\">|wo</b></p>"},
        {"<p id=a>one</p><table><tr><td>1</td><td id=b>two</td></tr><tr><td>3</td><td>4</td></tr></table>", u"#a", 1,
         u"#b", 2,
         "<p id=\"a\">o|</p><table><tbody><tr><td></td><td id=\"b\">o</td></tr><tr><td>3</td><td>4</td></tr></tbody>"
         "</table>"},
        {"<p id=a>one</p><p id=b>two</p>", u"#a", 0, u"#b", 3, "|"},
    };
    for (const auto& c : cases) {
        editor_page page(c.markup);
        const std::string before = page.now();
        page.select(c.from, c.start, c.to, c.end);
        EXPECT_TRUE(delete_selection(*page.view, page.editor, page.editor.history));
        EXPECT_EQ(page.now(), c.expected);
        EXPECT_TRUE(page.editor.history.undo(*page.view));
        EXPECT_FALSE(page.editor.history.is_modified());
    }
}

TEST(EditingCore, MakesOneStepOfWhatGoesOn) {
    editor_page page("<p>abcdef</p>");
    undo_history& history = page.editor.history;
    page.select(u"p", 2, u"p", 2);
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

TEST(EditingCore, FindsAndMakesParagraphs) {
    editor_page page(
        "<ul><li id=a>one</li><li id=b> </li></ul><table><tbody id=rows><tr><td>x</td></tr></tbody></table>"
        "<div id=d>some <i>loose</i> text<p id=p>y</p></div><pre id=e>z</pre>");
    view& v = *page.view;
    element& root = *page.editor.root();
    auto start_of = [&](const char16_t* name) { return page.find(name)->children()[0]->start_position(); };
    bookmark at = start_of(u"#a");
    EXPECT_EQ(find_text_container(v, at, root), page.find(u"#a"));
    at = page.find(u"ul")->position_in_parent(false);
    EXPECT_EQ(find_text_container(v, at, root), &root);
    at = {page.find(u"ul"), 1};
    EXPECT_EQ(find_text_container(v, at, root), nullptr) << "between items";
    EXPECT_FALSE(find_insertion_point(root, {page.find(u"#rows"), 0}).is_valid());
    EXPECT_EQ(find_empty_paragraph(v, start_of(u"#a")), nullptr);
    EXPECT_EQ(find_empty_paragraph(v, start_of(u"#b")), page.find(u"#b"));
    EXPECT_TRUE(is_in_pre(v, start_of(u"#e")) && !is_in_pre(v, start_of(u"#p")));

    page.editor.history.run_transaction(v, u"x", [&](range_action& entry) {
        bookmark place{page.find(u"#d")->children()[0].get(), 2};
        wrap_inline_run_after(v, entry, *page.find(u"#d"), place);
        delete_empty_ancestors(v, entry, *page.find(u"#b"), root);
        return true;
    });
    ustring_stream out;
    page.find(u"#d")->emit_markup(out);
    EXPECT_EQ(tool::utf8::from_wchars(out.characters),
              "<div id=\"d\">so<p>me <i>loose</i> text</p><p id=\"p\">y</p></div>");
    EXPECT_EQ(page.find(u"#b"), nullptr);
    EXPECT_TRUE(page.find(u"ul"));
}

TEST(EditingCore, TakesBackWhatFails) {
    editor_page page("<p>abc</p>");
    undo_history& history = page.editor.history;
    page.select(u"p", 1, u"p", 1);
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
