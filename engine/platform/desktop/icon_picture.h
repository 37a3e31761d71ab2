// Images as the desktop shows them: for windows, panels and cursors.
#pragma once

#include "graphics/image.h"
#include "platform/wing/cursor.h"

namespace xwing {

wing::picture icon_picture(gool::image&, gool::size);

}  // namespace xwing
