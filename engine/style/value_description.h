// Declared values as scripts and inspectors see them: what kind each is, and its text.
#pragma once

#include "foundation/value.h"

namespace html {

// [kind, text], or ["list", items, separator].
tool::value describe_value(const tool::value&);

}  // namespace html
