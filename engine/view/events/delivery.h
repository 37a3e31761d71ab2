// The last step of an event's way.
#pragma once

#include "view/events/event_records.h"

namespace html {

// In the code word of an event that no script waits for. The view says so, which hears of an event first.
inline constexpr unsigned no_script_waits = 0x40000;
bool is_for_scripts(const view&, const event&);

// To each behavior that wants events of its group. Disabled elements get no input.
bool offer_to_behaviors(view&, element&, event&);

}  // namespace html
