// The script classes of points, sizes and rectangles, which other classes answer.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class point_class, rect_class, size_class;

}  // namespace qjs
