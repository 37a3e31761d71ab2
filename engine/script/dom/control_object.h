// Controls as objects of scripts: `e.form`, `e.select`, with the members that the control declares.
#pragma once

#include "script/binding/class_table.h"

namespace html {
class ctl;
class element;
}  // namespace html

namespace qjs {

void declare_controls(JSContext*);

// The first control of the element whose class is called so; null when there is none.
html::ctl* find_control(const html::element&, std::string_view class_name);
JSValue control_object(const xcontext&, html::element&, html::ctl&);

}  // namespace qjs
