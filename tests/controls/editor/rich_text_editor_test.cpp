// People write in an editor for rich text, in a view without a window.
#include "controls/editor/rich_text_editor.h"
#include "dom/document_events.h"
#include "dom/markup.h"
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

using html::behavior::htmlarea_ctl;

class editor_page : public tests::control_page {
public:
    explicit editor_page(const char* markup)
        : control_page(markup),
          area(*find(u"htmlarea")),
          editor(static_cast<htmlarea_ctl&>(*area.find_behavior("htmlarea"))) {
        view->set_focus(&area);
        view->update();
    }
    std::string text() { return tool::utf8::from_wchars(area.get_text_content()).c_str(); }
    std::string content() { return tool::utf8::from_wchars(html::inner_markup(*editor.root())).c_str(); }
    bool order(const char16_t* command, const tool::value& parameter = {}) {
        const bool is_done = html::exec_command(*view, area, area, command, parameter);
        view->update();
        return is_done;
    }
    int state(const char16_t* command) { return html::query_command(*view, area, area, command, {}).state.get_int(-1); }

    html::element& area;
    htmlarea_ctl& editor;
};

TEST(RichTextEditor, TakesWhatIsWritten) {
    editor_page page("<htmlarea></htmlarea>");
    EXPECT_EQ(page.state(u"edit:undo"), 2);
    page.write(u"one two\U0001F600{Backspace}{Shift+Ctrl+ArrowLeft}2");
    EXPECT_EQ(page.content(), "one 2");
    EXPECT_EQ(page.state(u"edit:undo"), 0);
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.content(), "one two");
    while (page.editor.history.undo(*page.view)) {
    }
    EXPECT_EQ(page.content(), "");
    EXPECT_TRUE(page.order(u"edit:redo"));
    EXPECT_EQ(page.content(), "one two\U0001F600");
}

TEST(RichTextEditor, HoldsWhatProgramsGiveIt) {
    editor_page page("<htmlarea></htmlarea>");
    const struct {
        const char16_t* text;
        const char *markup, *text_back;
    } texts[] = {
        {u"", "<text></text>", ""},
        {u"a\r\nb\n", "<text>a</text><text>b</text>", "a\r\nb"},
        {u"a\n\nb", "<text>a</text><text></text><text>b</text>", "a\r\nb"},
    };
    for (const auto& t : texts) {
        page.write(u"x");
        page.area.set_text(t.text, page.view.get());
        EXPECT_EQ(page.content(), t.markup);
        EXPECT_EQ(page.text(), t.text_back);
        EXPECT_FALSE(page.editor.history.can_undo() || page.editor.history.is_modified());
    }
    page.area.set_value(page.view.get(), tool::value(u"<p>one</p><p>two</p>"));
    page.write(u"{Ctrl+End}{Shift+ArrowUp}{Delete}!");
    tool::value now;
    page.area.get_value(page.view.get(), now);
    EXPECT_EQ(now.to_string(), u"<p>one!</p>");
}

TEST(RichTextEditor, EmptiesSelectedCells) {
    std::string table = "<htmlarea><table>";
    for (int i = 0; i < 9; ++i)
        table += (i % 3 ? "<td id=c" : "<tr><td id=c") + std::to_string(i) + ">" + std::to_string(i);
    editor_page page(table.c_str());
    auto text_of = [&](const char16_t* cell) { return page.find(cell)->children()[0]->start_position(); };
    page.editor.select(*page.view, text_of(u"#c4"), text_of(u"#c0"));
    page.write(u"{Backspace}");
    EXPECT_EQ(page.text(), "2\r\n5\r\n6\r\n7\r\n8");
    page.write(u"{Ctrl+KeyZ}new");
    EXPECT_EQ(page.text(), "new\r\n2\r\n5\r\n6\r\n7\r\n8");
}

}  // namespace
