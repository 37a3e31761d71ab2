// Elements that selectors can't tell apart have the same style, and need not ask the rules for it.
#pragma once

#include "dom/document.h"
#include "style/computed_style.h"

namespace html {

// Null when it takes the rules to find out.
tool::handle<const style> style_of_twin(document&, element&);
// Those that come after it may have its style, which the rules have found.
void remember_for_twins(document&, element&);

}  // namespace html
