// Touchpads and touch screens, as the server reports them: there are none where the tests run.
#include "platform/x11/pointer.h"
#include "tests/platform/event_log.h"

#include <gtest/gtest.h>

namespace x11 {
namespace {

class RecordedTouch : public testing::Test {
protected:
    void SetUp() override {
        // Ends a platform that an earlier test may have left, so that init can choose the null
        // one, which needs no server.
        wing::terminate();
        ASSERT_TRUE(wing::init(wing::platform_id::null));
        window = wing::open_window({.size = {400, 300}}, *log);
        // Drops what opening the window has logged, so each test starts with an empty log.
        log->take();
    }
    void TearDown() override { wing::terminate(); }

    tool::handle<tests::event_log> log = new tests::event_log;
    tool::handle<wing::window> window;
    // It gets no display: the tests fill in the events themselves and call its handlers directly.
    x11::pointer pointer{nullptr};
};

TEST_F(RecordedTouch, APinchBeginsGrowsAndEnds) {
    const struct {
        int type;
        double scale;
    } recorded[] = {
        {XI_GesturePinchBegin, 1}, {XI_GesturePinchUpdate, 1.25}, {XI_GesturePinchUpdate, 2}, {XI_GesturePinchEnd, 2}};
    for (const auto& r : recorded) {
        XIGesturePinchEvent e{};
        e.evtype = r.type;
        e.scale = r.scale;
        pointer.on_pinch(*window, e);
    }
    // The scale is that of the whole pinch and not a step from the last event: 1.25 followed by 2
    // is logged as 2.00. Beginning, updates and end come out as steps 1, 4 and 0.
    EXPECT_EQ(log->take(),
              "gesture 1 of 4: 0,0 scale 1.00\ngesture 4 of 4: 0,0 scale 1.25\n"
              "gesture 4 of 4: 0,0 scale 2.00\ngesture 0 of 4: 0,0 scale 2.00\n");
}

TEST_F(RecordedTouch, TouchpadsPanAndWheelsTurn) {
    // Both devices report absolute values on valuator 3, so what counts is the difference from the
    // last value, with its sign turned. The touchpad starts at 100, the wheel at 0.
    pointer.add_device(7,
                       {.axes = {{.valuator = 3, .vertical = true, .notch = 15, .value = 100}}, .is_touchpad = true});
    pointer.add_device(8, {.axes = {{.valuator = 3, .vertical = true, .notch = 120, .value = 0}}});
    auto scroll_to = [this](int device, double value) {
        // Bit 3 says that the event has a value for valuator 3. The mask is one byte long, and the
        // values hold an entry for each bit set, here a single one.
        unsigned char mask[1] = {1 << 3};
        XIDeviceEvent e{};
        e.evtype = XI_Motion;
        e.sourceid = device;
        e.valuators = {1, mask, &value};
        pointer.on_motion(*window, e);
    };
    // From 100 to 110 and on to 130 pans by -10 and -20. The second 130 moves nothing, and that
    // ends the gesture.
    for (double value : {110.0, 130.0, 130.0}) scroll_to(7, value);
    EXPECT_EQ(log->take(),
              "gesture 1 of 2: 0,0 scale 1.00\ngesture 2 of 2: 0,-10 scale 1.00\n"
              "gesture 2 of 2: 0,-20 scale 1.00\ngesture 0 of 2: 0,0 scale 1.00\n");
    // A wheel counts in notches: 60 of 120 is half a notch, with no gesture around it.
    scroll_to(8, 60);
    EXPECT_EQ(log->take(), "scroll 0,-0.5\n");
}

TEST_F(RecordedTouch, OneFingerTapsScrollsDragsOrStays) {
    auto touch = [this](int type, double x) {
        XIDeviceEvent e{};
        e.evtype = type;
        e.detail = 1;
        e.event_x = x;
        pointer.on_touch(*window, e);
    };
    // Two pixels are too few for a drag, so this is a tap, and the click lies at 50, where the
    // finger came down, not at 52.
    touch(XI_TouchBegin, 50);
    touch(XI_TouchUpdate, 52);
    touch(XI_TouchEnd, 52);
    EXPECT_EQ(log->take(), "entered\ncursor 50,0\nbutton 0 down 0x0\nbutton 0 up 0x0\n");

    const auto move = [&] {
        touch(XI_TouchBegin, 50);
        touch(XI_TouchUpdate, 70);
        touch(XI_TouchEnd, 70);
        return log->take();
    };
    // Somebody takes the gesture, so the 20 pixels are a pan and no button is pressed.
    log->answer = [](wing::window_event&) { return true; };
    EXPECT_EQ(move(),
              "gesture 1 of 2: 20,0 scale 1.00\ngesture 2 of 2: 20,0 scale 1.00\ngesture 0 of 2: 0,0 scale 1.00\n");
    // Without an answer the log returns false, so the gesture ends at once and the finger drags as
    // a mouse would. The button goes down while the cursor is still at 50, from the tap above, and
    // then it moves to 70.
    log->answer = nullptr;
    EXPECT_EQ(move(),
              "gesture 1 of 2: 20,0 scale 1.00\ngesture 0 of 2: 0,0 scale 1.00\n"
              "button 0 down 0x0\ncursor 70,0\nbutton 0 up 0x0\n")
        << "nothing scrolls there";

    touch(XI_TouchBegin, 70);
    // Passing the time at which the hold is due spares the test the waiting. The finger then
    // counts as the right button, and lifting it adds no left click.
    pointer.check_held(pointer.held_due());
    touch(XI_TouchEnd, 70);
    EXPECT_EQ(log->take(), "button 1 down 0x0\nbutton 1 up 0x0\ncontext menu 70,0\n");
}

}  // namespace
}  // namespace x11
