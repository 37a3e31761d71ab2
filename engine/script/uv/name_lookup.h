// The object `dns` of "@sys": the addresses of hosts.
#pragma once

#include "script/script_calls.h"

namespace qjs {

hvalue make_name_lookup(const xcontext&);

}  // namespace qjs
