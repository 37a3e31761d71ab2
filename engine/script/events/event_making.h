// new Event("click", {bubbles: true}): events that scripts make.
#pragma once

#include "script/binding/call.h"
#include "script/events/event_proxy.h"

namespace qjs {

// Mouse, key and behavior events only; throws om::type_error for others.
tool::handle<html::event_proxy> make_event(call&, JSValueConst type, JSValueConst options);

}  // namespace qjs
