// The characters that markup names: &amp; &eacute; …
#pragma once

#include "foundation/array.h"

namespace html {

// Appends the one or two characters of a name; false for an unknown one. Upper and lower case differ.
bool append_character_reference(tool::wchars name, tool::array<char16_t>& out);

// How much of the name is one that old pages write without a semicolon, as in "&copy2020"; 0 for none.
size_t length_without_semicolon(tool::wchars name);

}  // namespace html
