// PNG files of pictures that are mostly flat, as those of pages are.
#pragma once

#include "foundation/array.h"
#include "graphics/geometry.h"

#include <cstdint>

namespace gool {

// As small as zlib makes them, in a fraction of its time: repetitions are looked for pixel by pixel, not byte by byte.
// Of rows of 0x__RRGGBB, one after another.
tool::array<tool::byte> encode_flat_png(const uint32_t* pixels, size);

}  // namespace gool
