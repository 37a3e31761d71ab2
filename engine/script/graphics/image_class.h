// Graphics.Image: pictures that scripts make, load, change and save.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

void declare_image_class(JSContext*);

// As scripts name places in pictures: 0 for what is no number, and none so far outside that sums would overflow.
int to_coordinate(JSContext*, JSValueConst);

}  // namespace qjs
