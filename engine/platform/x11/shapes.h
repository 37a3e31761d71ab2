// Windows that aren't rectangles.
#pragma once

#include "platform/x11/libraries.h"

namespace gool {
class path;
}

namespace x11 {

// What the path holds, holes left out, within half a pixel. Null for an empty path; else the caller destroys it.
Region path_to_region(const gool::path&);

}  // namespace x11
