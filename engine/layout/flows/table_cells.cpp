// The rows of tables: their cells at the widths of the columns.
#include "layout/block_flow.h"
#include "layout/flows/table_structure.h"
#include "layout/positioned_elements.h"
#include "layout/used_sizes.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::or_zero;

namespace {

// Placed by its group, which also sees to the cells that reach into the rows below.
class table_row_flow final : public block_flow {
public:
    int code() const override { return flow_code::table_row; }
    std::string_view class_name() const override { return "html.block_table_row"; }
    // The cells stand on the columns of the last pass.
    bool keeps_results() const override { return false; }
    // Cells stand next to each other, so their order in the list says nothing about y.
    bool is_ordered_by_y() const override { return false; }
    bool lets_items_float() const override { return false; }

    void compute_intrinsic_widths(view&, element& row) const override {
        // A row asks for no width of its own; the columns decide.
        row.layout().min_content_width = row.layout().max_content_width = 0;
    }
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    void draw_items(view&, element&, gool::graphics&, gool::point at) const override;
};

void lay_out_cell(view& v, const table_cell_ref& c, element& table, int row_width) {
    element& cell = *c.cell;
    const std::vector<table_column>& columns = table_columns::of(table)->columns;
    if (size_t(c.last_column) >= columns.size()) return;  // of a group that the table no longer shows
    const auto own = std::span(columns).subspan(size_t(c.first_column), size_t(c.columns()));
    // A cell over columns of 50 and 70 with one gap of 2 between them is 122 wide.
    int width = table_columns::gap_count(own) * table_column_spacing(v, table);
    for (const table_column& column : own) width += column.width;
    const bool from_right = table.used_style().direction == direction::rtl;
    compute_horizontal_insets(v, cell, {row_width, 0});
    compute_vertical_insets(v, cell, {row_width, 0});
    const gool::insets insets = cell.layout().outer_insets();
    // From right to left the first column is the rightmost one. If it starts at 72 and is 50 wide,
    // a cell of 122 begins at 72 + 50 - 122 = 0.
    const int x = own.front().x + (from_right ? own.front().width - width : 0) + insets.left;
    // A cell out of the flow is told its place as well, but returns before it gets a position and
    // width from the columns.
    if (cell.is_positioned(v)) meet_positioned(v, cell, {x, insets.top});
    if (cell.is_out_of_flow(v)) return;
    cell.set_layout_position(x, insets.top);
    // Insets wider than the columns leave a width of 0 and not a negative one.
    cell.set_width(v, std::max(0, width - insets.horizontal()));
}

// From the upper edge of the row to the first line, for cells that are aligned by it.
bool get_cell_baseline(view& v, element& cell, int& baseline) {
    const style& s = cell.used_style();
    const int code = s.vertical_align.or_default();
    const bool by_text = !s.content_vertical_align.is_set() && (!code || code == vertical_align::baseline);
    // The result in baseline counts only when the answer is true.
    if (!by_text || s.is_scrollable_y() || !cell.flow().get_baseline(v, cell, text_line::first, baseline)) return false;
    baseline += cell.layout().outer_insets().top;
    return true;
}

tool::handle<table_row_cells> cells_in_grid(const element& row) {
    const table_grid* grid = table_grid::around(row);
    // The item index of the row doubles as its index in the grid. Without a grid the answer is
    // null, and the callers then treat the row as one without cells.
    return grid ? grid->rows[size_t(row.layout().item_index)].cells : nullptr;
}

int table_row_flow::layout_width(view& v, element& row, int width) const {
    compute_intrinsic_widths(v, row);
    layout_record& l = row.layout();
    int least = 0, most = 0;
    if (const tool::handle<table_row_cells> own = cells_in_grid(row)) {
        // A group stands between the row and its table, hence two steps up.
        element& table = *row.layout_parent()->layout_parent();
        own->baseline = 0;
        const size_v& height = row.used_style().height;
        // A definite height on the row is a lower limit that the cells can raise.
        if (height.is_definite_length()) least = to_pixels(v, row, height, axis::vertical, 0);
        int baseline = 0;
        for (const table_cell_ref& c : own->list) {
            if (!c.cell->has_box()) continue;
            lay_out_cell(v, c, table, width);
            if (get_cell_baseline(v, *c.cell, baseline)) own->baseline = std::max(own->baseline, baseline);
        }
        // A second pass, because the common baseline is known only after the first has laid out
        // the cells. Cells over several rows count for the baseline but not for the height.
        for (const table_cell_ref& c : own->list) {
            if (!c.cell->has_box() || c.rows() > 1 || c.cell->is_out_of_flow(v)) continue;
            const table_need need = get_cell_height(v, *c.cell);
            // With a common baseline of 20, a cell whose line is at 12 drops by 8, so a need of 30
            // becomes 38.
            const int drop = get_cell_baseline(v, *c.cell, baseline) ? own->baseline - baseline : 0;
            least = std::max(least, need.least + drop), most = std::max(most, need.most);
        }
    }
    l.max_content_height = std::max(least, most);
    return l.min_content_height = least;
}

int table_row_flow::layout_height(view& v, element& row, int height) const {
    layout_record& l = row.layout();
    l.height = height;
    l.content_extent = {0, 0, l.width, height};
    // The extent above is refreshed even if the height is unchanged; the cells are left as they
    // are.
    if (l.laid_out_height == height) return l.width;
    l.laid_out_height = height;
    if (const tool::handle<table_row_cells> own = cells_in_grid(row)) {
        auto ends_here = [&](const table_cell_ref& c) {
            return c.rows() == 1 && c.cell->has_box() && !c.cell->is_out_of_flow(v);
        };
        // Some flows place their items, and with them the first line, only now.
        int baseline = own->baseline = 0;
        for (const table_cell_ref& c : own->list) {
            // Cells that reach into further rows don't get their height here, as this row's height
            // isn't enough for them.
            if (ends_here(c)) c.cell->set_height(v, std::max(0, height - c.cell->layout().outer_insets().vertical()));
            if (c.cell->has_box() && get_cell_baseline(v, *c.cell, baseline))
                own->baseline = std::max(own->baseline, baseline);
        }
        for (const table_cell_ref& c : own->list) {
            if (ends_here(c) && get_cell_baseline(v, *c.cell, baseline))
                c.cell->layout().content_offset.y = baseline - own->baseline;
        }
    }
    return l.width;
}

void table_row_flow::draw_items(view& v, element& row, gool::graphics& g, gool::point at) const {
    const tool::handle<table_grid> grid = table_grid::around(row);
    // The columns are looked up only for a row in a grid; without one, or with no collapsed
    // column, the ordinary drawing does.
    const table_columns* shared = grid ? table_columns::of(*row.layout_parent()->layout_parent()) : nullptr;
    if (!shared || std::ranges::none_of(shared->columns, &table_column::is_collapsed))
        return block_flow::draw_items(v, row, g, at);
    for (const table_cell_ref& c : grid->cells_of(grid->rows[size_t(row.layout().item_index)])) {
        const auto own = std::span(shared->columns).subspan(size_t(c.first_column), size_t(c.columns()));
        // A cell disappears when its columns are all collapsed; one that still spans a visible
        // column is drawn.
        if (!c.cell->has_box() || is_stacked(v, *c.cell) || std::ranges::all_of(own, &table_column::is_collapsed))
            continue;
        c.cell->draw(v, g, at + gool::point{c.cell->layout().x, c.cell->layout().y});
    }
}

}  // namespace

const layout_flow& table_row_flow_object() {
    static constinit table_row_flow flow;
    return flow;
}

}  // namespace html
