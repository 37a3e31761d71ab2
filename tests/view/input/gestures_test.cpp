// Pans, swipes and presses of fingers.
#include "view/input/gestures.h"
#include "foundation/dispatch.h"
#include "tests/view/input/input_page.h"
#include "view/input/timers.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Feeds hand-made gesture samples to a page and checks the velocity that a swipe reports and when
// a resting finger becomes a press. Samples go in as a sequence that begins with a start, and what
// follows depends on the pans taken since then.
TEST(Gestures, HaveTheVelocityOfTheirPans) {
    // A swipe that brings no velocity gets one from its pans: a lone pan of 8 gives 700, and so
    // does a pan of 8 that follows one of 16 after 32 ms. A velocity that is given, such as {5,
    // 6}, is passed on as it is.
    const struct {
        const char* name;
        std::vector<gesture_sample> pans;
        gool::pointf given, expected;
    } rows[] = {
        {"one pan", {{.code = gesture_code::pan, .pan = {8, 0}}}, {}, {700, 0}},
        {"the latest counts most",
         {{.code = gesture_code::pan, .time_ms = 0, .pan = {0, 16}},
          {.code = gesture_code::pan, .time_ms = 32, .pan = {0, 8}}},
         {},
         {0, 700}},
        {"known", {{.code = gesture_code::pan, .pan = {8, 0}}}, {5, 6}, {5, 6}},
    };
    for (const auto& row : rows) {
        tests::input_page page("<div id=a style='height:50px'>a</div>");
        gool::pointf velocity;
        page.listen(u"gestureswipe", u"#a").answer = [&](event& e) {
            velocity = static_cast<event_gesture&>(e).sample.velocity;
            return true;
        };
        // The samples carry no position, so the pointer is put over #a first.
        page.mouse(mouse_code::move, {5, 5});
        auto take = [&](gesture_sample s) { return page.view->gestures().take(s, gesture_input::from_window); };
        take({.code = gesture_code::start});
        EXPECT_FALSE(take({.code = gesture_code::swipe})) << "nothing has moved";
        for (const gesture_sample& pan : row.pans) take(pan);
        EXPECT_TRUE(take({.code = gesture_code::swipe, .velocity = row.given}));
        EXPECT_EQ(velocity, row.expected) << row.name;
    }
}

TEST(Gestures, TellOfFingersThatRest) {
    const struct {
        float pan;
        bool is_press;
    } rows[] = {{1, true}, {3, false}};
    for (const auto& row : rows) {
        tests::input_page page("<div id=a style='height:50px'>a</div>");
        page.listen(u"gesturepress", u"#a");
        page.mouse(mouse_code::move, {5, 5});
        page.view->gestures().take({.code = gesture_code::start}, gesture_input::from_window);
        page.view->gestures().take({.code = gesture_code::pan, .pan = {row.pan, 0}}, gesture_input::from_window);
        // No sample announces a press; it comes with time. The rounds let the dispatcher run for
        // it, and the press is still heard only once.
        for (int i = 0; i < 3; ++i) {
            page.view->dispatch().wait(60);
            page.view->update();
        }
        EXPECT_EQ(page.heard(), row.is_press ? "gesturepress#a" : "");
    }
}

}  // namespace
}  // namespace html
