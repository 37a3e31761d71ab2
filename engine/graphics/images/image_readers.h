// The reader of each file format. Each knows its own files, and answers null for others and for broken ones.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

// What a file may ask for: 24,000 pixels to each side, and 256 million over all its frames.
class pixel_budget {
public:
    bool take(int64_t width, int64_t height) {
        constexpr int64_t longest_side = 24'000;
        if (width < 1 || height < 1 || width > longest_side || height > longest_side) return false;
        left_ -= width * height;
        return left_ >= 0;
    }

private:
    int64_t left_ = 256'000'000;
};

// For readers that write every pixel. The store of an opaque bitmap would be filled with black first.
inline tool::handle<bitmap> make_bitmap(int64_t width, int64_t height, bool has_alpha) {
    tool::handle<bitmap> result = new bitmap({int(width), int(height)}, true);
    result->get_store();
    result->set_has_alpha(has_alpha);
    return result;
}

tool::handle<image> read_raw_pixels(tool::bytes);
tool::handle<image> read_gif(tool::bytes);
tool::handle<image> read_bmp(tool::bytes);
tool::handle<image> read_png(tool::bytes);
tool::handle<image> read_icon(tool::bytes);
tool::handle<image> read_webp(tool::bytes);
tool::handle<image> read_jpeg(tool::bytes);
// layout/svg reads these: their drawing is a page.
tool::handle<image> read_svg(tool::bytes, const tool::string& url);

// The turn that a camera asks for, 1 to 8; 0 when the file names none.
int read_exif_orientation(tool::bytes jpeg);

}  // namespace gool
