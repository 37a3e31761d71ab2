// Selection: what the user has selected in a text, or writes in an editor.
#pragma once

#include "script/binding/class_table.h"

namespace html {
class ctl;
}

namespace qjs {

void declare_selection_class(JSContext*);
// Whose selection it is; null for any other object.
html::ctl* control_of_selection(native_link);

}  // namespace qjs
