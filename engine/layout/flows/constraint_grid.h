// The engine's own grid: what its flow remembers of a container.
#pragma once

#include "dom/element.h"
#include "layout/flows/grid_tracks.h"

namespace html {

struct grid_cell {
    tool::handle<element> box;  // none when no child took the cell of a template
    int first_column = 0, last_column = 0;
    int first_row = 0, last_row = 0;
};

struct constraint_grid final : tool::resource_x<constraint_grid> {
    layout::grid_tracks columns, rows;
    std::vector<grid_cell> cells;
    bool from_right = false;     // the first column of a template or a picture
    int left = 0;                // of the columns, which leave room before them then
    std::vector<int> baselines;  // of each row, from its top; unset where nothing stands on one
    static constraint_grid* of(const element&);
};

namespace layout {

// By the numbers of the children, or by a template: grid_cells.cpp.
void collect_grid_cells(view&, const element& container, constraint_grid&);

}  // namespace layout
}  // namespace html
