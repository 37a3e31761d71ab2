// What a changed style sets in motion, or stops.
#pragma once

#include "css/property_registry.h"
#include "dom/document.h"

namespace html {

// An effect for the whole element, or a transition; and keyframes, which the first style may start, too. The level is
// that of the change.
void start_animations(view&, element&, document&, const tool::handle<const style>& now,
                      const tool::handle<const style>& before, change_level);

}  // namespace html
