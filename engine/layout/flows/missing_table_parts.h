// Rows and cells may stand anywhere. What a table needs around them, and the page doesn't have, is added here.
#pragma once

#include "dom/element.h"

namespace html::layout {

// Puts a table around rows and cells that follow each other in an ordinary box.
tool::array<tool::handle<node>> add_missing_tables(view&, element& container, tool::array<tool::handle<node>>);
// The same in a line of text.
tool::array<tool::handle<node>> add_missing_inline_tables(view&, element& around, tool::array<tool::handle<node>>);
// Puts a row around cells and texts that follow each other in a table, or in one of its groups.
tool::array<tool::handle<node>> add_missing_rows(view&, element& container, tool::array<tool::handle<node>>);
// Puts a cell around the texts between the cells of a row.
tool::array<tool::handle<node>> add_missing_cells(view&, element& row, tool::array<tool::handle<node>>);

}  // namespace html::layout
