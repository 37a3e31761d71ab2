// A part of a document as markup or as plain text, for the clipboard and for scripts.
#pragma once

#include "dom/markup.h"

namespace html {

// Well-formed: elements that are cut through are opened and closed again. With a fragment root, comments mark the
// selected part, and the elements around it are written too, up to that root.
void write_range(ostream&, const bookmark& start, const bookmark& end, const element* fragment_root = nullptr);
// The cells as a table of their own, those of one row together.
void write_cells(ostream&, tool::slice<tool::handle<element>> cells);

// As it looks: without what is hidden, white space collapsed where the style says so, a line for each block.
tool::ustring range_text(view&, const bookmark& start, const bookmark& end);

}  // namespace html
