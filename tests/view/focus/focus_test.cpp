// Which element has the keys, and how it gets and loses them.
#include "view/focus/focus.h"
#include "tests/view/input/input_page.h"
#include "view/input/key_codes.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace html {
namespace {

constexpr unsigned shift = 0x1, ctrl = 0x40;

// Positive numbers come first, from the lowest, and equal ones in the order of the page: 2 and 4
// have 1, then comes 1, which has 3. After them come 3 and 5, and then the way begins again at 2,
// which makes 241352. Those with tabindex -1, with disabled or with display:none are passed over.
TEST(Focus, FollowsTheTabOrder) {
    tests::input_page page(
        "<b id=1 tabindex=3>a</b><b id=2 tabindex=1>a</b><b id=3>a</b><div id=in><b id=4 tabindex=1>a</b>"
        "<b id=5 tabindex=0>a</b></div><b tabindex=-1>a</b><b tabindex=0 disabled>a</b><b tabindex=0 "
        "style='display:none'>");
    // Element 3 has no tabindex, so it is takes_text that lets the tab key stop there.
    page.listen(u"", u"[id='3']").takes_text = true;  // takes the focus by itself
    auto walk = [&](int steps, unsigned modifiers = 0) {
        std::string way;
        for (int i = 0; i < steps; ++i) {
            page.key(key::tab, modifiers);
            way += tool::utf8::from_wchars(page.view->focus_element()->get_attribute(attr::id)).c_str();
        }
        return way;
    };
    EXPECT_EQ(walk(6), "241352");
    EXPECT_EQ(walk(2, shift), "53");
    // With ctrl the key is not used here, which the false answer tells, and the focus stays on 3,
    // where the two steps back have left it.
    EXPECT_FALSE(page.key(key::tab, ctrl));
    EXPECT_EQ(walk(1, ctrl), "3");
    // Inside the modal root there are just 4 and 5 to go to, so the way goes round between them,
    // whatever stands outside.
    page.view->set_modal_root(page.find(u"#in"));
    EXPECT_EQ(walk(4), "5454") << "the first one had it already";
}

TEST(Focus, GoesToEveryControlThatIsNotDisabled) {
    const char* controls[] = {"input",
                              "input type=integer",
                              "input type=date",
                              "input type=range",
                              "input type=masked mask=##",
                              "textarea",
                              "select",
                              "select size=3",
                              "button",
                              "a href=x",
                              "p selectable",
                              "menu class=bar tabindex=0",
                              "widget type=calendar"};
    for (const std::string control : controls) {
        const std::string markup = "<b id=before tabindex=0>a</b><" + control + " id=a disabled=";
        // The focus may land anywhere but on #before, since some controls hand it on to a part
        // inside them, as a select with an editable caption does.
        const auto is_met_by_tab = [](tests::input_page& page) {
            page.view->set_focus(page.find(u"#before"));
            page.key(key::tab, 0);
            return page.view->focus_element() != page.find(u"#before");
        };
        // The value "false" leaves a control enabled, so the two pages differ in nothing but the
        // value of this attribute.
        tests::input_page on((markup + "false>").c_str()), off((markup + "disabled>").c_str());
        EXPECT_TRUE(is_met_by_tab(on)) << control;
        EXPECT_FALSE(is_met_by_tab(off)) << control;
        // Clears the state itself and does not touch the markup, so the tab key has to go by the
        // state of the moment.
        off.find(u"#a")->clear_state(off.view.get(), element_state::disabled);
        EXPECT_TRUE(is_met_by_tab(off)) << control << ", enabled by a script";
    }
}

TEST(Focus, TellsThoseThatItLeavesAndEnters) {
    tests::input_page page(
        "<div id=out tabindex=0><b id=a tabindex=0>a</b><b id=b tabindex=0><i id=in>b</i></b></div>");
    for (const char16_t* id : {u"#out", u"#a", u"#b"}) page.listen(u"focusin focusout focus blur", id);
    view& v = *page.view;
    element &a = *page.find(u"#a"), &b = *page.find(u"#b");
    v.set_focus(&a);
    // Reading what was heard also empties it, so the next comparison begins with the move from #a.
    page.heard();
    // #in has no tabindex, so the focus goes to #b, the nearest around it that can take it.
    v.set_focus(page.find(u"#in"), focus_cause::next_key);
    // First come focusout and focusin, while the move can still be refused, then blur and focus
    // once it is made. #out hears both of the latter, although the focus stays within it all the
    // time.
    EXPECT_EQ(page.heard(), "focusout#a focusin#b blur#a blur#out focus#b focus#out");
    EXPECT_TRUE(b.has_state(element_state::tab_focus) && b.has_state(element_state::owns_focus));
    EXPECT_FALSE(a.has_state(element_state::focus) || a.has_state(element_state::owns_focus));
    // Asking for #b again, or for #in, which leads to #b, changes nothing and so must tell
    // nothing.
    for (element* again : {&b, page.find(u"#in")}) v.set_focus(again);
    EXPECT_EQ(page.heard(), "") << "it has it";

    // Who is left may refuse.
    page.listen(u"focusout", u"#b").answer = [](event& e) { return e.code_word |= event::default_prevented, true; };
    // The listener prevents the default of focusout, which stops the move before anything has
    // changed: #b keeps the focus.
    v.set_focus(&a);
    EXPECT_EQ(v.focus_element(), &b);
}

// By its ring. A script takes them from "a" to "b".
TEST(Focus, IsSeenByWhoWorksByKeys) {
    // What counts is the last thing that people used before the script moved the focus, not how
    // "a" came to have it. After a click and then the key N the ring is seen on "b", although the
    // mouse had chosen "a"; after the tab key and then a click it is not.
    const struct {
        const char* way;
        std::function<void(tests::input_page&)> to_a;
        bool is_seen;
    } rows[] = {
        {"tab", [](auto& page) { page.key(key::tab); }, true},
        {"mouse", [](auto& page) { page.click({5, 5}); }, false},
        {"mouse, then a key", [](auto& page) { page.click({5, 5}), page.key('N'); }, true},
        {"tab, then the mouse", [](auto& page) { page.key(key::tab), page.click({5, 5}); }, false},
    };
    for (const auto& row : rows) {
        tests::input_page page("<p id=a tabindex=0 style='margin:0'>a</p><p id=b tabindex=0>b</p>");
        view& v = *page.view;
        // The rows begin with an active window in which nothing has the focus, so the first tab
        // leads to "a".
        v.on_activate(true);
        v.set_focus(nullptr);
        row.to_a(page);
        // The cause "code" says nothing about keys or mouse, so the view has to remember which of
        // them was used last.
        v.set_focus(page.find(u"#b"), focus_cause::code);
        EXPECT_EQ(page.find(u"#b")->has_state(element_state::tab_focus), row.is_seen) << row.way;
        // A key pressed once "b" has the focus must not bring a ring that was not there, nor may
        // leaving the window and coming back. The update after each step matters, because the loss
        // of the focus is told there and not in on_activate().
        page.key('N');
        for (const bool is_active : {false, true}) v.on_activate(is_active), v.update();
        EXPECT_EQ(page.find(u"#b")->has_state(element_state::tab_focus), row.is_seen) << row.way << ", in another window";
    }
}

// The focus goes up to #out, the nearest around the input that can take it, and not on to the p
// beside it. With visibility:hidden the input keeps its place in the layout, so looking for a
// missing box would not be enough.
TEST(Focus, LeavesWhatHasNoUseForIt) {
    const char* changes[] = {"display:none", "visibility:hidden"};
    for (const char* change : changes) {
        tests::input_page page("<div id=out tabindex=0><input id=a><p></p></div>");
        page.view->set_focus(page.find(u"#a"));
        page.find(u"#a")->set_attribute(attr::style, tool::utf8::to_wide_string(change), page.view.get());
        page.view->update();
        page.view->update();
        EXPECT_EQ(page.view->focus_element(), page.find(u"#out")) << change;
    }
}

// The tab key goes on from where the focus was.
// A button that is half hidden is still there when the mouse lets go of it.
TEST(Focus, MovesNothingUnderTheMouse) {
    // The first div leaves about 10 of the 300 pixels for the button, so its lower part is out of
    // sight, and the last div gives the page enough height to scroll. Scrolling the focused button
    // into view would take it away from under the mouse.
    tests::input_page page("<div style='height: 290px'>x</div><button>x</button><div style='height: 500px'></div>");
    page.view->on_size({300, 300});
    page.view->update();
    const gool::point at = page.find(u"button")->position_in_view(*page.view) + gool::point{5, 5};
    page.mouse(mouse_code::move, at);
    page.click(at);
    // Four frames, half a second apart, give a smooth scroll that starts late the time to show
    // itself.
    for (int i = 0; i < 4; ++i) page.view->set_frame_time(page.view->frame_time() + 500), page.view->update();
    EXPECT_EQ(page.view->focus_element(), page.find(u"button"));
    EXPECT_EQ(page.find(u"button")->position_in_view(*page.view), at - gool::point(5, 5));
}

TEST(Focus, RemembersThePlaceThatItHasLost) {
    // When the item alone goes or can no longer be used, its neighbours b and d are next. When the
    // whole list is emptied or removed they are gone too, and the way goes on from where the list
    // was, to a or e.
    const struct {
        std::function<void(element&)> change;  // of the list item with the focus
        const char *next, *previous;
    } rows[] = {
        {[](element& e) { e.set_attribute(attr::style, u"display:none", e.view()); }, "d", "b"},
        {[](element& e) { e.remove(false, e.view()); }, "d", "b"},
        {[](element& e) { e.set_attribute(attr::disabled, u"", e.view()); }, "d", "b"},
        {[](element& e) { e.parent()->clear(e.view()); }, "e", "a"},
        {[](element& e) { e.parent()->remove(false, e.view()); }, "e", "a"},
    };
    for (const auto& row : rows) {
        for (const unsigned modifiers : {0u, shift}) {
            tests::input_page page(
                "<p id=a tabindex=0>a</p><ul><li id=b tabindex=0>b<li id=c tabindex=0>c<li id=d tabindex=0>d</ul>"
                "<p id=e tabindex=0>e</p>");
            page.view->set_focus(page.find(u"#c"));
            row.change(*page.find(u"#c"));
            // The view has to find out by itself that the focus has nowhere to stay, and must
            // still know the place when the tab key comes after that.
            for (int i = 0; i < 2; ++i) page.view->update();
            page.key(key::tab, modifiers);
            EXPECT_EQ(tool::utf8::from_wchars(page.view->focus_element()->get_attribute(attr::id)),
                      modifiers ? row.previous : row.next)
                << &row - rows;
        }
    }
}

TEST(Focus, NeverGoesToWhatHandlersHaveTakenAway) {
    for (const char16_t* told : {u"focusout", u"focusin", u"blur", u"focus"}) {
        for (const bool loads : {false, true}) {
            tests::input_page page("<p id=a tabindex=0>a</p><p id=b tabindex=0>b</p>");
            view& v = *page.view;
            // The handles keep both elements alive after they are removed or their page is
            // replaced, so they can still be compared and asked for their state below.
            const tool::handle<element> a = page.find(u"#a"), b = page.find(u"#b");
            v.set_focus(a.get());
            // focusout and blur are heard by #a, which loses the focus, focusin and focus by #b,
            // which gets it. So the change comes at four different moments of the same move.
            const bool is_last = told[0] == u'b' || std::u16string_view(told) == u"focusout";
            page.listen(told, is_last ? u"#a" : u"#b").answer = [&](event&) {
                const std::string_view next = "<p>next</p>";
                if (loads)
                    v.load_markup({reinterpret_cast<const tool::byte*>(next.data()), next.size()}, "next.html");
                else
                    b->remove(false, &v);
                return false;
            };
            v.set_focus(b.get());
            v.update();
            EXPECT_NE(v.focus_element(), b);
            // A new page takes the place of the old one as a whole, so the state of the old #b is
            // looked at just when it was removed by itself.
            EXPECT_TRUE(loads || !b->has_state(element_state::focus));
        }
    }
}

TEST(Focus, StaysInADialog) {
    tests::input_page page("<p id=out tabindex=0>x</p><div id=in style='height:50px'><b id=a tabindex=0>a</b></div>");
    page.listen(u"keydown");
    element *a = page.find(u"#a"), *in = page.find(u"#in");
    page.view->set_modal_root(in);
    page.view->set_focus(a);
    // This point is inside the dialog but beside the short text of "a", so the click meets nothing
    // that takes the focus, and "a" has to keep it. The next line asks for an element outside the
    // dialog, which is refused as well.
    page.click(in->position_in_view(*page.view) + gool::point{200, 40});
    page.view->set_focus(page.find(u"#out"));
    EXPECT_EQ(page.view->focus_element(), a);
    page.view->set_focus(nullptr);
    // With nothing focused the key still has to reach the listener of the page, and the record may
    // hold it a single time.
    page.key('B');
    EXPECT_EQ(page.heard(), "keydown#") << "once";
}

// The field is a plain p: for a label it is enough that the element can take the focus.
TEST(Focus, IsPassedOnByLabels) {
    tests::input_page page(
        "<label id=l for=field style='display:block;height:20px'>Name</label><p id=field tabindex=0>x</p>");
    page.click({5, 5});
    EXPECT_EQ(page.view->focus_element(), page.find(u"#field"));
}

TEST(Focus, GoesIntoAFieldWithSuggestions) {
    tests::input_page page("<label for=s>Name</label><select id=s><caption style='behavior:edit'></caption></select>");
    for (const bool by_mouse : {false, true}) {
        // The select itself does not keep the focus but passes it to its editable caption, whether
        // a script asks for the select or a click on the label leads there.
        by_mouse ? page.click({5, 10}) : page.view->set_focus(page.find(u"#s"));
        EXPECT_EQ(page.view->focus_element(), page.find(u"caption"));
        // Without this the second round would find the caption focused already and prove nothing.
        page.view->set_focus(nullptr);
    }
}

TEST(Focus, ComesBackWithTheWindow) {
    tests::input_page page("<p id=a tabindex=0>a</p><p id=b tabindex=0 autofocus>b</p><menu class=popup><li>c</menu>");
    view& v = *page.view;
    for (const char16_t* id : {u"#a", u"#b"}) page.listen(u"focus blur", id);
    // autofocus has its effect once the window is active, so #b is told now.
    v.on_activate(true);
    EXPECT_EQ(page.heard(), "focus#b");
    v.set_focus(page.find(u"#a"));
    page.heard();
    // No update comes between the two calls, so the loss is not told and there is nothing to take
    // back. With an update in between, as below, #a hears blur, and hears focus when the window
    // returns.
    v.on_activate(false);
    v.on_activate(true);
    v.update();
    EXPECT_EQ(page.heard(), "") << "a popup had the keys for a moment";
    v.on_activate(false);
    v.update();
    EXPECT_EQ(page.heard(), "blur#a");
    // The state is taken from the elements around as well, up to the root.
    EXPECT_FALSE(v.root()->has_state(element_state::owns_focus));
    v.on_activate(true);
    EXPECT_EQ(page.heard(), "focus#a");

    // Others have the keyboard, but for a menu that opens meanwhile.
    v.on_activate(false);
    v.update();
    page.heard();
    // While the window is inactive this is only noted: nothing has the focus and nobody is told.
    // #b gets it at the next activation.
    v.set_focus(page.find(u"#b"));
    EXPECT_FALSE(v.focus_element());
    element& menu = *page.find(u"menu");
    ASSERT_TRUE(v.popups().show(menu, nullptr));
    // A menu that is shown may have the focus even in an inactive window. Closing it tells nothing
    // to #a or #b, and the note about #b has to outlive it.
    v.set_focus(&menu);
    EXPECT_EQ(v.focus_element(), &menu);
    v.popups().close(menu);
    EXPECT_EQ(page.heard(), "");
    v.on_activate(true);
    EXPECT_EQ(page.heard(), "focus#b");

    // The next page finds an active window.
    const std::string_view next = "<p tabindex=0>a</p><p id=c tabindex=0 autofocus>c</p>";
    // No activation follows the load, so the view must remember that it is active and give the
    // focus to the autofocus element by itself.
    v.load_markup({reinterpret_cast<const tool::byte*>(next.data()), next.size()}, "next.html");
    v.update();
    EXPECT_EQ(v.focus_element(), page.find(u"#c"));
    EXPECT_TRUE(v.root()->has_state(element_state::owns_focus));

    const tool::handle<view> window = new view;  // active before it has a page
    window->on_activate(true);
    window->load_markup({reinterpret_cast<const tool::byte*>(next.data()), next.size()}, "next.html");
    window->update();
    EXPECT_EQ(window->focus_element(), window->root()->select_first(u"#c"));
    window->close();
}

}  // namespace
}  // namespace html
