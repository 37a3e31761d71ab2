// Mixes the pixels of one picture into those of another: the operators of Porter and Duff, and the blend modes of the
// web.
#pragma once

#include "graphics/bitmap.h"

namespace qjs {

// "src-over", "multiply", "hue" …; null for other names.
using pixel_mixer = void(uint32_t* to, const uint32_t* from, int count);
pixel_mixer* find_pixel_mixer(std::string_view name);

// What there is of this part of the source, with its upper left corner at that point; some of it may lie outside.
void compose(gool::bitmap& to, gool::point at, const gool::bitmap& from, gool::rect part, pixel_mixer&);

}  // namespace qjs
