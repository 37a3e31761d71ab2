// Graphics.Image: pictures that scripts make, load, change and save.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

void declare_image_class(JSContext*);

// As scripts name places in pictures: 0 for what is no number, and none so far outside that sums would overflow.
int to_coordinate(JSContext*, JSValueConst);

// Before any pixel becomes a number: strangers' pages may show images that aren't for their scripts.
void require_right_to_read_pixels(const xcontext&);

}  // namespace qjs
