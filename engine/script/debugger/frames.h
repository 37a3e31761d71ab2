// The functions that run, and their variables, for debuggers.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

// The innermost first, which stands at this line: [{id, name, filename, lineno} …]
hvalue call_stack(const xcontext&, int line);

extern const member_rows frame_functions;

}  // namespace qjs
