/*
 * Sorts the children of a table into captions, head, bodies and feet, and finds out which columns
 * and rows the cells of each row group cover. A grid is built row by row, while cells that reach
 * down from above push later ones to the right. Each row keeps its cell list in its own flow state
 * and each group its grid, so a later build can take over what still holds. In long plain groups,
 * only the stretches that have lost their widths are read again. The rest answers questions about
 * shared borders, spacings, weights and cell heights from those structures.
 */
#include "layout/flows/table_structure.h"

#include "foundation/debug_output.h"
#include "layout/flow_factory.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "view/view.h"

namespace html {

// Made on first request and owned by the stretch, so the reference lasts no longer than what the
// stretch holds.
row_needs& row_needs::of(item_stretch& s) {
    if (!s.own) s.own = new row_needs;
    return *tool::as<row_needs>(s.own.get());
}

// Replaces the rows from "from" up to, but not including, "to". With 10 rows, replacing 2 to 4 by
// 3 leaves 11. The new rows have neither element nor cells until someone fills them in, and
// column_count stays as it was.
void table_grid::replace_rows(int from, int to, int count) {
    const auto at = rows.erase(rows.begin() + from, rows.begin() + to);
    rows.insert(at, size_t(count), table_row());
}

element* table_grid::cell_at(int row, int column) const {
    if (row < 0 || row >= int(rows.size())) return nullptr;
    const auto cells = cells_of(rows[size_t(row)]);
    // The search relies on the list being sorted by first column. A column that a cell merely
    // spans gives null: if one covers 1 and 2, asking for 2 finds the next cell, or the end.
    const auto at = std::ranges::lower_bound(cells, column, {}, &table_cell_ref::first_column);
    return at != cells.end() && at->first_column == column ? at->cell.get() : nullptr;
}

int table_grid::widest_row() const {
    // column_count knows only where cells begin. A cell that begins in column 2 and spans three
    // makes it 3, but the row is 5 wide.
    int widest = column_count;
    if (!has_column_spans) return widest;
    for (const table_row& row : rows) {
        for (const table_cell_ref& c : cells_of(row)) widest = std::max(widest, c.last_column + 1);
    }
    return widest;
}

// The count must not be below column_count, or a cell would end before its first column. The lists
// are the ones that the rows keep in their flow state, so the cut shows there too.
void table_grid::cut_column_spans(int count) {
    if (!has_column_spans) return;
    for (const table_row& row : rows) {
        for (table_cell_ref& c : cells_of(row)) c.last_column = std::min(c.last_column, count - 1);
    }
}

tool::handle<table_row_cells> table_row_cells::of(const element& row) {
    return tool::as<table_row_cells>(row.layout().flow_state.get());
}

table_grid* table_grid::of(const element& row_group) {
    return tool::as<table_grid>(row_group.layout().flow_state.get());
}

table_grid* table_grid::around(const element& row) {
    const element* group = row.layout_parent();
    const element* table = group && group->is_table_body() ? group->layout_parent() : nullptr;
    table_grid* grid = table && table_columns::of(*table) ? of(*group) : nullptr;
    const int at = row.layout().item_index;
    // An item index may be left from an earlier arrangement, so the row has to be found at that
    // very place before the grid is taken as its own.
    return grid && at >= 0 && at < int(grid->rows.size()) && grid->rows[size_t(at)].element == &row ? grid : nullptr;
}

int table_columns::gap_count(std::span<const table_column> columns) {
    // Four columns with one collapsed leave three seen and two gaps. With none seen the result is
    // 0, not -1.
    const auto seen = std::ranges::count(columns, false, &table_column::is_collapsed);
    return std::max(0, int(seen) - 1);
}

table_columns* table_columns::of(const element& table) {
    return tool::as<table_columns>(table.layout().flow_state.get());
}

namespace layout {

bool is_table_part(const element& e) {
    const style& s = e.used_style();
    // The flow is asked as well, since a box may lay out its content as a row whatever its display
    // says.
    return s.display == display::table_row || s.display == display::table_row_group || s.flow == flow::table_row;
}

// ---- What belongs to a table

namespace {

// The items so far end with the feet.
class table_parts {
public:
    table_parts(view& v, element& table) : view_(v), table_(table) {}

    void add(const tool::handle<node>& n) {
        element* e = n->as_element();
        if (!e || e->is_hidden(view_)) {
            // Space between the parts is dropped. Anything else here goes to the end, behind the
            // feet, so they no longer count as the last items and later groups follow it.
            // Collected rows stay open: those before and after a hidden element still get one
            // group.
            if (e || !n->is_space()) items.push(n), feet_ = 0;
            return;
        }
        const style& s = e->used_style();
        if (s.display == display::table_row || s.flow == flow::table_row) {
            rows_.push(n);
            return;
        }
        // Any other part ends the run of rows, which has to be inserted first to keep its place
        // before that part.
        close_rows();
        const int part = table_part_of(*e, s);
        if (part == tag::caption && s.rare_text->caption_side == caption_side::bottom) {
            below_.push(n);
            return;
        }
        // Top captions gather at the front in their own order, even if they come after the head or
        // the bodies. The feet are counted from the end, so this doesn't disturb them.
        if (part == tag::caption) return void(items.insert(captions_++, n));
        if (s.display == display::table_row_group) return add_group(n, part);
        debug_printf(debug_subsystem::markup, debug_severity::ignored, "<%s> element is not expected in <table>\n",
                     tag::name_of_id(e->tag));
        items.push(n), feet_ = 0;
    }

    // Rows that follow each other without a group of their own are one.
    void close_rows() {
        if (rows_.is_empty()) return;
        // With 5 items of which 2 are feet, the new group goes in at 3. The exchange leaves rows_
        // empty for the next run.
        items.insert(items.size() - feet_, layout_builder::wrap(tag::tbody, table_, std::exchange(rows_, {})));
    }

    tool::array<tool::handle<node>> take_all() {
        close_rows();
        // Bottom captions come last, even behind the feet. The items are moved out, so this can be
        // called only once.
        items.push_range(below_);
        return std::move(items);
    }

private:
    // The first head stands above all rows, and feet below them.
    void add_group(const tool::handle<node>& group, int tag) {
        // The flag is touched by heads alone. A second head is placed like a body, before the
        // feet: after a caption, a body and a foot, it goes in at 2.
        const bool is_first_head = tag == tag::thead && !std::exchange(has_head_, true);
        items.insert(is_first_head ? captions_ : tag == tag::tfoot ? items.size() : items.size() - feet_, group);
        feet_ += tag == tag::tfoot;
    }

    view& view_;
    element& table_;
    tool::array<tool::handle<node>> items, rows_, below_;
    int captions_ = 0, feet_ = 0;
    bool has_head_ = false;
};

}  // namespace

tool::array<tool::handle<node>> arrange_table_parts(view& v, element& table,
                                                    const tool::array<tool::handle<node>>& nodes) {
    table_parts parts(v, table);
    for (const tool::handle<node>& n : nodes) parts.add(n);
    return parts.take_all();
}

// ---- The grid

namespace {

// More columns than any page shows; beyond them a cell takes one, whatever its span.
constexpr int widest_span = 20000;

// Cells that reach into the rows below, from left to right.
struct hanging_cells {
    struct stretch {
        int first, last, last_row;
    };
    std::vector<stretch> stretches;

    void start_row(int row) {
        // Stretches that ended above this row no longer push anything. The search starts over, as
        // columns begin at 0 again.
        std::erase_if(stretches, [=](const stretch& s) { return s.last_row < row; });
        next_ = 0;
    }
    bool is_none() const { return stretches.empty(); }

    // Asked with growing columns.
    int free_column(int column) {
        // next_ only moves on, so a whole row takes one pass over the sorted stretches. With 0 to
        // 1 and 2 to 2 hanging, column 0 becomes 2 and then 3. The maximum matters as stretches
        // can overlap, and a shorter one must not lead back.
        for (; next_ < end() && stretches[next_].first <= column; ++next_)
            column = std::max(column, stretches[next_].last + 1);
        return column;
    }

    void finish_row(const std::vector<stretch>& fresh) {
        // Called once the row is done: adding its own cells earlier would upset the order that
        // free_column walks along.
        if (fresh.empty()) return;
        stretches.insert(stretches.end(), fresh.begin(), fresh.end());
        std::sort(stretches.begin(), stretches.end(),
                  [](const stretch& a, const stretch& b) { return a.first < b.first; });
        // Neighbours that end together are one.
        size_t kept = 0;
        for (size_t i = 1; i < stretches.size(); ++i) {
            stretch& before = stretches[kept];
            // 0 to 1 and 2 to 3 that both end in row 5 become 0 to 3. Those with different last
            // rows stay apart, because start_row drops a stretch as a whole.
            if (stretches[i].last_row == before.last_row && stretches[i].first <= before.last + 1)
                before.last = std::max(before.last, stretches[i].last);
            else
                stretches[++kept] = stretches[i];
        }
        stretches.resize(kept + 1);
    }

private:
    size_t end() const { return stretches.size(); }
    size_t next_ = 0;
};

// Hidden cells keep their place, and those that have taken off have none. Texts have got a cell around them.
template <class Visit>
void each_cell_of(view& v, const element& row, Visit&& visit) {
    const element* before = nullptr;
    for (const tool::handle<node>& n : content_of(v, row)) {
        element* cell = n->as_element();
        element* around = n->layout_parent();
        // Climbs to the box right below the row, which is the cell. Several nodes in one wrapped
        // cell lead to the same box, and the comparison with the one before visits it once. A node
        // whose parents don't lead to this row is left out.
        for (; around && around != &row; around = around->layout_parent()) cell = around;
        if (!around) continue;
        if (cell && cell != before) visit(*cell);
        before = cell;
    }
}

int span_of(const element& cell, int attribute) {
    if (!cell.has_attribute(attribute)) return 1;
    const int span = cell.attributes().get_int(attribute, 1);
    // A rowspan of 0 becomes the widest span, which read_cells then cuts at the last row of the
    // group. A colspan of 0 and negative spans count as 1.
    const bool has_no_end = !span && attribute == attr::rowspan;  // but that of its group
    return has_no_end ? widest_span : std::clamp(span, 1, widest_span);
}

// Finds out where the cells of a group stand, row by row.
class grid_builder {
public:
    grid_builder(view& v, const tool::array<tool::handle<element>>& rows) : view_(v), last_row_(rows.size() - 1) {
        grid->rows.reserve(size_t(rows.size()));
        for (const tool::handle<element>& row : rows) add(row);
    }
    // A few rows from the midst of a group.
    grid_builder(view& v, const tool::array<tool::handle<element>>& rows, int from, int to)
        : view_(v), first_row_(from), last_row_(rows.size() - 1) {
        // Rows keep their index within the whole group, but nothing is known of cells hanging in
        // from above. The result is therefore of use only where the rows before are plain.
        for (int r = from; r < to && r < rows.size(); ++r) add(rows[r]);
    }

    bool is_plain() const {
        return !grid->has_row_spans && !grid->has_column_spans &&
               std::ranges::all_of(grid->rows, [&](const table_row& r) {
                   return r.cells && r.cells->is_plain && !r.element->is_positioned(view_);
               });
    }

    const tool::handle<table_grid> grid = new table_grid;

private:
    void add(const tool::handle<element>& row) {
        // The row's layout is needed below, both to read the earlier cells and to store the new
        // ones.
        row->ensure_layout(view_);
        const tool::handle<table_row_cells> cells = row->is_table_row() ? cells_of(*row) : nullptr;
        grid->rows.push_back({.element = row, .cells = cells, .weight = cells ? cells->weight : 0});
    }

    tool::handle<table_row_cells> cells_of(element& row) {
        const int r = first_row_ + int(grid->rows.size());
        hanging_.start_row(r);
        const tool::handle<table_row_cells> before = table_row_cells::of(row);
        // A plain row can be taken over unread if nothing hangs into it and its layout is valid.
        // Only its row numbers may have changed. Its cells cover one column each, so their number
        // is its column count.
        if (before && before->is_plain && hanging_.is_none() && row.is_layout_valid()) {
            for (table_cell_ref& c : before->list) c.first_row = c.last_row = r;
            grid->column_count = std::max(grid->column_count, int(before->list.size()));
            return before;
        }
        const tool::handle<table_row_cells> cells = read_cells(row, r);
        if (before && stand_alike(*before, *cells)) {
            // Cells that stand as before keep their measured sizes. Baseline and borders live in
            // the list, which is new, and have to be carried over.
            cells->baseline = before->baseline;
            for (size_t i = 0; i < cells->list.size(); ++i) cells->list[i].borders = before->list[i].borders;
        } else {
            // They themselves may be as they were, but stand elsewhere because of others.
            forget_heights(row);
            for (const table_cell_ref& c : cells->list) forget_widths(*c.cell);
        }
        // The next build finds the list here and compares with it.
        row.layout().flow_state = cells;
        return cells;
    }

    tool::handle<table_row_cells> read_cells(element& row, int r) {
        tool::handle<table_row_cells> cells = new table_row_cells;
        const size_v& own_height = row.used_style(view_).height;
        cells->has_height = own_height.is_definite_length(), cells->share = share_of(own_height);
        cells->is_plain = hanging_.is_none();
        std::vector<hanging_cells::stretch> fresh;
        int column = 0;
        each_cell_of(view_, row, [&](element& cell) {
            column = hanging_.free_column(column);
            // Only the start of a cell avoids hanging ones; its span may run into them. Near the
            // limit the span is cut: at column 19998 a colspan of 5 becomes 2, and from 20000 on
            // each cell takes 1.
            const int columns = std::min(span_of(cell, attr::colspan), std::max(1, widest_span - column));
            // In a group of 5 rows, a rowspan of 4 in row 3 would end in row 6 and is cut to 4,
            // the last one.
            const int end_row = std::min(last_row_, r + span_of(cell, attr::rowspan) - 1);
            cells->list.push_back({tool::handle<element>(&cell), column, column + columns - 1, r, end_row});
            // A cell that reaches further down has no say in the height, share or weight of this
            // row alone.
            if (end_row > r) {
                fresh.push_back({column, column + columns - 1, end_row});
            } else {
                const size_v& height = cell.used_style(view_).height;
                cells->has_height |= height.is_definite_length();
                cells->share = std::max(cells->share, share_of(height));
                cells->weight = std::max(cells->weight, height.flex_weight());
            }
            // The mere attribute makes a row not plain, even if the span was cut to one row. It
            // could reach further once rows are added below, so such a row has to be read anew.
            cells->is_plain = cells->is_plain && columns == 1 && !cell.has_attribute(attr::rowspan);
            grid->has_column_spans = grid->has_column_spans || columns > 1;
            // Counts the column that the cell begins in, not those it spans: a colspan of 3 at
            // column 1 gives 2. See widest_row and cut_column_spans for the rest.
            grid->column_count = std::max(grid->column_count, column + 1);
            column += columns;
        });
        grid->has_row_spans = grid->has_row_spans || !fresh.empty();
        hanging_.finish_row(fresh);
        return cells;
    }

    static bool stand_alike(const table_row_cells& a, const table_row_cells& b) {
        return std::ranges::equal(a.list, b.list, [](const table_cell_ref& x, const table_cell_ref& y) {
            // Compares how many rows a cell covers, not which, so a row that has merely moved
            // keeps its heights.
            return x.cell == y.cell && x.first_column == y.first_column && x.last_column == y.last_column &&
                   x.rows() == y.rows();
        });
    }

    view& view_;
    const int first_row_ = 0, last_row_;
    hanging_cells hanging_;
};

}  // namespace

// Whether the cells of each row need nothing of other rows but their columns.
static bool may_have_stretches(const element& group) {
    const element* table = group.layout_parent();
    return table && table->flow().code() == flow_code::table && !has_collapsed_borders(*table) &&
           !has_fixed_columns(*table);
}

// On false the grid may be half renewed, with its column count reset, and the caller has to build
// a whole new one.
static bool renew_changed_rows(view& v, element& group, table_grid& grid) {
    const tool::handle<item_stretches> stretches = item_stretches::ensure(group);
    if (!stretches || !may_have_stretches(group) || int(grid.rows.size()) != group.layout().items.size()) return false;
    grid.column_count = 0;
    for (size_t i = 0; i < stretches->list.size(); ++i) {
        const item_stretch& s = stretches->list[i];
        if (!s.has_widths) {
            const int first = s.first;
            const grid_builder some(v, group.layout().items, first, stretches->end_of(i));
            // Reading rows can resolve styles and so change the group's items. If its stretches
            // are others by now, the indexes here no longer hold.
            if (!some.is_plain() || item_stretches::ensure(group) != stretches) return false;
            std::ranges::copy(some.grid->rows, grid.rows.begin() + first);
            row_needs::of(stretches->list[i]).column_count = some.grid->column_count;
        }
        // Taken from unchanged stretches too, so that the count can also shrink when the widest
        // row goes.
        grid.column_count = std::max(grid.column_count, row_needs::of(stretches->list[i]).column_count);
    }
    return grid.is_kept = true;
}

tool::handle<table_grid> build_table_grid(view& v, element& group) {
    const tool::handle<table_grid> before = table_grid::of(group);
    // The earlier grid is found in the group's flow state. This function doesn't store the new one
    // there.
    if (before && before->stretches && renew_changed_rows(v, group, *before)) return before;
    const tool::array<tool::handle<element>> rows = group.layout().items;  // it may change as styles are resolved
    const grid_builder whole(v, rows);
    if (rows.size() >= item_stretches::long_list && may_have_stretches(group) && whole.is_plain()) {
        whole.grid->stretches = new item_stretches;
        whole.grid->stretches->replace(0, 0, rows.size());
        for (int r = 0; r < rows.size(); ++r) {
            int& count = row_needs::of(whole.grid->stretches->around(r)).column_count;
            // Counting list entries is enough, since each cell of a plain row covers one column.
            // Plain also means that no row lacks its cells.
            count = std::max(count, int(whole.grid->rows[size_t(r)].cells->list.size()));
        }
    }
    return whole.grid;
}

// ---- Rows, spacings and borders

bool table_row_is_skipped(view& v, const element* row) {
    return !row || !row->has_box() || row->used_style().is_hidden_or_collapsed() || row->is_out_of_flow(v);
}

bool has_collapsed_borders(const element& e) { return e.used_style().border_collapse == border_collapse::collapse; }

bool has_fixed_columns(const element& table) {
    const style& s = table.used_style();
    return s.rare->has_fixed_columns.or_default() && !s.width.is_undefined_or_auto();
}

const gool::insets* find_shared_borders(const element& e) {
    if (!has_collapsed_borders(e) || !e.has_box()) return nullptr;
    if (e.is_table()) {
        const table_columns* shared = table_columns::of(e);
        // Without cells, there is nobody to share them with.
        return shared && !shared->columns.empty() ? &shared->outer_borders : nullptr;
    }
    const element* row = e.used_style().display == display::table_cell ? e.layout_parent() : nullptr;
    table_grid* grid = row && row->has_box() ? table_grid::around(*row) : nullptr;
    // A table that the page leaves out has its own way, whatever its cells inherit.
    const element* table = grid ? row->layout_parent()->layout_parent() : nullptr;
    if (!table || !has_collapsed_borders(*table)) return nullptr;
    const auto cells = grid->cells_of(grid->rows[size_t(row->layout().item_index)]);
    // Hidden cells are no items of the row.
    for (size_t i = size_t(std::max(0, e.layout().item_index)); i < cells.size(); ++i) {
        if (cells[i].cell == &e) return &cells[i].borders;
    }
    return nullptr;
}

int table_column_spacing(view& v, element& table) {
    return has_collapsed_borders(table) ? 0
                                        : to_pixels(v, table, table.used_style().border_spacing_x, axis::horizontal, 0);
}

int table_row_spacing(view& v, element& table) {
    return has_collapsed_borders(table) ? 0
                                        : to_pixels(v, table, table.used_style().border_spacing_y, axis::vertical, 0);
}

int table_weight_of(const size_v& length) {
    // Percentages come in thousandths: 25% is 25000 and weighs 250. Fractions are dropped first,
    // so 12.5% weighs 120.
    if (length.is_percent()) return std::max(0, int(length.value()) / 1000) * 10;
    return length.flex_weight();
}

table_need get_cell_height(view& v, element& cell) {
    const int extras = cell.layout().outer_insets().vertical();
    const style& s = cell.used_style();
    int least = get_min_used_height(v, cell, 0);
    // A cell grows with its text, whatever height it is given, unless one can scroll to the rest.
    if (s.overflow_y.or_default() <= overflow::hidden) least = std::max(least, get_min_content_height(v, cell));
    // The second figure can be below the first: a content of 40 in a height of 30 with 6 of insets
    // gives 46 and 36.
    return {least + extras, gool::or_zero(get_preferred_height(v, cell, 0)) + extras, table_weight_of(s.height)};
}

void forget_heights(element& part) {
    part.layout().min_content_height = part.layout().max_content_height = gool::unset_int;
}

void forget_widths(element& cell) {
    // Hidden cells have a place in the grid too, so a cell may come here without a box.
    if (cell.has_box()) cell.layout().outer_min_width = cell.layout().outer_max_width = gool::unset_int;
}

}  // namespace layout
}  // namespace html
