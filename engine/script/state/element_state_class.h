// Element.State: what selectors test of an element, as properties, and what the view does with it.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class element_state_class;
extern const member_rows state_geometry_members;  // the rest of its members

}  // namespace qjs
