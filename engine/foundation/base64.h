// Bytes as text of letters, digits, "+" and "/".
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace tool {

// In lines of 80 characters.
string base64_encode(bytes);
// Skips whatever isn't one of the characters.
array<byte> base64_decode(chars);

}  // namespace tool
