// What the mouse makes a page tell: tooltips and context menus.
#include "tests/view/input/input_page.h"
#include "view/input/mouse.h"
#include "view/input/timers.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Makes the mouse rest without any waiting: it moves the mouse and then calls the idle timer's
// handler itself, so a test gets its tooltip at once.
class resting_page : public tests::input_page {
public:
    using input_page::input_page;
    // The text that shows when the mouse has rested there.
    std::string tooltip_at(gool::point at) {
        mouse(mouse_code::move, at);
        view->mouse().on_timer(input_timer::mouse_idle);
        return tooltip();
    }
    // Reads the popup that was opened last, whatever it is. With a menu open and no tooltip above
    // it, the text is that of the menu, which a later test relies on.
    std::string tooltip() const {
        const auto& shown = view->popups().shown();
        return shown.is_empty() ? "" : tool::utf8::from_wchars(shown.back()->root->get_text_content()).c_str();
    }
};

// The rows are 20 px high, so a mouse at 5, 25, 45 and so on rests in one after the other. The two
// long texts differ in #cut alone: the one that is cut off tells its whole text, the other has
// nothing to add. #over would cover everything, but starts hidden.
constexpr const char* told_page =
    "<style>div, p { margin: 0; height: 20px; width: 50px; white-space: nowrap } popup { padding: 0 }"
    "#cut { overflow: hidden; text-overflow: ellipsis }</style>"
    "<div id=a title=first tooltip=no><b id=in>ab</b></div><div tooltip='<i>se</i>cond'>x</div>"
    "<div titleid=there>x</div><p id=cut>a rather long text</p><p>a rather long text</p>"
    "<div id=asked title=own>x</div><span id=there style='display:none'>third</span>"
    "<nav id=over hidden style='position: absolute; inset: 0'></nav>";

TEST(Tooltips, ShowWhereTheMouseRests) {
    resting_page page(told_page);
    const struct {
        int y;
        const char* text;
    } rows[] = {{5, "first"}, {25, "second"}, {45, "third"}, {65, "a rather long text"}, {85, ""}, {105, "own"}};
    // The first row has both a title and a tooltip attribute, and the title is told, even though
    // the mouse is over the b inside. Markup in a tooltip attribute is read as markup, so its tags
    // aren't part of the text.
    for (const auto& row : rows) EXPECT_EQ(page.tooltip_at({5, row.y}), row.text) << row.y;

    // It stays while the mouse moves on in the element, and lets it through.
    page.tooltip_at({5, 5});
    const popup& shown = *page.view->popups().shown()[0];
    EXPECT_EQ(shown.owner.get(), page.find(u"#a"));
    // The tooltip begins at the mouse's x and 24 px below it, 5 + 24 = 29.
    EXPECT_EQ(shown.root->get_border_box(*page.view, origin::view).origin(), (gool::point{5, 29}));
    EXPECT_EQ(page.tooltip_at({10, 5}), "first");
    EXPECT_EQ(page.view->popups().shown().size(), 1);
    // The point is inside the tooltip, which begins at 5,29, but also in the second row. The row
    // has to be what is hovered, and having left the first element closes its tooltip.
    page.mouse(mouse_code::move, {8, 32});
    EXPECT_EQ(page.view->hover_element(), page.find(u"div[tooltip]:nth-of-type(2)"));
    EXPECT_EQ(page.tooltip(), "");

    // Who has clicked the element doesn't want to be told about it, until the mouse comes back.
    page.click({5, 5});
    // The mouse is still in the clicked element. It takes a visit to another one, as in the next
    // step, before the first tells its text again.
    EXPECT_EQ(page.tooltip_at({10, 5}), "");
    EXPECT_EQ(page.tooltip_at({5, 25}), "second");
    EXPECT_EQ(page.tooltip_at({5, 5}), "first");

    // Who is asked may say something else, or nothing at all.
    tests::listener& asked = page.listen(u"tooltiprequest", u"#asked");
    gool::point place;
    // The handler gets the mouse's place in the view and puts its own text in the event. Returning
    // true makes that count instead of the title.
    asked.answer = [&](event& e) { return place = e.view_position(), e.data = u"other", true; };
    EXPECT_EQ(page.tooltip_at({5, 105}), "other");
    EXPECT_EQ(place, (gool::point{5, 105}));
    // The mouse leaves first, so that the next rest asks again and doesn't find the tooltip that
    // is still open.
    page.mouse(mouse_code::leave, {});
    // True without any text means that nothing is to be shown, so the element's own title must not
    // come up.
    asked.answer = [](event&) { return true; };
    EXPECT_EQ(page.tooltip_at({6, 105}), "");
}

// The mouse rests all the while.
TEST(Tooltips, GoWithWhatTheyTellAbout) {
    // Once the told element gets covered, once it is hidden itself. No mouse event follows in
    // either case, so the update alone has to notice that the element is no longer under the
    // mouse.
    for (const bool is_covered : {true, false}) {
        resting_page page(told_page);
        EXPECT_EQ(page.tooltip_at({5, 5}), "first");
        if (is_covered)
            page.find(u"#over")->remove_attribute(attr::hidden, page.view.get());
        else
            page.find(u"#a")->set_attribute(attr::hidden, {}, page.view.get());
        page.view->update();
        EXPECT_EQ(page.tooltip(), "") << is_covered;
    }
}

TEST(Tooltips, LeaveOpenMenusAlone) {
    resting_page page(
        "<style>div, p { margin: 0; height: 20px; width: 50px; white-space: nowrap } menu { padding: 0; margin: 0 }"
        "p { overflow: hidden; text-overflow: ellipsis }</style><div id=at><p>a rather long text</p></div>"
        "<div title=other>x</div><menu class=popup id=m><li title=inside>Copy</li></menu>");
    // A tooltip is open when the menu comes, and it must not stay or come back beside it.
    ASSERT_EQ(page.tooltip_at({5, 5}), "a rather long text");
    element& menu = *page.find(u"#m");
    ASSERT_TRUE(
        page.view->popups().show(menu, page.find(u"#at"), {.placement = popup_placement::at_pointer, .at = {80, 5}}));
    const gool::rect item = page.find(u"li")->get_border_box(*page.view, origin::view);
    // The menu's own text, read as the last popup, means that no tooltip is above it. Resting on
    // the owner or on another element with a title must leave it so.
    const std::string copy = "Copy";
    EXPECT_EQ(page.tooltip_at({6, 5}), copy);
    EXPECT_EQ(page.tooltip_at({6, 25}), copy);
    // Items of the open menu may still tell theirs.
    EXPECT_EQ(page.tooltip_at({item.left + 5, item.top + 5}), "inside");
    page.view->popups().close(menu);
    EXPECT_EQ(page.tooltip_at({5, 25}), "other");
}

// Theirs would lie above the page around them, as large as they like.
TEST(Tooltips, OfStrangersAreTextsOfTheFrame) {
    // The text goes into a srcdoc in double quotes, so it may use single quotes only. Its own
    // style asks for popups 500 px wide, which the frame's tooltip must not follow.
    const std::string text =
        "<style>div { height: 20px } popup { width: 500px }</style><div title=first>x</div><div "
        "tooltip='<i>second</i>'>x</div><div titleid=there>x</div><p id=there>third</p>";
    for (const std::string& around : {"<iframe sandbox srcdoc=\"<body style='margin: 0'>" + text + "\"></iframe>",
                                      "<htmlarea>" + text + "</htmlarea>"}) {
        resting_page page("<style>iframe, htmlarea { display: block; border: none; padding: 0 }</style><body "
                          "style='margin: 0'>" + around);
        page.view->update();
        EXPECT_EQ(page.tooltip_at({5, 5}), "first");
        const popup& shown = *page.view->popups().shown()[0];
        // The tooltip belongs to the frame element in the outer page, not to the div inside that
        // has the title.
        EXPECT_EQ(shown.owner.get(), page.find(u"iframe, htmlarea"));
        // A width below 100 shows that the inner page's rule for popups has no effect on it.
        EXPECT_LT(shown.root->get_border_box(*page.view, origin::view).width(), 100);
        // Plain titles are told, but neither markup nor an element named by titleid. Joined, the
        // two are empty only if both are.
        EXPECT_EQ(page.tooltip_at({5, 25}) + page.tooltip_at({5, 45}), "");
    }
}

// #at spans 0 to 40, #styled 40 to 60 and #none 60 to 80, which is how the points below choose
// their element.
constexpr const char* menu_page =
    "<style>menu { display: none; margin: 0; padding: 0; width: 50px } li { height: 20px }"
    "#styled { context-menu: selector(#m) } #none { context-menu: none }</style>"
    "<div id=at style='height:40px'><b>x</b></div><div id=styled style='height:20px'>x</div>"
    "<div id=none style='height:20px'>x</div><menu id=m tabindex=0><li command=a>a</li><li command=b>b</li></menu>";

TEST(ContextMenu, OpensWhereThePageHasOne) {
    tests::input_page page(menu_page);
    view& v = *page.view;
    element& menu = *page.find(u"#m");
    // The mouse moves there first, so that the view knows the element under it when the menu is
    // asked for.
    auto open = [&](gool::point at) {
        page.mouse(mouse_code::move, at);
        return open_context_menu(v, at);
    };
    EXPECT_FALSE(open({5, 5}));
    tests::listener& handler = page.listen(u"contextmenu", u"#at");
    // The handler names the menu through from and returns true. The cast needs a contextmenu event
    // to be an event_behavior.
    handler.answer = [&](event& e) { return static_cast<event_behavior&>(e).from = &menu, true; };
    tests::listener& commands = page.listen(u"a b", u"#at");
    // As the menu opens, its items' commands are put to the owner. Both get the same data, but
    // only b is answered with true, so b alone ends up disabled and checked and a stays as it was.
    commands.answer = [](event& e) {
        auto& query = static_cast<event_command&>(e);
        return query.data = 3, query.command == u"b";
    };
    ASSERT_TRUE(open({5, 5}));
    EXPECT_EQ(page.boxes(u"#m"), "5,5 50x40");
    // The owner is the element that was clicked, not the one that holds the menu in the markup,
    // since the commands have to reach it.
    EXPECT_EQ(v.popups().owner_of(menu), page.find(u"#at"));
    EXPECT_EQ(v.focus_element(), &menu);
    element &a = *page.find(u"[command=a]"), &b = *page.find(u"[command=b]");
    EXPECT_TRUE(b.has_state(element_state::disabled) && b.has_state(element_state::checked));
    EXPECT_FALSE(a.has_state(element_state::disabled) || a.has_state(element_state::checked));
    page.click({300, 200});

    // Styles name menus, too; by the keyboard they open below what has the focus.
    ASSERT_TRUE(open({9, 50}));
    EXPECT_EQ(page.boxes(u"#m"), "9,50 50x40");
    v.popups().close(menu);
    // Who listens there is asked first.
    tests::listener& refuses = page.listen(u"contextmenu", u"#styled");
    // Preventing the default is enough to keep the menu closed, even though the handler returns
    // false. Without that flag, false lets the style's menu open, as the keyboard case at the end
    // shows.
    refuses.answer = [](event& e) { return e.code_word |= event::default_prevented, false; };
    EXPECT_FALSE(open({9, 50}));
    refuses.answer = [](event&) { return false; };
    // This point is in #none, whose style turns the menu off.
    EXPECT_FALSE(open({5, 70}));
    page.find(u"#styled")->set_attribute(attr::tabindex, u"0", &v);
    v.set_focus(page.find(u"#styled"));
    // No point is given, so the menu goes below the focused element: #styled ends at 60 and begins
    // at 0. It needs the tabindex to take the focus.
    ASSERT_TRUE(open_context_menu(v, {}));
    EXPECT_EQ(page.boxes(u"#m"), "0,60 50x40");
}

}  // namespace
}  // namespace html
