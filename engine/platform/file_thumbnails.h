// Small pictures of what files hold.
#pragma once

#include "graphics/bitmap.h"

namespace platform {

// No larger than that many pixels on either side: the one that the desktop keeps, if it is as new as the file, or else
// made from it. Null for what is no picture. From any thread; it takes its time.
tool::handle<gool::bitmap> load_thumbnail(const tool::string& path, int size);

// So that its longer side has that many pixels. Only for larger ones.
tool::handle<gool::bitmap> shrink(const gool::bitmap&, int size);

}  // namespace platform
