// The page as assistive programs walk through it.
#pragma once

#include "dom/element.h"

namespace html::accessibility {

// Elements and texts in their order, and the popups that show for the element. Buttons, fields and texts that are read
// as a whole have none.
tool::array<tool::handle<node>> children_of(view&, element&);
element* parent_of(view&, const node&);
// The element, or the nearest around it that is met on the way down; null for none. Fields speak for their parts.
element* listed_at(view&, element*);

// Numbers and drop-downs have a part that people write in; others are written in themselves.
element& typed_part(element&);

// In a rich text, the paragraph that is read before this one or behind it; null for none.
element* next_paragraph(view&, element& paragraph, bool forwards);

element* focused_in(view&, element& focus);          // the item of a list that has the focus
element* hit_test(view&, element&, gool::point at);  // in the view's coordinates

// A new value, of which the page hears as if it had been chosen at the keyboard.
void fill_in(view&, element&, const tool::value&);
// A node of a tree: opens what is closed, and closes what is open.
void turn_node(view&, element&);
// Does what a click would do. Answers whether anybody has done something.
bool press(view&, element&);

}  // namespace html::accessibility
