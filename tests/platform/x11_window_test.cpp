// Windows on a real desktop, with a user at mouse and keyboard.
#include "foundation/dispatch.h"
#include "platform/wing/keys.h"
#include "platform/wing/library_state.h"
#include "platform/x11/connection.h"
#include "tests/platform/event_log.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

namespace wing {
namespace {

using tests::wait_until;

// Checks the engine's windows against a real server and window manager. The desktop is shared by
// all tests of the suite, as starting it takes long, while each test gets a new window and log.
// Input comes from the desktop's user, the engine reports it as lines in the log, and place_of()
// asks the server for the result over the user's connection.
class X11Window : public testing::Test {
protected:
    static void SetUpTestSuite() {
        terminate();
        desktop = std::make_unique<tests::x11_desktop>();
    }
    static void TearDownTestSuite() { desktop = nullptr; }

    void SetUp() override {
        window = open({.position = gool::point{200, 150}, .size = {400, 300}});
        ASSERT_TRUE(window);
        ASSERT_EQ(platform(), platform_id::x11);
        // The first "refresh" shows that the window is on the screen. The events that still follow
        // get 50 ms, and then the log is emptied, so that a test sees just what it causes itself.
        ASSERT_TRUE(wait_until([&] { return log->text.find("refresh") != log->text.npos; })) << log->text;
        tests::pump_for(50);
        log->take();
    }
    void TearDown() override {
        // The window is released before the connection that it belongs to is closed.
        window = nullptr;
        terminate();
    }

    tool::handle<wing::window> open(const window_hints& hints) { return open_window(hints, *log); }
    bool wait_for(const std::string& line) {
        return wait_until([&] { return log->contains(line); });
    }
    // As another program sees it.
    gool::rect place_of(const wing::window& w) {
        int x = 0, y = 0;
        unsigned width = 0, height = 0, border, depth;
        Window root, child;
        XGetGeometry(desktop->user(), w.drawable(), &root, &x, &y, &width, &height, &border, &depth);
        // XGetGeometry gives a position relative to the parent, which is the window manager's
        // frame for a decorated window. Translating the point 0,0 to the root window gives the
        // place on the screen, without the frame.
        XTranslateCoordinates(desktop->user(), w.drawable(), root, 0, 0, &x, &y, &child);
        return gool::rect::at({x, y}, {int(width), int(height)});
    }

    // Must outlive every window of the suite, so it is dropped in TearDownTestSuite() and not
    // between tests.
    static inline std::unique_ptr<tests::x11_desktop> desktop;
    tool::handle<tests::event_log> log = new tests::event_log;
    tool::handle<wing::window> window;
};

TEST_F(X11Window, LiesWhereItWasAskedToAndReportsEverything) {
    // A rectangle is left, top, right, bottom: 400x300 at 200,150 ends at 600,450.
    EXPECT_EQ(place_of(*window), (gool::rect{200, 150, 600, 450}));
    EXPECT_EQ(window->position(), (gool::point{200, 150}));
    // A caption on top shows that the window manager has put its frame around the window.
    EXPECT_GT(window->frame_insets().top, 0);

    desktop->click(250, 200);
    ASSERT_TRUE(wait_for("button 0 up 0x0"));
    // 250,200 on the screen is 50,50 in the window. The whole log is compared, so an extra event
    // would fail as well. X11's button 1 is reported as 0, button 3 as 1, and button 5 as a scroll
    // by -1.
    EXPECT_EQ(log->take(), "entered\ncursor 50,50\nbutton 0 down 0x0\nbutton 0 up 0x0\n");
    desktop->click(251, 200, 3);
    desktop->click(251, 200, 5);
    ASSERT_TRUE(wait_for("scroll 0,-1"));
    EXPECT_TRUE(log->contains("button 1 up 0x0\ncontext menu 51,50"));

    window->set_size({500, 200});
    window->set_position({300, 250});
    EXPECT_TRUE(wait_until([&] { return place_of(*window) == gool::rect{300, 250, 800, 450}; }));
    // The server may know the new place before the engine has read the events about it.
    tests::pump_for(100);
    EXPECT_EQ(window->position(), (gool::point{300, 250}));

    // The close button lies at the right end of the caption.
    const gool::rect outer = window->rectangle();
    // Aims 12 pixels from the right edge of the frame, at half the height of the caption.
    desktop->click(outer.right - 12, outer.top + window->frame_insets().top / 2);
    // Closing is a question to the owner. The log doesn't act on it, so the window has to remain
    // where it is.
    EXPECT_TRUE(wait_for("close 0"));
    tests::pump_for(50);
    EXPECT_EQ(place_of(*window), (gool::rect{300, 250, 800, 450})) << "it stays";
}

TEST_F(X11Window, HeldKeysRepeatAndAreReleasedOnce) {
    desktop->key("a", true);
    ASSERT_TRUE(wait_for("key 65 repeat 0x0"));
    desktop->key("a", false);
    ASSERT_TRUE(wait_for("key 65 release 0x0"));
    tests::pump_for(100);
    std::string text = log->take();
    // The first and last match coincide if there is at most one. X11 can report a held key as
    // pairs of release and press; these must arrive as repeats, with a single press at the
    // beginning and a single release at the end.
    EXPECT_EQ(text.find("key 65 press"), text.rfind("key 65 press"));
    EXPECT_EQ(text.find("release"), text.rfind("release"));

    // The user looks at the list of windows and comes back: nobody tells us that Alt is up.
    desktop->key("Alt_L", true);
    desktop->type("Tab");
    tests::pump_for(100);
    desktop->key("Alt_L", false);
    ASSERT_TRUE(wait_until([&] { return !is_key_down(keys::left_alt); }));
    tests::pump_for(100);
    // Goes through all the keys, so that Tab or any other key left down by the switch is found
    // too.
    for (int key = keys::space; key < keys::count; ++key) EXPECT_FALSE(is_key_down(key)) << key;
    EXPECT_TRUE(window->is_focused());
}

TEST_F(X11Window, ReleasesWhatIsDownWhenItLosesTheFocus) {
    desktop->move_mouse(300, 300);
    desktop->key("Shift_L", true);
    desktop->press(1, true);
    ASSERT_TRUE(wait_for("button 0 down 0x1"));
    log->take();
    tool::handle<tests::event_log> other = new tests::event_log;
    // The new window takes the focus while Shift and the left button are still held on the first.
    tool::handle<wing::window> above = open_window({.size = {100, 100}}, *other);
    tests::pump_for(100);
    desktop->press(1, false);
    desktop->key("Shift_L", false);
    tests::pump_for(100);
    // Focus is lost first, then come the releases that the engine makes up. Shift (340) goes
    // before the button, which is why the button's modifiers are 0x0 and not 0x1. The real
    // releases came later and must not show up a second time.
    EXPECT_EQ(log->take(), "focus lost\nkey 340 release 0x0\nbutton 0 up 0x0\nactivation 0\n");
    EXPECT_TRUE(above->is_focused());
}

TEST_F(X11Window, HoldsADisabledCursor) {
    desktop->move_mouse(250, 200);
    ASSERT_TRUE(wait_for("cursor 50,50"));
    // Once with ordinary pointer events and once with raw motion; both must give the same
    // distances.
    for (bool raw : {false, true}) {
        window->set_raw_mouse_motion(raw);
        window->set_cursor_mode(cursor_mode::disabled);
        tests::pump_for(50);
        const double before = window->cursor_position().x;
        for (int i = 0; i < 10; ++i) {
            desktop->push_mouse(100, 0);
            tests::pump_for(20);
        }
        // A step may be lost while the pointer is put back; none counts twice.
        EXPECT_TRUE(wait_until([&] { return window->cursor_position().x - before >= 700; })) << raw;
        EXPECT_LE(window->cursor_position().x - before, 1000) << raw;
        window->set_cursor_mode(cursor_mode::normal);
        // Back in normal mode, the cursor is at the place where it was when it was disabled.
        EXPECT_TRUE(wait_until([&] { return window->cursor_position().x == 50; }));
    }
}

// As many remote displays.
TEST_F(X11Window, GoesOnWithoutXInput2AndXkb) {
    // Starts the engine anew, because the fields have to be changed after connecting and before
    // the window opens.
    terminate();
    ASSERT_TRUE(init());
    x11::connection::current()->knows_xinput = true;
    x11::connection::current()->xkb_events = 0;
    // Puts the pointer outside the window's coming place, so that the click below reports
    // "entered" first.
    desktop->move_mouse(0, 0);
    log->take();
    window = open({.position = gool::point{200, 150}, .size = {400, 300}});
    ASSERT_TRUE(wait_until([&] { return log->text.find("refresh") != log->text.npos; }));
    tests::pump_for(50);
    log->take();
    desktop->click(250, 200);
    ASSERT_TRUE(wait_for("button 0 up 0x0"));
    EXPECT_EQ(log->take(), "entered\ncursor 50,50\nbutton 0 down 0x0\nbutton 0 up 0x0\n");
    desktop->click(250, 200, 5);
    EXPECT_TRUE(wait_for("scroll 0,-1"));
    desktop->key("Shift_L", true);
    desktop->type("a");
    desktop->key("Shift_L", false);
    ASSERT_TRUE(wait_for("key 340 release 0x0"));
    // Without these events the Shift state must still reach the key as modifier 0x1, and the text
    // as a capital letter.
    EXPECT_TRUE(log->contains("key 65 press 0x1"));
    EXPECT_TRUE(log->contains("character A"));
    open({.size = {100, 100}});
    EXPECT_TRUE(wait_for("focus lost"));
}

TEST_F(X11Window, SleepsWhileNothingHappens) {
    tests::pump_for(600);  // until the desktop's time for answers is over
    log->take();
    const int64_t start = tool::async::clock_ms();
    // A single call to pump(), not pump_for(): that one would loop and hide an early return.
    // Waking up for anything before the 500 ms are over fails the test.
    pump(start + 500);
    EXPECT_GE(tool::async::clock_ms() - start, 500);
    EXPECT_EQ(log->take(), "");
}

TEST_F(X11Window, FillsTheWindowOfAnotherProgram) {
    Display* theirs = desktop->user();
    const Window host = XCreateSimpleWindow(theirs, DefaultRootWindow(theirs), 0, 0, 200, 100, 0, 0, 0);
    XMapWindow(theirs, host);
    // Requests of two connections have no fixed order. The server must know the window before the
    // engine adopts it over its own connection.
    XSync(theirs, false);
    tool::handle<tests::event_log> inside = new tests::event_log;
    tool::handle<wing::window> adopted = adopt_window(host, *inside);
    ASSERT_TRUE(adopted);
    EXPECT_EQ(adopted->native(), host);
    EXPECT_EQ(window_from_native(host), adopted.get());
    ASSERT_TRUE(wait_until([&] { return inside->text.find("refresh") != inside->text.npos; }));
    XResizeWindow(theirs, host, 300, 120);
    XFlush(theirs);
    EXPECT_TRUE(wait_until([&] { return inside->contains("size 300x120"); }));

    const gool::rect place = place_of(*adopted);
    // 290,110 lies inside the new size of 300x120 but outside the old one of 200x100, so the click
    // also shows that the larger area receives input.
    desktop->click(place.left + 290, place.top + 110);
    ASSERT_TRUE(wait_until([&] { return inside->contains("button 0 up 0x0"); }));
    EXPECT_TRUE(inside->contains("cursor 290,110"));
    desktop->type("x");
    EXPECT_TRUE(wait_until([&] { return inside->contains("character x"); })) << inside->text;
    // The owner destroys the window under the engine, which must report this and go on.
    XDestroyWindow(theirs, host);
    XFlush(theirs);
    EXPECT_TRUE(wait_until([&] { return inside->contains("detached"); }));
}

// The start asks all at once, and in other words.
TEST_F(X11Window, FindsTheSameMonitorsAtTheStartAndLater) {
    // Two logical monitors on one screen: 640 pixels wide at 0, and 600 wide at 680, which ends at
    // 1280. The star makes the right one primary, and so the first in the list. Its quotes keep
    // the shell from expanding it.
    ASSERT_EQ(std::system("xrandr --setmonitor left 640/160x800/200+0+0 screen"
                          " --setmonitor '*right' 600/150x800/200+680+0 none >/dev/null"),
              0);
    // Ends the connection, so that get_monitors() takes the path of a fresh start.
    terminate();
    const tool::array<tool::handle<monitor>> first = get_monitors();
    ASSERT_EQ(first.size(), 2);
    EXPECT_EQ(first[0]->name(), "right");
    EXPECT_TRUE(get_platform_table()->has_frames());
    const auto describe = [](const monitor& m) { return std::tuple(m.rectangle, m.work_area, m.millimeters); };
    // A copy of the values, because the refresh may change the monitor object itself.
    const auto before = describe(*first[0]);
    EXPECT_EQ(std::get<0>(before), (gool::rect{680, 0, 1280, 800}));
    EXPECT_EQ(std::get<2>(before), (gool::size{150, 200}));
    refresh_monitors();
    // The refresh must find the same monitors in the same order, and not replace them.
    EXPECT_EQ(get_monitors(), first);
    EXPECT_EQ(describe(*first[0]), before);
    // The display is shared with the tests that follow, so the monitors have to go.
    ASSERT_EQ(std::system("xrandr --delmonitor left --delmonitor right"), 0);
}

TEST_F(X11Window, LeavesAMonitorThatGoes) {
    ASSERT_EQ(std::system("xrandr --setmonitor left 640/160x800/200+0+0 screen"
                          " --setmonitor right 640/160x800/200+640+0 none >/dev/null"),
              0);
    // xrandr has ended by now, but the engine learns of the new monitors through events that it
    // still has to handle.
    ASSERT_TRUE(wait_until([] { return get_monitors().size() == 2; }));
    EXPECT_EQ(get_monitors()[1]->rectangle, (gool::rect{640, 0, 1280, 800}));
    window->set_monitor(get_monitors()[1].get());
    EXPECT_TRUE(wait_until([&] { return place_of(*window) == gool::rect{640, 0, 1280, 800}; }));
    // Lets late answers of the window manager pass, so that the state and the log show what the
    // removal alone brings about.
    tests::pump_for(600);
    EXPECT_EQ(window->state(), window_state::full_screen);
    log->take();
    ASSERT_EQ(std::system("xrandr --delmonitor right"), 0);
    EXPECT_TRUE(wait_for("state 2"));
    // The window manager first gives it back the place that it had before, and then the one that we ask for.
    tests::pump_for(200);
    // The window keeps the 640x800 pixels that it had in full screen: 641 - 1 and 822 - 22. The
    // offsets 1 and 22 are the room for the frame's left border and caption.
    const gool::rect below_its_caption{1, 22, 641, 822};
    // The server's view and the engine's own must agree in the same check; either may be ahead for
    // a while.
    EXPECT_TRUE(wait_until([&] {
        return place_of(*window) == below_its_caption && window->position() == below_its_caption.origin() &&
               window->size() == below_its_caption.size();
    }));
    std::system("xrandr --delmonitor left");
}

TEST_F(X11Window, TheOwnersFrameMovesAndSizesIt) {
    // Plays an owner who draws the frame: in a window 400 wide, x from 395 is the right edge, and
    // above y = 20 is the caption. The edge is tested first, so it wins in the corner. Other
    // events return false and are left to the engine.
    log->answer = [&](window_event& e) {
        if (e.kind != event_kind::hit_test) return false;
        e.hit_test.area = e.hit_test.x >= 395 ? frame_area::right
                          : e.hit_test.y < 20 ? frame_area::caption
                                              : frame_area::client;
        return true;
    };
    window->set_attributes({.custom_frame = true});
    tests::pump_for(400);  // the desktop takes its frame away
    const gool::rect before = place_of(*window);
    // 2 pixels from the right edge is x = 398, within the sizing area. Moving from there to 48
    // beyond the edge is 50 pixels, so the width goes from 400 to 450.
    desktop->move_mouse(before.right - 2, before.top + 100);
    desktop->press(1, true);
    desktop->move_mouse(before.right + 48, before.top + 100);
    EXPECT_TRUE(wait_for("size 450x300"));
    desktop->press(1, false);
    ASSERT_TRUE(wait_for("ends sizing"));
    EXPECT_FALSE(log->contains("button 0 down 0x0")) << "edges aren't the page's";

    // Restores the width and empties the log, so that the lines about the edge can't satisfy the
    // checks on the caption.
    window->set_size({400, 300});
    log->take();
    desktop->click(before.left + 50, before.top + 10);
    EXPECT_TRUE(wait_for("button 0 up 0x0")) << "clicks on the caption are";
    desktop->press(1, true);
    // Moves in five steps with pauses, 50 pixels in all, so that the drag can begin while the
    // mouse is still moving. More than 20 pixels are enough below, as the first steps may pass
    // before the window follows.
    for (int step = 1; step <= 5; ++step) {
        desktop->move_mouse(before.left + 50 + step * 10, before.top + 10);
        tests::pump_for(30);
    }
    desktop->press(1, false);
    EXPECT_TRUE(wait_until([&] { return place_of(*window).left > before.left + 20; }));
    // The engine must also learn that the button is up when the release comes at the end of a
    // move.
    EXPECT_TRUE(wait_until([&] { return !is_button_down(mouse_button::left); }));
}

// As by "ssh -X", where the server drops what is sent to the window manager.
TEST_F(X11Window, GetsItsPlacesWhereTheWindowManagerHearsNothing) {
    x11::connection& server = *x11::connection::current();
    // Takes the extensions' events and shapes away from the open connection. The two atoms get a
    // name that the window manager doesn't know, so requests sent with them have no effect and the
    // engine has to reach each state by itself.
    server.randr_events = server.xkb_events = 0;
    server.has_shapes = false;
    server.atoms.NET_WM_STATE = server.atoms.NET_WM_MOVERESIZE = server.atom("UNHEARD");
    const gool::rect before = place_of(*window);
    // Checks the place twice: once it is reached, and again after 600 ms, as a late correction by
    // the engine could still move the window. The state must fit as well.
    const auto comes_to = [&](const gool::rect& wanted, window_state state) {
        const bool is_there = wait_until([&] { return place_of(*window) == wanted; });
        tests::pump_for(600);  // until the desktop would have answered
        return is_there && place_of(*window) == wanted && window->state() == state;
    };
    window->maximize();
    // The frame stays around a maximized window, so the page gets the work area less the frame's
    // insets.
    EXPECT_TRUE(comes_to(get_primary_monitor().work_area.deflated(window->frame_insets()), window_state::maximized));
    window->restore();
    EXPECT_TRUE(comes_to(before, window_state::shown));
    window->set_monitor(&get_primary_monitor());
    EXPECT_TRUE(comes_to(get_primary_monitor().rectangle, window_state::full_screen));
    // Leaving full screen must bring back the place from before, which the engine has to have
    // remembered itself.
    window->set_monitor(nullptr);
    EXPECT_TRUE(comes_to(before, window_state::shown));

    // Makes the whole window a caption, so a press anywhere in it begins a move.
    log->answer = [](window_event& e) {
        if (e.kind == event_kind::hit_test) e.hit_test.area = frame_area::caption;
        return e.kind == event_kind::hit_test;
    };
    window->set_attributes({.custom_frame = true});
    tests::pump_for(400);
    // Measured after the frame is gone, since the window may have moved with it.
    const gool::rect bare = place_of(*window);
    desktop->move_mouse(bare.left + 50, bare.top + 10);
    desktop->press(1, true);
    for (int step = 1; step <= 5; ++step) {
        desktop->move_mouse(bare.left + 50 + step * 10, bare.top + 10);
        tests::pump_for(30);
    }
    desktop->press(1, false);
    // Five steps of 10 pixels must move the window by exactly 50, with no step lost, unlike the
    // move above that needs just more than 20.
    EXPECT_TRUE(wait_until([&] { return place_of(*window).left == bare.left + 50; }));
}

}  // namespace
}  // namespace wing
