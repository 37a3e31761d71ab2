// What somebody types, or puts into a text.
#pragma once

#include "controls/editor/commands/span_formatting.h"

namespace html::behavior {

// Commands change the text within the entry that undo_history::run_transaction gives them. They take the two ends of
// the selection in the order of the document, and answer whether something has changed.

// In the place of what is selected. Each further line goes into a paragraph of its own.
bool insert_text_at(view&, editing_ctx&, range_action&, const bookmark_range&, tool::wchars, const pending_spans& = {});
// Blocks part the paragraph that they are put in.
bool insert_element(view&, editing_ctx&, range_action&, const bookmark_range&, tool::handle<element>);

// The place of what was selected, once that is gone.
bookmark replace_selection(view&, editing_ctx&, range_action&, const bookmark_range&);

}  // namespace html::behavior
