// The module "@debug": with it, a script of the page serves a debugger that runs elsewhere.
#pragma once

#include "net/request.h"
#include "script/builtin_module.h"

namespace qjs {

extern const builtin_module debug_module;

// Parts of it.
extern const member_rows element_inspection;

// Has the debugger's script run before those of the page, when the page is to be debugged.
void start_debugger(context&);
// Tells it of a request that is done.
void tell_debugger(context&, html::request&);

}  // namespace qjs
