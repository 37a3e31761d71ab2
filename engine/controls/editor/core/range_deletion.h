// Deletes what is selected in an editor, from any place to any other.
#pragma once

#include "controls/editor/core/undo_history.h"

namespace html::behavior {

// What stands on both sides of the range comes to stand in one paragraph. Cells stay when the range begins or ends in
// their table, and only lose what they hold. Answers the place for the caret; an invalid one when nothing could be
// deleted. `caret_forward` has it stand in the right part where the two can't be joined.
bookmark delete_range(view&, editing_ctx&, range_action&, const bookmark& a, const bookmark& b,
                      bool caret_forward = true);

// As a command, with the caret where the range was.
bool delete_selection(view&, editing_ctx&, undo_history&);

}  // namespace html::behavior
