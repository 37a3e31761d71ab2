// Game controllers, by what the kernel reports of them.
#include "platform/gamepad/joystick.h"

#include <gtest/gtest.h>

#include <linux/input-event-codes.h>

namespace wing {
namespace {

// Feeds kernel events and mapping strings to the joystick code by hand, so no device is needed.
// This description stands for what the kernel tells of a pad: button codes in their order, axes
// with their ranges, and one hat. The first test sends events with these codes and reads them back
// in the standard layout; the second only parses mappings.
joystick_description xbox_360() {
    return {.name = "Microsoft X-Box 360 pad",
            .id = "030000005e0400008e02000014010000",
            .button_codes = {BTN_A, BTN_B, BTN_X, BTN_Y, BTN_TL, BTN_TR, BTN_SELECT, BTN_START, BTN_MODE, BTN_THUMBL,
                             BTN_THUMBR},
            .axes = {{ABS_X, -32768, 32767, 0},
                     {ABS_Y, -32768, 32767, 0},
                     {ABS_Z, 0, 255, 0},
                     {ABS_RX, -32768, 32767, 0},
                     {ABS_RY, -32768, 32767, 0},
                     {ABS_RZ, 0, 255, 0}},
            .hat_count = 1};
}

TEST(Joystick, HasTheStandardLayoutOfAGamepad) {
    tool::handle<joystick> pad = new joystick(0, xbox_360());
    gamepad_state state;
    ASSERT_TRUE(pad->get_state(state));
    // The range 0 to 255 becomes -1 to 1, so a trigger at rest is -1 and not 0.
    EXPECT_EQ(state.axes[left_trigger], -1);
    pad->on_event(EV_KEY, BTN_A, 1);
    pad->on_event(EV_ABS, ABS_HAT0X, -1);
    pad->on_event(EV_ABS, ABS_HAT0Y, 1);
    pad->on_event(EV_ABS, ABS_X, 32767);
    pad->on_event(EV_ABS, ABS_RZ, 255);
    pad->get_state(state);
    for (int b = 0; b < gamepad_button_count; ++b)
        EXPECT_EQ(state.buttons[size_t(b)], b == button_a || b == pad_left || b == pad_down) << b;
    EXPECT_EQ(state.axes[left_x], 1);
    EXPECT_EQ(state.axes[right_trigger], 1);
    // The hat's directions are bits, here down and left together. They also follow the 11 real
    // buttons as buttons of their own.
    EXPECT_EQ(pad->hats()[0], 4 | 8);
    EXPECT_EQ(pad->buttons()[11 + 2], 1) << "the hat down, as a button";

    joystick_description other = xbox_360();
    // Takes away ABS_RZ, which the right trigger is read from.
    other.axes.pop_back();
    EXPECT_FALSE(joystick(0, other).get_state(state)) << "the mapping needs the axis";
}

TEST(Joystick, ReadsMappings) {
    const std::string id(32, '0');
    // Refused are an id shorter than 32 digits, a mapping for another platform, and one that fills
    // only half of an output axis.
    EXPECT_FALSE(parse_gamepad_mapping("123,Short,a:b0,"));
    EXPECT_FALSE(parse_gamepad_mapping(id + ",Elsewhere,a:b0,platform:Windows,"));
    EXPECT_FALSE(parse_gamepad_mapping(id + ",Halves,+leftx:+a0,"));
    const auto m = parse_gamepad_mapping(id + ",Known,a:+a1,b:-a1,leftx:a0~,dpup:h1.4,misc1:b9,platform:Linux,");
    ASSERT_TRUE(m);
    using source = gamepad_mapping::source;
    auto is = [](const source& s, int kind, int index, int scale, int offset) {
        return s.kind == kind && s.index == index && s.scale == scale && s.offset == offset;
    };
    // Half an axis is stretched to the whole range by value * scale + offset: for +a1, 0 gives -1
    // and 1 gives 1; for -a1, -1 gives -1 and 0 gives 1. The tilde just turns the sign of the
    // scale.
    EXPECT_TRUE(is(m->buttons[button_a], source::axis, 1, 2, -1));
    EXPECT_TRUE(is(m->buttons[button_b], source::axis, 1, 2, 1));
    EXPECT_TRUE(is(m->axes[left_x], source::axis, 0, -1, 0));
    // Hat and bit share one number: h1.4 is 1 * 16 + 4 = 20.
    EXPECT_TRUE(is(m->buttons[pad_up], source::hat, 20, 0, 0));
}

}  // namespace
}  // namespace wing
