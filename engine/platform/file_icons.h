// The pictures that the desktop has for files and folders.
#pragma once

#include "graphics/image.h"

namespace platform {

// The user's choice; without one, that of most desktops. On the thread of the windows, like the icons.
void set_icon_theme(const tool::string& name);
const tool::string& get_icon_theme();

// For the file itself, or for the type that its name stands for, whether there is such a file or not. That many
// pixels large, or smaller; null when the theme has none. Files of one type share their picture.
tool::handle<gool::image> find_file_icon(const tool::ustring& path, bool by_name_alone, int size);

}  // namespace platform
