// Where something is drawn, for those who have to draw it anew.
#pragma once

#include "graphics/drawing_interface.h"

#include <functional>

namespace xskia {

// Has it drawn as if on that graphics, by way of a recording. Answers all that it has touched, in pixels of the target,
// whatever the clip shows of it.
gool::rectf draw_measured(gool::graphics&, const std::function<void(gool::graphics&)>& draw);

}  // namespace xskia
