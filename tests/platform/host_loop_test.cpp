// A program of plain Xlib calls, with a window and a loop of its own, shows a page.
#include "api/fenlow.h"
#include "platform/wing/wing.h"
#include "platform/x11/libraries.h"
#include "tests/platform/page_windows.h"

#include <poll.h>

namespace {

class HostLoop : public tests::page_windows {};

TEST_F(HostLoop, ShowsAPageInItsWindow) {
    const api_table& fenlow = *FenlowAPI();
    Display* display = desktop.user();
    const Window own = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 300, 200, 0, 0, 0);
    XMapWindow(display, own);
    // Waits until the server has the window, so that others can use it by its number.
    XSync(display, false);
    const auto window = fenlow_window(own);
    fenlow_bool handled = true;
    // A window that isn't attached gives -1. Message 1 attaches it and gives 0, and it does so
    // once: the second time gives -1 again.
    EXPECT_EQ(fenlow.WindowProcEntry(window, Expose, 0, 0, &handled), -1) << "nobody knows it yet";
    ASSERT_EQ(fenlow.WindowProcEntry(window, 1, 0, 0, &handled), 0);
    EXPECT_EQ(fenlow.WindowProcEntry(window, 1, 0, 0, &handled), -1);
    const std::string_view page =
        "<body tabindex=0 style='margin: 0; height: 200px; background: #0000FF'><script>document.body.on('click', () => { "
        "document.body.style.backgroundColor = '#00FF00' })</script>";
    ASSERT_TRUE(fenlow.FenlowLoadHtml(window, reinterpret_cast<const uint8_t*>(page.data()), uint32_t(page.size()),
                                      u"file:///page"));

    // Its loop sleeps until there is something for it or for the page.
    int rounds = 0;
    // Takes the place of the fixture's function of the same name, because here the host's loop has
    // to drive the page. It gives up after 5 seconds.
    auto run_until = [&](auto&& done) {
        for (const int64_t end = tool::async::clock_ms() + 5000; tool::async::clock_ms() < end; ++rounds) {
            if (done()) return true;
            // The descriptor becomes readable when the engine has something to do. The timeout of
            // 50 ms lets done() be asked again even when nothing happens, and the poll after it
            // does the work that is due.
            pollfd engine{int(fenlow.FenlowExec(FENLOW_DESCRIPTOR, 0, 0)), POLLIN, 0};
            poll(&engine, 1, 50);
            fenlow.FenlowExec(FENLOW_POLL, 0, 0);
        }
        return false;
    };
    // The window manager has put it somewhere.
    gool::point at;
    Window child;
    auto shows = [&](int x, int y, unsigned color) {
        // Asked anew each time, since the window may have been moved since. It also leaves the
        // position in at, which the click below uses.
        XTranslateCoordinates(display, own, DefaultRootWindow(display), 0, 0, &at.x, &at.y, &child);
        return color_at(at.x + x, at.y + y) == color;
    };
    ASSERT_TRUE(run_until([&] { return shows(290, 190, 0x0000FF); }));
    XResizeWindow(display, own, 400, 300);
    XFlush(display);
    // This point was outside the window of 300 by 200, so the page must have followed the new
    // size. It is also below the body's 200 pixels, where the background has to go on.
    EXPECT_TRUE(run_until([&] { return shows(390, 290, 0x0000FF); }));
    // The window has the keyboard for all that lies in it.
    EXPECT_TRUE(run_until([&] {
        fenlow_value answer{};
        // The script has 21 characters. It runs in every round until the native window reports the
        // focus.
        fenlow.FenlowEval(window, u"document.body.focus()", 21, &answer);
        return wing::window_from_native(own)->is_focused();
    }));
    desktop.click(at.x + 50, at.y + 50);
    EXPECT_TRUE(run_until([&] { return shows(390, 290, 0x00FF00); }));
    rounds = 0;
    const int64_t start = tool::async::clock_ms();
    // Nothing changes in this half second, so sleeping 50 ms at a time makes about 10 rounds. An
    // engine that kept its descriptor readable would make far more than 14.
    run_until([&] { return tool::async::clock_ms() > start + 500; });
    EXPECT_LE(rounds, 14) << "it wakes by its own patience of 50 ms only";
    // The engine lets go of the window before Xlib destroys it.
    fenlow.FenlowWindowExec(window, FENLOW_SET_STATE, 0, 1);
    XDestroyWindow(display, own);
}

}  // namespace
