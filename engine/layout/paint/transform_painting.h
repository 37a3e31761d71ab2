// Where a style's transform puts an element.
#pragma once

#include "dom/element.h"

namespace html {

// For an element whose content box lies at the origin. False when it has no transform.
bool get_transform(view&, const element&, gool::point origin, gool::affine_t& out);
// From the element's coordinates to the view's, through all transforms on the way.
gool::affine_t get_view_transform(view&, element&);
// Where an area of the element is seen in the view, at most: containers cut it off, and several columns may have a part.
gool::rect get_shown_area(view&, element&, gool::rect area);

}  // namespace html
