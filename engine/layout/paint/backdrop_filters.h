// What lies behind an element, seen through its filter.
#pragma once

#include "dom/element.h"

namespace html {

void paint_backdrop(view&, element&, gool::graphics&, const gool::path& shape);

}  // namespace html
