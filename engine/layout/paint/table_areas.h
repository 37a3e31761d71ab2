// What the backgrounds and borders of a table and its parts cover.
#pragma once

#include "dom/element.h"
#include "graphics/path.h"

namespace html {

// Of a row, or a group of them: the cells without the space between them. Null where there is none, and for any other box.
tool::handle<gool::path> area_of_cells(view&, element&, const gool::rect& visible, gool::point origin);

// The border box; of a table, without the captions above and below it.
gool::rect decorated_box(const element&);

}  // namespace html
