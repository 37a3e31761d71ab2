// Where children come and go, the boxes of those that stay wait for the next layout, which makes only the others.
#pragma once

#include "dom/element.h"

namespace html {

// The flow's state of a container meanwhile.
class changed_items final : public tool::resource_x<changed_items> {
public:
    static changed_items* of(const element& container);

    tool::array<tool::handle<element>> items;  // null for those that have gone
    tool::handle<tool::resource> state;        // of the flow before
    int from = 0;                              // the first child that may be another one
};

namespace layout {

// Those that hold a part of what the element shows: it may stand in a line, or in columns.
void drop_boxes_around(view&, element&);

}  // namespace layout
}  // namespace html
