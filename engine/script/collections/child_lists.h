// ElementList and NodeList: the children of an element, as they are at the moment.
#pragma once

#include "dom/element.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class element_list_class, node_list_class;

// A new list each time; null for no element.
hvalue new_element_list(JSContext*, html::element*);
hvalue new_node_list(JSContext*, html::element*);

}  // namespace qjs
