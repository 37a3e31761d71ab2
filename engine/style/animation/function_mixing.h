// What lies between two lists of functions, as filters and clip paths are.
#pragma once

#include "foundation/value.h"

#include <optional>

namespace html {

// Nothing where the functions aren't the same ones, in the same order and with arguments of the same kinds. An empty
// list stands for functions that change nothing.
std::optional<tool::value> mix_functions(tool::slice<tool::value> from, tool::slice<tool::value> to, double progress);

}  // namespace html
