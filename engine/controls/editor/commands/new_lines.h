// Lines for what comes to stand between blocks.
#pragma once

#include "controls/editor/core/transaction.h"

namespace html::behavior {

// A new paragraph or item. Beside cells it is a new row, and the place in its first cell. Where the place has a line
// already, it stays. An invalid place where no text can come.
bookmark make_line(view&, range_action&, const bookmark&, const element& root);

// Loose text around the place becomes a paragraph, before another one comes to stand beside it. Answers the same place.
bookmark hold_loose_text(view&, editing_ctx&, range_action&, const bookmark&);

}  // namespace html::behavior
