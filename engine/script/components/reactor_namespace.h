// Reactor: functions for those who write components.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_reactor(JSContext*);

}  // namespace qjs
