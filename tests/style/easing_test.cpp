/*
 * Checks that easings, built by name or from a cubic-bezier() call, map a share of time to the
 * right progress. An unknown name or a call with three numbers instead of four gives an unset
 * easing, which or_default() turns into "ease".
 */
#include "style/easing.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(Easing, FollowsItsCurve) {
    const struct {
        const char* name;
        float at, gives;
    } rows[] = {
        {"linear", 0.25f, 0.25f},
        {"ease", 0.25f, 0.125f},
        {"ease", 0.75f, 0.875f},
        {"none", 0, 1},
        {"quad-out", 0.5f, 0.75f},
        {"bounce-out", 0.2f, 0.3025f},
        {"bounce-in-out", 0.6f, 0.65125f},
        {"expo-in", 0, 0},
        {"expo-out", 1, 1},
        {"back-in", 0.5f, -0.0877f},
        {"x-back-in-out", 0.25f, -0.2619f},
        {"elastic-out", 0.5f, 1.015625f},
        {"elastic-in-out", 0.5f, 0.5f},
        {"sine-in-out", 0.5f, 0.5f},
        {"circ-in", 0.6f, 0.2f},
    };
    // "bounce-out" at 0.2 is 7.5625 * 0.2 * 0.2 = 0.3025, and "bounce-in-out" at 0.6 is 0.5 +
    // 0.3025 / 2 = 0.65125.
    for (const auto& row : rows) EXPECT_NEAR(easing::from_name(row.name).at(row.at), row.gives, 1e-4) << row.name;
    EXPECT_FALSE(easing::from_name("Ease").is_given());
    EXPECT_EQ(easing().or_default(), easing::from_name("ease"));
}

TEST(Easing, TakesABezierCurve) {
    auto bezier = [](std::initializer_list<tool::value> points) {
        return easing::from_value(tool::value::make_function(u"cubic-bezier", points));
    };
    // With both control points on the diagonal the curve is a straight line.
    EXPECT_NEAR(bezier({0.25, 0.25, 0.75, 0.75}).at(0.3f), 0.3f, 1e-6);
    EXPECT_NEAR(bezier({0.25, 0.1, 0.25, 1}).at(0.5f), 0.8024f, 1e-3);
    EXPECT_NEAR(bezier({0.42, 0, 1, 1}).at(1), 1, 1e-6);
    EXPECT_FALSE(bezier({0.42, 0, 1}).is_given());
}

}  // namespace
}  // namespace html
