// Windows in elements: those of other programs, and their own.
#include "platform/desktop/hosted_window.h"
#include "dom/document.h"
#include "platform/x11/libraries.h"
#include "tests/platform/page_windows.h"

namespace {

using tests::page_view;

// Puts a window made on a second X connection into an element of a page and checks, from that
// connection's side, that it moves, is cut off and disappears along with the element. A test opens
// a page, attaches the window by its id, changes the page and then waits until the screen agrees,
// since page, server and both connections work in their own time. The second fixture covers
// elements that the engine itself gives a window, which are counted with wing::all_windows and
// judged by pixels on the screen.
class HostedWindow : public tests::page_windows {
protected:
    static constexpr unsigned green = 0x00FF00;
    // Of a program with a connection of its own.
    Window other =
        XCreateSimpleWindow(desktop.user(), DefaultRootWindow(desktop.user()), 700, 500, 50, 50, 0, 0, green);

    // Where it is on the screen; nothing while nobody sees it.
    gool::rect seen_at() {
        // The position in the attributes is relative to whatever parent the window has, so its
        // origin is translated to the root window instead. IsViewable also demands that all
        // ancestors are mapped: a mapped window in a hidden parent counts as unseen.
        XWindowAttributes its;
        XGetWindowAttributes(desktop.user(), other, &its);
        gool::point at;
        Window child;
        XTranslateCoordinates(desktop.user(), other, DefaultRootWindow(desktop.user()), 0, 0, &at.x, &at.y, &child);
        return its.map_state == IsViewable ? gool::rect::at(at, {its.width, its.height}) : gool::rect();
    }
    bool comes_to(gool::rect place) {
        return run_until([&] { return seen_at() == place; });
    }
};

TEST_F(HostedWindow, FollowsItsElement) {
    XMapWindow(desktop.user(), other);
    XFlush(desktop.user());
    const tool::handle<page_view> page = open(
        "<body style='margin: 0'><section><div id=box style='height: 100px; overflow: scroll'><div id=e style='width: "
        "80px; "
        "height: 60px'></div><div style='height: 1000px'></div></div>");
    html::element &e = *page->root()->select_first(u"#e"), &box = *page->root()->select_first(u"#box");
    ASSERT_TRUE(run_until([&] { return !seen_at().is_empty(); }));
    ASSERT_TRUE(xwing::hosted_window::attach(*page, e, other));
    // The element has its corner at 100,100 on the screen and measures 80 by 60, hence 180 and
    // 160. The window gives up its own 50 by 50 for that.
    EXPECT_TRUE(comes_to({100, 100, 180, 160}));

    page->scroll_to(box, {0, 20}, false);
    // Scrolled by 20, the window moves from 100 to 80 and keeps its full height; only what shows
    // of it is cut. Row 139 is its last one, while row 95 lies inside its rectangle but above the
    // box, which begins at 100.
    EXPECT_TRUE(comes_to({100, 80, 180, 140}));
    EXPECT_TRUE(run_until([&] { return color_at(110, 139) == green; }));
    EXPECT_NE(color_at(110, 95), green) << "above the box";
    // 200 is more than the element's height of 60, so nothing of it is left in the box and the
    // window has to be hidden.
    page->scroll_to(box, {0, 200}, false);
    EXPECT_TRUE(comes_to({}));
    page->scroll_to(box, {0, 0}, false);
    EXPECT_TRUE(comes_to({100, 100, 180, 160}));

    html::element& panel = *page->root()->select_first(u"section");
    // Hidden through an ancestor first, and further down by its own style: either way the window
    // must go.
    panel.set_attribute(html::attr::style, u"display: none", page.get());
    EXPECT_TRUE(comes_to({}));
    panel.set_attribute(html::attr::style, u"", page.get());
    EXPECT_TRUE(comes_to({100, 100, 180, 160}));
    e.set_attribute(html::attr::style, u"display: none", page.get());
    EXPECT_TRUE(comes_to({}));
    page->host().close(true);
    // It is still there, and its program's.
    wing::terminate();
    // It was hidden along with the element, so its program has to map it again; that works only if
    // closing the page hasn't destroyed it.
    XMapWindow(desktop.user(), other);
    EXPECT_TRUE(tests::wait_until([&] { return !seen_at().is_empty(); }));
}

// An element that scripts or hosts still hold has no page any more.
TEST_F(HostedWindow, LeavesWithTheWindowAroundIt) {
    // The round trip ensures that the server has created the window before another connection
    // refers to it.
    XSync(desktop.user(), false);
    const tool::handle<html::element> outside = new html::element(html::tag::p);
    {
        const tool::handle<page_view> page = open("<body>");
        ASSERT_TRUE(xwing::hosted_window::attach(*page, *outside, other));
        page->host().close(true);
        wing::terminate();
    }
    // The handle has kept the element and its behavior alive beyond the page, so detaching has to
    // work with a null page.
    ASSERT_NE(outside->find_behavior(" window"), nullptr);
    outside->detach_all_behaviors(nullptr);
    EXPECT_TRUE(tests::wait_until([&] { return seen_at().is_empty(); }));
}

class WindowedElement : public tests::page_windows {};

TEST_F(WindowedElement, IsPaintedAndPressedInAWindowOfItsOwn) {
    constexpr unsigned red = 0xFF0000, blue = 0x0000FF, white = 0xFFFFFF;
    const tool::handle<page_view> page = open(
        "<style>#e { behavior: windowed; width: 80px; height: 60px; background: #F00 } #e.pressed { background: #00F }"
        "</style><body style='margin: 0'><div id=e></div><script>const e = document.getElementById('e');"
        "e.on('mousedown', () => { e.classList.add('pressed') })</script>");
    ASSERT_TRUE(run_until([&] { return wing::all_windows().size() == 2 && color_at(110, 110) == red; }));
    // 185 is just right of the element, which ends at 100 + 80 = 180, so the page's own white must
    // show there.
    EXPECT_TRUE(run_until([&] { return color_at(185, 110) == white; }));
    // The press lands in the inner window, but the script's handler on the element must get it:
    // only the class it adds turns the element blue.
    desktop.click(130, 130);
    EXPECT_TRUE(run_until([&] { return color_at(110, 110) == blue; }));
    page->root()->select_first(u"#e")->remove(true, page.get());
    EXPECT_TRUE(run_until([&] { return wing::all_windows().size() == 1 && color_at(110, 110) == white; }));
}

// It would lie above all that the program shows there.
TEST_F(WindowedElement, IsNoneOfStrangers) {
    constexpr unsigned red = 0xFF0000;
    const std::string his = "<div style='behavior: windowed; height: 60px; background: #F00'></div>";
    const tool::handle<page_view> page =
        open("<body style='margin: 0'><iframe sandbox style='display: block; border: none; height: 60px' srcdoc=\"" +
             his + "\"></iframe><htmlarea style='height: 60px'>" + his + "</htmlarea>");
    EXPECT_TRUE(run_until([&] { return color_at(150, 130) == red && color_at(150, 190) == red; }));
    // Read after both colors have appeared, when the elements are surely laid out: they were
    // painted into the page's only window.
    EXPECT_EQ(wing::all_windows().size(), 1);
}

}  // namespace
