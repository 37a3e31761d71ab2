// Boxes that leave the plane of their page, and how those that stand in one space hide each other.
#pragma once

#include "dom/element.h"
#include "graphics/space_matrix.h"

namespace gool {
class graphics;
}

namespace html {

// Whether such a box has to be told where it stands in space, before it is painted.
bool stands_in_space(const style&);
// Whether what lies in the box stands in the same space, and isn't seen as one flat picture.
bool keeps_depth(const style&);

// For an element whose content box lies at the origin, with the perspective that it is seen in.
gool::space_matrix get_space_transform(view&, element&, gool::point origin);
// Prepares for painting it; false when only its hidden back could be seen.
bool enter_space(view&, element&, gool::graphics&, gool::point origin);

// Where an element stands, for a viewer of the box that keeps its depth: nearer ones have larger numbers.
struct depth {
    double from_viewer = 0;
    double above_plane = 0;  // of that box
};
depth get_depth(view&, element&, const gool::graphics&, gool::point origin);

}  // namespace html
