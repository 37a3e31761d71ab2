// The mathematical functions and constants of calc().
#pragma once

#include "css/expression_vm.h"

namespace tool::eval {

// Whether a value may begin with the function, without a calc() around it.
bool is_math_function(wchars name);

// Lengths count in physical pixels. False where no function has the name.
bool call_math_function(const ustring& name, slice<value> arguments, environment&, value& out);

bool get_math_constant(const ustring& name, value& out);

}  // namespace tool::eval
