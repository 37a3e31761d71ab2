// Element.AttributeList: the attributes of an element, by number and by name.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class attribute_list_class;

}  // namespace qjs
