// Images, and the layers that backgrounds and foregrounds are made of.
#pragma once

#include "css/values/property_rule.h"

namespace html {

// An address, a path, an icon, a cell of an image map, a gradient, or none.
bool parse_image_value(gool::image_ref&, element_context&, const tool::value&);
// One to four values that say where a picture lies in its area.
bool parse_position(side_lengths&, tool::slice<tool::value>);

}  // namespace html
