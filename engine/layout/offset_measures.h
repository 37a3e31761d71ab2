// What scripts ask of a box. Each brings the layout up to date first.
#pragma once

#include "dom/element.h"

namespace html::layout {

// The border box in its document, in pixels of the screen; of a shape in a drawing, what it covers.
gool::rectf get_box_in_document(view&, element&);

// These are in device-independent pixels.
// Of that box, from the padding box of the offset parent.
gool::pointf get_offset_position(view&, element&);
gool::sizef get_offset_size(view&, element&);
gool::pointf get_border_origin(view&, element&);

}  // namespace html::layout
