// Game controllers, as scripts know them from browsers.
#pragma once

#include "platform/gamepad/joystick.h"
#include "script/binding/class_table.h"

namespace qjs {

void declare_gamepad_classes(JSContext*);

// From now on all windows hear of "gamepadconnected" and "gamepaddisconnected".
void watch_gamepads();
std::vector<tool::handle<wing::joystick>> connected_gamepads();

}  // namespace qjs
