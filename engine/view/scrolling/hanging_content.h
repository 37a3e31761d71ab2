// People can scroll to all boxes, also to those that hang out of others or are positioned.
#pragma once

#include "dom/element.h"

namespace html {

// It scrolls, has been laid out, and may hold some.
void note_hanging_content(element& scrolled);
// Once all boxes stand. Answers whether some that scroll have to be laid out again, as there is more in them, or less.
// A bar may push away what it was made for: then it stays.
bool include_hanging_content(view&, bool may_be_less);

}  // namespace html
