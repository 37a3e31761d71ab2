// Pixels as files.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

const char* mime_type(image::file_format);

tool::array<tool::byte> encode_png(const bitmap&);

// PNG, JPEG or WebP; quality is 0 to 100, and 0 makes a WebP lossless. Empty for other formats, and for images without
// pixels of their own.
tool::array<tool::byte> encode_image(image&, image::file_format, int quality = 0);

}  // namespace gool
