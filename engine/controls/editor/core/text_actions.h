// Undoable changes of texts.
#pragma once

#include "controls/editor/core/transaction.h"

namespace html::behavior {

// Changes that follow each other at one place become one, so that a typed sentence takes the room of its letters.
void replace_text(view&, range_action&, text&, int from, int to, tool::wchars with);

// Where the text has no node yet, it gets one. Answers the place behind the new text. Of white space that the page
// would collapse, so much becomes no-break spaces that all of it is seen.
bookmark insert_text(view&, range_action&, const bookmark& at, tool::wchars);
// The place where it was.
bookmark delete_text_range(view&, range_action&, text&, int from, int to);

// These nodes have come to stand beside a text: a no-break space that it only had for the end of its line is an
// ordinary one again.
void relieve_spaces_around(view&, range_action&, const node& first, const node& last);

}  // namespace html::behavior
