// The class Asset: native objects of the engine and of hosts. What the passport of one lists, scripts find at it.
#pragma once

#include "foundation/native_object.h"
#include "script/binding/class_table.h"

namespace html {
class ctl;
}

namespace qjs {

// A new object each time; null for no asset.
JSValue wrap_asset(JSContext*, fom_asset_t*);
// Null for any other value.
fom_asset_t* asset_in(JSValueConst);
html::ctl* control_in(native_link);
void declare_asset_class(JSContext*);

// The first of a chain with a passport of this name; null when there is none.
html::ctl* find_behavior(JSContext*, html::ctl* first, JSAtom name);

}  // namespace qjs
