// The filters of background and foreground images.
#pragma once

#include "css/values/property_rule.h"

namespace html {

bool parse_image_transformation(image_layer&, element_context&, tool::slice<tool::value>);

}  // namespace html
