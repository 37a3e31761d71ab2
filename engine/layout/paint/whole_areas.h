// Parts of a view's picture that are only right when all of them is painted: a filter sees what lies around it, and how
// edges are smoothed that stand askew depends on where they are cut.
#pragma once

#include "dom/element.h"

namespace html {

// What has just been painted.
void note_whole_area(const view&, const gool::rect&);
void note_if_askew(const view&, const gool::affine_t& transform, const gool::rect& box);
// Answers the area with those that it touches: when any pixel of them changes, all are painted anew.
gool::rect include_whole_areas(const view&, gool::rect area);
// Before an area is painted, which finds them again.
void forget_whole_areas(const view&, const gool::rect& area);

}  // namespace html
