// Outlines written as text: "M 10 10 l 5 5 z", as SVG has it.
#pragma once

#include "foundation/text.h"
#include "graphics/path.h"

namespace gool {

// The same for pictures that fill a box: "50%", "0.5*" and "(100% - 4)" measure it, and negative coordinates count from
// its right and bottom edges. Answers whether the outline depends on the box. Ends at the first error.
bool parse_path_for_box(tool::wchars data, const rectf& box, path&);

}  // namespace gool

namespace html::svg {

// Appends to the path. False at the first error; what was read before it stays.
bool parse_path_data(tool::wchars data, gool::path&);

}  // namespace html::svg
