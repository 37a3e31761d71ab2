/*
 * Checks how event names are turned into a group and a code, and how a code with its reason is
 * turned back into a name. Both ways are tried with rows of examples, and what is unknown gives
 * null in the one and an empty name in the other. The last test reads the button and the turn of
 * the wheel out of the raw number that a mouse event carries.
 */
#include "view/events/event_table.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(Events, HaveTheirNames) {
    const struct {
        const char16_t* name;
        unsigned group;
        int code;
    } rows[] = {
        {u"CLICK", event_group::behavior, behavior_code::click},
        {u"mouse-down", event_group::mouse, 4},
        {u"domcontentloaded", event_group::behavior, behavior_code::document_ready},
        {u"error", event_group::behavior, behavior_code::image_error},
    };
    for (const auto& row : rows) {
        const event_name* found = find_event_name(row.name);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->group, row.group);
        EXPECT_EQ(found->code, row.code);
    }
    EXPECT_EQ(find_event_name(u"clicks"), nullptr);
}

TEST(Events, AreNamedByCodeAndReason) {
    const struct {
        int code, reason;
        const char16_t* name;
    } rows[] = {
        {behavior_code::document_close, 0, u"close"},
        {behavior_code::animation, 1, u"animationstart"},
        {behavior_code::animation, 0, u"animationend"},
        {behavior_code::transition, 1, u"transitionstart"},
        {0xABC, 0, u""},
    };
    for (const auto& row : rows) EXPECT_EQ(event_behavior(nullptr, nullptr, row.code, row.reason).name(), row.name);

    event_behavior custom(nullptr, nullptr, behavior_code::named);
    custom.custom_name = u"save";
    custom.name_space = u"toolbar";
    custom.code_word |= event::sinking;
    // The tilde comes from the sinking bit set in code_word, and the name space follows the custom
    // name after a dot.
    EXPECT_EQ(custom.full_name(), u"~save.toolbar");
}

TEST(Events, KnowTheButtonAndTheWheel) {
    constexpr unsigned shift = 1;
    EXPECT_EQ(event_mouse(nullptr, 4, {}, 0x4, 0).button(), 3);
    // As a signed number of 16 bits, 0xFF88 is -120. With shift the same turn goes along x instead
    // of y.
    event_mouse wheel(nullptr, 6, {}, 0xFF88, 0), sideways(nullptr, 6, {}, 0xFF88, shift);
    EXPECT_EQ(wheel.wheel_deltas(), (gool::point{0, -120}));
    EXPECT_EQ(sideways.wheel_deltas(), (gool::point{-120, 0}));
}

}  // namespace
}  // namespace html
