/*
 * Puts copied table rows into the cells of a table, one by one. find_plain_rows first turns a
 * fragment into a list of rows, which is empty when the fragment doesn't fit. fill_cells then
 * takes three steps: it finds a target for each cell, adds the rows that are lacking, and moves
 * the content over. Widths are checked in the first step, before the table is touched. The targets
 * lie in one row group, that of the first cell.
 */
#include "controls/editor/commands/pasted_cells.h"

#include "controls/editor/commands/table_editing.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "controls/selection/cell_selection.h"
#include "dom/edited_text.h"
#include "layout/table_queries.h"

namespace html::behavior {

namespace {

using element_list = tool::array<tool::handle<element>>;

element_list cells_of(const element& row) {
    element_list cells;
    for (const tool::handle<node>& n : row.children()) {
        if (element* e = n->as_element()) cells.push(e);
    }
    return cells;
}

// A missing span attribute counts as 1. An element in a row that is no cell fails here too.
bool is_plain_cell(const element& e) {
    const attribute_bag& own = e.attributes();
    return tag::get_kind(e.tag) == tag::kind::table_cell && own.get_int(attr::rowspan, 1) == 1 &&
           own.get_int(attr::colspan, 1) == 1;
}

// False when there is something else among them.
bool collect_rows(tool::slice<tool::handle<node>> nodes, element_list& rows) {
    for (const tool::handle<node>& n : nodes) {
        element* e = n->as_element();
        if (!e && !n->is_space() && !n->is_comment()) return false;
        const tag::kind kind = e ? tag::get_kind(e->tag) : tag::kind::none;
        // Row groups are opened, so that their rows join the same list in document order. A TABLE
        // itself counts as something else.
        if (kind == tag::kind::table_body && !collect_rows(e->children(), rows)) return false;
        if (kind == tag::kind::table_row) rows.push(e);
        if (e && kind != tag::kind::table_body && kind != tag::kind::table_row) return false;
    }
    return true;
}

}  // namespace

element_list find_plain_rows(tool::slice<tool::handle<node>> fragment) {
    element_list rows;
    if (!collect_rows(fragment, rows)) return {};
    for (const tool::handle<element>& row : rows) {
        const element_list cells = cells_of(*row);
        if (!std::all_of(cells.begin(), cells.end(), [](const auto& e) { return is_plain_cell(*e); })) return {};
    }
    return rows;
}

bool fill_cells(view& v, range_action& entry, const element& first, tool::slice<tool::handle<element>> rows) {
    const cell_selection place = cell_selection::between(first, first);
    const tool::handle<element> group = place.row_group.lock();
    gool::size size;
    if (!group || !layout::table_grid_size(*group, size)) return false;

    tool::array<element_list> targets;
    for (int i = 0; i < int(rows.size()); ++i) {
        element_list cells;
        for (int column = place.first_column; column < size.width; ++column) {
            // Rows past the end are measured against the last one: with height 3, first row 2 and
            // three rows to paste, all three look at row 2. The cells of the added rows take over
            // below.
            const int row = std::min(place.first_row + i, size.height - 1);
            cells.push(layout::cell_at(*group, row, column));
        }
        const int wanted = cells_of(*rows[size_t(i)]).size();
        // From column 1 of a table 4 wide there are 3 cells, so a row of 4 is refused.
        if (wanted > cells.size()) return false;
        cells.resize(wanted);
        if (cells.contains(nullptr)) return false;
        targets.push(cells);
    }
    // The last one first: each comes to stand right behind the table's own.
    for (int i = int(rows.size()); i-- > size.height - place.first_row;) {
        // In the example with height 3, i is 2 and then 1, and both rows go in at index 3: the
        // second pushes the first down to 4, which puts them in order.
        const element* fresh = insert_table_row(v, entry, *group, size.height, size.height - 1);
        if (!fresh) return false;
        const element_list all = cells_of(*fresh);
        if (all.size() < place.first_column + targets[i].size()) return false;
        for (int j = 0; j < targets[i].size(); ++j) targets[i][j] = all[place.first_column + j];
    }

    for (int i = 0; i < targets.size(); ++i) {
        const element_list cells = cells_of(*rows[size_t(i)]);
        for (int j = 0; j < cells.size(); ++j) {
            element &from = *cells[j], &to = *targets[i][j];
            fill_empty_paragraphs(from);
            // The handles hold the nodes between leaving the fragment and entering the table.
            tool::array<tool::handle<node>> content(from.children());
            from.remove_children(0, from.child_count());
            // An empty cell still gets a text, because the caret below needs a last node.
            if (content.is_empty()) content.push(new text);
            delete_nodes_range(v, entry, to, 0, to.child_count());
            insert_nodes(v, entry, to, 0, content);
            // Set for each cell in turn, so it ends up in the last one filled.
            entry.caret = last_place(*content.back());
        }
    }
    return true;
}

}  // namespace html::behavior
