// What scripts ask of a box, in device-independent pixels. Each brings the layout up to date first.
#pragma once

#include "dom/element.h"

namespace html::layout {

// Of the border box, from the padding box of the offset parent.
gool::pointf get_offset_position(view&, element&);
gool::sizef get_offset_size(view&, element&);
gool::pointf get_border_origin(view&, element&);

}  // namespace html::layout
