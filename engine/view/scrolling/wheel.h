// What turning the wheel, and panning with the fingers, does to the element below the mouse.
#pragma once

#include "view/events/event_records.h"

namespace html {

// After the element's behaviors have left it; whether the element takes it.
bool scroll_by_wheel(view&, element&, event_mouse&);
// For controls whose value the wheel turns: people are in this one. The focus that a page has from the start, without
// anybody asking for it, leaves the wheel to the page.
bool has_wheel(view&, const element&);

// The element offers it to its behaviors itself.
bool handle_gesture(view&, element&, event_gesture&);

}  // namespace html
