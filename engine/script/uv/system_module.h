// The module "@sys": files, programs and sockets, as far as the host allows them.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_system_module(JSContext*);

}  // namespace qjs
