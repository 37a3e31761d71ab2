// shape(from 0 0, line to 100px 20%, …): an outline by commands that know lengths.
#pragma once

#include "foundation/value.h"
#include "graphics/path.h"

#include <functional>

namespace html {

// Lengths of the box that the shape lies in, in pixels; percentages are those of its width or height.
using shape_length = std::function<float(const tool::value&, bool is_horizontal)>;

// False when a command isn't known.
bool read_shape_commands(const tool::function_value&, gool::pointf corner, const shape_length&, gool::path& out);

}  // namespace html
