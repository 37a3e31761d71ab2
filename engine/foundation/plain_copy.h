// What strangers' scripts hand over, as numbers, texts, dates, bytes, lists and maps.
#pragma once

#include "foundation/value.h"

namespace tool {

// Reading it calls nobody, and it says the same each time. Their objects are read once; what is no data, as functions
// and elements, is null, and so is what lies too deep or beyond 100,000 items: then it wasn't all.
value plain_copy(const value&, bool* is_all = nullptr);

}  // namespace tool
