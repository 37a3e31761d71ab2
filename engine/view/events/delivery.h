// The last step of an event's way.
#pragma once

#include "view/events/event_records.h"

namespace html {

bool is_for_scripts(const view&, const event&);

// To each behavior that wants events of its group. Disabled elements get no input.
bool offer_to_behaviors(view&, element&, event&);

}  // namespace html
