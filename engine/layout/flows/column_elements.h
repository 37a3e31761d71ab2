// "col" and "colgroup": what a table's columns say of themselves.
#pragma once

#include "layout/flows/table_structure.h"

#include <functional>

namespace html::layout {

// Groups come before what they hold. Counts on from `at` up to the number of columns.
using column_visitor = std::function<void(element&, int first, int end, bool holds_others)>;
void each_column_element(view&, const element& around, int count, int& at, const column_visitor&);

// Not beyond the limit. Spans of cells may reach into columns that no cell begins in, where there is a "col" for them.
int count_column_elements(view&, const element& table, int limit);
// They say how wide their columns are, as a cell in each of them would.
void add_column_elements(view&, const element& table, std::vector<table_column>&);
// Under the rows.
void paint_column_backgrounds(view&, element& table, gool::graphics&, gool::point at);

}  // namespace html::layout
