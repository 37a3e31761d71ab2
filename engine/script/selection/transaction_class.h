// Transaction: what the function that a script gives to an editor's `update` can do.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class transaction_class;

}  // namespace qjs
