// What scripts draw with: the class Graphics, and the values and shapes that are published on it.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

void declare_graphics_classes(JSContext*);

}  // namespace qjs
