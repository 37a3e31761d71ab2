// Paths seen under another transform.
#pragma once

#include "graphics/path.h"

namespace gool {

// Adds a mapped copy. Its first figure goes on where the path has ended, with a line to its start.
void append_path(path& to, const path& piece, const affine_t& transform);

bool fills_even_odd(const path&);

}  // namespace gool
