// Windows without a display, and what the layer makes of the events of any platform.
#include "platform/wing/keys.h"
#include "tests/platform/event_log.h"

#include <gtest/gtest.h>

#include <cmath>

namespace wing {
namespace {

// Drives the window layer on its null platform, where requests are granted without a display, and
// checks what the owner of a window hears. SetUp starts the layer afresh and opens one window;
// events then come from calls on windows or through handle_native_event, which takes what a real
// platform would report. The log that all windows of a test share writes them down as text, and
// take() returns and empties it, so tests clear it before the step they compare. Updates and
// changes of the active window are only told by pump().
class NullWindow : public testing::Test {
protected:
    void SetUp() override {
        terminate();
        ASSERT_TRUE(init(platform_id::null));
        log = new tests::event_log;
        window = open({});
    }
    void TearDown() override { terminate(); }

    tool::handle<wing::window> open(window_hints hints, wing::window* owner = nullptr) {
        // A size left at its default means that the test doesn't care, so it gets 400 by 300.
        if (hints.size == gool::size()) hints.size = {400, 300};
        return open_window(hints, *log, owner);
    }

    tool::handle<tests::event_log> log;
    tool::handle<wing::window> window;
};

TEST_F(NullWindow, GrantsAndReportsAtOnceWhatIsAskedFor) {
    EXPECT_EQ(window->position(), (gool::point{17, 17}));
    EXPECT_EQ(log->take(), "state 2\nfocus\n");
    window->set_size({500, 300});
    // The same size again changes nothing, so the owner hears of it only once.
    window->set_size({500, 300});
    EXPECT_EQ(log->take(), "framebuffer 500x300\nrefreshed 0,0 500x300\nsize 500x300\n");
    window->set_size_limits({-1, -1}, {450, 1000});
    window->set_aspect_ratio(3, 2);
    // The limit cuts the width from 500 to 450, and 3:2 then asks for a height of 450 * 2 / 3 =
    // 300.
    EXPECT_EQ(window->size(), (gool::size{450, 300}));
    // The largest width, 200, is below the smallest, 300, so the call is refused with an error.
    window->set_size_limits({300, 300}, {200, 400});
    EXPECT_EQ(last_error().text, "Invalid window maximum size 200x400");
    // -1 lifts a limit. Otherwise the width of 450 and the ratio would decide the next size, and
    // not the platform's own bound.
    window->set_aspect_ratio(-1, -1);
    window->set_size_limits({-1, -1}, {-1, -1});
    window->set_size({400'000, 300'000});
    EXPECT_EQ(window->size(), (gool::size{16384, 4096})) << "as much as there is memory for";
    log->take();

    window->set_monitor(&get_primary_monitor());
    EXPECT_EQ(window->rectangle(), get_primary_monitor().rectangle) << "without a frame";
    window->set_size({100, 100});
    EXPECT_EQ(window->size(), (gool::size{1920, 1070})) << "full-screen windows keep theirs";
    window->set_monitor(nullptr, {10, 10, 110, 110});
    // The rectangle includes the frame, but the position is that of the content: 1 further right
    // and 10 further down.
    EXPECT_EQ(window->position(), (gool::point{11, 20}));
    window->maximize();
    EXPECT_EQ(window->rectangle(), get_primary_monitor().work_area);
    window->minimize();
    // The first call leads from minimized back to maximized, the second to the normal rectangle.
    window->restore();
    window->restore();
    EXPECT_EQ(window->rectangle(), (gool::rect{10, 10, 110, 110}));
    std::string states;
    // Collects the digit behind each "state ", 6 characters on: full screen 5, normal 2, maximized
    // 4, minimized 3, then 4 and 2 again by the two calls of restore().
    for (size_t at = 0; (at = log->text.find("state ", at)) != log->text.npos; ++at) states += log->text[at + 6];
    EXPECT_EQ(states, "524342");
}

TEST_F(NullWindow, StandsInForADisplayOnlyWhenItIsWanted) {
    terminate();
    // Without a platform named, the layer starts even so, and only opening a window fails; the
    // null platform doesn't step in by itself.
    EXPECT_TRUE(init()) << "there is more than windows";
    EXPECT_FALSE(open({}));
    EXPECT_EQ(last_error().text, "There is no display: DISPLAY isn't set");
}

TEST_F(NullWindow, TellsTheActiveWindowAfterThePump) {
    pump();
    EXPECT_TRUE(log->contains("activation 1"));
    tool::handle<wing::window> tools = open({.kind = window_kind::tool}, window.get());
    EXPECT_TRUE(tools->is_focused());
    log->take();
    pump();
    EXPECT_FALSE(log->contains("activation 0")) << "its owner stays active";
    // This one has no owner, so it takes over: the old window is told that it is inactive before
    // the new one hears that it is active.
    open({});
    pump();
    EXPECT_TRUE(log->contains("activation 0\nactivation 1"));
}

TEST_F(NullWindow, ADialogKeepsInputFromItsOwner) {
    tool::handle<wing::window> dialog = open({.kind = window_kind::dialog}, window.get());
    window->focus();
    log->take();
    // The press never reaches the owner as a button; it only sends the focus back to the dialog. A
    // request to close the owner is dropped as well, until the dialog is destroyed.
    handle_native_event(*window, native::button{mouse_button::left, true});
    EXPECT_EQ(log->take(), "focus lost\nfocus\n");
    handle_native_event(*window, native::close_requested{.is_by_user = true});
    EXPECT_EQ(log->take(), "");
    destroy_window(*dialog);
    EXPECT_TRUE(window->is_focused());
    handle_native_event(*window, native::button{mouse_button::left, true});
    EXPECT_TRUE(log->contains("button 0 down 0x0"));
}

TEST_F(NullWindow, TurnsKeysIntoPressesRepeatsAndReleases) {
    log->take();
    // A release without a press is dropped, and a second press without a release becomes a repeat.
    for (bool down : {false, true, true, false}) handle_native_event(*window, native::key{keys::a, 30, down});
    EXPECT_EQ(log->take(), "key 65 press 0x0\nkey 65 repeat 0x0\nkey 65 release 0x0\n");
    // Control characters such as U+000D and U+0080 are not passed on as text.
    for (char32_t c : {U'\r', U'\x80', U'a', U'한'}) handle_native_event(*window, native::character{c});
    EXPECT_EQ(log->take(), "character a\ncharacter U+D55C\n");

    handle_native_event(*window, native::key{keys::left_shift, 42, true});
    handle_native_event(*window, native::button{mouse_button::left, true});
    EXPECT_EQ(log->take(), "key 340 press 0x1\nbutton 0 down 0x1\n");
    // Whatever is still held is released when the focus goes, or the key and the button would seem
    // to stay down. Shift is already out of the modifiers by then, hence 0x0.
    handle_native_event(*window, native::focus_changed{false});
    EXPECT_EQ(log->take(), "focus lost\nkey 340 release 0x0\nbutton 0 up 0x0\n");
}

TEST_F(NullWindow, AsksAboutFramesOfItsOwner) {
    EXPECT_FALSE(handle_native_event(*window, native::hit_test{5, 5}).handled) << "the desktop's frame";
    window->set_attributes({.custom_frame = true});
    EXPECT_FALSE(handle_native_event(*window, native::hit_test{5, 5}).handled) << "the owner doesn't answer";
    log->answer = [](window_event& e) {
        if (e.kind == event_kind::hit_test) e.hit_test.area = frame_area::system_menu;
        return e.kind == event_kind::hit_test;
    };
    EXPECT_EQ(handle_native_event(*window, native::hit_test{5, 5}).answer, int(frame_area::system_menu));
    handle_native_event(*window, native::focus_changed{false});
    // The owner would still answer system_menu, but a window without the focus gets caption.
    EXPECT_EQ(handle_native_event(*window, native::hit_test{5, 5}).answer, int(frame_area::caption));

    // Without an answer, the limits count, and the edge that isn't dragged stays.
    window->set_size_limits({-1, -1}, {300, 1000});
    native_event sizing = native::sizing{gool::anchor::left, {100, 100, 500, 400}};
    // The event is changed in place. Dragged to 500 - 100 = 400, the width is over the limit of
    // 300; the right edge stays at 500, so the left one moves to 200.
    handle_native_event(*window, sizing);
    EXPECT_EQ(std::get<native::sizing>(sizing).rectangle, (gool::rect{200, 100, 500, 400}));
}

TEST_F(NullWindow, UpdatesOnceForAllRequestsAndPaintsLast) {
    pump();
    log->take();
    window->invalidate({10, 10, 20, 20});
    for (int i = 0; i < 3; ++i) window->request_update();
    window->request_close(7);
    pump();
    // Three requests make one update, the close request comes before it and painting last. The
    // request only marks the window, which stays open.
    EXPECT_EQ(log->take(), "close 7\nupdate\nrefresh 10,10 10x10\n");
    EXPECT_TRUE(window->should_close());
    pump();
    EXPECT_EQ(log->take(), "");
}

TEST_F(NullWindow, WaitsForAPictureThatIsStillToCome) {
    for (const int rate : {59, 60, 120, 144}) {
        monitor m;
        m.current_mode.refresh_rate = rate;
        constexpr int64_t five_hours = 18'000'000;
        // A whole second is tried millisecond by millisecond, late enough for rounding errors to
        // add up. The wait must be above 0, or a loop would spin, and at most one frame rounded
        // up: 1000 / 144 + 1 = 7 ms.
        for (int64_t now = five_hours; now < five_hours + 1000; ++now) {
            const int64_t wait = m.next_frame(now) - now;
            ASSERT_TRUE(wait > 0 && wait <= 1000 / rate + 1) << wait << " ms at " << now << ", " << rate << " Hz";
        }
    }
}

TEST_F(NullWindow, ChangesTheGammaOfItsMonitor) {
    monitor& m = get_primary_monitor();
    // An entry from the middle, since the ends of a gamma curve are the same for any gamma.
    const int before = m.get_gamma_ramp().red[100];
    m.set_gamma(0);
    m.set_gamma(NAN);
    EXPECT_EQ(last_error().text, "Invalid gamma value nan");
    // Two entries per color are not the 256 that the monitor has, and its ramp keeps its length.
    m.set_gamma_ramp({{1, 2}, {1, 2}, {1, 2}});
    EXPECT_EQ(m.get_gamma_ramp().red.size(), 256);
    m.set_gamma(1);
    EXPECT_NE(m.get_gamma_ramp().red[100], before);
    m.restore_gamma();
    EXPECT_EQ(m.get_gamma_ramp().red[100], before);
}

TEST_F(NullWindow, RefusesImpossibleContexts) {
    // A null problem means that the window must open. By the messages, client_api 1 is OpenGL and
    // 2 is OpenGL ES, while 3 is none at all; 3.4 is refused because OpenGL 3 ends with 3.3.
    const struct {
        context_settings settings;
        const char* problem;
    } rows[] = {
        {{}, nullptr},
        {{.client_api = 1, .major = 3, .minor = 3, .profile = 1}, nullptr},
        {{.client_api = 1, .major = 3, .minor = 4}, "Invalid OpenGL version 3.4"},
        {{.client_api = 2, .major = 2, .minor = 1}, "Invalid OpenGL ES version 2.1"},
        {{.client_api = 1, .major = 3, .minor = 1, .profile = 1},
         "Context profiles are only defined for OpenGL version 3.2 and above"},
        {{.client_api = 3}, "Invalid client API 0x00000003"},
    };
    for (const auto& row : rows) {
        tool::handle<wing::window> w = open({.context = row.settings});
        EXPECT_EQ(bool(w), !row.problem);
        if (row.problem) EXPECT_EQ(last_error().text, row.problem);
    }
}

}  // namespace
}  // namespace wing
