// The outlines of shapes: what their attributes say becomes a path.
#pragma once

#include "dom/element.h"
#include "graphics/path.h"

namespace html::svg {

// Null for elements that have no shape of their own. Percentages measure the root's view box.
tool::handle<gool::path> make_outline(view&, const element&, gool::sizef view_box);
// What a USE element refers to by "#id"; null when there is no such element.
element* find_referenced(const element&);

}  // namespace html::svg
