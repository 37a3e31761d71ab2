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
        // The state is read only after the wait, so a late notice from the window manager that
        // overturns it makes the test fail.
        v.host().set_state(wanted);
        tests::pump_for(600);
        EXPECT_EQ(v.get_window_state(), wanted);
    }
};

TEST_F(WindowPlace, ReturnsFromWhateverItWas) {
    // These are edges: 300 by 200 pixels at 100, 100, which is what make() chooses when no width
    // is given.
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
        // Shows that it did start maximized. Its normal place has then never been on the screen
        // and must come from the parameters.
        if (row.first == maximized) EXPECT_GT(view->host().window()->size().width, 1000) << row.name;
        for (const html::iwindow::state s : row.then) set_state(*view, s);
        // After the whole chain, not after each step, so a place wrongly remembered on the way
        // shows up here.
        EXPECT_EQ(gool::rect::at(view->host().window()->position(), view->host().window()->size()), normal) << row.name;
        view->host().close(true);
    }
}

// As one that the session starts.
TEST(WindowManager, TakesOverWindowsThatWereThereBefore) {
    // Ends what earlier tests have left, before another desktop comes up.
    wing::terminate();
    tests::x11_desktop desktop(false);
    const tool::handle<tests::page_view> view = new tests::page_view;
    constexpr tool::byte page[] = {'<', 'p', '>'};
    ASSERT_TRUE(view->host().open({.url = "file:///page.html", .markup = page}));
    view->host().show();
    // Nobody manages windows here yet, so there is no frame. The manager starts only after the
    // window is shown.
    EXPECT_EQ(view->host().window()->frame_insets(), gool::insets());
    const tests::child_process manager({"openbox", "--sm-disable"});
    EXPECT_TRUE(tests::wait_until([&] { return view->host().window()->frame_insets().top > 0; }));
    // It had the keyboard, and gets it back.
    EXPECT_TRUE(tests::wait_until([&] {
        // A manager puts the window into a frame, for which X unmaps it for a moment and takes the
        // focus from it.
        Window focused;
        int unused;
        XGetInputFocus(desktop.user(), &focused, &unused);
        return focused == Window(view->host().window()->native());
    }));
    view->host().close(true);
}

// One that is just starting, and does only what a test has it do.
class StartingManager : public testing::Test {
protected:
    StartingManager() {
        wing::terminate();
        const Window mark = XCreateSimpleWindow(manager, root, 0, 0, 1, 1, 0, 0, 0);
        // By the desktop's convention, a manager shows that it runs with this property on the root
        // window, naming a window that carries the same property naming itself.
        for (Window w : {root, mark}) write(w, "_NET_SUPPORTING_WM_CHECK", XA_WINDOW, {mark});
        // From now on, other programs' requests to map a top-level window don't take effect but
        // come here as MapRequest.
        XSelectInput(manager, root, SubstructureRedirectMask);
        // The view uses another connection, so the server must have handled all this before the
        // view opens its window.
        XSync(manager, false);
        constexpr tool::byte page[] = {'<', 'p', '>'};
        EXPECT_TRUE(view->host().open({.url = "file:///page.html", .markup = page}));
        view->host().show();
    }
    ~StartingManager() override { view->host().close(true); }

    void write(Window w, const char* name, Atom type, std::vector<unsigned long> items) {
        // Xlib takes items of format 32 as an array of long, even where a long has 64 bits.
        XChangeProperty(manager, w, XInternAtom(manager, name, false), type, 32, PropModeReplace,
                        reinterpret_cast<const tool::byte*>(items.data()), int(items.size()));
        // Xlib would otherwise keep the request in its buffer, as nothing here waits for a reply.
        XFlush(manager);
    }
    // A manager sets this property on windows that it has taken over; the zero says that there is
    // no icon window.
    void take_care_of(Window w) { write(w, "WM_STATE", XInternAtom(manager, "WM_STATE", false), {NormalState, 0}); }
    int count_requests() {
        // Takes the waiting requests without blocking. The sum is kept between calls, so it can be
        // polled.
        XEvent e;
        while (XCheckTypedEvent(manager, MapRequest, &e)) ++requests_;
        return requests_;
    }

    tests::x11_desktop desktop{false};
    // The order of these members counts: the display comes from the desktop, and the root window
    // from the display.
    Display* const manager = desktop.user();
    const Window root = DefaultRootWindow(manager);
    const tool::handle<tests::page_view> view = new tests::page_view;

private:
    int requests_ = 0;
};

TEST_F(StartingManager, IsAskedAgainForAWindowThatItHasMissed) {
    // The first request stays unanswered, so a second one means that the program has asked again.
    ASSERT_TRUE(tests::wait_until([&] { return count_requests() == 2; }));
    take_care_of(Window(view->host().window()->native()));
    tests::pump_for(1200);
    // Once the property is there, the count has to stay at two.
    EXPECT_EQ(count_requests(), 2) << "it has taken care of it";
}

TEST_F(StartingManager, MayForgetToGiveTheActiveWindowTheKeys) {
    ASSERT_TRUE(tests::wait_until([&] { return count_requests() == 1; }));
    const auto w = Window(view->host().window()->native());
    take_care_of(w);
    // The manager's own request isn't redirected, so this does show the window.
    XMapWindow(manager, w);
    write(root, "_NET_ACTIVE_WINDOW", XA_WINDOW, {w});
    // The manager names the window as active but doesn't set the focus, so only the program itself
    // can have done it.
    EXPECT_TRUE(tests::wait_until([&] {
        Window focused;
        int unused;
        XGetInputFocus(manager, &focused, &unused);
        return focused == w;
    }));
    EXPECT_TRUE(view->host().window()->is_focused());
}

}  // namespace
