// One function of a "transform".
#pragma once

#include "foundation/value.h"
#include "style/effects/transform.h"

namespace html {

// Null when it makes no sense.
tool::handle<transform_t> read_transform(const tool::value&);

}  // namespace html
