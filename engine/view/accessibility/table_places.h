// Where the cells of a table stand, as its last layout has left them: in one grid, whatever groups its rows have.
#pragma once

#include "dom/element.h"

#include <optional>
#include <vector>

namespace html::accessibility {

struct cell_place {
    element* table;
    int row, column, rows, columns;
};
// None for what is no cell of a table, or was never laid out.
std::optional<cell_place> place_of_cell(view&, const element&);
gool::size table_size(const element& table);  // columns and rows
int row_count(view&, const element& table);   // in a list, the items that show
element* cell_at(const element& table, int row, int column);

// What is written at the top of a column and at the begin of a row.
enum class header_of { column, row };
std::vector<element*> headers_of(view&, const element& cell, header_of);

}  // namespace html::accessibility
