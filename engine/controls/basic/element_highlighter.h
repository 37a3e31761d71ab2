// Marks an element of a view, for tools that point at it.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// One at a time. Null ends it, and so does an element of another view; the answer is then false.
bool highlight_element(view&, element*);
element* get_highlighted_element(const view&);

}  // namespace html::behavior
