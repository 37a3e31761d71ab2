// The names of the fonts that the system has.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace gool {

tool::array<tool::string> font_families();  // in alphabetical order

}  // namespace gool
