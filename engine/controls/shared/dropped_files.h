// What is dropped on a field or an editor.
#pragma once

#include "view/events/event_records.h"

namespace html::behavior {

// Files are no more than an address there. The page around the element may know what to do with them; then it has taken
// the drop.
bool page_takes_files(view&, element&, event_exchange& drop);
// Text moves within the program, unless Ctrl is held, and is copied from others.
int choose_effect(const event_exchange&);

}  // namespace html::behavior
