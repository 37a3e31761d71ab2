// Element.Style: the style in force of an element, and what scripts declare for it alone.
//
// Besides its members, an object has each CSS property as one of its own, "background-color" and backgroundColor alike.
#pragma once

#include "dom/element.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class element_style_class;

// What is in force. Only elements that a view shows have a style; undefined for others.
tool::value used_value(html::element&, int property);

}  // namespace qjs
