// How events reach the handlers of scripts.
#pragma once

#include "script/events/listeners.h"

namespace qjs {

// In a stranger's page, the program may listen, and have buttons of its own. Scripts there don't press these: they talk to
// it by events with names of their own.
bool may_hear_there(const context&, const html::event&);

// To the listeners of an element, then to its "on…" property, then to the methods of its class that are named after
// events. Answers whether one of them has handled it: only the answer `true` does.
bool deliver_to_element(context& page, html::element&, html::event&);

// Among elements that stand in no page: down to the target, and back up.
bool deliver_outside(context& page, html::element& target, html::event&);

// To the listeners of a window, then to the methods of its class. They get the event alone.
bool deliver_to_window(context& page, xview&, html::event&);

}  // namespace qjs
