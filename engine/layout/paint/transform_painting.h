// Where a style's transform puts an element.
#pragma once

#include "dom/element.h"

namespace html {

// For an element whose content box lies at the origin. False when it has no transform.
bool get_transform(view&, const element&, gool::point origin, gool::affine_t& out);
// Whether anything is left to see of what the matrix maps.
inline bool is_flat(const gool::affine_t& m) { return std::abs(m.a * m.d - m.b * m.c) <= 1e-7f; }

}  // namespace html
