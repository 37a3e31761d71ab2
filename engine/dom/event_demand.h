// Some events are only made for elements that wait for them, and some layers are drawn by scripts. These flags stand
// beside element::wants_visibility_change.
#pragma once

#include "dom/element.h"

namespace html {

inline constexpr element::flag wants_size_change{0x20000};
inline constexpr element::flag wants_size_changing{0x40000};
inline constexpr element::flag paints_background{0x2000000};
inline constexpr element::flag paints_content{0x4000000};
inline constexpr element::flag paints_foreground{0x8000000};
inline constexpr element::flag paints_outline{0x20000000};
// Its class has a `value`, or an `isPointInside`, of its own: script_links asks it.
inline constexpr element::flag has_script_value{0x40000000};
inline constexpr element::flag has_script_shape{0x80000000};
// Its scripts hear through script_links when it comes into a page, and when it leaves one.
inline constexpr element::flag followed_by_scripts{0x200000};
// What its scripts want of the next gesture: to pan across or down, to zoom, to turn.
inline constexpr element::flag wants_gesture[] = {element::flag(0x1000), element::flag(0x2000), element::flag(0x4000),
                                                  element::flag(0x100000)};
// What a script has said of virtual nodes: that they may change its content, or may not. Its behavior knows otherwise.
inline constexpr element::flag content_patched{0x200};
inline constexpr element::flag content_kept{0x400};
// Both: its component has left it empty, so that what scripts put there stays.
inline constexpr element::flag content_left{0x600};

}  // namespace html
