// Files that are dropped on a field or an editor, for which they are no more than an address.
#pragma once

#include "view/events/event_records.h"

namespace html::behavior {

// The page around the element may know what to do with them; then it has taken the drop.
bool page_takes_files(view&, element&, event_exchange& drop);

}  // namespace html::behavior
