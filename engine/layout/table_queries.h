// Where the cells of a table's row group stand, as its last layout has left them: for those who edit tables.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

namespace html::layout {

struct table_area {
    int first_row = 0, last_row = 0;
    int first_column = 0, last_column = 0;
};

// Columns and rows; false when the group was never laid out.
bool table_grid_size(const element& row_group, gool::size& out);
element* row_at(const element& row_group, int row);
// The cell that begins there; none in the rest of its area.
element* cell_at(const element& row_group, int row, int column);
element* cell_covering(const element& row_group, int row, int column, table_area* = nullptr);
// Of the cell that is the element or holds it; false when the group has none.
bool cell_extent(const element& row_group, const element& inside, table_area& out);

}  // namespace html::layout
