// Which of several pictures an IMG shows.
#pragma once

#include "dom/element.h"

namespace html {

struct picture_choice {
    tool::string url;   // nothing where only "src" names one
    float density = 1;  // its pixels in one of the page
};

// By "srcset" and "sizes", and those of the SOURCE elements before it in a PICTURE.
picture_choice choose_picture(view&, const element& image);
// Whether a change of this attribute may lead to another picture.
bool chooses_picture(int attribute);

}  // namespace html
