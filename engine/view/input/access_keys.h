// What the "accesskey" of an element calls a key.
#pragma once

#include "foundation/text.h"

namespace html {

// Alt and S: "S"; S alone: "!S"; Ctrl, Shift and S: "^_S". Empty for keys without a name.
tool::ustring access_key_string(unsigned modifiers, int key);

}  // namespace html
