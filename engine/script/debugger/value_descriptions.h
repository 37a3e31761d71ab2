// Script values as plain data that a debugger can be sent. It asks for the content of objects when it shows them.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

// Numbers, texts and the like are themselves; objects {type, reference, caption …}, with their content when it is deep.
hvalue describe(const xcontext&, JSValueConst, bool is_deep);

extern const member_rows description_functions;

}  // namespace qjs
