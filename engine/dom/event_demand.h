// Some events are only made for elements that wait for them. These flags stand beside element::wants_visibility_change.
#pragma once

#include "dom/element.h"

namespace html {

inline constexpr element::flag wants_size_change{0x20000};
inline constexpr element::flag wants_size_changing{0x40000};

}  // namespace html
