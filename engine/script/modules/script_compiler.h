// Scripts as the engine runs them, without their text.
#pragma once

#include "script/binding/argument_types.h"

namespace qjs {

// The file's bytecode. Without `as_module`, the file tells what it is.
tool::array<tool::byte> compile_file(const xcontext&, tool::string address, std::optional<bool> as_module);

}  // namespace qjs
