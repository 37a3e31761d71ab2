// CSS properties by the names that scripts use.
#pragma once

#include "css/property_registry.h"
#include "script/script_value.h"

namespace qjs {

// "background-color"; −1 for what is no built-in property.
int style_property(tool::chars name);
// Also "backgroundColor".
int script_style_property(tool::chars name);
int script_style_property(JSContext*, JSAtom name);

}  // namespace qjs
