// How scripts talk to servers by requests.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_fetch(JSContext*);  // and the classes Request and Response

}  // namespace qjs
