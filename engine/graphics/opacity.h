// Opacities as pictures and layers count them, up to 255.
#pragma once

#include <algorithm>

namespace gool {

// Of a share, which may be any number, or none.
constexpr int opacity_of(float share) { return share > 0 ? int(std::min(255 * share, 255.0f)) : 0; }

}  // namespace gool
