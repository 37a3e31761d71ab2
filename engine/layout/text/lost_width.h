// Boxes are whole pixels wide, texts and their rooms aren't.
#pragma once

#include "dom/element.h"

namespace html {

// How much more room than its pixels a block has: one for "5ch" holds five digits, and a third of 100 pixels has 33.3
// of them.
float find_lost_width(view&, const element& block);

// In a row of flexible boxes, or a table, what is made for its text is a pixel narrower than that now and then.
bool is_made_for_text(const element& block);

}  // namespace html
