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
std::optional<cell_place> place_of_cell(const element&);  // none for what is no cell, or was never laid out
gool::size table_size(const element& table);              // columns and rows; empty for what is no table
element* cell_at(const element& table, int row, int column);

// What is written at the top of a column and at the begin of a row.
enum class header_of { column, row };
std::vector<element*> headers_of(const element& cell, header_of);

}  // namespace html::accessibility
