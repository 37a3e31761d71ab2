// How the columns of a table share its width where none of them is a spring.
#pragma once

#include "layout/flows/table_structure.h"

namespace html::layout {

// Each gets between what it needs and what it would like. Columns with a share of the table come first, then those with
// a width, then the others; these take what is left over.
void share_table_width(std::span<table_column>, int room);

// "table-layout: fixed": widths and shares as they are declared. All others are springs, of one unit if they don't say.
void share_fixed_table_width(std::span<table_column>, int room);

// Where they need more than there is, the widest ones give way: all get the same width, but for those that need less.
void narrow_widest_columns(std::span<table_column>, int room);

}  // namespace html::layout
