// Numbers as lists and counters show them.
#pragma once

#include "foundation/text.h"

namespace html {

// "mcmxciv"; empty for what has no such form.
tool::ustring to_roman(int);
// "a" to "z", "aa" …
tool::ustring to_letters(int);
// A number as lists of that type show it, without the dot behind it.
tool::ustring to_numeral(int list_type, int);

}  // namespace html
