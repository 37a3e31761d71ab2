// The buttons of a mouse, as its events count them.
#pragma once

namespace html {

inline constexpr unsigned main_button = 1;  // the left one, unless its user has it otherwise
inline constexpr unsigned middle_button = 4;

}  // namespace html
