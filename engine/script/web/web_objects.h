// What scripts written for the web, or for servers, expect to find.
#pragma once

#include "script/builtin_module.h"

namespace qjs {

extern const script_class url_class;
extern const builtin_module url_module, path_module;

void declare_navigator(JSContext*);
void declare_css_object(JSContext*);

}  // namespace qjs
