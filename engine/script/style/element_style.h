// Element.Style: the style in force of an element, and what scripts declare for it alone.
//
// Besides its members, an object has each CSS property as one of its own, "background-color" and backgroundColor alike.
#pragma once

#include "dom/element.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class element_style_class;

// What markup in scripts says of the element's style, as a text or an object of properties, takes the place of what it
// has said before. What others have declared stays. A record that may be anybody's names no behaviors.
void declare_by_markup(const xcontext&, html::element&, JSValueConst, bool is_of_record);

// What is in force. Only elements that a view shows have a style; undefined for others.
tool::value used_value(html::element&, int property);
// Of a variable, by its name with the dashes.
tool::ustring used_variable(html::element&, const tool::string& name);

}  // namespace qjs
