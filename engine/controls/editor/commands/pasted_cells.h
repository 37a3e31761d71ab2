// Cells that come into a table from another place, or back to their own.
#pragma once

#include "controls/editor/core/transaction.h"
#include "dom/element.h"

namespace html::behavior {

// The rows of a fragment that holds nothing else, as programs for tables copy them; none when there is more in it, or
// some of its cells span others.
tool::array<tool::handle<element>> find_plain_rows(tool::slice<tool::handle<node>> fragment);

// Each takes the place of what a cell holds, from this one on to the right and down. Rows are added where they are
// missing. False when they are too wide for the table.
bool fill_cells(view&, range_action&, const element& first, tool::slice<tool::handle<element>> rows);

}  // namespace html::behavior
