// Modules that the engine has itself: import * as path from "@path".
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

struct builtin_module {
    const char* name;  // with its "@"
    member_rows exports;
    bool has_default = false;  // all of them once more, as one object
    std::array<const member_rows*, 3> more_exports = {};
    const char* global = nullptr;  // the global object of this name is exported, too
};

// Known to the context from now on, and made when a script first imports it.
void declare(JSContext*, const builtin_module&);

}  // namespace qjs
