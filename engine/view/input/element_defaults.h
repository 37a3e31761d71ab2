// What an element does by itself with input, around offering it to its behaviors.
#pragma once

#include "view/events/event_records.h"

namespace html {

bool handle_mouse(view&, element&, event_mouse&);
bool handle_key(view&, element&, event_key&);
bool handle_focus(view&, element&, event_focus&);

}  // namespace html
