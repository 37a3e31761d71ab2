// Other programs that scripts start.
#pragma once

#include "script/binding/class_table.h"

#include <vector>

namespace qjs {

extern const script_class process_class;
hvalue make_spawn(const xcontext&);  // the function `spawn`

// Starts it, with the streams of this program, and forgets it. Answers 0 or the system's code of an error.
int start_program(const xcontext&, const std::vector<tool::ustring>& arguments);

}  // namespace qjs
