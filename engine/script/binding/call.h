// qjs::call: one call of a native function by a script.
#pragma once

#include "script/script_calls.h"

namespace qjs {

// On the stack of that call. A function that wants more than its converted arguments takes it as a parameter.
struct call {
    xcontext context;
    JSValueConst self;  // `this`; for a constructor `new.target`
    int count;
    JSValueConst* arguments;
    int number = 0;  // of the member's row: functions shared by a family of members tell them apart by it

    // JS_UNINITIALIZED for one that wasn't passed, which isn't the same as undefined.
    JSValueConst argument(int index) const { return index < count ? arguments[index] : JS_UNINITIALIZED; }
};

}  // namespace qjs
