// The script classes of nodes. Each element class stands on Element, which stands on Node, as Text and Comment do.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class node_class, text_class, comment_class;              // node_classes.cpp
extern const script_class element_class;                                      // element_class.cpp
extern const script_class svg_element_class, template_class, fragment_class;  // element_variants.cpp
extern const script_class document_class;                                     // document_class.cpp

// Properties that an element has by its behaviors, and the names of events. element_class.cpp
extern const JSClassExoticMethods element_hooks;

void declare_element_class(JSContext*);  // with its groups of members
// All of them, the base first.
void declare_node_classes(JSContext*);

}  // namespace qjs
