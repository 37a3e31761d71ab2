/*
 * Inserts, deletes, joins and splits rows, columns and cells of a table inside an editor.
 * find_edited_cells turns the selection into a rectangle of grid places within one row group,
 * which the commands then work on. Those that change cells build an edited_rows, which copies the
 * grid into a list and keeps document and list together. Places are counted as before the command,
 * even once rows or columns have gone. Commands on columns go through each row group of the table.
 */
#include "controls/editor/commands/table_editing.h"

#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "foundation/text_format.h"
#include "layout/flows/table_structure.h"
#include "layout/layout_record.h"
#include "layout/table_queries.h"

#include <algorithm>

namespace html::behavior {

// The row group has to lie below the root, so a table that contains the whole editor stays out of
// reach.
cell_selection find_edited_cells(view& v, selection_model& selection, const element& root) {
    selection.kind(v);
    const element* cell = selection.current_cell();
    cell_selection found =
        selection.cells().has_many() || !cell ? selection.cells() : cell_selection::between(*cell, *cell);
    const element* group = found.row_group.get();
    if (!group || group == &root || !group->is_descendant_of(root)) return {};
    const element* table = group->layout_parent();
    if (!table || table->is_made_for_layout()) return {};  // rows alone are no table that one could change
    // A lone cell counts with its first place alone: one over rows 0 to 2 becomes row 0, so a row
    // inserted after it goes in as row 1 and the cell grows.
    if (!selection.cells().has_many()) found.last_row = found.first_row, found.last_column = found.first_column;
    return found;
}

namespace {

// Empty, and looks like the other one.
tool::handle<element> create_cell_like(const element& cell, int tag) {
    // An id must not occur twice, and the spans fit the old place; callers set those that the new
    // cell needs.
    const tool::handle<element> fresh = cell.clone_element(false, true);
    for (int own : {attr::id, attr::rowspan, attr::colspan}) fresh->remove_attribute(own);
    if (tag != cell.tag) fresh->morph(tag);
    fresh->append_child(new text);
    return fresh;
}

using cell_ref = table_cell_ref;

// A row group whose cells are known while a command changes it: nothing is laid out meanwhile. Places without a cell
// are in no list, and so passed over.
class edited_rows {
public:
    // Rows and cells are copied out of the grid before anything changes, because make_real alters
    // the tree. Without a grid both lists stay empty, and row() must not be called.
    edited_rows(view& v, range_action& entry, element& group) : view_(v), entry_(entry) {
        const table_grid* grid = table_grid::of(group);
        if (!grid) return;
        for (const table_row& row : grid->rows) {
            rows_.push_back(row.element);
            const auto own = grid->cells_of(row);
            cells.insert(cells.end(), own.begin(), own.end());
        }
        for (auto& row : rows_) row = make_real(*row);  // the grid goes with the first one that wasn't
        for (cell_ref& c : cells) c.cell = make_real(*c.cell);
        std::erase_if(cells, [](const cell_ref& c) { return !c.cell->parent(); });  // as what "::before" shows
        // From here on the attributes say what the grid says: a rowspan of 5 with 2 rows left is
        // written as 2. The sums in the commands rely on it.
        for (cell_ref& c : cells) set_span(c, c.rows(), c.columns());               // none reaches beyond the table
    }

    int row_count() const { return int(rows_.size()); }
    element& row(int i) const { return *rows_[size_t(i)]; }
    // The last one that begins before this column.
    cell_ref* cell_before(int row, int column) {
        cell_ref* found = nullptr;
        for (cell_ref& c : cells) {
            if (c.first_row == row && c.first_column < column && (!found || c.first_column > found->first_column))
                found = &c;
        }
        return found;
    }

    // Brings attributes and record to the same size. Given a copy of a record, it changes the
    // element but leaves the record in the list as it was.
    void set_span(cell_ref& c, int rows, int columns) {
        set_span(*c.cell, attr::rowspan, rows);
        set_span(*c.cell, attr::colspan, columns);
        c.last_row = c.first_row + rows - 1, c.last_column = c.first_column + columns - 1;
    }
    // The place among the row's children follows from the columns: behind the nearest cell that
    // begins further left, or else in front of everything.
    void insert(const cell_ref& fresh) {
        const cell_ref* before = cell_before(fresh.first_row, fresh.first_column);
        insert_node(view_, entry_, before ? *before->cell->parent() : row(fresh.first_row),
                    before ? before->cell->index() + 1 : 0, fresh.cell);
        cells.push_back(fresh);
    }
    // The record handed over may lie in the very list that erase_if shifts, so the comparison
    // needs a handle of its own.
    void remove(const cell_ref& gone) {
        const tool::handle<element> cell = gone.cell;
        delete_node(view_, entry_, *cell);
        std::erase_if(cells, [&](const cell_ref& c) { return c.cell == cell; });
    }
    // Takes the record by value, since insert may move the list in memory. A heading over rows 0
    // to 1 and columns 0 to 1 leaves headings in row 0 and column 0, and a plain cell at row 1,
    // column 1.
    void split(cell_ref c) {
        for (int i = c.first_row; i <= c.last_row; ++i) {
            for (int j = c.first_column; j <= c.last_column; ++j) {
                if (i == c.first_row && j == c.first_column) continue;
                const int tag = i && j ? int(tag::td) : c.cell->tag;  // headings stand at the edges
                insert({create_cell_like(*c.cell, tag), j, j, i, i});
            }
        }
        set_span(*std::find_if(cells.begin(), cells.end(), [&](const cell_ref& one) { return one.cell == c.cell; }), 1,
                 1);
    }

    std::vector<cell_ref> cells;

private:
    // What stands loose among rows or cells has a part of the table around it that is there only for layout.
    tool::handle<element> make_real(element& part) {
        if (!part.is_made_for_layout()) return &part;
        // The nodes to wrap are those whose parent in the document is another element. Nodes
        // without a parent and the part's own are dropped; if none is left, the part stays as it
        // is.
        tool::array<tool::handle<node>> held(part.children());
        held.remove_if([&](const tool::handle<node>& n) { return !n->parent() || n->parent() == &part; });
        if (held.is_empty()) return &part;
        const tool::handle<element> real = new element(part.tag);
        wrap_nodes(view_, entry_, *held.front()->parent(), held.front()->index(), held.back()->index() + 1, real);
        return real;
    }
    void set_span(element& cell, int attribute, int now) {
        // A missing attribute reads as 1, and a span of 1 is stored by taking the attribute away.
        if (cell.attributes().get_int(attribute, 1) == now) return;
        change_attr(view_, entry_, cell, attribute,
                    now == 1 ? std::optional<tool::ustring>() : tool::wformat("%d", now));
    }

    view& view_;
    range_action& entry_;
    std::vector<tool::handle<element>> rows_;
};

// What two stretches of rows or columns have in common.
int overlap(int first, int last, int from, int to) {
    // Both ends are included: 1 to 3 and 2 to 5 share min(3, 5) - max(1, 2) + 1 = 2. Stretches
    // that don't meet give 0.
    return std::max(0, std::min(last, to) - std::max(first, from) + 1);
}

tool::array<tool::handle<element>> row_groups_of(const element& table) {
    tool::array<tool::handle<element>> groups;
    for (const tool::handle<element>& item : table.layout().items) {
        if (item->is_table_body()) groups.push(item);
    }
    return groups;
}

// The caret goes to the first node behind the table that is more than space, else to the nearest
// such node before it. When there is neither, an empty paragraph takes the table's place.
bool delete_table(view& v, range_action& entry, element& table) {
    entry.anchor = {};
    const tool::handle<element> around = table.parent();
    const int at = table.index();
    delete_node(v, entry, table);
    const tool::slice<tool::handle<node>> left = around->children();
    const tool::array<tool::handle<node>> behind(left.skip(size_t(at))), before(left.sub_range(0, at));
    for (const tool::handle<node>& n : behind) {
        if (!n->is_space()) return entry.caret = first_place(*n), true;
    }
    for (int i = before.size(); i-- > 0;) {
        if (!before[i]->is_space()) return entry.caret = last_place(*before[i]), true;
    }
    const tool::handle<element> paragraph = new element(tag::p);
    paragraph->append_child(new text);
    insert_node(v, entry, *around, at, paragraph);
    return entry.caret = first_place(*paragraph), true;
}

// The caret goes to the cell that has come, or else stands, nearest to a place.
void put_caret(range_action& entry, edited_rows& rows, int row, int column) {
    // Looking before column + 1 lets a cell that begins in the column itself count. Removed cells
    // are no longer in the list, so the search falls back to what remains on the left.
    entry.anchor = {};
    if (const cell_ref* cell = rows.cell_before(row, column + 1))
        entry.caret = first_place(*cell->cell);
    else
        entry.caret = first_place(rows.row(row));
}

}  // namespace

// ---- Less of them

bool delete_rows(view& v, range_action& entry, const cell_selection& which) {
    const tool::handle<element> group = which.row_group.lock();
    const int first = which.first_row, last = which.last_row;
    edited_rows rows(v, entry, *group);
    if (!first && last >= rows.row_count() - 1) return delete_table(v, entry, *group->layout_parent());
    // From the last one, so that those of one row come to stand in their order below.
    const std::vector<cell_ref> before(rows.cells.rbegin(), rows.cells.rend());
    // Take rows 1 to 2 as deleted. A cell over 0 to 3 keeps 4 - 2 = 2 rows. One over 2 to 4 is
    // taken out, now begins at 3 with 4 - 2 = 2 rows, and goes into row 3. One over 1 to 2 would
    // begin behind its own end, so it is gone.
    for (cell_ref c : before) {
        const int lost = overlap(c.first_row, c.last_row, first, last);
        if (!lost) continue;
        const int end = c.last_row;
        if (c.first_row >= first) rows.remove(c), c.first_row = last + 1;
        if (c.first_row <= end) rows.set_span(c, c.first_row > last ? end - last : c.rows() - lost, c.columns());
        if (c.first_row > last && c.first_row <= end) rows.insert(c);
    }
    for (int i = last; i >= first; --i) delete_node(v, entry, rows.row(i));
    // Row numbers are still the old ones. When no row follows, first is at least 1, because a
    // selection of all rows has already left with the table.
    put_caret(entry, rows, last + 1 < rows.row_count() ? last + 1 : first - 1, which.first_column);
    return true;
}

bool delete_columns(view& v, range_action& entry, const cell_selection& which) {
    const tool::handle<element> own = which.row_group.lock(), table = own->layout_parent();
    const int first = which.first_column, last = which.last_column;
    const table_columns* columns = table_columns::of(*table);
    if (!first && columns && last >= int(columns->columns.size()) - 1) return delete_table(v, entry, *table);
    for (const tool::handle<element>& group : row_groups_of(*table)) {
        edited_rows rows(v, entry, *group);
        const std::vector<cell_ref> before = rows.cells;
        for (cell_ref c : before) {
            // With columns 2 to 5 deleted, a cell over 1 to 3 keeps 3 - 2 = 1 column. Cells
            // further right need no change, since their columns follow from what stands before
            // them.
            const int lost = overlap(c.first_column, c.last_column, first, last);
            if (lost == c.columns())
                rows.remove(c);
            else if (lost)
                rows.set_span(c, c.rows(), c.columns() - lost);
        }
        if (group == own) put_caret(entry, rows, which.first_row, last + 1);
    }
    return true;
}

// ---- More of them

element* insert_table_row(view& v, range_action& entry, element& group, int row, int like) {
    // The cells that cover the row "like" are the models for the new ones. It has to be row or row
    // - 1: a cell that reaches over the place covers both, so it is found either way.
    edited_rows rows(v, entry, group);
    element* const beside = rows.row_count() ? &rows.row(std::min(row, rows.row_count() - 1)) : nullptr;
    if (!beside || !beside->parent()) return nullptr;
    std::vector<cell_ref> models;
    std::ranges::copy_if(rows.cells, std::back_inserter(models),
                         [&](const cell_ref& c) { return c.first_row <= like && like <= c.last_row; });
    std::ranges::sort(models, {}, &cell_ref::first_column);
    const tool::handle<element> fresh = new element(tag::tr);
    for (cell_ref& c : models) {
        // Inserting at row 2, a cell over rows 1 to 2 grows to 3 rows, while one over 0 to 1 ends
        // above the place and gets a counterpart in the new row.
        if (c.first_row < row && row <= c.last_row) {
            rows.set_span(c, c.rows() + 1, c.columns());
            continue;
        }
        const tool::handle<element> one = create_cell_like(*c.cell, c.cell->tag);
        // create_cell_like took the colspan away; without it the new row would have too few
        // columns. The rowspan stays off, as the new cell is one row high.
        if (c.columns() > 1) one->set_attribute(attr::colspan, tool::wformat("%d", c.columns()));
        fresh->append_child(one);
    }
    insert_node(v, entry, *beside->parent(), beside->index() + (row >= rows.row_count()), fresh);
    return fresh.get();
}

bool insert_row(view& v, range_action& entry, const cell_selection& where, bool after) {
    const tool::handle<element> group = where.row_group.lock();
    const int like = after ? where.last_row : where.first_row;
    const element* row = insert_table_row(v, entry, *group, like + after, like);
    if (!row) return false;
    // A row whose models all grew has no cells, and then anchor and caret stay as they were.
    if (row->has_children()) {
        entry.anchor = last_place(*row->children().front());
        entry.caret = first_place(*row->children().back());
    }
    return true;
}

bookmark insert_row_at(view& v, range_action& entry, const bookmark& at) {
    const tool::handle<element> row = at.node->as_element(), group = row->layout_parent();
    int number = 0;
    while (group && layout::row_at(*group, number) && layout::row_at(*group, number) != row) ++number;
    const bool is_below = at.normalized().linear() >= row->child_count();
    const element* fresh = group ? insert_table_row(v, entry, *group, number + is_below, number) : nullptr;
    return fresh && fresh->has_children() ? first_place(*fresh) : bookmark();
}

bool insert_column(view& v, range_action& entry, const cell_selection& where, bool after) {
    const tool::handle<element> own = where.row_group.lock(), table = own->layout_parent();
    const int column = after ? where.last_column + 1 : where.first_column;
    const table_columns* columns = table_columns::of(*table);
    // No cell begins behind the last column, so there the cells that end at column - 1 serve as
    // models.
    const bool is_last = columns && column >= int(columns->columns.size());
    for (const tool::handle<element>& group : row_groups_of(*table)) {
        edited_rows rows(v, entry, *group);
        const std::vector<cell_ref> before = rows.cells;
        const element* fresh = nullptr;
        for (cell_ref c : before) {
            if (c.first_column < column && column <= c.last_column) {
                rows.set_span(c, c.rows(), c.columns() + 1);
            } else if (is_last ? c.last_column == column - 1 : c.first_column == column) {
                // As high as the one beside it, so that nothing below moves.
                cell_ref one{create_cell_like(*c.cell, c.cell->tag), column, column, c.first_row, c.first_row};
                rows.insert(one);
                rows.set_span(one, c.rows(), 1);
                // The first new cell of this row group keeps the anchor, while the caret moves on
                // to the latest. Other row groups leave both alone.
                if (group != own) continue;
                if (!fresh) entry.anchor = last_place(*one.cell);
                fresh = one.cell.get();
                entry.caret = first_place(*fresh);
            }
        }
    }
    return true;
}

// ---- Joined and split

namespace {

// Text would run on from one cell to the other.
bool ends_in_text(const element& cell, bool at_start) {
    // An empty cell has no edge to run on from, and a line break or a block at the edge already
    // parts the text.
    const node* edge = at_start ? cell.first_content_child() : cell.last_content_child();
    if (!edge || edge->is_text()) return edge;
    const tag::kind kind = tag::get_kind(edge->as_element()->tag);
    return edge->as_element()->tag != tag::br && (kind == tag::kind::inline_ || kind == tag::kind::inline_block);
}

}  // namespace

bool merge_cells(view& v, range_action& entry, const cell_selection& which) {
    edited_rows rows(v, entry, *which.row_group.get());
    auto common = [&](const cell_ref& c) {
        return overlap(c.first_row, c.last_row, which.first_row, which.last_row) *
               overlap(c.first_column, c.last_column, which.first_column, which.last_column);
    };
    const std::vector<cell_ref> before = rows.cells;
    // A cell of 2 by 2 with one column inside shares 2 of its 4 places and is split into four;
    // sharing none or all leaves it whole. The loop needs the copy because split changes the list.
    for (const cell_ref& c : before) {
        if (common(c) && common(c) < c.rows() * c.columns()) rows.split(c);
    }
    std::vector<cell_ref> joined;
    std::copy_if(rows.cells.begin(), rows.cells.end(), std::back_inserter(joined), common);
    if (joined.empty()) return false;
    // split adds its cells at the end of the list, so reading order has to be restored before
    // contents are moved one behind the other.
    std::sort(joined.begin(), joined.end(), [](const cell_ref& a, const cell_ref& b) {
        return std::pair(a.first_row, a.first_column) < std::pair(b.first_row, b.first_column);
    });
    element& target = *joined[0].cell;
    for (const cell_ref& c : joined) {
        if (c.cell == &target) continue;
        if (ends_in_text(target, false) && ends_in_text(*c.cell, true))
            insert_node(v, entry, target, target.child_count(), new element(tag::br));
        move_nodes(v, entry, *c.cell, 0, c.cell->child_count(), target, target.child_count());
        rows.remove(c);
    }
    // The spans come from the selected rectangle and not from the joined cells, so places without
    // a cell are covered too.
    change_attr(v, entry, target, attr::colspan, tool::wformat("%d", which.last_column - which.first_column + 1));
    change_attr(v, entry, target, attr::rowspan, tool::wformat("%d", which.last_row - which.first_row + 1));
    entry.anchor = first_place(target), entry.caret = last_place(target);
    return true;
}

namespace {

// What counts is the cell's first place, the one to which find_edited_cells reduces a lone cell. A
// cell that merely reaches into the rectangle from outside stays whole.
bool is_to_be_split(const cell_ref& c, const cell_selection& which) {
    return c.rows() * c.columns() > 1 && overlap(c.first_row, c.first_row, which.first_row, which.last_row) &&
           overlap(c.first_column, c.first_column, which.first_column, which.last_column);
}

}  // namespace

// Reads the grid directly, because building an edited_rows may already change the document.
bool can_split_cells(const cell_selection& which) {
    const table_grid* grid = which.is_none() ? nullptr : table_grid::of(*which.row_group.get());
    return grid && std::ranges::any_of(grid->rows, [&](const table_row& row) {
               return std::ranges::any_of(grid->cells_of(row),
                                          [&](const cell_ref& c) { return is_to_be_split(c, which); });
           });
}

bool split_cells(view& v, range_action& entry, const cell_selection& which) {
    edited_rows rows(v, entry, *which.row_group.get());
    // The result is true even when nothing was split; can_split_cells tells that beforehand.
    const std::vector<cell_ref> before = rows.cells;
    for (const cell_ref& c : before) {
        if (is_to_be_split(c, which)) rows.split(c);
    }
    return true;
}

}  // namespace html::behavior
