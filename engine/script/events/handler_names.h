// Handlers that scripts haven't registered, but named: e.onclick = f, and methods such as "on click at button.ok".
#pragma once

#include "script/script_calls.h"
#include "view/events/subscription.h"

#include <vector>

namespace qjs {

// The event's "on…" property of this object or its prototypes: onclick, onClick, onsize-change, onSizeChange, the first
// one that isn't undefined. No script runs unless there is one.
hvalue find_event_property(const xcontext&, JSValueConst object, const html::event&);

struct named_handler {
    html::subscription events;
    int method;  // a process name
};
// Of one prototype, read once for each shape that a prototype has.
const std::vector<named_handler>& named_handlers(JSContext*, JSValueConst prototype);

}  // namespace qjs
