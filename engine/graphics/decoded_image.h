// Pictures out of files: PNG, JPEG, GIF, BMP, ICO and WebP, with their animations, and SVG.
#pragma once

#include "graphics/image.h"

namespace gool {

// Null when the data is no picture that the engine knows.
tool::handle<image> decode_image(tool::bytes, const tool::string& url);
// The image keeps its file, for handing it on as it came.
tool::handle<image> decode_image_with_file(tool::array<tool::byte> file, const tool::string& url);

}  // namespace gool
