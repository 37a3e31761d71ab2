// The reader of each file format. Each knows its own files, and answers null for others and for broken ones.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/decoded_image.h"

#include <optional>

namespace gool {

// What a file may ask for, whoever reads it: pictures of a possible size, 256 million pixels over all its frames, and
// some seconds of work that its pixels don't explain.
class decoding_budget {
public:
    bool take_pixels(int64_t width, int64_t height) {
        return is_possible_size(width, height) && (pixels_left_ -= width * height) >= 0;
    }
    // A step takes about a nanosecond: a byte that is copied once more, a pixel that another pass goes over.
    bool take_steps(int64_t count) { return (steps_left_ -= count) >= 0; }

    int reduction = 1;         // of each side, for readers that can make pictures smaller
    bool takes_parts = false;  // of a damaged still picture: what is whole, with nothing in the place of the rest

private:
    int64_t pixels_left_ = 256'000'000, steps_left_ = 2'000'000'000;
};

// For readers that write every pixel. The store of an opaque bitmap would be filled with black first.
inline tool::handle<bitmap> make_bitmap(int64_t width, int64_t height, bool has_alpha) {
    tool::handle<bitmap> result = new bitmap({int(width), int(height)}, true);
    result->get_store();
    result->set_has_alpha(has_alpha);
    return result;
}

// All of them in turn, on any thread. Formats that can make a still picture smaller do so when they are asked.
tool::handle<image> read_picture(tool::bytes, int reduction = 1, bool takes_parts = false);

tool::handle<image> read_raw_pixels(tool::bytes, decoding_budget&);
tool::handle<image> read_gif(tool::bytes, decoding_budget&);
tool::handle<image> read_bmp(tool::bytes, decoding_budget&);
tool::handle<image> read_png(tool::bytes, decoding_budget&);
tool::handle<image> read_icon(tool::bytes, decoding_budget&);
tool::handle<image> read_webp(tool::bytes, decoding_budget&);
tool::handle<image> read_jpeg(tool::bytes, decoding_budget&);
// layout/svg reads these: their drawing is a page.
tool::handle<image> read_svg(tool::bytes, const tool::string& url);

// What a file says of a picture that doesn't move, without its pixels. Nothing for other formats, and for files that
// end too early: whoever reads those finds out how much is missing.
struct still_picture {
    gool::size size;
    bool has_alpha;
    image::file_format format;
};
std::optional<still_picture> find_still_picture(tool::bytes);
std::optional<still_picture> find_still_png(tool::bytes);
std::optional<still_picture> find_still_jpeg(tool::bytes);
std::optional<still_picture> find_still_webp(tool::bytes);

// The turn that a camera asks for, 1 to 8; 0 when the file names none.
int read_exif_orientation(tool::bytes jpeg);

}  // namespace gool
