// Everything that an element may touch when it is painted: with its shadows, filters, and what overflows it.
#pragma once

#include "dom/element.h"

namespace html {

// In the element's own coordinates; kept until its layout or its look changes.
const gool::rect& get_paint_box(view&, element&);
// The same in the coordinates that the element is placed in, moved and turned by its transform.
gool::rect get_placed_paint_box(view&, element&);
// Whether what a box paints may reach into an area, when it stands there. Nobody is asked for what isn't known yet: a
// long page has thousands of boxes, and few of them are seen.
bool may_reach_into(const gool::rect& area, const element& box, gool::point at);
// A box with the shadows that it throws outwards.
gool::rect include_shadows(view&, const element&, const class shadow_def* chain, const gool::rect& box);
// Of the element and of all that contain it.
void forget_paint_boxes(element&);

}  // namespace html
