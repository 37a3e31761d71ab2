// Popups have windows of their own, which may reach beyond that of their page.
#include "api/elements/node_call.h"
#include "dom/document.h"
#include "platform/x11/connection.h"
#include "tests/platform/page_windows.h"
#include "view/popups/popups.h"

namespace {

using tests::page_view;

constexpr unsigned white = 0xFFFFFF, blue = 0x0000FF, yellow = 0xFFFF00;

class PopupWindow : public tests::page_windows {
protected:
    // Waits for the pixel on the screen, as drawing reaches it some time after the program has
    // done its part.
    bool turns(int x, int y, unsigned color) {
        return run_until([&] { return color_at(x, y) == color; });
    }
};

// The page lies at 100, 100 and is 300 by 200 pixels large.
TEST_F(PopupWindow, ShowsTitlesWhereTheMouseRests) {
    const tool::handle<page_view> view = open(
        "<style>popup { background: yellow; border: none; width: 60px; height: 150px }</style><body style='margin: 0'>"
        "<div title=x style='height: 100px'><b>inside</b></div>");
    // The page has to be on the screen before the mouse moves, or its white could not be told from
    // a title that is late.
    ASSERT_TRUE(turns(110, 190, white));
    desktop.move_mouse(110, 105);
    ASSERT_TRUE(turns(112, 131, yellow));
    // The mouse is at 105, so the title starts at 129: 128 still shows the page and 131 the popup.
    // With its height of 150 it reaches to 279, which is why 270 serves as a second probe.
    EXPECT_EQ(color_at(112, 128), white) << "24 pixels below the mouse";
    EXPECT_EQ(color_at(112, 270), yellow);
    // This is 50, 20 in the page, still within the element of 100 pixels height. The wait gives a
    // wrong closing the time to show.
    desktop.move_mouse(150, 120);
    tests::pump_for(100);
    EXPECT_EQ(color_at(112, 270), yellow) << "it is still the same element";
    // This is 150 pixels down the page, below the element with the title.
    desktop.move_mouse(150, 250);
    EXPECT_TRUE(turns(112, 270, white));
    view->host().close(true);
}

TEST_F(PopupWindow, LetsTheMouseGoFromMenuToMenu) {
    const tool::handle<page_view> view = open(
        "<menu class=bar><li id=file>File<menu><li>Open</li><li id=recent>Recent<menu><li "
        "id=one>One</li></menu></li></menu>"
        "</li><li>Edit</li><li>View</li><li>Help</li></menu>");
    // Moves to the middle of the element's box, with 100 added for the place of the page on the
    // screen, and waits until the view sees the mouse there. That also works for items whose menu
    // has a window of its own.
    auto point_at = [&](const char16_t* selector) {
        html::element& item = *view->root()->select_first(selector);
        const gool::rect box = item.get_border_box(*view, html::origin::view);
        desktop.move_mouse(100 + box.left + box.width() / 2, 100 + box.top + box.height() / 2);
        return run_until([&] { return view->hover_element() == &item; });
    };
    const auto opens = [&](int count) { return run_until([&] { return view->popups().shown().size() == count; }); };
    ASSERT_TRUE(turns(110, 190, white) && point_at(u"#file"));
    desktop.press(1, true);
    desktop.press(1, false);
    // The order matters: the click opens the first menu, resting on its item the second, and only
    // then is there an item to reach in it.
    ASSERT_TRUE(opens(1) && point_at(u"#recent") && opens(2) && point_at(u"#one"));
    // Entering the inner menu must not have closed either of the two.
    EXPECT_TRUE(opens(2));
    view->host().close(true);
}

constexpr const char* menu_page =
    "<style>menu { display: none; margin: 0; padding: 0; width: 80px; height: 120px; background: blue }"
    "#round { border-radius: 20px; box-shadow: 0 0 9px black } #styled { context-menu: selector(#m) }</style><body "
    "style='margin: 0'>"
    "<div id=styled style='height: 180px'></div><div id=owner style='height: 20px'></div><menu id=m></menu>"
    "<menu id=round style='popup-attachment: bottom-left'></menu>";

TEST_F(PopupWindow, OpensAMenuThatAnyPressCloses) {
    const tool::handle<page_view> view = open(menu_page);
    ASSERT_TRUE(turns(110, 190, white));
    html::element& menu = *view->root()->select_first(u"#m");
    // Right of the page, which ends at 400, so it is the desktop's color, to compare with once the
    // menu has gone.
    const unsigned behind = color_at(450, 350);
    // The menu opens with its corner at the mouse and is 80 by 120 pixels large, so the probe lies
    // 10 pixels inside its lower right corner.
    auto opens = [&](int x, int y) {
        desktop.click(x, y, 3);
        return turns(x + 70, y + 110, blue) && view->popups().find(menu);
    };
    // At 280, 170 in the page, still on the element with the context menu, which is 180 pixels
    // high. The menu covers 380 to 460 and 270 to 390, mostly outside of the page's window.
    ASSERT_TRUE(opens(380, 270));
    EXPECT_EQ(color_at(381, 271), blue);
    // Five pixels below the end of the menu.
    EXPECT_EQ(color_at(450, 395), behind);
    fenlow_window of_menu = nullptr, of_page = nullptr;
    // The last argument chooses between the window that shows the element itself and that of its
    // page.
    FenlowGetElementHwndImp(api::of_host(&menu), &of_menu, false);
    FenlowGetElementHwndImp(api::of_host(&menu), &of_page, true);
    EXPECT_EQ(of_page, view->get_native_handle());
    EXPECT_TRUE(of_menu && of_menu != of_page);
    // The mouse is the page's there, too.
    desktop.move_mouse(440, 380);
    EXPECT_TRUE(run_until([&] { return view->hover_element() == &menu; }));
    desktop.click(700, 600);  // on the desktop
    EXPECT_TRUE(turns(450, 350, behind));
    EXPECT_FALSE(view->popups().find(menu));
    ASSERT_TRUE(opens(200, 200));
    desktop.click(150, 150);
    // The menu had covered this place within the page, so white means that it is gone.
    EXPECT_TRUE(turns(250, 280, white));
    view->host().close(true);
}

TEST_F(PopupWindow, LeavesTheKeyboardToAWindowThatItsCommandOpens) {
    const tool::handle<page_view> view =
        open("<body style='context-menu: selector(#m)'>x<menu class=popup id=m><li>Open</li></menu>");
    html::element& menu = *view->root()->select_first(u"#m");
    ASSERT_TRUE(run_until([&] { return has_keyboard(*view); }));
    desktop.click(200, 200, 3);
    // The open menu holds the focus, which is what makes its closing delicate: giving the focus
    // back must not pull the keyboard away from the next window.
    ASSERT_TRUE(run_until([&] { return view->focus_element() == &menu; }));
    // It lies to the right of the first page, which ends at 400.
    const tool::handle<page_view> opened = open("<body>y", {500, 100});
    ASSERT_TRUE(run_until([&] { return !view->popups().find(menu); }));
    EXPECT_TRUE(run_until([&] { return has_keyboard(*opened); }));
    view->host().close(true);
    opened->host().close(true);
}

TEST_F(PopupWindow, OpensAboveAtTheEndOfTheScreenAndHasRoundCorners) {
    const tool::handle<page_view> view = open(menu_page, {100, 580});
    ASSERT_TRUE(turns(110, 590, white));
    html::element &menu = *view->root()->select_first(u"#round"), &owner = *view->root()->select_first(u"#owner");
    // The owner is the last 20 pixels of the page, 760 to 780 on the screen. Below it the menu
    // would need to reach 900, so it goes above, from 640 to 760, and its attribute is changed to
    // say so.
    ASSERT_TRUE(view->popups().show(menu, &owner));
    EXPECT_TRUE(turns(140, 700, blue));
    EXPECT_EQ(menu.get_attribute(html::attr::id_of_name("popup-attachment")), u"top-left");
    // One pixel inside the menu's box, but outside of the curve with a radius of 20. At 670 the
    // edge is straight again, so there the color starts at the border.
    EXPECT_EQ(color_at(101, 641), white) << "behind the corner";
    EXPECT_EQ(color_at(101, 670), blue);
    // The menu ends at 180, so this is where its shadow would be.
    EXPECT_EQ(color_at(182, 670), white) << "no shadow without a compositing manager";
    view->popups().close(menu);
    EXPECT_TRUE(turns(140, 700, white));
    // As programs that the server doesn't trust.
    x11::connection::current()->has_shapes = false;
    // Opened anew, because the menu has to be built with the changed flag.
    ASSERT_TRUE(view->popups().show(menu, &owner));
    EXPECT_TRUE(turns(140, 700, blue));
    EXPECT_EQ(color_at(182, 670), white) << "there is no room for the shadow, which would be black";
    view->host().close(true);
}

TEST_F(PopupWindow, IsThatOfAnElementThatFliesOverTheEdge) {
    const tool::handle<page_view> view = open(
        "<body style='margin: 0'><div id=e style='width: 60px; height: 40px; margin: 9px; "
        "border-radius: 9px; background: blue'></div>");
    ASSERT_TRUE(turns(130, 120, blue));
    html::element& e = *view->root()->select_first(u"#e");
    // The place counts from the page, so the element covers 380 to 440 and 200 to 240 on the
    // screen, across the page's right edge at 400.
    view->popups().take_off(e, {.at = {280, 100}});
    EXPECT_TRUE(turns(430, 220, blue)) << "beyond the window";
    // This part lies over the page, and the top edge is straight here, as the curve takes only 9
    // pixels.
    EXPECT_EQ(color_at(390, 201), blue);
    // While it flies, the element is not drawn at its place in the page.
    EXPECT_TRUE(turns(130, 120, white));
    view->popups().take_off(e, {.at = {200, 100}});
    // Now it covers 300 to 360, wholly within the page, so it needs no window of its own and the
    // page draws it.
    EXPECT_TRUE(run_until([&] { return color_at(430, 220) != blue && color_at(320, 220) == blue; }));
    EXPECT_FALSE(view->popups().find(e)->window);
    // Landing puts it back where the layout has it.
    view->popups().land(e);
    EXPECT_TRUE(turns(130, 120, blue));
    view->host().close(true);
}

}  // namespace
