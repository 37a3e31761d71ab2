// The caret beside a picture, a table or another box: a mark at its upper or lower corner.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

namespace html {

struct box_caret {
    tool::handle<element> box;
    gool::rect bars[2];  // in its coordinates
};

// False for places in a text.
bool get_box_caret(view&, const bookmark&, box_caret&);

}  // namespace html
