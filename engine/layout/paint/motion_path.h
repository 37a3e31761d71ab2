// Where "offset-path" and its kin put an element.
#pragma once

#include "dom/element.h"

namespace html {

bool has_motion_path(const style&);
// For an element whose content box lies at the origin.
gool::affine_t get_motion(view&, element&, gool::point origin);

}  // namespace html
