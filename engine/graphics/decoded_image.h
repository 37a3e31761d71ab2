// Pictures out of files: PNG, JPEG, GIF, BMP, ICO, WebP and SVG.
#pragma once

#include "graphics/image.h"

namespace gool {

// Null when the data is no picture that the engine knows.
tool::handle<image> decode_image(tool::bytes, const tool::string& url);

}  // namespace gool
