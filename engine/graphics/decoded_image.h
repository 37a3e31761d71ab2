// Pictures out of files: PNG, JPEG, GIF, BMP, ICO and WebP, with their animations, and SVG.
#pragma once

#include "graphics/image.h"

namespace gool {

// For files, and for whoever makes pictures of a size that others name.
constexpr bool is_possible_size(int64_t width, int64_t height) {
    constexpr int64_t longest_side = 24'000, most_pixels = 256'000'000;
    return width > 0 && height > 0 && width <= longest_side && height <= longest_side && width * height <= most_pixels;
}

// By its type, as "image/png".
bool can_decode(tool::chars type);
// Null when the data is no picture that the engine knows.
tool::handle<image> decode_image(tool::bytes, const tool::string& url);
// The image keeps its file, for handing it on as it came.
tool::handle<image> decode_image_with_file(tool::array<tool::byte> file, const tool::string& url);

}  // namespace gool
