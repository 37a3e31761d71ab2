// The class WebSocket of scripts.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class websocket_class;

}  // namespace qjs
