// What "clip-path" and "clip" leave of an element.
#pragma once

#include "foundation/value.h"
#include "graphics/path.h"

namespace html {

class element;
class view;

// On the target, where the element stands at the origin. Null when all of it shows.
tool::handle<gool::path> get_clip_shape(view&, element&, gool::point origin);
// circle(), inset(), polygon() and their kin, and path("…"), in the box that they measure.
tool::handle<gool::path> make_basic_shape(view&, element&, const tool::value&, const gool::rectf& box);
// Of a part of a drawing with these bounds, in its own plane.
tool::handle<gool::path> get_clip_shape(view&, element&, const gool::rectf& bounds);

}  // namespace html
