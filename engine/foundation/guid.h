// Names that nobody else makes.
#pragma once

#include "foundation/text.h"

namespace tool {

// 4 to 28 digits and capital letters, from the system's source of secure random numbers.
string make_guid_string();
// "f81d4fae-7dec-41d0-a765-00a0c91e6bf6", at random.
string make_uuid_string();

}  // namespace tool
