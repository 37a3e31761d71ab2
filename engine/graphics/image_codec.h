// Pixels as files.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

tool::array<tool::byte> encode_png(const bitmap&);

}  // namespace gool
