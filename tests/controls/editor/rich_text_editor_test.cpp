// People write in an editor for rich text, in a view without a window.
#include "controls/editor/rich_text_editor.h"
#include "controls/editor/core/positions.h"
#include "controls/shared/control_codes.h"
#include "dom/markup.h"
#include "dom/text_marks.h"
#include "foundation/dispatch.h"
#include "foundation/encodings.h"
#include "layout/text/caret_geometry.h"
#include "platform/exchange/own_copies.h"
#include "tests/controls/control_page.h"
#include "tests/controls/editor/editor_page.h"
#include "view/document_events.h"
#include "view/input/mouse.h"

#include <gtest/gtest.h>

namespace {

using html::mouse_code;
using html::behavior::htmlarea_ctl;

// An editor that has the focus and is laid out, so that a test can write keys at once. Neither the
// lookup nor the cast is checked, so the markup must hold an htmlarea.
class area_page : public tests::control_page {
public:
    explicit area_page(const char* markup)
        : control_page(markup),
          area(*find(u"htmlarea")),
          editor(static_cast<htmlarea_ctl&>(*area.find_behavior("htmlarea"))) {
        view->set_focus(&area);
        view->update();
    }
    // From the start of one cell to the start of another, or the caret alone.
    void select(const char16_t* from, const char16_t* to) {
        // The element must be in the page, as what find() gives is used unchecked.
        auto place = [&](const char16_t* cell) { return html::behavior::first_place(*find(cell)); };
        // The caret comes first and the anchor second, so the order is turned round here.
        editor.select(*view, place(to), place(from));
    }
    // Shows the caret as | and a selection between [ and ], which content() leaves out.
    std::string now() { return view->update(), tests::markup_with(editor.ordered_range(), *editor.root()); }
    std::string text() { return tool::utf8::from_wchars(area.get_text_content()).c_str(); }
    std::string content() { return tool::utf8::from_wchars(html::inner_markup(*editor.root())).c_str(); }
    bool order(const char16_t* command, const tool::value& parameter = {}) {
        const bool is_done = html::exec_command(*view, area, area, command, parameter);
        view->update();
        return is_done;
    }
    // In these tests 1 means that a format is in force, 0 that it isn't or that the command could
    // run, and 2 that it can't be done now. An answer that is no number gives -1.
    int state(const char16_t* command) { return html::query_command(*view, area, area, command, {}).state.get_int(-1); }

    html::element& area;
    htmlarea_ctl& editor;
};

TEST(RichTextEditor, TakesWhatIsWritten) {
    area_page page("<htmlarea></htmlarea>");
    EXPECT_EQ(page.state(u"edit:undo"), 2);
    // The backspace takes the whole character, though it is two units in UTF-16. Then "two" is
    // selected, and the 2 replaces it in one step.
    page.write(u"one two\U0001F600{Backspace}{Shift+Ctrl+ArrowLeft}2");
    EXPECT_EQ(page.content(), "one 2");
    EXPECT_EQ(page.state(u"edit:undo"), 0);
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.content(), "one two");
    while (page.editor.history.undo(*page.view)) {
    }
    EXPECT_EQ(page.content(), "");
    // The first redo brings the letters back together with the last character, because the
    // backspace was a step of its own.
    EXPECT_TRUE(page.order(u"edit:redo"));
    EXPECT_EQ(page.content(), "one two\U0001F600");
}

TEST(RichTextEditor, MovesItsOwnMarkupWhole) {
    area_page page(
        "<htmlarea><p class=a>See <img src=plan.png> <a href=plan.html>the plan</a>: <span "
        "style='color:red'>5</span></p>"
        "</htmlarea>");
    const std::string letter = page.content();
    // Within the editor class, image, link and colour all travel along.
    page.write(u"{Ctrl+KeyA}{Ctrl+KeyX}");
    EXPECT_EQ(page.content(), "");
    page.write(u"{Ctrl+KeyV}");
    EXPECT_EQ(page.content(), letter);
    // As from another program.
    html::clipboard::forget_own_copy(html::clipboard::copied_by::clipboard);
    // Now the same markup counts as foreign, and only the paragraph and its text come through. The
    // spaces on both sides of the image stay, so two stand together.
    page.write(u"{Ctrl+KeyA}{Ctrl+KeyV}");
    EXPECT_EQ(page.content(), "<p>See  the plan: 5</p>");
}

// Of the line ends and the indentation of markup, nothing shows, whatever is written beside them.
TEST(RichTextEditor, PutsBackWhatWasCut) {
    const char* const table =
        "<table><tbody><tr><td>1</td><td>2</td></tr><tr><td>3</td><td>4</td></tr></tbody></table><p>end</p>";
    // Cuts marked only_at_once take an item or a cell with them, and are tried only with the paste
    // right behind the cut.
    const struct {
        const char* markup;
        const char16_t* selected;
        bool only_at_once = false;
    } cases[] = {
        {"<p><b>Tea</b> and milk</p>", u"{Ctrl+Home}{ArrowRight}{ArrowRight}{Shift+End}"},
        {"<p>a<b>b<i>c<u>d</u>e</i></b>f</p>",
         u"{Ctrl+Home}{ArrowRight}{ArrowRight}{Shift+ArrowRight}{Shift+ArrowRight}"},
        // From within a paragraph to within another one, and only what parts them.
        {"<p>one two</p><p>x</p><p>three four</p>", u"{Ctrl+Home}{Ctrl+ArrowRight}{Shift+ArrowDown}{Shift+ArrowDown}"},
        {"<p>one two</p><p>three four</p>", u"{Ctrl+Home}{Ctrl+ArrowRight}{Shift+ArrowDown}"},
        {"<p>one</p><p>two</p>", u"{Ctrl+Home}{End}{Shift+ArrowRight}"},
        {"<p>a <b>b</b> c</p>", u"{Ctrl+Home}{Shift+Ctrl+ArrowRight}{Shift+Ctrl+ArrowRight}{Shift+ArrowRight}"},
        {table, u"{Ctrl+Home}{Shift+ArrowRight}{Shift+ArrowDown}"},
        {table, u"{Ctrl+Home}{ArrowRight}{Shift+ArrowDown}"},
        // What was an item, or a cell, is one again where it was.
        {"<ul><li>one</li><li>two</li></ul><p>end</p>", u"{Ctrl+End}{ArrowLeft}{Shift+ArrowUp}", true},
        {"<table><tbody><tr><td>1</td><td></td></tr></tbody></table><p>end</p>", u"{Ctrl+End}{Shift+ArrowUp}", true},
    };
    for (const auto& c : cases) {
        // The x and its removal leave the text as it was, but put other edits between the cut and
        // the paste.
        for (const char16_t* meanwhile : {u"", u"x{Backspace}"}) {
            if (*meanwhile && c.only_at_once) continue;
            area_page page((std::string("<htmlarea>") + c.markup).c_str());
            page.write(c.selected);
            page.write(u"{Ctrl+KeyX}");
            const std::string cut = page.content();
            // Makes sure that there was something to put back.
            EXPECT_NE(cut, c.markup);
            page.write(meanwhile);
            page.write(u"{Ctrl+KeyV}");
            EXPECT_EQ(page.content(), c.markup) << tool::utf8::from_wchars(meanwhile).c_str();
            // However many nodes the paste has put in, one undo takes them all out.
            page.write(u"{Ctrl+KeyZ}");
            EXPECT_EQ(page.content(), cut);
        }
    }
    // Before the first item a list only begins, and behind the last one it ends: there is nothing to cut, and the
    // clipboard stays.
    area_page list("<htmlarea><ul><li>one</li></ul>");
    // An o is copied first. Then two selections without any text are cut, one before the item and
    // one behind it. As both leave the clipboard alone, it is the o that is pasted behind "one".
    list.write(u"{Ctrl+Home}{ArrowRight}{Shift+ArrowRight}{Ctrl+KeyC}{Ctrl+Home}{Shift+ArrowRight}{Ctrl+KeyX}");
    list.write(u"{End}{Shift+ArrowDown}{Ctrl+KeyX}{Ctrl+KeyV}");
    EXPECT_EQ(list.content(), "<ul><li>oneo</li></ul>");
    // Another row is made for what has no place, and a table for what is too wide.
    area_page page((std::string("<htmlarea>") + table).c_str());
    // The first column, 1 above 3, is copied and pasted where the 3 stands. The 1 goes in there,
    // and the 3 needs a third row, whose second cell stays empty.
    page.select(u"tr", u"tr + tr td");
    page.write(u"{Ctrl+KeyC}");
    page.select(u"tr + tr td", u"tr + tr td");
    page.write(u"{Ctrl+KeyV}");
    EXPECT_EQ(page.text(), "1\t2\r\n1\t4\r\n3\t\r\nend");
}

TEST(RichTextEditor, LeavesTheWhiteSpaceOfMarkup) {
    // A space that wouldn't show at an edge of the line is written as &nbsp; and becomes a plain
    // one when a letter follows: a and a space give a&nbsp;, and with b behind it a b. An &nbsp;
    // that was in the markup before stays. A break with its indentation counts as one space for
    // the caret and goes whole with one Backspace, but typing beside it leaves it as it is.
    const struct {
        const char* markup;
        const char16_t* keys;
        const char* expected;
    } cases[] = {
        {"<p>\n  a b\n  c</p>", u"{Ctrl+Home}x", "<p>\n  xa b\n  c</p>"},
        {"<p>\n  a b\n  c</p>", u"{Ctrl+Home}{Delete}", "<p>&nbsp;b\n  c</p>"},
        {"<p>\n  a b\n  c</p>", u"{Ctrl+End}{ArrowLeft}{ArrowLeft}x", "<p>\n  a bx\n  c</p>"},
        {"<p>\n  a b\n  c</p>", u"{Ctrl+End}{ArrowLeft}{Backspace}", "<p>\n  a bc</p>"},
        {"<p>a</p>", u"{Ctrl+End} ", "<p>a&nbsp;</p>"},
        {"<p>a</p>", u"{Ctrl+End} b", "<p>a b</p>"},
        {"<p>10&nbsp;km</p>", u"{Ctrl+Home}{ArrowRight}{ArrowRight}0", "<p>100&nbsp;km</p>"},
        {"<p>one two</p>", u"{Ctrl+Home}{ArrowRight}{ArrowRight}{ArrowRight}{Enter}x", "<p>one</p><p>x two</p>"},
        {"<p></p>", u"one {Ctrl+KeyB}two{Ctrl+KeyB} {Ctrl+KeyI}three {Ctrl+KeyI}four",
         "<p>one <b>two</b> <i>three </i>four</p>"},
        {"<p>10&nbsp;<b>km</b></p>", u"{Ctrl+End}!", "<p>10&nbsp;<b>km!</b></p>"},
        {"<ul><li>a<ul><li>b</li></ul></li></ul>", u"{Ctrl+Home}{ArrowRight}{End} ",
         "<ul><li>a&nbsp;<ul><li>b</li></ul></li></ul>"},
    };
    for (const auto& c : cases) {
        area_page page(("<htmlarea>" + std::string(c.markup) + "</htmlarea>").c_str());
        page.write(c.keys);
        EXPECT_EQ(page.content(), c.expected) << tool::utf8::from_wchars(c.keys).c_str();
    }
}

// A single line needs no paragraph. Beside others, or in the place of others, it is one.
TEST(RichTextEditor, WritesLettersInParagraphs) {
    // Enter makes a paragraph of the bare line before it, which reaches only as far as the list in
    // the third case. Writing over several blocks leaves one p, writing over bare text leaves bare
    // text.
    const struct {
        const char* markup;
        const char16_t* keys;
        const char* expected;
    } cases[] = {
        {"", u"Dear Ann", "Dear Ann"},
        {"", u"Dear Ann,{Enter}hello", "<p>Dear Ann,</p><p>hello</p>"},
        {"Dear <b>Ann</b><ul><li>a</li></ul>", u"{Ctrl+Home}{End}{Enter}x",
         "<p>Dear <b>Ann</b></p><p>x</p><ul><li>a</li></ul>"},
        {"<h1>a</h1><p>b</p>", u"{Ctrl+KeyA}x", "<p>x</p>"},
        {"one", u"{Ctrl+KeyA}x", "x"},
    };
    for (const auto& c : cases) {
        area_page page(("<htmlarea>" + std::string(c.markup) + "</htmlarea>").c_str());
        page.write(c.keys);
        EXPECT_EQ(page.content(), c.expected) << tool::utf8::from_wchars(c.keys).c_str();
    }
}

TEST(RichTextEditor, GoesAlongWithAnEmptyLine) {
    area_page page("<htmlarea><p>a</p></htmlarea>");
    // The caret now stands on an empty second line within the paragraph. Both commands rebuild the
    // block around it and have to keep the caret on that line, or the b would land behind the a.
    page.write(u"{End}{Shift+Enter}");
    for (const char16_t* command : {u"format:toggle-list:ul", u"format:morph-block:h2"})
        EXPECT_TRUE(page.order(command));
    page.write(u"b");
    EXPECT_EQ(page.now(), "<ul><li><h2>a<br/>b|<br/></h2></li></ul>");
}

TEST(RichTextEditor, LeadsOutOfLinks) {
    // Between its letters a link takes in what is typed, at its outer edges it doesn't. If its own
    // last letter has just been deleted or replaced there, the next ones still belong to it, and
    // "it" becomes "island". A deleted ! stood outside the link, so the dot stays outside too.
    const struct {
        const char16_t* keys;
        const char* expected;
    } cases[] = {
        {u"{Ctrl+End} now", "<p><a href=\"h\">it</a> now</p>"},
        {u"{Ctrl+Home}See ", "<p>See <a href=\"h\">it</a></p>"},
        {u"{Ctrl+Home}{ArrowRight}x", "<p><a href=\"h\">ixt</a></p>"},
        {u"{Ctrl+End}{Backspace}sland", "<p><a href=\"h\">island</a></p>"},
        {u"{Ctrl+End}{Shift+ArrowLeft}sland", "<p><a href=\"h\">island</a></p>"},
        {u"{Ctrl+End}!{Backspace}.", "<p><a href=\"h\">it</a>.</p>"},
    };
    for (const auto& c : cases) {
        area_page page("<htmlarea><p><a href=h>it</a></p></htmlarea>");
        page.write(c.keys);
        EXPECT_EQ(page.content(), c.expected) << tool::utf8::from_wchars(c.keys).c_str();
    }
}

TEST(RichTextEditor, HoldsWhatProgramsGiveIt) {
    area_page page("<htmlarea></htmlarea>");
    // Each line becomes a text element, even the only one of an empty text, and a break at the end
    // begins no further one. An empty line holds a br but isn't counted in the text that comes
    // back, so a\n\nb gives a\r\nb.
    const struct {
        const char16_t* text;
        const char *markup, *text_back;
    } texts[] = {
        {u"", "<text></text>", ""},
        {u"a\r\nb\n", "<text>a</text><text>b</text>", "a\r\nb"},
        {u"a\n\nb", "<text>a</text><text><br/></text><text>b</text>", "a\r\nb"},
    };
    for (const auto& t : texts) {
        // Gives the history something to hold, so that the check below shows that setting a text
        // starts it anew.
        page.write(u"x");
        page.area.set_text(t.text, page.view.get());
        EXPECT_EQ(page.content(), t.markup);
        EXPECT_EQ(page.text(), t.text_back);
        EXPECT_FALSE(page.editor.history.can_undo() || page.editor.history.is_modified());
    }
    page.area.set_value(page.view.get(), tool::value(u"<p>one</p><p>two</p>"));
    // From the end of "two" the selection goes up to the end of "one", so the deletion takes the
    // break and the whole second line.
    page.write(u"{Ctrl+End}{Shift+ArrowUp}{Delete}!");
    tool::value now;
    page.area.get_value(page.view.get(), now);
    EXPECT_EQ(now.to_string(), u"<p>one!</p>");
}

TEST(RichTextEditor, EmptiesSelectedCells) {
    std::string table = "<htmlarea><table>";
    // Cells 0, 3 and 6 begin a row, which gives three rows of three.
    for (int i = 0; i < 9; ++i)
        table += (i % 3 ? "<td id=c" : "<tr><td id=c") + std::to_string(i) + ">" + std::to_string(i);
    area_page page(table.c_str());
    // Selected is the rectangle of 0, 1, 3 and 4. The 2 lies between them in the markup but in
    // another column, and keeps its text.
    page.select(u"#c0", u"#c4");
    page.write(u"{Backspace}");
    EXPECT_EQ(page.text(), "\t\t2\r\n\t\t5\r\n6\t7\t8");
    // Typing over the rectangle empties the same four cells and writes in the first of them.
    page.write(u"{Ctrl+KeyZ}new");
    EXPECT_EQ(page.text(), "new\t\t2\r\n\t\t5\r\n6\t7\t8");
}

TEST(RichTextEditor, EditsTables) {
    // Cells are a to z; numbers are spans: columns, then rows.
    const struct {
        // A slash parts the rows and a dot is an empty cell. In a12b/c the a is one column wide
        // and two rows high, so c stands below b. A row inserted behind b gives a13b/./c: the a
        // grows to three rows, and a single new cell is needed.
        const char *table, *from, *to;
        const char16_t* command;
        const char* expected;
    } cases[] = {
        {"ab/cd", "a", "a", u"edit:insert-table-row:after", "ab/../cd"},
        {"ab/cd", "c", "d", u"edit:insert-table-row:before", "ab/../cd"},
        {"a12b/c", "b", "b", u"edit:insert-table-row:after", "a13b/./c"},
        {"ab/cd", "d", "d", u"edit:insert-table-column:after", "ab./cd."},
        {"a12b/c", "a", "a", u"edit:insert-table-column:before", ".12a12b/c"},
        {"a21/bc", "a", "a", u"edit:insert-table-column:after", "a31/b.c"},
        {"ab/c/de", "b", "b", u"edit:insert-table-column:before", "a.b/c/d.e"},  // without a cell at this place
        {"a13b/c/d", "c", "c", u"edit:delete-table-rows", "a12b/d"},
        {"a12b12c/d/ef", "a", "a", u"edit:delete-table-rows", "abd/ef"},
        {"abc/def", "a", "b", u"edit:delete-table-columns", "c/f"},
        {"a31/bcd", "c", "d", u"edit:delete-table-columns", "a/b"},
        {"ab/cd", "a", "d", u"edit:delete-table-columns", ""},
        {"abc/def/ghi", "a", "e", u"edit:merge-table-cells", "abde22c/f/ghi"},
        {"a21b/cde", "b", "e", u"edit:merge-table-cells", "a21be12/cd"},
        {"abc/d21e", "b", "d", u"edit:merge-table-cells", "abd22c/e"},
        {"bca99/de", "a", "a", u"edit:split-table-cells", "bca/de."},
        {"a21b/cde", "c", "c", u"edit:split-table-cells", "a21b/cde"},
    };
    for (const auto& c : cases) {
        std::string markup = "<htmlarea><p>x<table><tr>";
        for (const char* at = c.table; *at; ++at) {
            if (*at == '/') {
                markup += "<tr>";
                continue;
            }
            markup += std::string("<td id=") + *at;
            // Spans are two digits of one character each. Both are skipped here, so that at points
            // to the second one, and the letter is then found at at[-2].
            if (isdigit(at[1])) markup += std::string(" colspan=") + at[1] + " rowspan=" + at[2], at += 2;
            markup += std::string("><p>") + (isdigit(*at) ? at[-2] : *at);
        }
        area_page page((markup + "</table>").c_str());
        // Writes the table as it stands in the same notation. Spans appear only if one of them is
        // above 1: where two of the three columns of a31 are deleted, a bare a is left. A merged
        // cell shows the letters of all its parts, as in abde22.
        auto describe = [&] {
            std::string all;
            for (const auto& row : page.area.select_all(u"tr")) {
                if (!all.empty()) all += '/';
                for (html::element* cell = row->first_element(); cell; cell = cell->next_element()) {
                    const std::string text = tool::utf8::from_wchars(cell->get_text_content()).c_str();
                    all += text.empty() ? "." : text;
                    const int columns = cell->attributes().get_int(html::attr::colspan, 1);
                    const int rows = cell->attributes().get_int(html::attr::rowspan, 1);
                    if (columns * rows > 1) all += std::to_string(columns) + std::to_string(rows);
                }
            }
            return all;
        };
        const std::string before = describe(), name = std::string(c.table) + " " + c.from + c.to;
        auto id = [](const char* cell) { return std::u16string(u"#") + char16_t(*cell); };
        page.select(id(c.from).c_str(), id(c.to).c_str());
        page.order(c.command);
        EXPECT_EQ(describe(), c.expected) << name;
        // This holds even if the cell with the caret, or the whole table, has been deleted.
        EXPECT_TRUE(page.editor.caret.is_valid() && page.editor.caret.is_inside(page.area)) << name;
        // Where there was nothing to split, undo finds no step, and the table has to be the same
        // as well.
        page.write(u"{Ctrl+KeyZ}");
        EXPECT_EQ(describe(), before) << name;
    }
}

TEST(RichTextEditor, EditsTablesWithLooseContent) {
    const char16_t* const commands[] = {
        u"edit:insert-table-column:before", u"edit:insert-table-column:after", u"edit:insert-table-row:before",
        u"edit:insert-table-row:after",     u"edit:delete-table-columns",      u"edit:delete-table-rows",
        u"edit:merge-table-cells",          u"edit:split-table-cells",
    };
    // Among the rows and cells stand elements and text that are neither; in the last table they
    // come from a style instead of the markup.
    for (const char* table :
         {"<tr><b>q</b><td>z</td></tr>", "<tr><td>z</td><b>q</b>r</tr><tr><td>y</td></tr>",
          "<tr><td>z</td></tr><tr>q<td>y</td></tr>", "<tbody><tr><td>z</td></tr></tbody><thead><b>q</b></thead>",
          "<tbody><textarea></textarea><tr><td>z</td></tr><b>q</b><b>r</b></tbody>",
          "<tbody><tr><td>z</td></tr><br>q</tbody><tr><td>y</td></tr>",
          "<style>tr::before { content: 'x' }</style><tr><td>z</td><td>y</td></tr>"}) {
        for (const char16_t* command : commands) {
            area_page page("<htmlarea></htmlarea>");
            const std::string markup = "<table>" + std::string(table);
            page.editor.set_html(*page.view, page.area, tool::bytes_of(markup.c_str()));
            page.view->update();
            const std::string before = page.content(), name = before + tool::utf8::from_wchars(command).c_str();
            page.select(u"td", u"td");
            page.order(command);
            // Inserting has to work in each of these tables. The other commands may find nothing
            // to do, as with a single cell to merge or split.
            if (std::u16string_view(command).starts_with(u"edit:insert")) EXPECT_NE(page.content(), before) << name;
            // Undo is asked for only if the command has changed something.
            if (page.content() != before) page.write(u"{Ctrl+KeyZ}");
            EXPECT_EQ(page.content(), before) << name;
        }
    }
}

// Layout makes a cell around what stands loose between rows. It isn't the text's.
TEST(RichTextEditor, LeavesCellsThatNobodyHasWritten) {
    area_page page("<htmlarea></htmlarea>");
    page.area.set_value(page.view.get(), tool::value(u"<table><tr><td>a</td></tr><b>b</b><tr><th>c</th></tr></table>"));
    page.view->update();
    page.select(u"td", u"th");
    page.write(u"{Backspace}");
    // The b stands between the two selected cells, and must still have its place, counted from 0,
    // among the children of its parent.
    EXPECT_GE(page.find(u"b")->index(), 0) << page.now();
}

TEST(RichTextEditor, LeavesTallBoxes) {
    area_page page("<htmlarea style='height: 300px; width: 600px'></htmlarea>");
    page.area.set_value(page.view.get(),
                        tool::value(u"<a style='height: 1e8px; float: left'>1<summary style='font-size: 500px'>ab"
                                    u"</summary></a><h3><output>a</output><plaintext></plaintext></h3>"));
    page.view->update();
    // Down and up at the same point make the click that sets the caret.
    page.mouse(mouse_code::down, {30, 20}, 1);
    page.mouse(mouse_code::up, {30, 20}, 1);
    page.write(u"{Home}{ArrowDown}x");
    // What counts is that the keys find a place at all beside a box of 1e8 pixels: the x is
    // written and the caret follows it, wherever that may be.
    EXPECT_NE(page.now().find("x|"), std::string::npos) << page.now();
}

// By a script, which goes on at once.
TEST(RichTextEditor, TakesCommandsWhenTheirTextIsGone) {
    const char16_t* const commands[] = {
        u"format:unindent",  u"format:apply-span:b", u"format:toggle-list:ul",  u"format:morph-block:h1",
        u"edit:cut",         u"edit:copy",           u"edit:insert-break",      u"edit:delete-word-prev",
        u"edit:insert-text", u"edit:insert-html",    u"edit:delete-table-rows", u"edit:undo",
    };
    for (const char* markup :
         {"<button>abc</button>", "<ul><li>abc</li></ul>", "<table><td>abc</td></table>", "<p>abc</p>"}) {
        for (const char16_t* command : commands) {
            area_page page((std::string("<htmlarea>") + markup + "</htmlarea>").c_str());
            // Goes down to the innermost first element, whose first child is the text abc in each
            // of these markups.
            const html::element* holder = page.editor.root()->first_element();
            while (holder->first_element()) holder = holder->first_element();
            html::node& text = *holder->children()[0];
            page.editor.select(*page.view, text.end_position(), text.start_position());
            // Takes the selected text out of the page, and no update of the view comes before the
            // command. At that moment the selection still points to what was removed.
            page.editor.root()->clear(page.view.get());
            page.order(command, tool::value(u"x"));
            // Whether the command does anything isn't asked, only that the caret isn't left
            // outside the area.
            EXPECT_TRUE(!page.editor.caret.node || page.editor.caret.is_inside(page.area))
                << markup << tool::utf8::from_wchars(command).c_str();
        }
    }
}

TEST(RichTextEditor, StandsBesideTables) {
    const std::string table = "<table><tbody><tr><td>1</td><td>2</td></tr></tbody></table>";
    // The caret has places of its own beside tables, and a paragraph is made there once something
    // is typed. Between two tables it takes five times ArrowRight from before the first: into the
    // cell with 1, behind the 1, into the next cell, behind the 2, and out. Deleting by word stops
    // at the edge of a table, from outside as from within a cell. A selection that reaches over
    // the table takes it along.
    const struct {
        std::string markup;
        const char16_t* keys;
        std::string expected;
    } cases[] = {
        {table, u"{Ctrl+Home}x", "<p>x|</p>" + table},
        {table, u"{Ctrl+End}{Enter}x", table + "<p>x|</p>"},
        {table, u"{ArrowDown}{ArrowDown}x{Ctrl+Home}{ArrowDown}{ArrowUp}y", "<p>y|</p>" + table + "<p>x</p>"},
        {table + table, u"{Ctrl+Home}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}x",
         table + "<p>x|</p>" + table},
        {table + "<p>one</p>", u"{Ctrl+Home}{Shift+Ctrl+End}{Shift+ArrowLeft}{Delete}", "<p>|e</p>"},
        {"<p>one</p>" + table, u"{Ctrl+KeyA}{Delete}", "|"},
        {"<p>a</p>" + table + "<p>b</p>", u"{Ctrl+End}{ArrowLeft}{Ctrl+Backspace}", "<p>a</p>" + table + "<p>|b</p>"},
        {"<p>a</p>" + table, u"{Ctrl+Home}{End}{Ctrl+Delete}", "<p>a|</p>" + table},
        {"<p>a</p>" + table, u"{Ctrl+Home}{ArrowDown}{Ctrl+Backspace}",
         "<p>a</p><table><tbody><tr><td>|1</td><td>2</td></tr></tbody></table>"},
    };
    for (const auto& c : cases) {
        area_page page(("<htmlarea>" + c.markup).c_str());
        page.write(c.keys);
        EXPECT_EQ(page.now(), c.expected) << "from " << c.markup;
    }

    // Scripts also place it beside a cell.
    area_page page(("<htmlarea>" + table).c_str());
    // This place is in the row but in no cell. The x isn't written loose between cells: a row is
    // added and its first cell gets it.
    page.editor.select(*page.view, page.find(u"tr")->end_position());
    page.write(u"x");
    EXPECT_EQ(page.text(), "1\t2\r\nx\t");
}

TEST(RichTextEditor, LetsAnInputMethodCompose) {
    area_page page("<htmlarea><p>abc</htmlarea>");
    using html::event_key;
    // Sends one event as an input method would and gives what then stands in the text. A cursor
    // that isn't set leaves the place of the caret to the editor.
    auto compose = [&](int what, const char16_t* text, int cursor = gool::unset_int) {
        page.view->keyboard().compose(what, text, cursor);
        return page.now();
    };
    page.write(u"{End}{Shift+ArrowLeft}");
    // The composed text takes the place of the selected c at once, and the 1 puts the caret behind
    // its first letter.
    EXPECT_EQ(compose(event_key::composition_update, u"ni", 1), "<p>abn|i</p>");
    // With an empty text the c is back and selected again, and as the next check shows, no step is
    // left behind.
    EXPECT_EQ(compose(event_key::composition_update, u""), "<p>ab[c]</p>") << "cancelled";
    EXPECT_FALSE(page.editor.history.can_undo() || page.editor.history.is_modified());
    compose(event_key::composition_update, u"nihao");
    // The final text replaces "nihao". The updates before it don't count: together with the
    // removal of the c there is one step.
    EXPECT_EQ(compose(event_key::composition_end, u"\u4F60"), "<p>ab\u4F60|</p>");
    EXPECT_EQ(page.editor.history.size(), 1);
    compose(event_key::composition_update, u"x");
    // Undo in the middle of a composition drops the x and takes back the finished step as well, so
    // the c is selected once more.
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_EQ(page.now(), "<p>ab[c]</p>");
}

TEST(RichTextEditor, CopiesCutsAndDrags) {
    area_page page("<htmlarea><p id=a>one two</p><p id=b>three</p></htmlarea>");
    // The selection ends behind "one", so the space stays. It now begins the line and becomes
    // &nbsp; to remain visible.
    page.write(u"{Shift+Ctrl+ArrowRight}{Ctrl+KeyX}{Ctrl+End}{Ctrl+KeyV}");
    EXPECT_EQ(page.now(), "<p id=\"a\">&nbsp;two</p><p id=\"b\">threeone|</p>");

    // A window that lets go at once, at that place.
    gool::point target;
    // Takes the place of a window's drag loop: the drop is done within the call, at the target
    // that drag() has set before it moves the mouse.
    page.view->mouse().drags.run_in_window = [&](html::drag_request& request) {
        request.effects = 0;  // it doesn't know what the source offers
        return page.view->mouse().drags.on_drop(request.effects, *request.data, target);
    };
    auto middle_of = [&](const html::bookmark& at) {
        // A point at half the height of the caret lies well within its line, not on the border to
        // the next one.
        const gool::rect place = html::get_caret_rect(*page.view, at);
        return gool::point{place.left, (place.top + place.bottom) / 2};
    };
    auto drag = [&](const char16_t* from, int start, int end, const char16_t* to, int place) {
        // Each drag begins with a new text and an empty history. The nodes are looked up after
        // this, because setting the value replaces them.
        page.area.set_value(page.view.get(), tool::value(u"<p id=a>one two</p><p id=b>three</p>"));
        page.view->update();
        const html::node *source = page.find(from)->children()[0].get(), *goal = page.find(to)->children()[0].get();
        page.editor.select(*page.view, {source, end}, {source, start});
        // The points below are measured in the layout, so it has to know the new text and
        // selection first.
        page.view->update();
        target = middle_of({goal, place});
        // One character behind the start is within the selection, so pressing there takes hold of
        // it instead of placing the caret.
        const gool::point pressed = middle_of({source, start + 1});
        page.mouse(mouse_code::down, pressed, 1);
        // The mouse has to move some way with the button down before a drag begins; the drop then
        // happens during this call.
        page.mouse(mouse_code::move, pressed + gool::point{20, 0}, 1);
        page.mouse(mouse_code::up, target, 1);
        return page.now();
    };
    // The place counts in the text before anything is taken out. In "one two", 6 lies before the
    // last o, and it is still that o when "one" has gone from the front: " tw", "one", "o". Spaces
    // left at an edge of the line become &nbsp;, and the caret ends behind what was dropped.
    EXPECT_EQ(drag(u"#a", 4, 7, u"#a", 1), "<p id=\"a\">otwo|ne&nbsp;</p><p id=\"b\">three</p>");
    EXPECT_EQ(drag(u"#a", 0, 3, u"#a", 6), "<p id=\"a\">&nbsp;twone|o</p><p id=\"b\">three</p>");
    EXPECT_EQ(drag(u"#a", 2, 7, u"#b", 0), "<p id=\"a\">on</p><p id=\"b\">e two|three</p>");
    // Taking out and putting in are one step, even from one paragraph to another.
    EXPECT_EQ(page.editor.history.size(), 1);
}

// Assistive programs and input methods count the characters of the text.
TEST(RichTextEditor, IsWrittenInByPlaces) {
    area_page page("<htmlarea><p>one <b>two</b></p> <p></p> <p>three</p></htmlarea>");
    // Places count in "one two\r\nthree\r\n": the break takes 7 and 8, "three" begins at 9, and 11
    // lies behind its h. The empty paragraph adds nothing, and 99 is cut down to the end.
    const struct {
        int start, end;
        const char* gives;
    } rows[] = {
        {2, 2, "<p>on|e <b>two</b></p> <p></p> <p>three</p>"},
        {7, 9, "<p>one <b>two[</b></p> <p></p> <p>]three</p>"},
        {11, 99, "<p>one <b>two</b></p> <p></p> <p>th[ree]</p>"},
    };
    for (const auto& row : rows) {
        EXPECT_TRUE(page.editor.set_selection_range(*page.view, page.area, row.start, row.end));
        EXPECT_EQ(page.now(), row.gives);
        // The three parts have to add up to the whole text for each selection, so nothing is lost
        // or doubled where they meet. The 99 is more than there is on either side.
        EXPECT_EQ(page.editor.text_before_caret(*page.view, page.area, 99) +
                      page.editor.selected_text(*page.view, page.area) +
                      page.editor.text_after_caret(*page.view, page.area, 99),
                  u"one two\r\nthree\r\n");
    }
    EXPECT_TRUE(page.editor.set_selection_range(*page.view, page.area, 3, 3));
    // The caret is behind "one". One character back is the e, three forward are the space, t and
    // w, so the deletion reaches across the start of the b.
    EXPECT_TRUE(page.editor.delete_around_caret(*page.view, page.area, 1, 3));
    EXPECT_EQ(page.now(), "<p>on<b>|o</b></p> <p></p> <p>three</p>");
}

TEST(RichTextEditor, KeepsEmptyLinesOfMarkup) {
    area_page page("<htmlarea></htmlarea>");
    // Set through the view, as a page or a script would, and not through the editor.
    page.view->set_element_html(page.area, tool::bytes_of(tool::string("<p></p><table><tr><td id=c></table>")), {});
    page.view->update();
    // An empty paragraph or cell needs about the height of a line, or nobody could see it or click
    // into it.
    EXPECT_GT(page.find(u"p")->layout().height, 8);
    EXPECT_GT(page.find(u"#c")->layout().height, 8);
}

TEST(RichTextEditor, OffersCorrections) {
    area_page page("<htmlarea lang=en-US><p>teh cat</htmlarea><menu id=m><li>Copy<li class=table-operations>T</menu>");
    // Spelling is checked in the background, so the mark is looked for up to 100 times with a
    // short wait between. If it doesn't come, the word stays empty and the test fails instead of
    // hanging.
    auto wait = [&] {
        html::marked_text word;
        for (int i = 0; i < 100 && !html::find_marked_text(page.editor.caret, "misspell", word); ++i)
            page.view->dispatch().wait(10), page.view->update();
        return tool::utf8::from_wchars(word.text);
    };
    page.write(u"{ArrowRight}");
    EXPECT_EQ(wait(), "teh");
    // Lets the editor prepare the menu before it opens. It adds the suggestions for the word at
    // the caret and disables the table operations, as the caret is in no table.
    html::event_behavior menu(page.find(u"#m"), &page.area, html::behavior_code::context_menu_setup);
    page.view->send_event(menu);
    EXPECT_TRUE(menu.data.get_item(u"x").is_number());
    EXPECT_TRUE(page.find(u"li.table-operations")->is_disabled());
    const tool::handle<html::element> first = page.find(u"#m .suggestions > li");
    EXPECT_EQ(first->get_text_content(), u"the");
    // The choice is handed straight to the area, without a click. The whole word is replaced in
    // one step, and the caret ends behind it.
    html::event_behavior chosen(first, first, html::behavior_code::item_chosen);
    page.area.handle_event(*page.view, chosen);
    EXPECT_EQ(page.now(), "<p>the| cat</p>");
    EXPECT_EQ(page.editor.history.size(), 1);
}

TEST(RichTextEditor, FormatsByCommandsAndKeys) {
    area_page page("<htmlarea><p>one two</p></htmlarea>");
    page.write(u"{Shift+Ctrl+ArrowRight}{Ctrl+KeyB}");
    EXPECT_EQ(page.now(), "<p><b>[one]</b> two</p>");
    EXPECT_EQ(page.state(u"format:toggle-span:b|strong"), 1);
    EXPECT_EQ(page.state(u"format:remove-span:*"), 0);
    // The selected text is in a b already, so this one gets the attribute and no second b is put
    // inside. It counts as a second step.
    page.order(u"format:apply-span:b", tool::value(u"lang"));
    EXPECT_EQ(page.now(), "<p><b lang>[one]</b> two</p>");
    EXPECT_EQ(page.editor.history.size(), 2);
    // The star stands for spans of whatever name, so the b goes together with its attribute.
    page.order(u"format:remove-span:*");
    EXPECT_EQ(page.now(), "<p>[one] two</p>");

    // For what is typed next.
    page.write(u"{ArrowRight}{Ctrl+KeyI}");
    EXPECT_EQ(page.state(u"format:toggle-span:i|em"), 1);
    EXPECT_EQ(page.now(), "<p>one| two</p>");
    page.write(u"x{Ctrl+KeyI}y");
    EXPECT_EQ(page.now(), "<p>one<i>x</i>y| two</p>");

    page.order(u"format:toggle-list:ul");
    EXPECT_EQ(page.state(u"format:toggle-list:ul"), 1);
    // Enter divides the item at the caret, so " two" moves to the second item, behind the z.
    page.write(u"{Enter}z");
    EXPECT_EQ(page.now(), "<ul><li>one<i>x</i>y</li><li>z| two</li></ul>");
    // Only the item with the caret leaves the list, the first one stays in it. The next command
    // makes a heading of what has left.
    page.order(u"format:toggle-list:ul");
    page.order(u"format:morph-block:h2");
    EXPECT_EQ(page.now(), "<ul><li>one<i>x</i>y</li></ul><h2>z| two</h2>");
    // In an area that can only be read, undo is refused too, though there are steps to take back.
    page.area.set_state(page.view.get(), html::element_state::read_only);
    for (const char16_t* command : {u"format:toggle-list:ul", u"format:toggle-span:b", u"edit:undo"})
        EXPECT_EQ(page.state(command), 2) << "it can only be read";
}

// People change their keyboard by these keys.
TEST(RichTextEditor, IsTurnedRoundAndBack) {
    area_page page("<htmlarea><p>one</htmlarea>");
    // Plays the whole chord: Ctrl goes down, then Shift with Ctrl held, and both come up, Shift
    // first. Gives whether the text now runs from right to left.
    const auto press = [&](int shift) {
        page.key(html::key::left_control, 0);
        page.key(shift, html::key_modifier::ctrl);
        for (int code : {shift, int(html::key::left_control)}) page.view->on_key(html::event_key::up, code, 0);
        page.view->update();
        return page.area.get_attribute(html::attr::dir).to_slice() == u"rtl";
    };
    // The left Shift asks for left to right. That is so without any attribute, so nothing changes
    // and no step is recorded.
    EXPECT_FALSE(press(html::key::left_shift));
    EXPECT_FALSE(page.editor.history.can_undo()) << "it runs that way already";
    // The right Shift sets dir to rtl as a step of the history, and undo removes the attribute
    // instead of setting it to another value.
    EXPECT_TRUE(press(html::key::right_shift));
    page.write(u"{Ctrl+KeyZ}");
    EXPECT_FALSE(page.area.has_attribute(html::attr::dir));
}

}  // namespace
