// The options of a list, one after the other.
#pragma once

#include "dom/element_values.h"

namespace html::behavior {

// The element that follows in its page, or comes before it, below a top; null at the end. Without one to start from,
// the first or the last.
element* step_below(const element& top, element* from, bool forwards);

// By its "value", its "key", or else its text.
tool::value option_value(element& option, const tool::ustring& as);

// What another behavior of the list has left chosen counts more than the markup. It is taken over one by one: answers
// whether the option was chosen, and leaves that to the list.
bool is_chosen_from(const element& list);
bool take_choice(element& option);

// Whether it is chosen, or is what a drop-down shows while nothing is chosen.
bool is_selected(const element& option);

}  // namespace html::behavior
