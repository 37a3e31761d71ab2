/*
 * Answers questions about rows and cells from the grid that layout keeps for a row group. Without
 * a grid the answer is null or false, and an output argument stays as it was. Last rows and
 * columns belong to the area, and elements come back as plain pointers that hold nothing alive.
 */
#include "layout/table_queries.h"

#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"

namespace html::layout {

namespace {

table_area area_of(const table_cell_ref& c) { return {c.first_row, c.last_row, c.first_column, c.last_column}; }

}  // namespace

bool table_grid_size(const element& group, gool::size& out) {
    if (!table_grid::of(group)) return false;
    out = {group.flow().get_column_count(group), group.flow().get_row_count(group)};
    return true;
}

element* row_at(const element& group, int row) {
    const table_grid* grid = table_grid::of(group);
    return grid && row >= 0 && row < int(grid->rows.size()) ? grid->rows[size_t(row)].element.get() : nullptr;
}

element* cell_at(const element& group, int row, int column) {
    const table_grid* grid = table_grid::of(group);
    return grid ? grid->cell_at(row, column) : nullptr;
}

element* cell_covering(const element& group, int row, int column, table_area* area) {
    table_grid* grid = table_grid::of(group);
    if (!grid || row >= int(grid->rows.size())) return nullptr;
    // Rows above are searched too, for a cell that spans down: asked for row 3, a cell of rows 1
    // to 3 is met at r = 1. A negative row skips the loop and gives null.
    for (int r = row; r >= 0; --r) {
        for (const table_cell_ref& c : grid->cells_of(grid->rows[size_t(r)])) {
            if (c.first_column > column || c.last_column < column || c.last_row < row) continue;
            if (area) *area = area_of(c);
            return c.cell.get();
        }
    }
    return nullptr;
}

bool cell_extent(const element& group, const element& inside, table_area& out) {
    for (const element* e = &inside; e && e != &group; e = e->layout_parent()) {
        const element* row = e->layout_parent();
        // In a nested table, the inner row's parent is another group, so the climb goes on to the
        // cell of this one.
        table_grid* grid = row && row->layout_parent() == &group ? table_grid::around(*row) : nullptr;
        if (!grid) continue;
        for (const table_cell_ref& c : grid->cells_of(grid->rows[size_t(row->layout().item_index)])) {
            if (c.cell != e) continue;
            out = area_of(c);
            return true;
        }
    }
    return false;
}

}  // namespace html::layout
