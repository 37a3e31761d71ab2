// The functions and objects that scripts find without asking: timers, modules, printf.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_page_globals(JSContext*);
void declare_program_globals(JSContext*);

}  // namespace qjs
