// Borders around the border box, and outlines outside it.
#pragma once

#include "dom/element.h"

namespace html {

// With the shadows, which lie under them.
void paint_borders(view&, element&, gool::graphics&, gool::point origin);
// How far below its edge a fieldset has its border: half-way up the legend.
int get_border_drop(view&, const element&);
void paint_outline(view&, element&, gool::graphics&, const gool::rect& border_box);
bool has_outline(const style&);
// Whether a solid border goes all around the box, of which nothing is seen below it.
bool hides_edge(const element&);

}  // namespace html
