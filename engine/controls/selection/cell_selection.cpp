/*
 * Finds the block of table cells that two nodes span, and lists the cells in it. between() stores
 * only row and column numbers with a weak handle to the row group; list() looks the cells up again
 * in the group's current grid, so the numbers must still fit its layout.
 */
#include "controls/selection/cell_selection.h"

#include "layout/flows/table_structure.h"

namespace html {

element* find_cell(const node& n) {
    const element* e = n.as_element() ? n.as_element() : n.parent();
    while (e && !e->is_table_cell()) e = e->parent();
    return const_cast<element*>(e);
}

namespace {

// The cell of this row group that holds a node, perhaps by way of tables inside it.
const table_cell_ref* find_in_grid(const table_grid& grid, const element& group, const node& n) {
    // A cell of a nested table isn't in this grid, so the search climbs to the cell that encloses
    // that table.
    for (const element* e = find_cell(n); e && e->is_descendant_of(group); e = e->parent()) {
        for (const table_row& row : grid.rows) {
            for (const table_cell_ref& c : grid.cells_of(row)) {
                if (c.cell == e) return &c;
            }
        }
    }
    return nullptr;
}

}  // namespace

cell_selection cell_selection::between(const node& a, const node& b) {
    element* group = node::common_ancestor(a, b);
    // One cell given twice is its own common ancestor, so the step up to its row is made here. Two
    // places inside one cell don't get this far and select nothing.
    if (group && group == &a && group == &b && group->is_table_cell()) group = group->parent();
    if (group && group->is_table_row()) group = group->parent();
    const table_grid* grid = group && group->is_table_body() ? table_grid::of(*group) : nullptr;
    const table_cell_ref* one = grid ? find_in_grid(*grid, *group, a) : nullptr;
    const table_cell_ref* other = one ? find_in_grid(*grid, *group, b) : nullptr;
    if (!other) return {};
    // Spans are included whole: a cell over columns 1 to 2 and one in column 0 give columns 0 to
    // 2.
    return {group, std::min(one->first_row, other->first_row), std::max(one->last_row, other->last_row),
            std::min(one->first_column, other->first_column), std::max(one->last_column, other->last_column)};
}

tool::array<tool::handle<element>> cell_selection::list() const {
    tool::array<tool::handle<element>> cells;
    const tool::handle<element> group = row_group.lock();
    const table_grid* grid = group ? table_grid::of(*group) : nullptr;
    if (!grid) return cells;
    for (const table_row& row : grid->rows) {
        for (const table_cell_ref& c : grid->cells_of(row)) {
            // Overlap is enough: a cell over rows 0 to 2 is listed when only row 1 is selected.
            const bool is_between = c.first_row <= last_row && c.last_row >= first_row &&
                                    c.first_column <= last_column && c.last_column >= first_column;
            // One that layout has made around other content lists what isn't its own.
            if (is_between && !c.cell->is_synthetic()) cells.push(c.cell);
        }
    }
    return cells;
}

}  // namespace html
