/*
 * Checks that drawn pixels are repacked into the layout that a screen's color masks describe, with
 * an image made by hand, so that no display is needed. Each row copies a single orange pixel and
 * looks at its bytes.
 */
#include "platform/x11/screen_colors.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(ScreenColors, PutEachColorWhereTheScreenHasIt) {
    // With 16 bits, red fills 0xF800 and green 0x80 keeps its upper six bits, 0x20, which gives
    // 0xFC00. With 30 bits, green 0x80 widens to 0x202, its upper bits repeated at the end.
    const struct {
        const char* screen;
        int bits;
        unsigned long red, green, blue;
        uint32_t orange;  // 0xFF8000
    } rows[] = {{"16 bits", 16, 0xF800, 0x07E0, 0x001F, 0xFC00},
                {"30 bits", 32, 0x3FF00000, 0xFFC00, 0x3FF, 0x3FF80800},
                {"turned round", 32, 0xFF, 0xFF00, 0xFF0000, 0x80FF},
                {"3 bytes", 24, 0xFF0000, 0xFF00, 0xFF, 0xFF8000}};
    const std::vector<uint32_t> drawn(6, 0xFFFF8000);
    for (const auto& row : rows) {
        char shown[32] = {};
        XImage image{};
        image.data = shown;
        image.bits_per_pixel = row.bits;
        image.bytes_per_line = 3 * row.bits / 8;
        image.red_mask = row.red, image.green_mask = row.green, image.blue_mask = row.blue;
        const auto colors = x11::screen_colors::of(image);
        ASSERT_TRUE(colors) << row.screen;
        colors->copy(drawn.data(), 3, {1, 1, 2, 2}, image);
        uint32_t pixel = 0;
        // The second pixel of the second line: with 16 bits a line has 6 bytes, so it starts at
        // byte 8.
        memcpy(&pixel, shown + image.bytes_per_line + row.bits / 8, size_t(row.bits) / 8);
        EXPECT_EQ(pixel, row.orange) << row.screen;
        EXPECT_EQ(shown[image.bytes_per_line], 0) << "nothing else changes";
    }
}

}  // namespace
