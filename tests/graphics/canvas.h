// A bitmap with a drawing on it, for reading single pixels back.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"

namespace tests {

inline constexpr uint32_t white = 0xFFFFFFFF, black = 0xFF000000, red = 0xFFFF0000, green = 0xFF00FF00,
                          blue = 0xFF0000FF;

struct canvas {
    explicit canvas(gool::size size, gool::color background = {255, 255, 255}) : pixels(new gool::bitmap(size, true)) {
        graphics = gool::application::instance().create_graphics_for_image(*pixels, background);
    }
    gool::graphics* operator->() const { return graphics.get(); }
    // What was drawn so far.
    uint32_t at(int x, int y) const { return pixels->row(y)[x]; }

    tool::handle<gool::bitmap> pixels;
    tool::handle<gool::graphics> graphics;
};

// Columns of one colour each, of the given height.
inline tool::handle<gool::bitmap> stripes(std::initializer_list<uint32_t> colors, int height = 1) {
    tool::handle<gool::bitmap> b = new gool::bitmap({int(colors.size()), height}, true);
    for (int y = 0; y < height; ++y)
        std::copy(colors.begin(), colors.end(), b->mutable_pixels() + y * int(colors.size()));
    return b;
}

}  // namespace tests
