// Delete and Backspace.
#pragma once

#include "controls/editor/core/undo_history.h"

namespace html::behavior {

// The character behind or before the caret; between two paragraphs, what parts them. With nothing before its list, the
// first item leaves that. False where there is nothing to delete. Several characters in a row are one step.
bool delete_character(view&, editing_ctx&, undo_history&, bool forwards);
// As far as a caret gets by the first move and then the second: a word, or the rest of a line. Never into another cell.
bool delete_up_to(view&, editing_ctx&, undo_history&, caret_move first, caret_move then);

}  // namespace html::behavior
