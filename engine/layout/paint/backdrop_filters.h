// What lies behind an element, seen through its filter.
#pragma once

#include "dom/element.h"

namespace html {

void paint_backdrop(view&, element&, gool::graphics&, const gool::path& shape);

// The filter sees pixels all around the element, as they are before it is painted: when any of them changes, all are
// painted anew. Answers the area with those of the backdrops that it touches.
gool::rect include_backdrops(const view&, gool::rect area);
// Before an area is painted, which finds its backdrops again.
void forget_backdrops(const view&, const gool::rect& area);

}  // namespace html
