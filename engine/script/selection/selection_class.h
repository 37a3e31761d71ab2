// Selection: what the user has selected in a text, or writes in an editor.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

void declare_selection_class(JSContext*);

}  // namespace qjs
