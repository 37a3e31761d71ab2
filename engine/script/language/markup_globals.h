// The globals by which scripts say what their markup makes and who translates it: JSX, JSX_translateText and their kin.
#pragma once

#include "script/script_value.h"

namespace qjs {

void declare_markup_globals(JSContext*);

}  // namespace qjs
