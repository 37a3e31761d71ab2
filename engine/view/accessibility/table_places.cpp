/*
 * Translates between cells and their places in one grid that spans all row groups of a table.
 * any_group walks the groups in layout order and adds up their heights, which turns a row of a
 * group into a row of the table; places, sizes and lookups all rest on it. headers_of first finds
 * the place of a cell, then looks up the cells before it one by one.
 */
#include "view/accessibility/table_places.h"

#include "dom/element_values.h"
#include "layout/layout_record.h"
#include "layout/table_queries.h"
#include "view/accessibility/roles.h"

#include <algorithm>

namespace html::accessibility {

namespace {

// Calls it with each row group and the number of its first row, until it answers true.
template <class Function>
bool any_group(const element& table, Function&& ends_at) {
    // With groups of two and three rows, the second one begins at row 2. Items that are no group
    // or have no grid add nothing.
    int first_row = 0;
    for (const tool::handle<element>& group : table.layout().items) {
        gool::size grid;
        if (!group->is_table_body() || !layout::table_grid_size(*group, grid)) continue;
        if (ends_at(*group, first_row, grid)) return true;
        first_row += grid.height;
    }
    return false;
}

}  // namespace

std::optional<cell_place> place_of_cell(view& v, const element& cell) {
    const element* row = cell.is_table_cell() ? cell.layout_parent() : nullptr;
    const element* const own_group = row ? row->layout_parent() : nullptr;
    element* const table = own_group ? own_group->layout_parent() : nullptr;
    layout::table_area area;
    // The last row and column of the area belong to the cell, hence the + 1 below: rows 1 to 2
    // make a span of 2.
    if (!table || role_of(v, *table) != role::table || !layout::cell_extent(*own_group, cell, area)) return {};
    std::optional<cell_place> found;
    any_group(*table, [&](const element& group, int first_row, gool::size) {
        if (&group != own_group) return false;
        found = {table, first_row + area.first_row, area.first_column, area.last_row - area.first_row + 1,
                 area.last_column - area.first_column + 1};
        return true;
    });
    return found;
}

gool::size table_size(const element& table) {
    int rows = 0, columns = 0;
    any_group(table, [&](const element&, int first_row, gool::size grid) {
        // Heights add up from group to group, while the widest group gives the columns.
        rows = first_row + grid.height, columns = std::max(columns, grid.width);
        return false;
    });
    return {columns, rows};
}

int row_count(view& v, const element& table) {
    if (!list_around(table)) return table_size(table).height;
    int items = 0;
    for (const element* group = table.first_element(); group; group = group->next_element()) {
        // Counts from the tree, not from the grid, so hidden options and rows that are no options
        // are left out.
        for (const element* row = group->first_element(); row; row = row->next_element())
            items += is_option(*row) && row->is_exposed(v);
    }
    return items;
}

element* cell_at(const element& table, int row, int column) {
    element* found = nullptr;
    any_group(table, [&](const element& group, int first_row, gool::size grid) {
        // With groups of two and three rows, row 3 is row 1 of the second group. A row outside the
        // table matches no group and gives null.
        if (row < first_row || row >= first_row + grid.height) return false;
        found = layout::cell_covering(group, row - first_row, column);
        return true;
    });
    return found && found->is_descendant_of(table) ? found : nullptr;  // it may have left since
}

std::vector<element*> headers_of(view& v, const element& cell, header_of which) {
    const auto at = place_of_cell(v, cell);
    std::vector<element*> found;
    const bool is_column = which == header_of::column;
    // Without a place the count is 0, so the loop never touches the empty result. A th gets no row
    // headers.
    const int before = !at ? 0 : is_column ? at->row : cell.tag == tag::th ? 0 : at->column;
    for (int i = 0; i < before; ++i) {
        element* const one = is_column ? cell_at(*at->table, i, at->column) : cell_at(*at->table, at->row, i);
        const element* const group = one ? one->parent()->parent() : nullptr;
        const bool is_header = one && (one->tag == tag::th || (is_column && group && group->tag == tag::thead));
        // Headers must follow each other from the edge; the first other cell ends the search.
        if (!is_header) break;
        // A header that spans several rows or columns is met once for each, but listed once.
        if (found.empty() || found.back() != one) found.push_back(one);
    }
    return found;
}

}  // namespace html::accessibility
