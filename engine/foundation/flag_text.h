// How attributes and options write that something is on or off.
#pragma once

#include "foundation/slice.h"

namespace tool {

// All but "false", "no" and "off" means yes, also an empty text.
inline bool says_yes(wchars text) { return text != u"false" && text != u"no" && text != u"off"; }

}  // namespace tool
