// Which characters a field takes, as its page says: "0~9" digits, "^a~z" all but these letters.
#pragma once

#include "foundation/text.h"

namespace html::behavior {

// A range has a tilde between its ends. A backslash makes the character behind it an ordinary one, and so does the very
// beginning a tilde.
bool passes_filter(tool::wchars filter, char16_t);

}  // namespace html::behavior
