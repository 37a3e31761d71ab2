/*
 * Checks the conversion of raw video frames to 32-bit pixels, with one small frame per row of a
 * table. Each is converted into a bitmap of its size, then the verdict and, unless the frame is
 * refused, the exact pixels are compared.
 */
#include "graphics/video_frame.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;

TEST(VideoFrame, EveryFormatBecomesPixels) {
    using enum video_format;
    using bytes = tool::array<tool::byte>;
    // Red is 0xFE and not 0xFF through rounding: 1.164 * (81 - 16) + 1.596 * (240 - 128) is about
    // 254.
    constexpr uint32_t black = 0xFF000000, white = 0xFFFFFFFF, red = 0xFFFE0000;
    // 81, 90, 240 is red; 16 and 235 with 128 are black and white.
    const struct {
        const char* name;
        video_format format;
        size frame;
        bytes source;
        tool::array<uint32_t> expected;  // none: refused
    } rows[] = {
        {"yv12", yv12, {2, 2}, {81, 81, 81, 81, 240, 90}, {red, red, red, red}},
        {"i420, odd", i420, {3, 1}, {81, 81, 235, 90, 128, 240, 128}, {red, red, white}},
        {"nv12, odd", nv12, {1, 3}, {81, 81, 16, 90, 240, 128, 128}, {red, red, black}},
        {"yuy2", yuy2, {2, 1}, {16, 128, 235, 128}, {black, white}},
        {"rgb24", rgb24, {2, 1}, {1, 2, 3, 4, 5, 6}, {0xFF010203, 0xFF040506}},
        {"rgb555", rgb555, {1, 1}, {0x00, 0x7C}, {0xFFF80000}},
        {"rgb565", rgb565, {2, 1}, {0x00, 0xF8, 0xE0, 0x07}, {0xFFF80000, 0xFF00FC00}},
        {"rgb32", rgb32, {1, 1}, {1, 2, 3, 4, 5, 6, 7, 8}, {0x04030201}},
        {"bgr32, cut off", bgr32, {2, 1}, {1, 2, 3, 4, 5}, {0x04010203, 0x00050000}},
        {"bgr32, too long", bgr32, {1, 1}, {1, 2, 3, 4, 5, 6, 7, 8}, {0x04010203}},
        {"another number", video_format(77), {1, 1}, {1, 2, 3, 4}, {0x04030201}},
        {"too short", i420, {2, 2}, {81, 81, 81, 81, 90}, {}},
    };
    for (const auto& row : rows) {
        bitmap b(row.frame, true);
        EXPECT_EQ(convert_video_frame(row.format, row.source, b), !row.expected.is_empty()) << row.name;
        if (!row.expected.is_empty()) EXPECT_TRUE(b.pixels() == row.expected.to_slice()) << row.name;
    }
}

}  // namespace
