// Columns that take no room: those that the page collapses, and those whose cells are all hidden.
#pragma once

#include "layout/flows/table_structure.h"

#include <algorithm>
#include <iterator>

namespace html::layout {

class hidden_columns {
public:
    // Looks at the cells of some rows.
    void find(view&, const table_grid&, size_t from, size_t to, std::vector<table_column>&);
    // When all have been seen. Each cell that is shown keeps a column.
    void collapse(std::span<table_column>);

private:
    std::vector<std::pair<int, int>> wide_cells_;  // the first column, and how many they cover
};

// They have no part in what the others share.
template <class Share>
void share_among_seen(std::span<table_column> columns, Share&& share) {
    if (std::ranges::none_of(columns, &table_column::is_collapsed)) return share(columns);
    std::vector<table_column> seen;
    std::ranges::remove_copy_if(columns, std::back_inserter(seen), &table_column::is_collapsed);
    share(std::span(seen));
    auto next = seen.begin();
    for (table_column& column : columns) {
        if (!column.is_collapsed) column = *next++;
    }
}

}  // namespace html::layout
