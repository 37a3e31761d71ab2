// Tables whose cells share their borders: where two boxes meet, only one of their lines is there.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

namespace html {

// Finds the line of every edge, and how much of it lies in the cells on both sides and outside of the table.
void measure_shared_borders(view&, element& table);
// Over the backgrounds of all cells.
void paint_shared_borders(view&, element& table, gool::graphics&, gool::point at);

}  // namespace html
