// Where a line of text may end, for the text that most pages are made of.
#pragma once

#include "modules/skunicode/include/SkUnicode.h"

#include <string_view>

namespace html {

// Writes what the Unicode library would say of each character, and of the end. False, with nothing promised about the
// flags, where the rules are not as simple as words between spaces: then the library has to be asked.
bool find_simple_line_breaks(std::string_view text, skia_private::TArray<SkUnicode::CodeUnitFlags, true>& flags);

}  // namespace html
