// Delete and Backspace.
#pragma once

#include "controls/editor/core/undo_history.h"

namespace html::behavior {

// The character behind or before the caret; between two paragraphs, what parts them. With nothing before its list, the
// first item leaves that. False where there is nothing to delete. Several characters in a row are one step.
bool delete_character(view&, editing_ctx&, undo_history&, bool forwards);

}  // namespace html::behavior
