// Enter, alone and with Shift or Control.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

// A new paragraph or item begins at the caret. In an empty item, the list ends instead.
bool insert_break_at(view&, editing_ctx&, range_action&, const bookmark_range&);
// A new line in the same paragraph.
bool insert_soft_break(view&, editing_ctx&, range_action&, const bookmark_range&);
// A new paragraph within what the text stands in, such as a cell, an item or a DIV.
bool insert_block_break(view&, editing_ctx&, range_action&, const bookmark_range&);

}  // namespace html::behavior
