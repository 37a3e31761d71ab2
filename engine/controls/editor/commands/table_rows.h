// New rows in the tables of an editor.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

// Before the row with that number, or behind the last one. Its cells are like those of another row beside it; cells
// that reach over the place grow. Null when the group was never laid out.
element* insert_table_row(view&, range_action&, element& row_group, int row, int like);

// Empty, and looks like the other one.
tool::handle<element> create_cell_like(const element& cell, int tag);

// Below the row when the place is at its end, else above it. Answers the place in its first cell.
bookmark insert_row_at(view&, range_action&, const bookmark&);

}  // namespace html::behavior
