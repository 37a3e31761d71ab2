/*
 * Translates our 32-bit pixels into the layout of a screen that has another one. The constructor
 * works out, for each channel, what all 256 levels become in the screen's pixel; copy() then needs
 * only three lookups for each pixel. of() yields no object where the layouts agree.
 */
#include "platform/x11/screen_colors.h"

#include <bit>
#include <cstring>

namespace x11 {

std::optional<screen_colors> screen_colors::of(const XImage& i) {
    const bool is_ours =
        i.bits_per_pixel == 32 && i.red_mask == 0xFF0000 && i.green_mask == 0xFF00 && i.blue_mask == 0xFF;
    return is_ours ? std::nullopt : std::optional(screen_colors(i));
}

screen_colors::screen_colors(const XImage& i) {
    const unsigned long masks[] = {i.blue_mask, i.green_mask, i.red_mask};
    for (size_t channel = 0; channel < 3; ++channel) {
        // For a green mask of 0x7E0, first is 5 and highest 63: level 128 becomes 32, shifted to
        // 0x400. An empty mask would give 32, too far to shift; it becomes 0.
        const int first = std::countr_zero(uint32_t(masks[channel])) % 32;
        const unsigned long highest = masks[channel] >> first;
        for (unsigned long level = 0; level < 256; ++level)
            levels_[channel][level] = uint32_t((level * highest + 127) / 255 << first);
    }
}

void screen_colors::copy(const uint32_t* from, int width, const gool::rect& part, XImage& to) const {
    const int bytes = to.bits_per_pixel / 8;
    for (int y = part.top; y < part.bottom; ++y) {
        const uint32_t* pixel = from + size_t(y) * size_t(width) + part.left;
        char* shown = to.data + ptrdiff_t(y) * to.bytes_per_line + ptrdiff_t(part.left) * bytes;
        for (int x = part.left; x < part.right; ++x, ++pixel, shown += bytes) {
            const uint32_t color =
                levels_[0][*pixel & 0xFF] | levels_[1][*pixel >> 8 & 0xFF] | levels_[2][*pixel >> 16 & 0xFF];
            std::memcpy(shown, &color, size_t(bytes));
        }
    }
}

}  // namespace x11
