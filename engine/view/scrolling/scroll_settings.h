// How an element scrolls: what its "scroll-manner" says, and what is usual otherwise.
#pragma once

#include "dom/element.h"

#include <string_view>

namespace html {

// Whether what the switch is for glides: "step-animation", "page-animation", "home-animation" or "wheel-animation".
bool glides(const element&, bool vertical, std::string_view what);

// One "step", "page" or "wheel-step" in pixels; unset where the style leaves it open.
int read_scroll_distance(view&, element&, bool vertical, std::string_view what, int page);
// Whether steps and pages end where rows do.
bool snaps_to_rows(const element&, bool vertical, std::string_view what);

}  // namespace html
