// What a changed style sets in motion, or stops.
#pragma once

#include "dom/document.h"
#include "style/change_needs.h"

namespace html {

// An effect for the whole element, or a transition; and keyframes, which the first style may start, too. The last word
// is what the change needs.
void start_animations(view&, element&, document&, const tool::handle<const style>& now,
                      const tool::handle<const style>& before, need);

}  // namespace html
