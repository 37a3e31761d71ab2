// Elements as global variables: <p id=note> is `note` where no script has a variable of that name.
#pragma once

#include "script/script_value.h"

namespace qjs {

// Behind all members of the global object itself.
void declare_named_elements(JSContext*);

}  // namespace qjs
