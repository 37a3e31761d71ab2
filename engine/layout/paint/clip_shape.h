// What "clip-path" and "clip" leave of an element.
#pragma once

#include "graphics/path.h"

namespace html {

class element;
class view;

// On the target, where the element stands at the origin. Null when all of it shows.
tool::handle<gool::path> get_clip_shape(view&, element&, gool::point origin);
// Of a part of a drawing with these bounds, in its own plane.
tool::handle<gool::path> get_clip_shape(view&, element&, const gool::rectf& bounds);

}  // namespace html
