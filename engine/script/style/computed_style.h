// getComputedStyle: an object that reads the styles in force and the sizes that layout has given.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_computed_style(JSContext*);

}  // namespace qjs
