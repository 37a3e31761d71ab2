// The filters that style sheets name.
#pragma once

#include "graphics/image_filter.h"

#include <array>

namespace gool {

tool::handle<image_filter> make_no_filter();
// Contrast and brightness from 0 to 1, where 0.5 changes nothing; gamma from 0 to 4.
tool::handle<image_filter> make_contrast_brightness_gamma(float contrast, float brightness, float gamma);
// Black becomes the colour, white stays.
tool::handle<image_filter> make_colorize(color);
tool::handle<image_filter> make_hue(float degrees);
tool::handle<image_filter> make_saturation(float);  // 0 to 1
tool::handle<image_filter> make_opacity(float);
tool::handle<image_filter> make_flip(bool horizontally);
// Greys become shades of one colour, or of a scale of five from dark to light. Strong colours stay as they are.
tool::handle<image_filter> make_color_schema(color);
tool::handle<image_filter> make_color_schema(const std::array<color, 5>&);

}  // namespace gool
