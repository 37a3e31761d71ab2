// What turning the wheel, and panning with the fingers, does to the element below the mouse.
#pragma once

#include "view/events/event_records.h"

namespace html {

// After the element's behaviors have left it; whether the element takes it.
bool scroll_by_wheel(view&, element&, event_mouse&);
// For controls whose value the wheel turns: theirs with the focus, or when nothing around them scrolls.
bool accepts_wheel(view&, element&);

// The element offers it to its behaviors itself.
bool handle_gesture(view&, element&, event_gesture&);

}  // namespace html
