// Where windows lie, and where they return to, whatever the desktop makes of it.
#include "platform/wing/wing.h"
#include "platform/x11/libraries.h"
#include "tests/platform/page_windows.h"

namespace {

using enum html::iwindow::state;

class WindowPlace : public tests::page_windows {
protected:
    // With all that comes late.
    static void set_state(tests::page_view& v, html::iwindow::state wanted) {
        v.host().set_state(wanted);
        tests::pump_for(600);
        EXPECT_EQ(v.get_window_state(), wanted);
    }
};

TEST_F(WindowPlace, ReturnsFromWhateverItWas) {
    constexpr gool::rect normal{100, 100, 400, 300};
    const struct {
        const char *name, *page;
        html::iwindow::state first;
        std::vector<html::iwindow::state> then;
    } rows[] = {
        {"opened maximized", "<body>", maximized, {shown}},
        {"maximized, then on the whole screen", "<body>", shown, {maximized, full_screen, shown}},
        {"of a fixed size", "<html window-resizable=false><body>", shown, {maximized, shown}},
        {"hidden", "<body>", shown, {hidden, shown, hidden, shown}},
    };
    for (const auto& row : rows) {
        const tool::handle<tests::page_view> view = open(row.page, {100, 100}, {.state = row.first});
        tests::pump_for(600);
        if (row.first == maximized) EXPECT_GT(view->host().window()->size().width, 1000) << row.name;
        for (const html::iwindow::state s : row.then) set_state(*view, s);
        EXPECT_EQ(gool::rect::at(view->host().window()->position(), view->host().window()->size()), normal) << row.name;
        view->host().close(true);
    }
}

// As one that the session starts.
TEST(WindowManager, TakesOverWindowsThatWereThereBefore) {
    wing::terminate();
    tests::x11_desktop desktop(false);
    const tool::handle<tests::page_view> view = new tests::page_view;
    constexpr tool::byte page[] = {'<', 'p', '>'};
    ASSERT_TRUE(view->host().open({.url = "file:///page.html", .markup = page}));
    view->host().show();
    EXPECT_EQ(view->host().window()->frame_insets(), gool::insets());
    const tests::child_process manager({"openbox", "--sm-disable"});
    EXPECT_TRUE(tests::wait_until([&] { return view->host().window()->frame_insets().top > 0; }));
    // It had the keyboard, and gets it back.
    EXPECT_TRUE(tests::wait_until([&] {
        Window focused;
        int unused;
        XGetInputFocus(desktop.user(), &focused, &unused);
        return focused == Window(view->host().window()->native());
    }));
    view->host().close(true);
}

TEST(WindowManager, IsAskedAgainForAWindowThatItMissedWhileItWasStarting) {
    wing::terminate();
    tests::x11_desktop desktop(false);
    Display* const manager = desktop.user();
    const Window root = DefaultRootWindow(manager), mark = XCreateSimpleWindow(manager, root, 0, 0, 1, 1, 0, 0, 0);
    const Atom check = XInternAtom(manager, "_NET_SUPPORTING_WM_CHECK", false);
    for (Window w : {root, mark})
        XChangeProperty(manager, w, check, XA_WINDOW, 32, PropModeReplace, reinterpret_cast<const tool::byte*>(&mark), 1);
    XSelectInput(manager, root, SubstructureRedirectMask);
    XSync(manager, false);

    const tool::handle<tests::page_view> view = new tests::page_view;
    constexpr tool::byte page[] = {'<', 'p', '>'};
    ASSERT_TRUE(view->host().open({.url = "file:///page.html", .markup = page}));
    view->host().show();
    int requests = 0;
    XEvent e;
    auto count = [&] { return requests += XCheckTypedEvent(manager, MapRequest, &e); };
    ASSERT_TRUE(tests::wait_until([&] { return count() == 2; }));
    const Atom state = XInternAtom(manager, "WM_STATE", false);
    const unsigned long normal[] = {NormalState, 0};
    XChangeProperty(manager, e.xmaprequest.window, state, state, 32, PropModeReplace,
                    reinterpret_cast<const tool::byte*>(normal), 2);
    XFlush(manager);
    tests::pump_for(1200);
    EXPECT_EQ(count(), 2) << "it has taken care of it";
    view->host().close(true);
}

}  // namespace
