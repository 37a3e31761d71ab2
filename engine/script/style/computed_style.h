// getComputedStyle: an object that reads the styles in force and the sizes that layout has given.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const member_rows computed_style_functions;  // getComputedStyle, where it stands on other objects
void declare_computed_style(JSContext*);

}  // namespace qjs
