// Menus open and close with the mouse and the keys, and tell what was chosen.
#include "controls/menus/menu_items.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "tests/controls/list_page.h"
#include "view/document_events.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace {

using html::mouse_code;
using html::behavior::closing_timer, html::behavior::opening_timer;

constexpr const char* bar =
    "<input id=field><menu class=bar><li id=file>File<menu id=files>"
    "<li id=open>Open</li><li id=recent>Recent<menu id=recents><li id=a>a</li><li id=b>b</li></menu></li>"
    "<li disabled>Lock</li><li id=quit>Quit</li></menu></li>"
    "<li id=edit>Edit<menu id=edits><li id=undo>Undo</li></menu></li><li id=help>Help</li></menu>";

class menu_page : public tests::list_page {
public:
    explicit menu_page(const char* markup) : list_page(markup) {
        listen(u"click");
        view->set_focus(find(u"#field"));
    }
    std::string open() {
        view->update();
        std::string all;
        for (const auto& p : view->popups().shown()) all += id_of(p->root.get()) + " ";
        return all;
    }
    std::string current() {
        std::string all;
        for (const auto& e : view->root()->select_all(u"li:current")) {
            if (e->is_visible_up_to(*view)) all += id_of(e.get()) + " ";
        }
        return all;
    }
    std::string focus() { return id_of(view->focus_element()); }
    std::string chosen() {
        view->update();
        return std::exchange(chosen_, {});
    }
    void move_to(const char16_t* selector) { mouse(mouse_code::move, middle(selector)), view->update(); }
    // As if the mouse had rested for that long.
    void fire(const char16_t* menu, int timer) { view->on_element_timer(*find(menu), timer), view->update(); }

    tests::listener& listen(const char16_t* what) {
        tests::listener& all = input_page::listen(what);
        all.answer = [this](html::event& e) { return chosen_ += id_of(e.target.get()) + " ", false; };
        return all;
    }

private:
    static std::string id_of(const html::element* e) {
        return e ? tool::utf8::from_wchars(e->get_attribute(html::attr::id)).c_str() : "";
    }
    std::string chosen_;
};

TEST(MenuBars, FollowTheMouse) {
    menu_page page(bar);
    page.move_to(u"#file");
    EXPECT_EQ(page.current(), "") << "nothing was pressed";
    page.click(u"#file");
    EXPECT_EQ(page.open(), "files ");
    page.move_to(u"#edit");
    EXPECT_EQ(page.open(), "edits ");
    page.move_to(u"#file");
    EXPECT_EQ(page.open(), "files ");

    // A submenu opens when the mouse rests, and closes when it has been elsewhere for a while.
    page.move_to(u"#recent");
    page.fire(u"#files", opening_timer);
    EXPECT_EQ(page.open(), "files recents ");
    page.move_to(u"#quit");
    page.move_to(u"#b");
    page.fire(u"#recents", closing_timer);
    EXPECT_EQ(page.open(), "files recents ") << "the mouse has reached it";
    page.move_to(u"#quit");
    page.fire(u"#recents", closing_timer);
    EXPECT_EQ(page.open(), "files ");

    page.move_to(u"#recent");
    page.fire(u"#files", opening_timer);
    page.move_to(u"#b");
    page.click(u"#b");
    EXPECT_EQ(page.chosen(), "b ");
    EXPECT_EQ(page.open(), "");
    EXPECT_EQ(page.focus(), "field");
    EXPECT_EQ(page.current(), "");

    // The next press on the same item closes its menu, unless that has just opened, and all is as before.
    page.click(u"#edit");
    page.move_to(u"#file");
    page.click(u"#file");
    EXPECT_EQ(page.open(), "files ");
    page.view->set_frame_time(page.view->frame_time() + 500);
    page.click(u"#file");
    EXPECT_EQ(page.open(), "");
    EXPECT_EQ(page.current(), "");
    EXPECT_EQ(page.focus(), "field");
    page.move_to(u"#edit");
    EXPECT_EQ(page.open(), "");

    // A press elsewhere closes all, and the next one on the bar opens it again.
    page.click(u"#file");
    EXPECT_EQ(page.open(), "files ");
    page.click(u"#field");
    EXPECT_EQ(page.open(), "");
    EXPECT_EQ(page.current(), "");
    page.click(u"#file");
    EXPECT_EQ(page.open(), "files ");
    page.click(u"#field");
    page.chosen();
    page.click(u"#help");
    EXPECT_EQ(page.chosen(), "help ");
    EXPECT_EQ(page.focus(), "field");
}

TEST(MenuBars, FollowTheKeys) {
    const struct {
        const char *keys, *open, *current, *chosen, *focus;
    } cases[] = {
        {"", "files ", "file open ", "", ""},
        {"Down Down", "files ", "file quit ", "", ""},
        {"Down Down Down", "files ", "file open ", "", ""},
        {"Up", "files ", "file quit ", "", ""},
        {"q", "files ", "file quit ", "", ""},
        {"q u o", "files ", "file quit ", "", ""},
        {"Right", "edits ", "edit undo ", "", ""},
        {"Down Right", "files recents ", "file recent a ", "", ""},
        {"Down Right Left", "files ", "file recent ", "", ""},
        {"Down Right Down Enter", "", "", "b ", "field"},
        {"Left", "", "help ", "", ""},
        {"Left Enter", "", "", "help ", "field"},
        {"Escape Escape", "", "", "", "field"},
    };
    for (const auto& c : cases) {
        menu_page page(bar);
        html::event_behavior access(page.find(u"#file"), page.find(u"#file"), html::behavior_code::access_key);
        page.view->send_event(access);
        page.view->update();
        page.press(c.keys);
        EXPECT_EQ(page.open(), c.open) << c.keys;
        EXPECT_EQ(page.current(), c.current) << c.keys;
        EXPECT_EQ(page.chosen(), c.chosen) << c.keys;
        EXPECT_EQ(page.focus(), c.focus) << c.keys;
    }
}

TEST(MenuBars, AreEnteredByF10) {
    menu_page page(bar);
    page.press("F10");
    EXPECT_EQ(page.current(), "file ");
    page.press("Down q Enter");
    EXPECT_EQ(page.chosen(), "quit ");
    EXPECT_EQ(page.focus(), "field");
    page.view->set_focus(nullptr);
    for (const char* keys : {"F10", "Escape", "F10"}) page.press(keys);
    EXPECT_EQ(page.current(), "file ") << "also where nothing had the focus before";
}

TEST(MenuBars, LeaveOutAPointerThatRests) {
    menu_page page(bar);
    auto open_by_key = [&] {
        html::event_behavior access(page.find(u"#file"), page.find(u"#file"), html::behavior_code::access_key);
        page.view->send_event(access);
        page.view->update();
    };
    open_by_key();
    const gool::point place = page.middle(u"#quit");
    page.press("Escape Escape");
    page.mouse(mouse_code::move, place);
    open_by_key();
    page.mouse(mouse_code::enter, place);  // the window of the menu
    ASSERT_EQ(page.view->hover_element(), page.find(u"#quit"));
    EXPECT_EQ(page.current(), "file open ");
    page.press("Escape Escape");
    page.view->mouse().window_moved();  // away below it
    open_by_key();
    page.mouse(mouse_code::enter, place + gool::point{1, 1});
    EXPECT_EQ(page.current(), "file open ");
    page.press("Right Enter");  // the first menu goes away below it
    EXPECT_EQ(page.chosen(), "undo ");
}

TEST(Menus, BeginWithoutAChoice) {
    menu_page page("<input id=field><menu id=m class=popup><li id=a>a<li id=b>b<menu><li id=c>c</menu></menu>");
    html::view& v = *page.view;
    html::element& menu = *page.find(u"#m");
    tests::listener& all = page.listen(u"contextmenu");
    all.answer = [&](html::event& e) { return static_cast<html::event_behavior&>(e).from = &menu, true; };
    for (const char* keys : {"Down Escape", "Down Down Right Enter", "Up Enter"}) {
        ASSERT_TRUE(html::open_context_menu(v, gool::point{5, 5})) << keys;
        EXPECT_EQ(page.current(), "") << keys;
        page.press(keys);
        page.chosen();
    }
}

// Whoever writes means the text, also where there is nothing to delete.
TEST(Menus, LeaveKeysThatEditToWhoHasTheCaret) {
    const std::string menu =
        "<menu class=bar><li>Mail<menu><li id=gone accesskey='!Delete ^Delete !Backspace ^Backspace "
        "^X'>Delete</menu></menu>";
    for (const char* field : {"<input id=field>", "<input id=field type=number>", "<textarea id=field></textarea>",
                              "<htmlarea id=field></htmlarea>", "<plaintext id=field></plaintext>"}) {
        menu_page page((menu + field).c_str());
        page.write(u"{Delete}{Backspace}{Ctrl+Delete}{Ctrl+Backspace}{Ctrl+KeyX}");
        EXPECT_EQ(page.chosen(), "") << field;
    }
    menu_page reading((menu + "<article id=field selectable>a letter</article>").c_str());
    reading.write(u"{Delete}");
    EXPECT_EQ(reading.chosen(), "gone ");
}

TEST(PopupMenus, OpenFromButtonsAndRememberWhatWasChosen) {
    menu_page page(
        "<input id=field><button id=more type=menu>More<menu id=m><li id=one>One</li></menu></button>"
        "<button id=s type=selector value=2><menu id=t><li value=1 id=small>Small</li><li value=2>Large</li></menu>"
        "</button>");
    page.click(u"#more");
    EXPECT_EQ(page.open(), "m ");
    EXPECT_EQ(page.find(u"#one")->used_style().list_style_type, html::list_style_type::none) << "no bullets in menus";
    page.click(u"#more");
    EXPECT_EQ(page.open(), "") << "the click that closes it";
    page.fire(u"#more", closing_timer);
    page.click(u"#more");
    EXPECT_EQ(page.open(), "m ");
    page.chosen();
    page.press("Enter");
    EXPECT_EQ(page.chosen(), "one ");
    EXPECT_EQ(page.open(), "");
    EXPECT_EQ(page.focus(), "more");
    page.click(u"#more");
    EXPECT_EQ(page.open(), "m ") << "at once, as no press has closed it";
    page.press("Escape");

    EXPECT_EQ(page.find(u"#s > caption")->get_text_content(), u"Large");
    page.click(u"#s");
    EXPECT_EQ(page.open(), "t ");
    page.notices_heard();
    page.click(u"#small");
    page.view->update();
    EXPECT_EQ(page.value(u"#s"), "1");
    EXPECT_EQ(page.find(u"#s > caption")->get_text_content(), u"Small");
    EXPECT_NE(page.notices_heard().find("change0"), std::string::npos);
}

TEST(PopupMenus, MayBePanelsWithoutAPlaceForTheFocus) {
    menu_page page("<input id=field><button id=more type=menu>More<popup id=panel>text</popup></button>");
    page.click(u"#more");
    EXPECT_EQ(page.open(), "panel ");
    page.press("Escape");
    EXPECT_EQ(page.open(), "");
}

TEST(Popups, OfALetterStayInItsEditor) {
    menu_page page("<htmlarea style='width: 200px; height: 150px'></htmlarea>");
    page.find(u"htmlarea")
        ->set_value(page.view.get(),
                    u"<button type=menu>x<menu id=m style='width: 700px; height: 500px'><li>x</menu></button>");
    page.click(u"button");
    ASSERT_EQ(page.open(), "m ");
    const gool::size size = page.view->popups().shown()[0]->limits->size();
    EXPECT_TRUE(size.width <= 210 && size.height <= 160) << size.width << ", " << size.height;
}

// Such as suggestions below a field.
TEST(Popups, CloseByEscapeBeforeItCancels) {
    for (const char* around : {"form", "section"}) {
        const std::string markup = std::string("<") + around + "><input id=field><button id=no role=cancel-button>No" +
                                   "</button></" + around + "><div id=list style='display: none'>Tea</div>";
        menu_page page(markup.c_str());
        page.view->popups().show(*page.find(u"#list"), page.find(u"#field"));
        ASSERT_EQ(page.open(), "list ");
        page.press("Escape");
        EXPECT_EQ(page.open(), "") << around;
        EXPECT_EQ(page.chosen(), "") << around;
        EXPECT_EQ(page.focus(), "field") << around;
        page.press("Escape");
        EXPECT_EQ(page.chosen(), "no ") << around;
    }
}

TEST(Menus, RunTheirCommands) {
    for (const char* field : {"<input id=field value=12>", "<input id=field type=integer step=1 value=12>",
                              "<htmlarea id=field>12</htmlarea>"}) {
        menu_page page(field);
        const std::string before = page.value(u"#field");
        page.view->on_key(html::event_key::character, '3', 0);
        ASSERT_NE(page.value(u"#field"), before);
        page.mouse(mouse_code::move, page.middle(u"#field"));
        ASSERT_TRUE(html::open_context_menu(*page.view, page.middle(u"#field")));
        page.press("Down Enter");
        EXPECT_EQ(page.value(u"#field"), before) << "the first one takes back what was typed in " << field;
        EXPECT_EQ(page.focus(), "field");
    }
}

TEST(Menus, AskForTheirCommandsWhenTheirKeysArePressed) {
    menu_page page(
        "<input id=field><menu class=bar><li>Edit<menu><li id=back command=back accesskey='^B'>Back</li></menu></li>"
        "</menu><button id=other accesskey='^B'>x</button>");
    int state = html::command_state::disabled;
    page.input_page::listen(u"back").answer = [&](html::event& e) { return e.data = state, true; };
    page.press("Ctrl+B");
    EXPECT_EQ(page.chosen(), "other ");
    state = 0;
    page.press("Ctrl+B");
    EXPECT_EQ(page.chosen(), "back ") << "though it was grey before";
}

TEST(Menus, LeaveTheFocusWhereTheirCommandsPutIt) {
    constexpr const char* markup =
        "<input id=field><input id=next><menu class=bar><li id=edit>Edit<menu><li>Go</li></menu></li></menu>"
        "<button id=more type=menu>More<menu><li>Go</li></menu></button>"
        "<p id=text style='context-menu: selector(#own)'>x</p><menu class=popup id=own><li>Go</li></menu>";
    for (const char16_t* opener : {u"#edit", u"#more", u"#text"}) {
        menu_page page(markup);
        if (opener == std::u16string_view(u"#text")) {
            page.mouse(mouse_code::move, page.middle(opener));
            ASSERT_TRUE(html::open_context_menu(*page.view, page.middle(opener)));
        } else {
            page.click(opener);
        }
        page.view->update();
        ASSERT_EQ(page.view->popups().shown().size(), 1);
        page.input_page::listen(u"click").answer = [&](html::event&) {
            return page.view->set_focus(page.find(u"#next")), false;
        };
        page.press("Down Enter");
        EXPECT_EQ(page.open(), "");
        EXPECT_EQ(page.focus(), "next") << tool::utf8::from_wchars(opener).c_str();
        EXPECT_FALSE(page.find(opener)->has_state(html::element_state::owns_focus));
    }
}

// As when it asks a question: the menus close with the window that they belong to.
TEST(MenuBars, GiveTheFocusBackAfterACommandThatHasClosedThem) {
    menu_page page(bar);
    page.click(u"#edit");
    page.view->update();
    page.input_page::listen(u"click").answer = [&](html::event&) {
        return page.view->popups().close(*page.find(u"#edits")), false;
    };
    page.press("Down Enter");
    page.view->update();
    EXPECT_EQ(page.focus(), "field");
}

TEST(MenuBars, FollowTheArrowsFromRightToLeft) {
    menu_page page(("<html dir=rtl>" + std::string(bar)).c_str());
    page.click(u"#file");
    page.view->update();
    page.press("Down Down Left");
    EXPECT_EQ(page.open(), "files recents ");
    page.press("Right Left");
    EXPECT_EQ(page.open(), "files recents ");
}

TEST(MenuBars, GiveTheirCommandsToTheFieldBefore) {
    menu_page page(
        "<input id=field value=abc><menu class=bar><li id=edit>Edit<menu><li command=edit:selectall>All</li>"
        "<li command=edit:cut>Cut</li></menu></li></menu>");
    page.view->set_focus(page.find(u"#field"));
    for (const char* item : {"Down Enter", "Down Down Enter"}) {
        page.click(u"#edit");
        page.view->update();
        const bool has_selection = item[5] == 'D';
        EXPECT_EQ(page.find(u"[command='edit:cut']")->has_state(html::element_state::disabled), !has_selection);
        page.press(item);
    }
    EXPECT_EQ(page.value(u"#field"), "");
    EXPECT_EQ(page.focus(), "field");
}

TEST(PopupMenus, GiveTheirCommandsToTheFieldBefore) {
    menu_page page(
        "<input id=field value=abc><button id=edit type=menu>Edit<menu class=popup><li command=edit:selectall>All</li>"
        "</menu></button>");
    page.view->set_focus(page.find(u"#field"));
    page.click(u"#edit");
    page.view->update();
    page.press("Enter");
    page.view->set_focus(page.find(u"#field"));
    page.press("Delete");
    EXPECT_EQ(page.value(u"#field"), "");
}

}  // namespace
