// People select in articles, and copy what they have selected.
#include "controls/selection/selectable.h"
#include "layout/text/caret_geometry.h"
#include "platform/exchange/clipboard_items.h"
#include "platform/exchange/html_clipboard.h"
#include "platform/exchange/system_clipboard.h"
#include "tests/controls/control_page.h"
#include "tests/dom/framed_pages.h"
#include "view/document_events.h"
#include "view/input/mouse.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

using html::selection_kind;
using tests::mouse_code;

// A page with one selectable element, whose selection can be asked directly, and whose characters
// can be found as points for the mouse.
class article : public tests::control_page {
public:
    // The base class has loaded the markup before the selection is looked up. Both lookups are
    // dereferenced unchecked, so the markup must have an element with the attribute "selectable".
    explicit article(const char* markup)
        : control_page(markup),
          selection(*html::selection_model::of(*find(u"[selectable]")->find_behavior("selectable"))) {}

    // Gives the point at the left edge of the caret before the given character, halfway down its
    // line. The element has to begin with a text node, since its first child is taken. The point
    // holds only until the layout changes.
    gool::point place_of(const char16_t* element, int position) {
        const gool::rect at = html::get_caret_rect(*view, {find(element)->children()[0].get(), position});
        return {at.left, (at.top + at.bottom) / 2};
    }
    void drag(gool::point from, gool::point to) {
        mouse(mouse_code::down, from, 1);
        mouse(mouse_code::move, to, 1);
        mouse(mouse_code::up, to, 1);
    }
    std::string selected() { return tool::utf8::from_wchars(selection.selected_text(*view)).c_str(); }

    // Taken once, when the page is made. A test that replaces the selectable element itself can't
    // use it any more.
    html::selection_model& selection;
};

TEST(Selectable, SelectsText) {
    article page("<article selectable><p id=a>one two three</p><p id=b>four five</p></article>");
    // Character 5 is the "w" of "two", and two clicks there select the word.
    page.click_at(page.place_of(u"#a", 5));
    page.click_at(page.place_of(u"#a", 5));
    EXPECT_EQ(page.selected(), "two");
    page.write(u"{Shift+ArrowRight}");
    EXPECT_EQ(page.selected(), "two ");
    // The arrow without Shift drops the selection and leaves the caret at its end, before "three".
    // The second key then extends from there to the end of the word.
    page.write(u"{ArrowRight}{Shift+Ctrl+ArrowRight}");
    EXPECT_EQ(page.selected(), "three");
    page.write(u"{Shift+ArrowDown}");
    EXPECT_EQ(page.selected(), "three\r\nfour five");
    // A plain click drops the selection first. A press on selected text would begin to drag that
    // text, as happens further down, and not a new selection.
    page.click_at(page.place_of(u"#a", 0));
    // The selection is made backwards, from the second paragraph to character 11 of the first, and
    // is still read in the order of the document: "ee", a line break, "fo".
    page.drag(page.place_of(u"#b", 2), page.place_of(u"#a", 11));
    EXPECT_EQ(page.selected(), "ee\r\nfo");
    page.write(u"{Ctrl+KeyC}");
    const auto copied = html::clipboard::get();
    EXPECT_EQ(copied->find_text()->text, u"ee\r\nfo");
    EXPECT_TRUE(copied->resolve_item(html::clipboard::clipboard_format::html));

    tool::ustring dragged;
    // Takes the place of the real dragging, which would wait for a mouse. It keeps the text that
    // would be carried and reports that the drag was handled.
    page.view->mouse().drags.run_in_window = [&](html::drag_request& request) {
        dragged = request.data->find_text()->text;
        return true;
    };
    // Character 12 lies within the selection, which begins at 11. So the press carries the text
    // away and leaves the selection alone.
    page.drag(page.place_of(u"#a", 12), page.place_of(u"#b", 7));
    EXPECT_EQ(dragged, u"ee\r\nfo");
    EXPECT_EQ(page.selected(), "ee\r\nfo");

    page.write(u"{Ctrl+KeyA}");
    EXPECT_EQ(page.selected(), "one two three\r\nfour five");
    // The end of the selection goes with this paragraph, and what remains is no selection at all,
    // rather than a shorter one.
    page.find(u"#b")->remove(true, page.view.get());
    page.view->update();
    EXPECT_EQ(page.selection.kind(*page.view), selection_kind::none);
}

// As in a log that lets go of its oldest lines, or shows one of them anew.
TEST(Selectable, IsAlsoThePageOfAFrame) {
    tests::control_page page("<iframe selectable srcdoc='<p>x'></iframe>");
    page.view->update();
    const html::element* frame = page.find(u"iframe");
    // The next line follows the pointer to the page within the frame, so the test has to stop here
    // if there is none.
    ASSERT_TRUE(frame->find_behavior("frame") && frame->first_element());
    EXPECT_TRUE(frame->first_element()->find_behavior("selectable"));
}

// It has a view of its own, and the program's keys and menus copy what people select there.
TEST(Selectable, IsAlsoAMail) {
    tests::control_page page("<p>own</p><iframe sandbox selectable srcdoc='<p>one two three</p>'></iframe>");
    page.view->update();
    html::element& p = *tests::find_in_frames(*page.view->root(), u"iframe p");
    // The caret is measured in the view of the paragraph, which isn't the one that gets the
    // clicks.
    const gool::rect at = html::get_caret_rect(*p.view(), {p.children()[0].get(), 5});
    for (int i = 0; i < 2; ++i) page.click_at({at.left, (at.top + at.bottom) / 2});
    for (const bool is_by_key : {true, false}) {
        // Another text is put on the clipboard before each round, so that the copy by command
        // can't pass on what the copy by key left there.
        html::clipboard::put_text(u"none");
        if (is_by_key)
            page.write(u"{Ctrl+KeyC}");
        else
            html::exec_command(*page.view, *page.find(u"p"), *page.find(u"iframe"), u"edit:copy", {});
        const auto copied = html::clipboard::get();
        ASSERT_TRUE(copied && copied->find_text());
        EXPECT_EQ(copied->find_text()->text, u"two");
    }
}

// It would show where the sheets of this page no longer hide it.
TEST(Selectable, CopiesOnlyWhatShows) {
    article page(
        "<style>.note { display: none }</style><article selectable><p id=a>one <b>two<i class=note>unseen</i></b></p>"
        "<table><tr><td>cell</td></tr></table><p class=note>unseen</p><p id=b>three</p></article>");
    page.view->update();
    // The range goes from the start of the first paragraph to three characters into the last. Both
    // notes and the table lie between them, so only the style can keep the notes out.
    const tool::string markup = html::clipboard::cf_html_from_range({page.find(u"#a")->first_content_child(), 0},
                                                                    {page.find(u"#b")->first_content_child(), 3});
    for (const char* part : {"<b>two</b>", "<td>cell</td>"})
        EXPECT_GE(markup.to_slice().index_of(part), 0) << markup.c_str();
    EXPECT_EQ(markup.to_slice().index_of("unseen"), -1) << markup.c_str();
}

TEST(Selectable, GoesOnFromWhereItBeganWhenThatIsGone) {
    article page(
        "<article selectable><p>one</p><p id=a><b>two</b></p><p id=b>three</p><p id=c>four</p><p "
        "id=d>five</p></article>");
    const gool::point from = page.middle(u"#a b"), to = page.place_of(u"#c", 2);
    // The button goes down here and isn't released in this test. The changes of the document below
    // all happen in the middle of one drag.
    page.mouse(mouse_code::down, from, 1);
    page.mouse(mouse_code::move, to, 1);
    // This replaces the very text node in which the selection began. The next move starts from the
    // beginning of the new text, so "other" is selected whole, although the press was in the
    // middle of "two".
    page.find(u"#a b")->set_text(u"other", page.view.get());
    page.view->update();
    page.mouse(mouse_code::move, to, 1);
    EXPECT_EQ(page.selected(), "other\r\nthree\r\nfo");
    // Now the whole paragraph goes where the selection began, and the start passes to the one that
    // follows, "three". Taking away the first paragraph as well moves the rest up.
    page.find(u"#a")->remove(true, page.view.get());
    page.find(u"p")->remove(true, page.view.get());
    page.view->update();
    // The place is measured anew, as the lines have moved since the points above were taken.
    page.mouse(mouse_code::move, page.place_of(u"#d", 2), 1);
    EXPECT_EQ(page.selected(), "three\r\nfour\r\nfi");
}

// Three clicks select a paragraph that ends out of sight.
TEST(Selectable, StaysWhereItIsClicked) {
    article page(
        "<div id=box style='width:100px;height:50px;overflow:auto'><article selectable><p id=a style='margin:0'>one "
        "two "
        "three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen</p></article></div>");
    const gool::point first = page.place_of(u"#a", 1);
    // The third click selects the paragraph up to "fifteen", which lies below the 50 pixels that
    // the box shows. Following the end of the selection would scroll the box.
    for (int i = 0; i < 3; ++i) page.click_at(first);
    EXPECT_TRUE(page.selected().ends_with("fifteen"));
    EXPECT_EQ(get_scroll_position(*page.find(u"#box")).y, 0);
    page.write(u"{Ctrl+KeyA}");
    EXPECT_EQ(get_scroll_position(*page.find(u"#box")).y, 0);
    // This key moves the end of the selection itself, and so the box does have to follow it.
    page.write(u"{Shift+ArrowLeft}");
    EXPECT_GT(get_scroll_position(*page.find(u"#box")).y, 0);
}

// The keys come to a list that people read, with no caret in it yet, or none any more.
TEST(Selectable, GetsTheFocusWithoutScrolling) {
    std::string lines;
    // 30 lines of 20 pixels make 600 pixels of text in a box that shows 100.
    for (int i = 0; i < 30; ++i) lines += "<p style='margin:0;height:20px'>line " + std::to_string(i);
    article page(("<input id=field><div id=list style='height:100px;overflow:auto'><div id=all selectable>" + lines +
                  "</div></div>")
                     .c_str());
    html::view& v = *page.view;
    html::element &list = *page.find(u"#list"), &all = *page.find(u"#all");
    // Gives the text of the line with the caret. There has to be a caret when it is called, since
    // its node is dereferenced.
    const auto line = [&] { return std::string(tool::utf8::from_wchars(page.selection.caret.node->chars()).c_str()); };
    v.scroll_to(list, {0, 300}, false);
    v.set_focus(&all);
    EXPECT_EQ(html::get_scroll_position(list).y, 300);
    EXPECT_EQ(line(), "line 15");

    page.click_at(page.middle(u"p:nth-child(19)"));
    page.find(u"p:nth-child(19)")->remove(true, &v);
    v.update();
    // The focus has to go elsewhere first, or the next call would bring nothing new.
    v.set_focus(page.find(u"#field"));
    v.set_focus(&all);
    EXPECT_EQ(html::get_scroll_position(list).y, 300);
    EXPECT_EQ(line(), "line 19") << "it stands where that was";
}

TEST(Selectable, SelectsCellsAndPictures) {
    std::string table = "<div selectable><table>";
    // The cells are numbered through, row * 4 + column, and their ids are made of row and column:
    // c12 holds 6, and c30 holds 12.
    for (int row = 0; row < 5; ++row) {
        table += "<tr>";
        for (int column = 0; column < 4; ++column)
            table += "<td id=c" + std::to_string(row) + std::to_string(column) + ">" + std::to_string(row * 4 + column);
    }
    article page((table + "</table><p id=p>a<img id=i width=9 height=9>").c_str());
    // The corners are in row 1, column 2 and row 3, column 0. The cells of the rectangle between
    // them are selected, rows 1 to 3 and columns 0 to 2, even though the drag goes to the left.
    page.drag(page.place_of(u"#c12", 0), page.place_of(u"#c30", 1));
    EXPECT_EQ(page.selection.kind(*page.view), selection_kind::cells);
    // Cells are parted by tabs and rows by line breaks; 3 * 3 cells also bear the state
    // "selected".
    EXPECT_EQ(page.selected(), "4\t5\t6\r\n8\t9\t10\r\n12\t13\t14");
    EXPECT_EQ(page.find(u"div")->select_all(u":selected").size(), 9);
    page.input_page::click(page.middle(u"#i"), 2);
    EXPECT_EQ(page.selection.kind(*page.view), selection_kind::element);
    // The picture replaces the cells in the selection, so one element is left with the state where
    // there were nine.
    EXPECT_EQ(page.find(u"div")->select_all(u":selected").size(), 1);
    EXPECT_TRUE(page.find(u"#i")->has_state(html::element_state::selected));
}

}  // namespace
