// Who stands in the flow of a container. Whoever lays out, paints, searches or scrolls its items asks here.
#pragma once

namespace html {

class element;
class view;

namespace layout {

// Has a place among the items: not hidden, a popup, or positioned away. So have floats, beside the others.
bool takes_room(view&, element& item);
// Stands before or behind the others: takes room, and doesn't float.
bool takes_part_in_flow(view&, element& item);
// Is painted and found together with the others, where it has been laid out: neither a float nor stacked above them.
bool is_shown_in_flow(view&, element& item);

}  // namespace layout
}  // namespace html
