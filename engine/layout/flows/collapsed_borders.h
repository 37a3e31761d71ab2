// Tables whose cells share their borders: where two of them meet, only one is seen.
#pragma once

#include "dom/element.h"

namespace html {

// The wider one; of two equal ones, that of the cell above or on the left. Painted over the cells, since the later one
// of two neighbours has covered the other's border.
void paint_shared_borders(view&, element& table, gool::graphics&, gool::point at);

}  // namespace html
