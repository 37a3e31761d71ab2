/*
 * Finds the table columns without a shown cell and collapses them: find() marks columns over any
 * number of row ranges and sets wide cells aside, and collapse() settles those once, after the
 * last range.
 */
#include "layout/flows/hidden_columns.h"

#include "view/view.h"

namespace html::layout {

void hidden_columns::find(view& v, const table_grid& grid, size_t from, size_t to, std::vector<table_column>& columns) {
    for (size_t i = from; i < to; ++i) {
        if (table_row_is_skipped(v, grid.rows[i].element.get())) continue;
        for (const table_cell_ref& c : grid.cells_of(grid.rows[i])) {
            const bool is_hidden = c.cell->is_hidden(v);
            // Which column a wide shown cell keeps depends on the others, so it marks none yet.
            if (!is_hidden && c.columns() > 1) {
                wide_cells_.emplace_back(c.first_column, c.columns());
                continue;
            }
            for (int at = c.first_column; at <= c.last_column; ++at) {
                column_cells& cells = columns[size_t(at)].cells;
                // Relies on shown ranking above hidden, so that one shown cell outweighs hidden
                // ones in any order.
                cells = std::max(cells, is_hidden ? column_cells::hidden : column_cells::shown);
            }
        }
    }
}

void hidden_columns::collapse(std::span<table_column> columns) {
    auto is_hidden = [](const table_column& column) { return column.cells == column_cells::hidden; };
    for (const auto& [first, count] : wide_cells_) {
        const auto own = columns.subspan(size_t(first), size_t(count));
        // The column kept here also counts for later wide cells that overlap it.
        if (std::ranges::all_of(own, is_hidden)) own.front().cells = column_cells::shown;
    }
    for (table_column& column : columns) {
        // The whole record is replaced, so sizes gathered earlier are dropped.
        if (column.is_collapsed || is_hidden(column)) column = {.is_collapsed = true};
    }
}

}  // namespace html::layout
