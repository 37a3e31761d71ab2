// "animation: fade 1s, slide 2s": how each of several animations runs.
#pragma once

#include "style/computed_style.h"

namespace html {

struct declared_value;

// Of a style that names none, or one, that is all there is to keep. What has commas, and what is said after it, is kept
// for those behind the first.
void keep_animation_list(style&, int property, const declared_value&);

int animation_count(const style&);
// Its "animation" group is about the animation of that number.
tool::handle<const style> animation_settings(view&, element&, const style&, int number);

}  // namespace html
