// Modules of the engine's own that scripts import: general functions, the machine and its user, the process.
#pragma once

#include "script/builtin_module.h"

namespace qjs {

extern const builtin_module fenlow_module, environment_module, process_module;

// Its functions for bytes and texts.
extern const member_rows byte_tools;

extern const script_class tokenizer_class;
void declare_zip_classes(JSContext*);

}  // namespace qjs
