// Colours made of another one's parts: rgb(from red r g 128).
#pragma once

#include "foundation/value.h"

namespace html {

// The call with numbers in place of the parts, for evaluate_color_function(). Null where it names no other colour.
tool::handle<tool::function_value> without_origin(const tool::ustring& name, tool::slice<tool::value> arguments);

}  // namespace html
