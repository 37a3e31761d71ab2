// Points and children: which one lies under a point, which is the nearest, and what of them shows.
#pragma once

#include "dom/element.h"

namespace html::layout {

// The layout child nearest to a point in the element's coordinates; null without any.
element* find_nearest_item(view&, element&, gool::point);

// What clips the children, in the element's coordinates: wide open on the sides where overflow shows.
gool::rect get_children_clip(view&, element&);

// For flows whose items come in order of their tops: the index of the first that reaches y or below it.
int first_item_below(view&, const element&, int y);

}  // namespace html::layout
