// linear-gradient(…), radial-gradient(…) and conic-gradient(…).
#pragma once

#include "style/effects/gradient.h"

namespace html {

// Null when the value is no gradient, or one that makes no sense.
tool::handle<gradient> parse_gradient(const tool::value&);

}  // namespace html
