// The script classes of points and sizes, which other classes answer.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class point_class, size_class;

}  // namespace qjs
