// Windows that OpenGL ES draws, as a graphics card does. Here, the processor plays the card.
#include "graphics/skia/egl_library.h"
#include "graphics/skia/window_context.h"
#include "platform/x11/libraries.h"
#include "tests/platform/page_windows.h"
#include "view/popups/popups.h"

namespace {

constexpr unsigned blue = 0x0000FF, red = 0xFF0000;

class GraphicsCard : public tests::page_windows {
protected:
    GraphicsCard() { xskia::set_default_backend(xskia::backend_kind::open_gl); }
    ~GraphicsCard() override { xskia::set_default_backend(before_); }
    // Runs the loop while it looks, since the windows are painted from there.
    bool turns(int x, int y, unsigned color) {
        return run_until([&] { return color_at(x, y) == color; });
    }

private:
    // Members are initialized before the body of the constructor runs, so this holds the backend
    // from before the change, for the destructor to put back.
    const xskia::backend_kind before_ = xskia::default_backend();
};

// The page lies at 100, 100 and is 300 by 200 pixels large.
TEST_F(GraphicsCard, DrawsWindowsAndPopups) {
    const tool::handle<tests::page_view> view = open(
        "<style>menu { display: none; margin: 0; width: 80px; height: 120px; background: blue; border: none }</style>"
        "<body style='margin: 0; background: red; context-menu: selector(menu)'><menu></menu>");
    // What was asked for may not be what the window got, so the test looks at the window's own
    // backend before it goes on.
    if (view->host().back_end() != xskia::backend_kind::gpu) GTEST_SKIP() << "there is no EGL driver";
    ASSERT_TRUE(turns(110, 290, red));
    // A right click opens the menu of 80 by 120 pixels from 380, 270. The point 450, 350 lies in
    // it but outside the page, which ends at 400, 300, so the popup must have been drawn in a
    // window of its own.
    desktop.click(380, 270, 3);
    EXPECT_TRUE(turns(450, 350, blue));
    desktop.type("Escape");
    view->host().move({}, gool::size{400, 300}, true);
    // With 400 by 300 pixels the page reaches to 500, 400, so this point is in the part that the
    // window has gained.
    EXPECT_TRUE(turns(490, 390, red));
    view->host().close(true);
}

TEST_F(GraphicsCard, LeavesItsWindowsToTheProcessorWhenItGoes) {
    const tool::handle<tests::page_view> view = open("<body style='background: red'>");
    ASSERT_TRUE(turns(110, 290, red));
    xskia::close_window_display();
    // The new color calls for another paint, now without the display. The backend is compared
    // after that paint, when the window has changed over to the processor.
    view->root()->select_first(u"body")->set_attribute(html::attr::style, u"background: blue", view.get());
    EXPECT_TRUE(turns(110, 290, blue));
    EXPECT_EQ(view->host().back_end(), xskia::backend_kind::raster);
    view->host().close(true);
}

// Whose driver would wait for it for ever.
TEST_F(GraphicsCard, TheLoopEndsWhenTheDisplayIsLost) {
    const tool::handle<tests::page_view> view = open("<body style='background: red'>");
    ASSERT_TRUE(turns(110, 290, red));
    view->root()->select_first(u"body")->set_attribute(html::attr::style, u"background: blue", view.get());
    // Any resource of a client names it, so killing by the window's number cuts the whole
    // connection that made it. It comes from the user's connection, which goes on working, and
    // XSync waits until the server has done it.
    XKillClient(desktop.user(), view->host().window()->native());
    XSync(desktop.user(), false);
    // The loop must notice the loss by itself: it returns 0, and the host has no window
    // afterwards.
    EXPECT_EQ(xwing::application::instance().run(), 0);
    EXPECT_FALSE(view->host().window());
}

}  // namespace
