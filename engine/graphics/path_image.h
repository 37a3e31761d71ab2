// Pictures drawn from path data, in the current text colour.
#pragma once

#include "graphics/image.h"

namespace gool {

tool::handle<image> make_path_image(tool::wchars path_data);
// One of the built-in icons; null for an unknown name.
tool::handle<image> make_icon_image(tool::wchars name);

}  // namespace gool
