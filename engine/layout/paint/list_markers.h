// The marker beside a list item's first line: a picture, a shape, a number, or lines that join the items of a tree.
#pragma once

#include "dom/element.h"

namespace html {

// The text of a number is laid out once, and kept while it stays the same.
class list_marker {
public:
    int type = 0, number = 0;
    bool has_gap = false;  // between it and the item
    tool::handle<element> text;
    tool::handle<const style> item_style;  // that it has been made for
};

// What an inside bullet takes of the first line; 0 for other elements.
int get_inside_marker_room(view&, element&);
// As people read it: "•" or "2."; empty for pictures and for elements without one.
tool::ustring read_list_marker(const element&);
void paint_list_marker(view&, element&, gool::graphics&, gool::point origin);

}  // namespace html
