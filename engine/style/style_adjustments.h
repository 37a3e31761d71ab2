// What some tags, mirrored boxes and flexible boxes make of the declared values, before the style is completed.
#pragma once

#include "style/computed_style.h"

namespace html {

void adjust_style(const element&, style&);
// "translate", "rotate" and "scale" become a part of "transform".
void join_transforms(style&);

}  // namespace html
