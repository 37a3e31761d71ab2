// Lengths that are others without a change of the style: some are in vw or vh, and a calc() may ask for an attribute.
#pragma once

#include "dom/element.h"

namespace html {

// The element has one.
inline constexpr element::flag sized_by_others{0x1};

}  // namespace html
