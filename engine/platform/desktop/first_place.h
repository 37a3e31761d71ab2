// Where a new window lies, and how large it is: as its creator wants, or else as its page does.
#pragma once

#include "graphics/geometry.h"

namespace html {
struct root_attributes;
struct window_params;
class view;
}  // namespace html

namespace xwing {

// With the window's frame around it. The page may be missing.
gool::rect find_first_place(html::view&, const html::window_params&, const html::root_attributes&, gool::insets frame);

}  // namespace xwing
