// Points and children: which one lies under a point, which is the nearest, and what of them shows.
#pragma once

#include "dom/element.h"

namespace html::layout {

// A point of the mouse is a pixel: it belongs to the boxes that paint it, and those end before their right and bottom
// edge.
constexpr bool is_pixel_of(const gool::rect& box, gool::point p) {
    return box.left <= p.x && p.x < box.right && box.top <= p.y && p.y < box.bottom;
}

// What lies under the point of a child, or of what overflows it. The child's content box stands at `at`, in the same
// coordinates as the point; its transform is undone.
element* find_in_child(view&, element& child, gool::point at, gool::point, int mode);

// What has "pointer-events: none" lets the mouse through, but for what inside asks for it again.
bool lets_mouse_through(const element* found, const element& top);

// What clips the children, in the element's coordinates: wide open on the sides where overflow shows.
gool::rect get_children_clip(view&, element&);

// Whether the items of an element come in order of their tops.
bool is_ordered_by_y(const element&);
// For those that do: the index of the first that reaches y or below it.
int first_item_below(view&, const element&, int y);
// How far the items reach beyond their boxes with shadows and with what overflows them: those of an ordered flow are
// searched for within this distance.
int get_overhang(view&, element&);

}  // namespace html::layout
