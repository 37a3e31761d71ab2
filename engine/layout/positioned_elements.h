// Elements with a position of their own. Their containing block lays them out, after its own content, and paints them.
#pragma once

#include "layout/layout_record.h"

#include <vector>

namespace html {

namespace layout {

// A flow, or a line of text, has met an element that is positioned: its container learns of it. Elements that leave
// the flow are told where they would have stood, in the coordinates of whoever lays them out.
void meet_positioned(view&, element&, gool::point static_position);

void lay_out_positioned(view&, element& container);

// Lays out one of them, unless the flow has done it. Answers where its content box begins in that of its container.
gool::point lay_out_one(view&, element& container, element&);
// Boxes that are only moved from their place in the flow are many, and most have the container that they had. On the
// way up to it, their place is found as well. False where it takes more than that.
bool find_in_flow(view&, const element& container, element&, gool::point& place);

// Of transforms and filters; an empty list of them does nothing.
template <class List>
bool has_items(const List& list) {
    return list && !list->items.is_empty();
}

// Opacity, transforms, filters and the like show a box and its content as one picture.
bool is_one_picture(const style&);
void restack_noted(view&);
// Such a box is painted above the flow, as positioned elements are, if it is one when it is laid out.
bool is_raised(const style&);
void note_raised(view&, element&);
// Painted by its positioned container, not by the flow that it stands in.
bool is_stacked(view&, element&);

// A positioned element in the order of painting, and where its content box begins in the content of the container.
struct stacked_element {
    tool::handle<element> box;
    gool::point at;
    int z_index;
};
// What a container paints above and below its flow. Boxes without a z-index don't keep what has one to themselves: it
// stands among that of the box around them. With an area of the content, those that don't reach into it may be missing.
std::vector<stacked_element> get_stack(view&, element& container, const gool::rect* area = nullptr);

// By "left" and "top", or else "right" and "bottom"; nothing for other elements.
gool::point get_relative_offset(view&, const element&);
// How far a sticky box has moved to stay in sight; nothing for other elements.
gool::point get_sticky_offset(view&, element&);
// Whose content an element stands in, and where its own content box begins there, scrolled or aligned as the content
// is. Nobody's for a view's root.
struct place {
    element* container;
    gool::point at;
};
place get_place(view&, element&);
// From the content box of an ancestor that the element's place depends on, to where it really stands.
gool::point get_place_in(view&, element&, const element& ancestor);
// From the content box of the ancestor, for what is positioned from where the flow has put it.
gool::point get_offset_from(view&, element&, const element& ancestor);

// Sizes a view's root, or an element in a popup window, for the room that it has.
void size_to_available(view&, element&, gool::size available);

}  // namespace layout
}  // namespace html
