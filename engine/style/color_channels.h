// Colours as numbers from 0 to 1, without the steps of bytes.
#pragma once

#include "style/color_value.h"

namespace gool {

struct color_channels {
    float red = 0, green = 0, blue = 0, alpha = 1;
};

hsv to_hsv(const color_channels&);
color_channels to_channels(const hsv&);

}  // namespace gool
