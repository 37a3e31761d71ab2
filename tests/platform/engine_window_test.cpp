// Pages in windows of their own, on a desktop with a user.
#include "platform/desktop/engine_window.h"
#include "dom/document.h"
#include "platform/x11/libraries.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "tests/platform/x11_desktop.h"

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
        "<body style='margin: 0; background: #FF0000'><div id=d style='width: 100px; height: 50px; background: "
        "#0000FF'></div>"
        "<script>const d = document.querySelector('#d'); d.on('click', () => { d.setAttribute('style', 'width: 100px; "
        "height: 50px; background: #00FF00') "
        "})</script>");
    ASSERT_TRUE(run_until([&] { return color_at(110, 110) == 0x0000FF; })) << std::hex << color_at(110, 110);
    EXPECT_EQ(color_at(250, 250), 0xFF0000u);
    desktop.click(110, 110);
    EXPECT_TRUE(run_until([&] { return color_at(110, 110) == 0x00FF00; })) << std::hex << color_at(110, 110);
    view->host().window()->set_size({400, 300});
    EXPECT_TRUE(run_until([&] { return color_at(450, 350) == 0xFF0000; }));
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
