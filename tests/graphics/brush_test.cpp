/*
 * Paints with gradients and repeated images and reads pixels whose colour can be worked out by
 * hand. Each fill covers the places looked at next, so one canvas serves several brushes in turn.
 * The last test compares brushes without drawing.
 */
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;
using namespace tests;

tool::handle<brush> with_stops(tool::handle<gradient_brush> b) {
    b->add_stop(unset_float, argb(red));  // counts as 0
    b->add_stop(1, argb(blue));
    return b;
}

TEST(Brush, GradientsGoFromStopToStop) {
    canvas c({40, 40});
    c->set_fill_brush(with_stops(new linear_brush({0, 0}, {20, 0})));
    c->rectangle({0, 0, 40, 1}, paint_mode::fill);
    // The centre of the first pixel is at 0.5 of 20, so red is 255 × 0.975, about 249 or 0xF9.
    EXPECT_EQ(c.at(0, 0) >> 16 & 0xFF, 0xF9u);
    EXPECT_EQ(c.at(19, 0), c.at(20, 0));  // mirrored beyond its end

    // An ellipse, twice as wide as it is high.
    c->set_fill_brush(with_stops(new radial_brush({20, 20}, 16, 8)));
    c->rectangle({0, 0, 40, 40}, paint_mode::fill);
    // Past the radius the last colour goes on, without mirroring.
    EXPECT_EQ(c.at(0, 20), blue);
    EXPECT_EQ(c.at(20, 29), blue);
    // Both points are about half a radius out, 8 of 16 and 4 of 8.
    EXPECT_NEAR(c.at(28, 20) & 0xFF, c.at(20, 24) & 0xFF, 16);

    // Clockwise from the top.
    c->set_fill_brush(with_stops(new conic_brush({20, 20}, 0)));
    c->rectangle({0, 0, 40, 40}, paint_mode::fill);
    EXPECT_GT(c.at(22, 0) >> 16 & 0xFF, 0xF0u);
    EXPECT_GT(c.at(18, 0) & 0xFF, 0xF0u);

    // Without a stop it paints nothing.
    c->fill_rect(argb::white, {0, 0, 40, 40});
    c->set_fill_brush(new linear_brush({0, 0}, {40, 0}));
    c->rectangle({0, 0, 40, 40}, paint_mode::fill);
    EXPECT_EQ(c.at(20, 20), white);
}

TEST(Brush, ImagesRepeatByDevicePixels) {
    canvas c({8, 8});
    c->set_device_scale({2, 2});
    c->set_fill_brush(new image_brush(stripes({red, green, blue})));
    // Four units are eight pixels here, yet the image repeats after three pixels, not after six.
    c->rectangle({0, 0, 4, 4}, paint_mode::fill);
    for (int x = 0; x < 8; ++x) EXPECT_EQ(c.at(x, 5), (std::array{red, green, blue}[size_t(x % 3)])) << x;
}

TEST(Brush, ComparesByWhatItPaints) {
    auto linear = [](float end) { return with_stops(new linear_brush({0, 0}, {end, 0})); };
    EXPECT_TRUE(linear(5)->equals(*linear(5)));
    EXPECT_EQ(linear(5)->hash(), linear(5)->hash());
    EXPECT_FALSE(linear(5)->equals(*linear(6)));
    EXPECT_FALSE(linear(5)->equals(*with_stops(new conic_brush({0, 0}, 5))));
    EXPECT_TRUE(solid_brush(argb(red)).equals(solid_brush(argb(red))));
    EXPECT_FALSE(solid_brush(argb(red)).equals(*linear(5)));
}

}  // namespace
