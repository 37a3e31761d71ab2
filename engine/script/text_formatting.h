// printf and scanf of scripts, and what their console makes of its arguments.
#pragma once

#include "script/script_calls.h"

#include <span>
#include <vector>

namespace qjs {

// %d %i %u %x %X %o %b integers, with an l of 64 bits; %f %g %e numbers, %c a character, %s a text, %S one for markup,
// %v JSON, %V and %O the same in lines, %%. Width, precision and * as in C; flags are written as they stand. Throws
// om::type_error for arguments that don't convert.
tool::ustring format_script_text(const xcontext&, tool::wchars format, std::span<const hvalue>);

// The same, if the first argument is a text, but "<NaN>" stands for what doesn't convert, and what the format leaves
// over follows it. Never throws.
tool::ustring console_text(const xcontext&, std::span<const hvalue> arguments);

// The same for debuggers, which show more of an object than its text: texts, and what is made of the objects that %O
// stands for, and of what the format leaves over.
using object_describer = hvalue (*)(const xcontext&, JSValueConst);
std::vector<hvalue> console_parts(const xcontext&, std::span<const hvalue> arguments, object_describer);

}  // namespace qjs
