// Two backgrounds of an element of which one fades into the other.
#pragma once

#include "style/box_style.h"

namespace html {

struct background_fade {
    image_layers from, to;
    float progress = 0;
};

}  // namespace html
