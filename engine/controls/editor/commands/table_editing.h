// Rows, columns and cells of the tables in an editor.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/selection/selection_model.h"

namespace html::behavior {

// What the commands work on: the selected cells, or where the one around the caret begins. None without any.
cell_selection find_edited_cells(view&, selection_model&, const element& root);

// The table goes with its last column, and with all rows of a row group.
bool delete_rows(view&, range_action&, const cell_selection&);
bool delete_columns(view&, range_action&, const cell_selection&);
bool insert_row(view&, range_action&, const cell_selection&, bool after);
// Before the row with that number, or behind the last one. Its cells are like those of another row beside it; cells
// that reach over the place grow. Null when the group was never laid out.
element* insert_table_row(view&, range_action&, element& row_group, int row, int like);
// Below the row when the place is at its end, else above it. Answers the place in its first cell.
bookmark insert_row_at(view&, range_action&, const bookmark&);
bool insert_column(view&, range_action&, const cell_selection&, bool after);
// The first cell takes the place of all, and what they hold. Cells that lie there in part are split before.
bool merge_cells(view&, range_action&, const cell_selection&);
bool can_split_cells(const cell_selection&);
bool split_cells(view&, range_action&, const cell_selection&);

}  // namespace html::behavior
