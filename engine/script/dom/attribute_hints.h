// input.placeholder = "Name" does nothing here: what browsers have as properties is set as attributes only.
#pragma once

#include "script/script_calls.h"

namespace qjs {

// A script has given an element a property of its own. Where it surely meant the attribute, it is told, once for a
// page.
void hint_at_attribute(const xcontext&, JSValueConst element, JSAtom name);

}  // namespace qjs
