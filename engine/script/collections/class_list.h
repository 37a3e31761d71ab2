// Element.ClassList: the words of an element's class attribute.
#pragma once

#include "dom/element.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class class_list_class;

// The same list each time, as a property of the element's own object.
hvalue class_list_of(const xcontext&, html::element&);

}  // namespace qjs
