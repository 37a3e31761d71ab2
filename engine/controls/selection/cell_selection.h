// The rectangle of table cells between two of them.
#pragma once

#include "dom/element.h"

namespace html {

// Rows and columns are those of the last layout; both ends belong to it.
struct cell_selection {
    tool::weak_handle<element> row_group;  // whose cells they are; null when none are selected
    int first_row = 0, last_row = -1;
    int first_column = 0, last_column = -1;

    // Around the cells that two nodes lie in, or are. Nothing unless one row group has both.
    static cell_selection between(const node&, const node&);
    bool is_none() const { return !row_group.get(); }
    bool has_many() const { return !is_none() && (first_row < last_row || first_column < last_column); }
    tool::array<tool::handle<element>> list() const;  // row by row, each cell once
};

element* find_cell(const node&);  // the nearest cell around it, or the node itself

}  // namespace html
