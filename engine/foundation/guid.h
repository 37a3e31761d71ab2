// Names that nobody else makes.
#pragma once

#include "foundation/text.h"

namespace tool {

// 4 to 28 digits and capital letters, from the system's source of secure random numbers.
string make_guid_string();

}  // namespace tool
