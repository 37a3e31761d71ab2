// Elements that show above their page, beside the element that has opened them.
#include "view/popups/popups.h"
#include "tests/view/input/input_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/placement.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// The parts join in a set order, attachment before vertical before horizontal, and a null pointer
// is left out. A popup placed with at-bottom and at-left but no attachment reads "at-bottom
// at-left", and one with no words at all gives an empty string, as the last row of the table below
// expects.
std::string words(const placed_popup& p) {
    std::string all;
    for (const char16_t* word : {p.attachment, p.vertical, p.horizontal}) {
        // The blank goes in only when a word already stands there, so a missing first part leaves
        // no blank in front.
        if (word) all += (all.empty() ? "" : " ") + std::string(tool::utf8::from_wchars(word).c_str());
    }
    return all;
}

TEST(PopupPlacement, TakesTheSideWithRoom) {
    // Rectangles are left, top, right, bottom. With a popup of 100 by 50, middle has room on both
    // sides, at_bottom has 10 px below it (300 - 290), and at_left has nothing to its left, so the
    // last two force another side or a shift.
    constexpr gool::rect room{0, 0, 400, 300}, middle{100, 100, 180, 120}, at_bottom{100, 270, 180, 290},
        at_left{0, 100, 80, 120};
    enum how { attached, beside };
    // Each row gives the owner's box and the expected corner of the popup. Below middle the top is
    // 120. From at_bottom it turns over to 270 - 50 = 220, but plain below may not turn and is
    // pushed up to 300 - 50 = 250, over its owner. Right to left, the right edges meet instead:
    // 180 - 100 = 80. Centred on middle, the left is 140 - 50 = 90.
    const struct {
        how by;
        int code;
        gool::rect owner;
        bool is_rtl;
        gool::point at;
        const char* told;
    } rows[] = {
        {attached, 9, middle, false, {100, 120}, "bottom-left"},
        {attached, 9, at_bottom, false, {100, 220}, "top-left"},
        {attached, 12, at_left, false, {80, 100}, "right-top"},
        {attached, 8, middle, true, {90, 120}, "bottom-center"},
        {beside, popup_placement::below_or_above, middle, false, {100, 120}, "at-bottom at-left"},
        {beside, popup_placement::below_or_above, middle, true, {80, 120}, "at-bottom at-right"},
        {beside, popup_placement::below_or_above, at_bottom, false, {100, 220}, "at-top at-left"},
        {beside, popup_placement::below, at_bottom, false, {100, 250}, "at-bottom at-left"},
        {beside, popup_placement::after_or_before, middle, true, {0, 100}, "at-top at-left"},
        {beside, popup_placement::before_or_after_middle, at_left, false, {80, 85}, "at-center at-right"},
        {beside, 5, middle, false, {90, 85}, ""},
    };
    for (const auto& row : rows) {
        // The room is the whole area a popup may use, and the code by itself doesn't decide the
        // place: the same code gives different sides for different owners, or when the direction
        // is right to left.
        const popup_space space{row.owner, {100, 50}, room, row.is_rtl};
        const placed_popup placed =
            row.by == attached ? place_attached(space, row.code) : place_beside(space, row.code);
        // The whole box is compared, not just its corner, so a popup that was made smaller to fit
        // would fail here as well.
        EXPECT_EQ(placed.box, gool::rect::at(row.at, space.popup))
            << row.code << ": " << placed.box.left << "," << placed.box.top;
        EXPECT_EQ(words(placed), row.told) << row.code;
    }
}

// The spacer puts #b at 100 to 120 and #field right below it, where the open menu will lie. The
// menu sits in a hidden div and has no box of its own until it is shown. Its border grows from 1
// to 2 px once vpos says at-top, so its size depends on the side it was given.
constexpr const char* menu_page =
    "<style>menu { display: none; margin: 0; padding: 0; border: 1px solid; width: 48px } menu li { height: 20px }"
    "#m[vpos=at-top] { border-width: 2px }</style>"
    "<div style='height:100px'></div><p id=b style='width:60px;height:20px;margin:0'>x</p>"
    "<input id=field style='display:block;width:60px;height:20px;margin:0'>"
    "<div style='display:none'><menu id=m><li id=first tabindex=0>1</li><li><menu id=sub><li>2</li></menu></li>"
    "</menu></div>";

// One opening is followed from start to end: place, attributes, states and events, then a submenu,
// a click elsewhere that closes both, and last the focus going back.
TEST(Popups, OpenBesideTheirOwnerAndGiveTheFocusBack) {
    tests::input_page page(menu_page);
    view& v = *page.view;
    element &button = *page.find(u"#b"), &menu = *page.find(u"#m"), &sub = *page.find(u"#sub");
    // Listening at the page as well as at the menu shows the way an event takes: popupready is
    // heard at #m first and then at the page, whose name in the log is empty.
    page.listen(u"popupready popupdismissing popupdismissed mouseleave");
    page.listen(u"popupready popupdismissing popupdismissed mouseleave", u"#m");
    const std::string before = page.boxes(u"#b, #field");
    v.set_focus(page.find(u"#field"));
    ASSERT_TRUE(v.popups().show(menu, &button));
    // The menu starts at the bottom of #b, 100 + 20 = 120. It is 48 + 2 px wide with its border,
    // and 2 x 20 + 2 = 42 high, and its items begin 1 px further in.
    EXPECT_EQ(page.boxes(u"#m, #m > li"), "0,120 50x42 / 1,121 48x20 / 1,141 48x20");
    // A popup takes no place in the page, so neither its owner nor the field beneath may move.
    EXPECT_EQ(page.boxes(u"#b, #field"), before);
    EXPECT_EQ(menu.get_attribute(attr::id_of_name("vpos")), u"at-bottom");
    EXPECT_TRUE(menu.has_state(element_state::popup) && button.has_state(element_state::owns_popup));
    EXPECT_EQ(page.heard(), "popupready#m popupready#");
    // The button already owns the menu. With the menu as owner of the button the chain of owners
    // would be a ring, so show has to refuse and leave the open menu as it is.
    EXPECT_FALSE(v.popups().show(button, &menu)) << "it holds its own owner";

    // Submenus have the mouse before what lies below them, and close with the menu.
    ASSERT_TRUE(v.popups().show(sub, page.find(u"#m li:last-child"), {.placement = popup_placement::after_or_before}));
    // The item ends at 1 + 48 = 49, which is where the submenu begins, level with the item's top
    // at 141. Its single item makes it 20 + 2 = 22 high.
    EXPECT_EQ(page.boxes(u"#sub"), "49,141 50x22");
    EXPECT_EQ(v.hit_test({60, 150}), sub.first_element());
    v.set_focus(page.find(u"#first"));
    page.mouse(mouse_code::move, {60, 150});
    page.heard();
    // The point is outside both popups. One click has to close the menu and the submenu that hangs
    // on it, and to take owns_popup off the button too.
    page.click({300, 50});
    EXPECT_FALSE(v.popups().find(menu) || v.popups().find(sub) || button.has_state(element_state::owns_popup));
    EXPECT_EQ(page.boxes(u"#m", true), "");
    EXPECT_EQ(v.hit_test({60, 130}), page.find(u"#field")) << "what lay below it";

    // The focus is in the field before the menu opens and moves to an item inside it. Closing
    // takes that item's box away, so the focus must return to where it was and not stay in the
    // closed menu.
    v.set_focus(page.find(u"#field"));
    ASSERT_TRUE(v.popups().show(menu, &button));
    v.set_focus(page.find(u"#first"));
    v.popups().close(menu);
    EXPECT_EQ(v.focus_element(), page.find(u"#field"));
}

// An open list would stay above the rest of the page, and take its clicks. Those that nobody sees until they open may
// lie anywhere.
TEST(Popups, CloseWhenWhatHoldsThemIsHidden) {
    // #one lies in a part that is visible at first, #two in one that was never shown. Hiding #seen
    // must close the first, while the second has to stay open although its parent has no box.
    tests::input_page page(
        "<p id=b>x</p><div id=seen><menu id=one><li>1</menu></div><div style='display:none'><menu "
        "id=two><li>2</menu></div>");
    view& v = *page.view;
    // The order matters for the counts: the first round ends with no popup left, so the 1 at the
    // start of the second round is #two alone.
    for (const char16_t* name : {u"#one", u"#two"}) {
        ASSERT_TRUE(v.popups().show(*page.find(name), page.find(u"#b")));
        v.update();
        EXPECT_EQ(v.popups().shown().size(), 1);
        page.find(u"#seen")->set_attribute(attr::hidden, {}, &v);
        // The popup may take a second update to go, so the count is read after two.
        for (int i = 0; i < 2; ++i) v.update();
        EXPECT_EQ(v.popups().shown().size(), name[1] == u'o' ? 0 : 1);
    }
}

// A list of suggestions below a field, as people press one of them.
TEST(Popups, AreNoPartOfTheControlThatHasOpenedThem) {
    // Each markup has exactly one element with the id o, the owner in its round. Most hold a value
    // or a choice that a stray press could change, which is what the comparison of before and
    // after looks for.
    const char* owners[] = {
        "<input id=o value=one>",
        "<input id=o type=password value=one>",
        "<input id=o type=number value=11>",
        "<input id=o type=date value=2026-12-24>",
        "<input id=o type=time value='11:11'>",
        "<input id=o type=masked mask='##' value=11>",
        "<input id=o type=hslider min=0 max=99 value=11>",
        "<input id=o type=calendar value=2026-12-24>",
        "<input id=o type=checkbox>",
        "<input id=o type=radio>",
        "<button id=o>one</button>",
        "<textarea id=o>one</textarea>",
        "<plaintext id=o>one</plaintext>",
        "<htmlarea id=o><p>one</p></htmlarea>",
        "<terminal id=o columns=9 rows=2></terminal>",
        "<select id=o size=4><option>one</option><option>two</option></select>",
        "<select id=o type=tree><option expanded>one<option>two</option></option></select>",
        "<select id=o><option>one</option><option>two</option></select>",
        "<select id=o editable><option>one</option><option>two</option></select>",
        "<a id=o href=#list>one</a>",
        "<label id=o for=f>one</label>",
        "<details><summary id=o>one</summary>two</details>",
        "<div id=o style='behavior:selectable'>one</div>",
        "<div id=o style='behavior:swipe;height:20px;overflow:auto'>one</div>",
        "<ul id=o style='behavior:expandable-list'><li>one</li><li>two</li></ul>",
        "<menu class=bar id=o><li>one</li></menu>",
        "<table id=o style='behavior:column-resizer'><tr><th>one</th><th>two</th></tr></table>",
        "<scrollbar id=o></scrollbar>",
        "<frameset id=o cols='50,*'><div>one</div><splitter/><div>two</div></frameset>",
    };
    for (const char* owner : owners) {
        // Some controls react to the mouse differently once they have the focus, so each is tried
        // both ways.
        for (const bool has_focus : {false, true}) {
            SCOPED_TRACE(std::string(owner) + (has_focus ? " with the focus" : ""));
            tests::input_page page(std::string(owner) +
                                       "<ul id=list style='display:none;margin:0;padding:0;width:60px'>"
                                       "<li id=item style='height:60px'>one</li></ul><input id=f>",
                                   {400, 500});
            view& v = *page.view;
            element &o = *page.find(u"#o"), &list = *page.find(u"#list");
            if (has_focus) v.set_focus(&o);
            // Not every owner here need accept the focus. What really has it is kept, and the last
            // check applies only if that is the owner.
            const tool::handle<element> focus = v.focus_element();
            // End may itself move a caret, a choice or a slider. It is pressed before the value is
            // read, so its effect is already part of before.
            page.key(key::end);
            tool::value before, after;
            o.get_value(&v, before);
            ASSERT_TRUE(v.popups().show(list, &o));
            // The item is 60 px high and wide, so 20 and 30 px from its corner is well inside it.
            const gool::point at = page.find(u"#item")->position_in_view(v) + gool::point{20, 30};
            page.listen(u"click", u"#item");
            // The list follows the owner in the markup and isn't its child, yet the click must go
            // on from the item to the owner. A change event would show that the control took the
            // press for its own.
            page.listen(u"click change", u"#o");
            page.mouse(mouse_code::move, at);
            page.mouse(mouse_code::down, at, 1);
            // A control that took the press as its own could hold the mouse from here on, and the
            // release would then not reach the item.
            EXPECT_FALSE(v.mouse().capture());
            page.mouse(mouse_code::up, at, 1);
            v.update();
            EXPECT_EQ(page.heard(), "click#item click#o");
            o.get_value(&v, after);
            EXPECT_TRUE(after == before);
            EXPECT_TRUE(v.popups().find(list));
            if (focus == &o) EXPECT_EQ(v.focus_element(), &o);
        }
    }
}

TEST(Popups, FollowTheirOwnerAndTheirContent) {
    // The view is only 190 px high, which leaves 70 px below the button, whose bottom is at 120.
    tests::input_page page(menu_page, {400, 190});
    view& v = *page.view;
    element& menu = *page.find(u"#m");
    menu.find_by_id(u"sub")->remove(false, &v);
    ASSERT_TRUE(v.popups().show(menu, page.find(u"#b")));
    EXPECT_EQ(page.boxes(u"#m"), "0,120 50x42");
    tool::handle<element> item = new element(tag::li);
    menu.append_child(item, &v);
    // Three items make 60 + 2 = 62 px, and 120 + 62 = 182 still fits below.
    EXPECT_EQ(page.boxes(u"#m"), "0,120 50x62");
    item->set_attribute(attr::style, u"height:40px", &v);
    // Now 20 + 20 + 40 + 2 = 82 would end at 202, past 190, so the menu goes above. There the
    // border is 2 px, which makes it 84 high, and 100 - 84 = 16 is its top. The size has to be
    // measured again after the side is chosen, or the menu would overlap its owner by 2 px.
    EXPECT_EQ(page.boxes(u"#m"), "0,16 52x84") << "above, with the border that it has there";
    page.find(u"div")->set_attribute(attr::style, u"height:20px", &v);
    // The owner now spans 20 to 40, so there is room below again. The menu returns to that side
    // and its border to 1 px, 82 high.
    EXPECT_EQ(page.boxes(u"#m"), "0,40 50x82");
}

TEST(Popups, StayAtTheMouseWhileAScriptScrolls) {
    tests::input_page page(
        "<menu id=m style='display:none'><li id=i style='height:20px'>1</menu><menu id=sub "
        "style='display:none'><li>2</menu><div id=list style='width:90px;height:50px;overflow:auto'>"
        "<p id=line style='height:500px'></div>",
        {400, 190});
    view& v = *page.view;
    element &list = *page.find(u"#list"), &menu = *page.find(u"#m"), &sub = *page.find(u"#sub");
    constexpr gool::point at{20, 20};
    // The place is a fixed point, not the owner's box, so scrolling the owner away doesn't make it
    // wrong. The submenu hangs on an item of this menu and stays with it.
    const popup_params at_mouse{.placement = popup_placement::at_pointer, .at = at};
    ASSERT_TRUE(v.popups().show(menu, page.find(u"#line"), at_mouse));
    ASSERT_TRUE(v.popups().show(sub, page.find(u"#i")));
    v.scroll_to(list, {0, 40}, false);
    EXPECT_TRUE(v.popups().find(menu) && v.popups().find(sub));
    // The point is in the list but above the menu. The turn of the wheel is negative and is passed
    // as an unsigned number of 16 bits, 65416.
    page.mouse(mouse_code::wheel, {80, 10}, uint16_t(-120));
    EXPECT_FALSE(v.popups().find(menu) || v.popups().find(sub)) << "people have gone on";

    ASSERT_TRUE(v.popups().show(menu, page.find(u"#line")));
    // The list has been scrolled by 40 or more by now, so going back to the top does move the
    // line, and a popup placed beside it has to close even though a script did it.
    v.scroll_to(list, {}, false);
    EXPECT_FALSE(v.popups().find(menu)) << "its place was beside the line";
}

TEST(Popups, LeaveNothingBehindWhenTheyCantOpen) {
    tests::input_page page(menu_page);
    view& v = *page.view;
    element& menu = *page.find(u"#m");
    // A minimized window has no place beside an element. Show must fail before it marks the menu,
    // so the popup state is checked as well as the result.
    v.set_window_state(view::state::minimized);
    EXPECT_FALSE(v.popups().show(menu, page.find(u"#b")));
    EXPECT_FALSE(menu.has_state(element_state::popup));
    ASSERT_TRUE(v.popups().show(menu, v.root(), {.placement = popup_placement::at_point(7)})) << "that of a tray icon";
    v.popups().close(menu);
    v.set_window_state(view::state::shown);
    ASSERT_TRUE(v.popups().show(menu, page.find(u"#b")));
    // A menu closes first, and its handler takes the next one away, with its owner.
    const tool::handle<element> next = page.find(u"#sub"), owner = page.find(u"#field");
    page.listen(u"popupdismissing").answer = [&](event&) {
        return next->remove(false, &v), owner->remove(false, &v), false;
    };
    // The field is outside the open menu, so that menu is dismissed first and the handler runs in
    // the middle of show. By then both arguments have left the page, and show must look again
    // before it sets any state.
    EXPECT_FALSE(v.popups().show(*next, owner.get()));
    EXPECT_FALSE(next->has_state(element_state::popup) || owner->has_state(element_state::owns_popup));
    ASSERT_TRUE(v.popups().show(menu, page.find(u"#b")));
    // Removing the owner must close what it owns, and the menu must lose its popup state with it.
    page.find(u"#b")->remove(true, &v);
    EXPECT_FALSE(v.popups().find(menu) || menu.has_state(element_state::popup));
}

TEST(Popups, LetElementsFlyAboveTheirPage) {
    tests::input_page page(
        "<div id=a style='width:100px;height:40px' title=x><p id=p style='height:20px;width:50px;margin:0'>x</p>y</div>"
        "<div id=b style='width:200px;height:100px'></div>");
    view& v = *page.view;
    element& p = *page.find(u"#p");
    p.set_attribute(attr::style, u"height:20px;width:50px;margin:0;padding:5px", &v);
    const std::string before = page.boxes(u"#p");
    // With its padding the box is 50 + 10 by 20 + 10. Centred on the point its corner is 120 - 30
    // = 90 and 60 - 15 = 45.
    v.popups().take_off(p, {.at = {120, 60}, .alignment = int(gool::anchor::center)});
    EXPECT_EQ(page.boxes(u"#p"), "90,45 60x30");
    EXPECT_EQ(v.hit_test({120, 60}), &p);
    EXPECT_FALSE(p.has_state(element_state::popup)) << "there is room for it in the view";
    // Unlike an open menu, an element in flight stays where it is when people click elsewhere.
    page.click({300, 200});
    EXPECT_EQ(page.boxes(u"#p"), "90,45 60x30");
    // It is taken off again without landing first, which just moves it. The size is that of the
    // content, 40 by 20 with padding, and the point is the content's corner, so the box begins 5
    // px before it and ends at 415.
    v.popups().take_off(p, {.at = {380, 60}, .size = {30, 10}});
    EXPECT_EQ(page.boxes(u"#p"), "375,55 40x20");
    EXPECT_TRUE(p.has_state(element_state::popup));
    v.popups().land(p);
    EXPECT_EQ(page.boxes(u"#p"), before);
    EXPECT_FALSE(p.has_state(element_state::popup));

    // A weak handle doesn't keep the element alive, so it turns null only if the popups, too, have
    // let go. The reference p must not be used after the unload.
    const tool::weak_handle<element> flying(&p);
    v.popups().take_off(p, {.at = {120, 60}});
    v.unload_document(true);
    EXPECT_FALSE(flying.get()) << "it ends with its page";
}

// What stays in the lines there would be asked for long after it is gone.
TEST(Popups, PartsOfATextLeaveItsLines) {
    const struct {
        const char *what, *line;
    } rows[] = {
        {"a part of the text", "<i id=before>one</i><span id=p>two<b>three</b></span><i id=after>four</i>"},
        {"deeper in it", "<i id=before>one</i><u><span id=p>two<b>three</b></span></u><i id=after>four</i>"},
        {"a box in it",
         "<i id=before>one</i><span id=p class=box>two<b>3</b></span>"
         "<i id=after>four</i>"},
        {"beside blocks", "<div>zero</div><i id=before>one</i><span id=p>two<b>3</b></span><i id=after>four</i>"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        tests::input_page page(
            std::string("<style>.box, #after{display:inline-block}</style><div id=line style='width:300px'>") +
            row.line + "</div>");
        view& v = *page.view;
        element& p = *page.find(u"#p");
        // The two measures are the line with the part in it and the line with the part hidden. A
        // part that is shown above the page must leave the line exactly as the second.
        const std::string with = page.boxes(u"#after, #line");
        p.set_attribute(attr::style, u"display:none", &v);
        const std::string without = page.boxes(u"#after, #line");
        p.remove_attribute(attr::style, &v);
        for (const bool flies : {false, true}) {
            if (flies)
                v.popups().take_off(p, {.at = {100, 150}});
            else
                ASSERT_TRUE(v.popups().show(p, page.find(u"#before")));
            EXPECT_EQ(page.boxes(u"#after, #line"), without);
            // The content changes while the part is away, and then the mouse passes over the line
            // in steps of 10 px. Anything the line still kept of the removed child would be asked
            // for here.
            p.first_element()->remove(true, &v);
            for (int x = 0; x < 200; x += 10) page.mouse(mouse_code::move, {x, 25});
            // The new child takes the place of the removed one, so that the second round has a
            // first element to remove.
            p.append_child(new element(tag::b), &v);
            flies ? v.popups().land(p) : v.popups().close(p);
        }
        // The comparison is with the line without the part, not with the first measure, because
        // the new child is empty and the line is no longer as wide as it was.
        EXPECT_NE(page.boxes(u"#after, #line"), without) << with;
    }
}

}  // namespace
}  // namespace html
