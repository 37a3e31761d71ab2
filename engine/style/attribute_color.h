// The colours of old attributes, as <body bgcolor=…>.
#pragma once

#include "style/color_value.h"

namespace html {

// Any text names one there: what is no colour is taken for the digits of one.
color_v parse_attribute_color(tool::wchars);

}  // namespace html
