// Pages in windows of their own, on a desktop with a user.
#include "platform/desktop/engine_window.h"
#include "dom/document.h"
#include "platform/x11/libraries.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "tests/platform/x11_desktop.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

using page_view = xwing::view<qjs::xview>;

class EngineWindow : public testing::Test {
protected:
    EngineWindow() { wing::terminate(); }
    ~EngineWindow() override { wing::terminate(); }

    tool::handle<page_view> open(std::string_view markup, gool::point at = {100, 100}) {
        const tool::handle<page_view> view = new page_view;
        EXPECT_TRUE(view->host().open({.state = wing::window_state::hidden, .position = at, .size = {300, 200}}));
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "file:///page.html");
        view->host().show();
        return view;
    }
    bool run_until(const std::function<bool()>& done) {
        for (const int64_t end = tool::async::clock_ms() + 5000; tool::async::clock_ms() < end;) {
            if (done()) return true;
            xwing::application::instance().run_once(tool::async::clock_ms() + 20);
        }
        return false;
    }
    // What the screen shows there: red, green and blue.
    unsigned color_at(int x, int y) {
        XImage* pixel = XGetImage(desktop.user(), DefaultRootWindow(desktop.user()), x, y, 1, 1, AllPlanes, ZPixmap);
        const auto color = unsigned(XGetPixel(pixel, 0, 0) & 0xFFFFFF);
        XDestroyImage(pixel);
        return color;
    }

    tests::x11_desktop desktop;
};

TEST_F(EngineWindow, ShowsAPageThatAnswersToItsUser) {
    const tool::handle<page_view> view = open(
        "<title> Red </title><body style='margin: 0; background: #FF0000'><div id=d style='width: 100px; height: 50px; "
        "background: "
        "#0000FF'></div>"
        "<script>const d = document.querySelector('#d'); d.on('click', () => { d.setAttribute('style', 'width: 100px; "
        "height: 50px; background: #00FF00') "
        "})</script>");
    ASSERT_TRUE(run_until([&] { return color_at(110, 110) == 0x0000FF; })) << std::hex << color_at(110, 110);
    EXPECT_EQ(color_at(250, 250), 0xFF0000u);
    EXPECT_STREQ(view->host().window()->title().c_str(), "Red");
    desktop.click(110, 110);
    EXPECT_TRUE(run_until([&] { return color_at(110, 110) == 0x00FF00; })) << std::hex << color_at(110, 110);
    view->host().window()->set_size({400, 300});
    EXPECT_TRUE(run_until([&] { return color_at(450, 350) == 0xFF0000; }));
    view->host().close(true);
}

// A user at a page of the web: buttons light up, the wheel and keys scroll.
TEST_F(EngineWindow, FollowsMouseWheelAndKeys) {
    const tool::handle<page_view> view =
        open("<link rel=stylesheet href='file://" WEB_SHEETS
             "/dist/css/bootstrap.css'><body style='margin: 0'>"
             "<button class='btn btn-primary' style='width: 100px; height: 50px'></button>"
             "<div id=box tabindex=0 style='height: 100px; width: 200px; overflow: scroll'><div style='height: "
             "1000px'></div></div>");
    auto turns = [&](unsigned color) { return run_until([&] { return color_at(120, 120) == color; }); };
    ASSERT_TRUE(turns(0x0D6EFD)) << std::hex << color_at(120, 120);
    desktop.move_mouse(120, 120);
    EXPECT_TRUE(turns(0x0B5ED7)) << std::hex << color_at(120, 120);
    desktop.press(1, true);
    EXPECT_TRUE(turns(0x0A58CA)) << std::hex << color_at(120, 120);
    desktop.press(1, false);

    html::element& box = *view->root()->select_first(u"#box");
    auto scrolls_to = [&](int y) { return run_until([&] { return html::get_scroll_position(box).y == y; }); };
    desktop.move_mouse(150, 200);
    desktop.press(5, true), desktop.press(5, false);
    EXPECT_TRUE(scrolls_to(15)) << html::get_scroll_position(box).y;
    desktop.click(150, 200);
    EXPECT_TRUE(run_until([&] { return view->focus_element() == &box; })) << view->host().window()->is_focused();
    desktop.type("End");
    EXPECT_TRUE(run_until([&] { return html::get_scroll_position(box).y > 800; })) << html::get_scroll_position(box).y;
    view->host().close(true);
}

TEST_F(EngineWindow, LetsItsUserFillInAForm) {
    const tool::handle<page_view> view =
        open("<body style='margin: 0'><input id=a><input id=b type=password><textarea id=c></textarea>");
    // For a moment, the window manager takes the keys itself.
    ASSERT_TRUE(run_until([&] {
        Window focus;
        int unused;
        XGetInputFocus(desktop.user(), &focus, &unused);
        return view->focus_element() && focus == Window(view->host().window()->native());
    }));
    for (const char* key : {"A", "d", "a", "Tab", "x", "Tab", "o", "n", "e", "Return", "t", "w", "o"})
        desktop.type(key);
    auto value = [&](const char16_t* field) {
        tool::value text;
        view->root()->select_first(field)->get_value(view.get(), text);
        return text.get_string();
    };
    EXPECT_TRUE(run_until([&] { return value(u"#c") == u"one\ntwo"; })) << value(u"#c").length();
    EXPECT_EQ(value(u"#a"), u"ada");
    EXPECT_EQ(value(u"#b"), u"x");
    view->host().close(true);
}

TEST_F(EngineWindow, TheLoopEndsWithTheMainWindowAndTakesOthersAlong) {
    const tool::handle<page_view> main = open("<body>main"), second = open("<body>second", {500, 100});
    second->set_parent_view(main.get());
    ASSERT_TRUE(run_until([&] { return main->get_window_state() == html::view::state::shown; }));
    main->host().window()->request_close();
    EXPECT_EQ(xwing::application::instance().run(), 0);
    EXPECT_FALSE(second->host().window());
}

}  // namespace
