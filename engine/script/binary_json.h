// The script class BJSON: values as bytes, for files, pipes and sockets.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class binary_json_class;

}  // namespace qjs
