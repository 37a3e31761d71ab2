// Masks: images, or parts of a drawing, through which an element shows.
#pragma once

#include "dom/element.h"

namespace html {

bool has_mask(const style&);
// Of what was painted in the area since the last layer, leaves what the mask lets through. In an HTML page, lengths are
// device pixels, and the box is that of the border; in a drawing, it is that of the shape.
void cut_to_mask(view&, element&, gool::graphics&, const gool::rectf& box, const gool::rectf& painted);

}  // namespace html
