// Elements with a position of their own. Their containing block lays them out, after its own content, and paints them.
#pragma once

#include "layout/layout_record.h"

#include <algorithm>
#include <vector>

namespace html {

// The positioned descendants of a container, in document order until they are sorted for painting.
// Holds its elements: a page may change while it is laid out.
class out_of_flow_list {
public:
    struct entry {
        tool::handle<element> box;
        gool::point offset;  // of its content box, from that of the container
        bool waits = true;   // for its turn in a layout of the list
        bool is_shown = true;
        // In the container's content: fixed elements stay where they are when it is scrolled.
        gool::point get_place(view&, const element& container) const;
    };

    void add(element&);
    void remove(const element&);
    void clear();
    bool is_empty() const { return entries_.is_empty(); }
    entry* find(const element&);

    // In the order of painting: by z-index, then as they stand in the document.
    const tool::array<entry>& in_painting_order(view&, element& container);
    // Forgets the elements that have left, or belong to another container by now.
    void lay_out(view&, element& container);
    // Something has changed with an element: those in it may have another container. Adds them to the others.
    void recheck_those_in(view&, element& container, const element& around, tool::array<tool::handle<element>>& found);

private:
    template <class Test>
    void lay_out_those(view&, element& container, Test&&);
    void place_those_in_flow(view&, element& container);
    void lay_out_waiting(view&, element& container);
    bool lay_out_round(view&, element& container);  // answers whether there were any
    bool is_inside_waiting(const element& box);
    void set_offset(int index, const element& box, gool::point);

    tool::array<entry> entries_;
    bool is_sorted_ = false;
    bool is_laid_out_ = false;       // those that leave the flow
    bool are_places_known_ = false;  // of the others
    bool has_waiting_ = false;       // some that are to be looked at again
};

namespace layout {

// A flow, or a line of text, has met an element that is positioned: its container learns of it. Elements that leave
// the flow are told where they would have stood, in the coordinates of whoever lays them out.
void meet_positioned(view&, element&, gool::point static_position);

void lay_out_positioned(view&, element& container);

// Of transforms and filters; an empty list of them does nothing.
template <class List>
bool has_items(const List& list) {
    return list && !list->items.is_empty();
}

// Opacity, transforms, filters and the like show a box and its content as one picture.
bool is_one_picture(const style&);
void restack_noted(view&);
// Such a box is painted above the flow, as positioned elements are, if it is one when it is laid out.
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
// stands among that of the box around them.
std::vector<stacked_element> get_stack(view&, element& container);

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
