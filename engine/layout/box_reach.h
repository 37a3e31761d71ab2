// How far the boxes in an element reach. What scrolls asks for it after each layout, and painting for more than that
// (paint/paint_box.h).
#pragma once

#include "dom/element.h"

namespace html::layout {

// In its content: those that stand in it, and what hangs out of them or is positioned. What only stays in front of the
// page, or is moved by a transform, doesn't count.
gool::rect get_content_reach(view&, element&);

}  // namespace html::layout
