/*
 * Adds a row to a table by asking the layout, column by column, which cell covers the row taken as
 * a model. Such a cell either grows over the new row or gets an empty counterpart in it.
 * insert_row_at finds the row's number from a place in the row and leaves the rest to
 * insert_table_row.
 */
#include "controls/editor/commands/table_rows.h"

#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "foundation/text_format.h"
#include "layout/table_queries.h"

namespace html::behavior {

namespace {

void make_taller(view& v, range_action& entry, element& cell) {
    constexpr int tallest = 20'000;
    // A missing rowspan counts as 1 and so becomes 2. The upper bound keeps the addition from
    // overflowing on huge values.
    const int rows = std::clamp(cell.attributes().get_int(attr::rowspan, 1), 1, tallest);
    change_attr(v, entry, cell, attr::rowspan, tool::wformat("%d", rows + 1));
}

}  // namespace

tool::handle<element> create_cell_like(const element& cell, int tag) {
    const tool::handle<element> fresh = cell.clone_element(false, true);
    for (int own : {attr::id, attr::rowspan, attr::colspan}) fresh->remove_attribute(own);
    if (tag != cell.tag) fresh->morph(tag);
    fresh->append_child(new text);
    return fresh;
}

element* insert_table_row(view& v, range_action& entry, element& group, int row, int like) {
    gool::size size;
    if (!layout::table_grid_size(group, size)) return nullptr;
    element* beside = layout::row_at(group, std::min(row, size.height - 1));
    if (!beside || !beside->parent()) return nullptr;
    const tool::handle<element> fresh = new element(tag::tr);
    for (int column = 0; column < size.width;) {
        layout::table_area area;
        element* cell = layout::cell_covering(group, like, column, &area);
        // Goes on behind the cell's last column, so one over columns 1 to 2 is met once; a place
        // without a cell advances by one.
        column = cell ? area.last_column + 1 : column + 1;
        if (!cell) continue;
        if (area.first_row < row && row <= area.last_row) {
            make_taller(v, entry, *cell);
            continue;
        }
        const tool::handle<element> one = create_cell_like(*cell, cell->tag);
        if (const tool::ustring& width = cell->get_attribute(attr::colspan); !width.is_empty())
            one->set_attribute(attr::colspan, width);
        fresh->append_child(one);
    }
    // With 3 rows and row 3, beside is row 2, and the comparison adds 1 to get behind it.
    insert_node(v, entry, *beside->parent(), beside->index() + (row >= size.height), fresh);
    return fresh.get();
}

bookmark insert_row_at(view& v, range_action& entry, const bookmark& at) {
    const tool::handle<element> row = at.node->as_element(), group = row->layout_parent();
    int number = 0;
    while (group && layout::row_at(*group, number) && layout::row_at(*group, number) != row) ++number;
    // The place is counted in children of the row, so its node has to be the row itself.
    const bool is_below = at.normalized().linear() >= row->child_count();
    const element* fresh = group ? insert_table_row(v, entry, *group, number + is_below, number) : nullptr;
    return fresh && fresh->has_children() ? first_place(*fresh) : bookmark();
}

}  // namespace html::behavior
