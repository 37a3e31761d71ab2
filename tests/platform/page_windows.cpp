/*
 * Opens pages in real X11 windows and then observes them as a user would, by pixels of the screen
 * and by the keyboard focus that the X server reports. A test calls make() or open() and drives
 * the program's loop itself through run_until(), as nothing moves between those turns. Where the
 * program blocks in a loop of its own, play() does the waiting with posted work instead. Both
 * waits share the limit patience_ms.
 */
#include "tests/platform/page_windows.h"

#include "platform/x11/libraries.h"

namespace tests {

constexpr int patience_ms = 5000;

tool::handle<page_view> page_windows::make(std::string_view markup, gool::point at, html::window_params params) {
    const tool::handle<page_view> view = new page_view;
    params.url = "file:///page.html";
    params.markup = {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()};
    // A width in the parameters means that the caller has placed the window; otherwise position
    // and size are overwritten together.
    if (!params.width) {
        params.x = at.x, params.y = at.y, params.width = 300, params.height = 200;
        params.is_client_area = true;
    }
    EXPECT_TRUE(view->host().open(params));
    return view;
}

tool::handle<page_view> page_windows::open(std::string_view markup, gool::point at, html::window_params params) {
    const tool::handle<page_view> view = make(markup, at, std::move(params));
    view->host().show();
    return view;
}

bool page_windows::run_until(const std::function<bool()>& done) {
    for (const int64_t end = tool::async::clock_ms() + patience_ms; tool::async::clock_ms() < end;) {
        if (done()) return true;
        // The bound of 20 ms lets done() be asked again even when no event comes.
        xwing::application::instance().run_once(tool::async::clock_ms() + 20);
    }
    return false;
}

bool page_windows::has_keyboard(html::view& v) {
    Window focus;
    int unused;
    XGetInputFocus(desktop.user(), &focus, &unused);
    const xwing::window_host* host = xwing::window_host::of(v);
    // Both sides must agree: the program believes that it has the focus, and the server names the
    // same window.
    return host && host->window()->is_focused() && focus == Window(host->window()->native());
}

unsigned page_windows::color_at(int x, int y) {
    // Read from the root window, so whatever lies on top at this place counts, be it a popup or
    // the desktop.
    XImage* pixel = XGetImage(desktop.user(), DefaultRootWindow(desktop.user()), x, y, 1, 1, AllPlanes, ZPixmap);
    const auto color = unsigned(XGetPixel(pixel, 0, 0) & 0xFFFFFF);
    XDestroyImage(pixel);
    return color;
}

void page_windows::play(html::view& v, std::vector<step> steps) {
    if (steps.empty()) return;
    const int64_t end = tool::async::clock_ms() + patience_ms;
    // Asks again and again, by posted work.
    auto ask = [this, &v, steps = std::move(steps), end](auto&& again) -> void {
        if (steps[0].when()) {
            steps[0].then();
            // The remaining steps start with a new time limit of their own.
            return play(v, {steps.begin() + 1, steps.end()});
        }
        // A lambda can't name itself, so it gets itself as an argument and posts a copy.
        if (tool::async::clock_ms() < end) return v.post([again] { again(again); });
        ADD_FAILURE() << steps.size() << " steps are left";
        xwing::application::instance().quit();
    };
    v.post([ask] { ask(ask); });
}

}  // namespace tests
