// PNG files of pictures that are mostly flat, as those of pages are.
#pragma once

#include "foundation/array.h"
#include "graphics/geometry.h"

#include <cstdint>
#include <functional>

namespace gool {

// As small as zlib makes them, in a fraction of its time: repetitions are looked for pixel by pixel, not byte by byte.
// Of rows of 0x__RRGGBB, one after another.
tool::array<tool::byte> encode_flat_png(const uint32_t* pixels, size);
// Asks for each row once, from the top. It has to last until that many of them are there.
tool::array<tool::byte> encode_flat_png(const std::function<const uint32_t*()>& next_row, size);
size_t rows_for_flat_png(int width);

}  // namespace gool
