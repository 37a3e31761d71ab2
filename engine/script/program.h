// Scripts without a page: programs that open their windows themselves.
#pragma once

#include "foundation/text.h"
#include "script/script_value.h"

namespace qjs {

// The file is a module. Answers what the program's last loop ended with; 0 when it has run none, or can't be found.
int run_program(const tool::string& address);

// `application`, by which it chooses how windows are drawn, and runs its loop.
void declare_application(JSContext*);

}  // namespace qjs
