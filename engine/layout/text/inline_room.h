// An inline element as the container of what is positioned in it.
#pragma once

#include "graphics/geometry.h"

namespace html {

class element;
class view;

// From where its text begins, in the first line, to where it ends in the last one, with its padding; in the coordinates
// of the block whose text it is part of. False without such text.
bool find_inline_room(view&, element& inline_element, gool::rect& room, element*& block);

}  // namespace html
