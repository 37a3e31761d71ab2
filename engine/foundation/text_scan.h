// The engine's scanf.
#pragma once

#include "foundation/value.h"

namespace tool {

// The values that a text holds by a format, up to the first place where they differ. `input` is left at what comes
// next.
//
// %d and %u decimal, %i by its prefix (0x1f, 017), %x %o %b hexadecimal, octal, binary, %f %e %g a float, %N an integer
// or a float as the text has it, %s up to white space, %c characters, %[a-z] and %[^,] characters of a set, %n how much
// was read, %%. A * drops the value, a number is the greatest width; the sizes h, l and L make no difference.
// White space stands for any amount of it.
array<value> wscanf(wchars& input, wchars format);

}  // namespace tool
