// Groups of rows in a table: as high as their cells ask, at the widths of the table's columns.
#include "graphics/drawing_interface.h"
#include "layout/block_flow.h"
#include "layout/flows/column_widths.h"
#include "layout/flows/table_structure.h"
#include "layout/hit_testing.h"
#include "layout/margin_collapsing.h"
#include "layout/paint/paint_box.h"
#include "layout/positioned_elements.h"
#include "layout/spring_distribution.h"
#include "layout/used_sizes.h"
#include "view/view.h"

#include <utility>

namespace html {

using namespace layout;
using gool::or_zero;

namespace {

// Lays out the rows of one table group, stretches them over spare height, and answers painting,
// hit tests and questions about rows and cells. Widths come from the table, which measures all its
// groups at once and leaves a grid in the group's flow_state. layout_width then runs a row_pass
// that measures the rows, and layout_height runs another that gives them their heights and places.
// The two passes share no object: the heights in the grid's rows and the sums in the layout record
// carry over. Painting and hit tests take their own path where cells span several rows.
class table_body_flow final : public block_flow {
public:
    int code() const override { return flow_code::table_body; }
    std::string_view class_name() const override { return "html.block_table_body"; }
    bool keeps_results() const override { return false; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    void draw_items(view&, element&, gool::graphics&, gool::point origin) const override;
    element* find_element_at(view&, element&, gool::point, int mode) const override;

    int get_row_count(const element& e) const override;
    int get_column_count(const element& e) const override;
    tool::array<element*> get_row_items(const element&, int row) const override;
    tool::array<element*> get_column_items(const element&, int column) const override;
    bool get_row_extent(const element&, int row, int& top, int& bottom) const override;
    bool get_column_extent(const element&, int column, int& left, int& right) const override;
    int row_at(view&, element&, int y) const override;
    int column_at(view&, element&, int x) const override;
    element* get_cell(const element&, int row, int column) const override;
};

const std::vector<table_column>& columns_of(const element& group) {
    // An empty list stands in when the group has no table or the table has no columns yet. Callers
    // can thus hold a reference without a null test, and see zero columns.
    static const std::vector<table_column> none;
    const element* table = group.layout_parent();
    const table_columns* shared = table ? table_columns::of(*table) : nullptr;
    return shared ? shared->columns : none;
}

// The space between two rows of a fixed table, or between one and the edge, where the other is null.
int table_row_gap(const element* before, const element* row, int spacing) {
    // A missing neighbour counts as a margin of 0. At the edges the margin alone makes the gap,
    // while between two rows the table's spacing is the lower bound.
    const int gap = collapse_margins(before ? before->layout().margins.bottom : 0, row ? row->layout().margins.top : 0);
    return before && row ? std::max(gap, spacing) : gap;
}

// One pass over the rows of a group.
class row_pass {
public:
    // The group needs a grid and a parent, as both are dereferenced here; has_grid is asked before
    // a pass is made. Members are set up in the order of their declaration, and several use
    // earlier ones, such as spacing_ with table_, or stretches_ with grid_ and has_equal_rows_.
    row_pass(view& v, element& group)
        : view_(v),
          l_(group.layout()),
          keep_grid_(table_grid::of(group)),
          grid_(*keep_grid_),
          table_(*group.layout_parent()),
          spacing_(table_row_spacing(v, table_)),
          has_equal_rows_(table_.flow().code() == flow_code::table_fixed && group.tag == tag::tbody),
          stretches_(has_equal_rows_ ? nullptr : grid_.stretches),
          room_(get_client_size(group)),
          fixed_height_(get_fixed_height(v, group)) {}

    // Lays out the rows that aren't yet, and answers the height that all need.
    int measure() {
        if (stretches_) return measure_stretches();
        const table_row* model = nullptr;
        for (table_row& row : grid_.rows) {
            row.min_height = row.max_height = 0;
            if (is_skipped(row)) continue;
            lay_out_row(row);
            // The first row that isn't skipped is the model. In a tbody with equal rows, the later
            // ones are still laid out, as their cells need their widths, but then take the model's
            // heights and weight.
            if (!model) model = &row;
            if (has_equal_rows_)
                row.min_height = model->min_height, row.max_height = model->max_height, row.weight = model->weight;
        }
        // Cells over several rows come after all single rows are measured, since they only add
        // what those rows don't have together. sum_up has to follow, so that it counts what they
        // added.
        if (grid_.has_row_spans && !has_equal_rows_) share_spanning_cells();
        sum_up();
        return l_.min_content_height;
    }

    void arrange() {
        // The quick way fits only where there is no height to spare, because stretches stack their
        // rows at exactly the height they need. With more room than that, the rows have to be
        // stretched one by one.
        if (stretches_ && room_.height <= or_zero(l_.min_content_height) - l_.inner_insets().vertical()) {
            stack_stretches();
        } else {
            arrange_all();
            // The rows may now have other heights and places than their stretches remember, so the
            // next pass mustn't reuse them.
            if (stretches_) stretches_->forget_places();
        }
        const gool::insets inner = l_.inner_insets();
        l_.content_extent = {0, 0, room_.width + inner.horizontal(),
                             std::max(l_.height, or_zero(l_.min_content_height))};
    }

private:
    void arrange_all() {
        if (has_equal_rows_) {
            // Equal rows don't share spare height here; each keeps the height it got from the
            // model row in measure.
            for (table_row& row : grid_.rows) row.height = is_skipped(row) ? 0 : row.min_height;
        } else {
            distribute_height();
        }
        stack_rows();
        for (const table_row& row : grid_.rows) place_row(row);
    }

    bool is_skipped(const table_row& row) const { return table_row_is_skipped(view_, row.element.get()); }

    // ---- Stretches whose rows are as high as they need, and have stood so before

    std::span<table_row> rows_in(size_t stretch) {
        const int first = stretches_->list[stretch].first;
        return std::span(grid_.rows).subspan(size_t(first), size_t(stretches_->end_of(stretch) - first));
    }

    int measure_stretches() {
        // The second number isn't a height but the spacing between rows. Together with the left
        // inset, this is what the kept places depend on: if any of them changes, all stretches are
        // laid out again.
        const gool::size room = {room_.width, spacing_};
        const int start = l_.inner_insets().left;
        if (!(stretches_->room == room) || stretches_->start != start) stretches_->forget_places();
        stretches_->room = room, stretches_->start = start;
        int shown = 0, least = 0, most = 0;
        for (size_t i = 0; i < stretches_->list.size(); ++i) {
            row_needs& needs = row_needs::of(stretches_->list[i]);
            // A stretch that still has its places adds the sums from its last layout, and none of
            // its rows is touched. This is what keeps long tables quick.
            if (!stretches_->list[i].has_places) {
                needs.shown = needs.min_height = needs.max_height = 0;
                for (table_row& row : rows_in(i)) {
                    row.min_height = row.max_height = 0;
                    if (is_skipped(row)) continue;
                    lay_out_row(row);
                    ++needs.shown, needs.min_height += row.min_height, needs.max_height += row.max_height;
                }
            }
            shown += needs.shown, least += needs.min_height, most += needs.max_height;
        }
        // The shown rows are counted over all stretches, so the spacing between two stretches is
        // included: three shown rows have two gaps, however they are divided.
        const int gaps = l_.inner_insets().vertical() + std::max(0, shown - 1) * spacing_;
        l_.max_content_height = gaps + std::max(least, most);
        return l_.min_content_height = gaps + least;
    }

    void stack_stretches() {
        int y = l_.inner_insets().top;
        bool is_first = true;  // that is shown
        for (size_t i = 0; i < stretches_->list.size(); ++i) {
            item_stretch& s = stretches_->list[i];
            row_needs& needs = row_needs::of(s);
            const int top = y, down = y - s.top;
            // Kept places also depend on whether a shown row comes before, because the first one
            // has no spacing above it. Two rows of 20 with a spacing of 2 make a stretch 42 high
            // at the top, but 44 further down.
            if (s.has_places && needs.is_first == is_first) {
                // Rows are visited only if the stretch really moves; with an unchanged top the
                // empty span makes the loop do nothing.
                for (table_row& row : down ? rows_in(i) : std::span<table_row>())
                    row.y += down, row.element->layout().y += down;
                s.move_down(down);
                y += s.height;
            } else {
                needs.is_first = is_first;
                bool is_next = !is_first;
                for (table_row& row : rows_in(i)) {
                    row.height = is_skipped(row) ? 0 : row.min_height;
                    // The skipped test comes first, so a skipped row neither adds a spacing nor
                    // counts as the row before the next one.
                    if (!is_skipped(row) && std::exchange(is_next, true)) y += spacing_;
                    row.y = y;
                    y += row.height;
                }
                for (const table_row& row : rows_in(i)) place_row(row);
                s.has_places = true;
                s.forget_reach();
                s.height = y - top;
            }
            s.top = top;
            // Stays true past stretches in which every row is skipped, so the first row that shows
            // gets no spacing, wherever it is.
            is_first = is_first && !needs.shown;
        }
    }

    // ---- Heights

    void lay_out_row(table_row& row) {
        element& e = *row.element;
        layout_record& l = e.layout();
        // Its cells fill a row. Margins are all that it has, in fixed tables.
        if (has_equal_rows_ || !e.is_table_row()) compute_vertical_insets(view_, e, room_);
        // Borders and padding of a row itself take no room, so they are cleared before
        // outer_insets is read for its width and height.
        if (e.is_table_row()) l.border_widths = l.inner_border_widths = l.padding = l.inner_padding = {};
        e.set_width(view_, room_.width - l.outer_insets().horizontal());
        const int extras = l.outer_insets().vertical();
        // A row needs what its cells need, known once set_width has run. Another box among the
        // rows may have a height of its own, and its percentages refer to the group's fixed
        // height.
        const int least =
            e.is_table_row() ? l.min_content_height : get_used_height(view_, e, {room_.width, fixed_height_});
        row.min_height = least + extras;
        row.max_height = std::max(row.min_height, or_zero(l.max_content_height) + extras);
    }

    void share_spanning_cells() {
        each_spanning_cell([&](const table_row&, const table_cell_ref& c) {
            table_need need = get_cell_height(view_, *c.cell);
            auto spanned = std::span(grid_.rows).subspan(size_t(c.first_row), size_t(c.rows()));
            // Starting one spacing below zero leaves one gap fewer than there are shown rows.
            // Three rows, one of them skipped, with a spacing of 2 give -2 + 2 + 2 = 2. The cell's
            // own row is never skipped, so at least one is counted.
            int gaps = -spacing_;
            for (const table_row& row : spanned) gaps += is_skipped(row) ? 0 : spacing_;
            need.least -= gaps, need.most -= gaps;
            widen_spanned<&table_row::min_height, &table_row::max_height>(spanned, need);
            // A skipped row has no height to give: the cell's own row takes its share.
            for (table_row& row : spanned) {
                if (!is_skipped(row)) continue;
                // exchange empties the skipped row as it moves the height, so that neither sum_up
                // nor a later spanning cell finds it there again.
                spanned[0].min_height += std::exchange(row.min_height, 0);
                spanned[0].max_height += std::exchange(row.max_height, 0);
            }
        });
    }

    template <class Visit>
    void each_spanning_cell(Visit&& visit) {
        for (const table_row& row : grid_.rows) {
            if (is_skipped(row)) continue;
            for (const table_cell_ref& c : grid_.cells_of(row)) {
                // Cells out of the flow or without a box neither widen rows nor get a height in
                // stack_rows, as both go through this visit.
                if (c.rows() > 1 && c.cell->has_box() && !c.cell->is_out_of_flow(view_)) visit(row, c);
            }
        }
    }

    void sum_up() {
        int gaps = l_.inner_insets().vertical(), least = 0, most = 0;
        const table_row* before = nullptr;
        for (const table_row& row : grid_.rows) {
            if (is_skipped(row)) continue;
            gaps += gap_between(before, &row);
            least += row.min_height, most += row.max_height;
            before = &row;
        }
        // Adds the gap below the last shown row. It is zero except in tables with equal rows,
        // where the margin at the edge counts.
        gaps += gap_between(before, nullptr);
        l_.min_content_height = gaps + least;
        l_.max_content_height = gaps + std::max(least, most);
    }

    int gap_between(const table_row* before, const table_row* row) const {
        if (has_equal_rows_)
            return table_row_gap(before ? before->element.get() : nullptr, row ? row->element.get() : nullptr,
                                 spacing_);
        return before && row ? spacing_ : 0;
    }

    // ---- Places

    void distribute_height() {
        int shown = 0, least = 0, weight = 0;
        for (table_row& row : grid_.rows) {
            row.height = is_skipped(row) ? 0 : row.min_height;
            shown += !is_skipped(row), least += row.height, weight += row.weight;
        }
        // The height that the rows need is the lower bound, so a group with less room overflows
        // rather than squeezing its rows.
        const int all = std::max(room_.height, or_zero(l_.min_content_height) - l_.inner_insets().vertical());
        const int room = all - std::max(0, shown - 1) * spacing_;
        // Rows already have their least heights at this point, so nothing is done without spare
        // room. A weight in any row sends the spare height to the springs; otherwise rows grow by
        // the rules for columns.
        if (room > least) weight ? share_among_springs(room) : share_as_columns(room);
    }

    void share_among_springs(int room) {
        flex_distributor springs;
        springs.reserve(int(grid_.rows.size()));
        for (const table_row& row : grid_.rows)
            springs.add(row.height, gool::unset_int, is_skipped(row) ? 0 : row.weight);
        springs.distribute(room, true);
        for (size_t i = 0; i < grid_.rows.size(); ++i) grid_.rows[i].height = springs.result(int(i));
    }

    // Where no cell is flexible, rows grow as columns do.
    void share_as_columns(int room) {
        std::vector<table_column> tracks;
        for (const table_row& row : grid_.rows) {
            if (is_skipped(row)) continue;
            table_column& track = tracks.emplace_back();
            // A row's height is both the need and the wish of its track. What sets rows apart is
            // then the share and the fixed height that their cells ask for.
            track.min_width = track.max_width = row.height;
            if (row.cells) track.share = row.cells->share, track.has_width = row.cells->has_height;
        }
        share_table_width(tracks, room);
        // Only shown rows have a track, so the index moves on with them alone, in the same order
        // as above.
        size_t i = 0;
        for (table_row& row : grid_.rows) {
            if (!is_skipped(row)) row.height = tracks[i++].width;
        }
    }

    void stack_rows() {
        int y = l_.inner_insets().top;
        const table_row* before = nullptr;
        for (table_row& row : grid_.rows) {
            if (!is_skipped(row)) {
                y += gap_between(before, &row);
                before = &row;
            }
            // A skipped row gets a place too, at the end of the row before it, so the y of the
            // rows never goes back when the spacing isn't negative.
            row.y = y;
            y += row.height;
        }
        if (!grid_.has_row_spans) return;
        each_spanning_cell([&](const table_row& row, const table_cell_ref& c) {
            const table_row& last = grid_.rows[size_t(c.last_row)];
            const int insets = c.cell->layout().outer_insets().vertical();
            // Waits until all rows are stacked, as the height runs from the top of the cell's row
            // to the bottom of its last one. From a row at 0 to one at 22 with a height of 30,
            // with insets of 4, the cell gets 52 - 4 = 48.
            c.cell->set_height(view_, std::max(0, last.y + last.height - row.y - insets));
        });
    }

    void place_row(const table_row& row) {
        element& e = *row.element;
        // A positioned row is announced with the place it would have in the flow. If it is out of
        // the flow, it is left there without a size from this pass.
        if (e.is_positioned(view_)) meet_positioned(view_, e, {l_.inner_insets().left, row.y});
        if (e.is_out_of_flow(view_)) return;
        const gool::insets outer = e.layout().outer_insets();
        e.set_layout_position(l_.inner_insets().left + outer.left, row.y + outer.top);
        // measure passes over skipped rows, so this is where they get a width.
        if (is_skipped(row)) e.set_width(view_, room_.width);
        e.set_height(view_, std::max(0, row.height - outer.vertical()));
    }

    view& view_;
    layout_record& l_;
    const tool::handle<table_grid> keep_grid_;  // a change during the pass gives the group another one
    table_grid& grid_;
    element& table_;
    const int spacing_;
    const bool has_equal_rows_;
    const tool::handle<item_stretches> stretches_;
    const gool::size room_;
    const int fixed_height_;  // of the group, for the percentages of other boxes among its rows
};

// False for a group that has left its table, too.
bool has_grid(const element& group) {
    const table_grid* grid = table_grid::of(group);
    // Also compares the column counts, because a grid may have been built for more columns than
    // the table now has. Both layout methods ask this before they make a row_pass.
    return grid && !grid->rows.empty() && int(columns_of(group).size()) >= grid->column_count;
}

}  // namespace

// The table measures all its groups together.
void table_body_flow::compute_intrinsic_widths(view& v, element& group) const {
    layout_record& l = group.layout();
    if (l.has_intrinsic_widths()) return;
    element* table = group.layout_parent();
    if (table && table->is_table()) {
        // The table returns early while it still has its widths, so they are dropped first. Its
        // own pass then writes the widths of this group along with the others.
        table->drop_intrinsic_sizes();
        table->flow().compute_intrinsic_widths(v, *table);
    }
    // A group that the table didn't reach, or that has no table, is as wide as its insets, so that
    // callers find a width set in any case.
    if (!l.has_intrinsic_widths()) l.min_content_width = l.max_content_width = l.inner_insets().horizontal();
}

int table_body_flow::layout_width(view& v, element& group, int) const {
    layout_record& l = group.layout();
    // Comes before has_grid is asked, as the table's measuring is what builds the grid. The answer
    // is a height: what the rows need at the columns' present widths.
    compute_intrinsic_widths(v, group);
    if (!has_grid(group)) return l.min_content_height = l.max_content_height = l.inner_insets().vertical();
    return row_pass(v, group).measure();
}

int table_body_flow::layout_height(view& v, element& group, int height) const {
    layout_record& l = group.layout();
    l.height = height;
    const int client_height = get_client_box(v, group).height();
    // Rows are arranged again only when the inner height changes or the intrinsic heights have
    // been dropped. The height is stored first because the client box is taken from the layout.
    if (l.laid_out_height == client_height && l.has_intrinsic_heights()) return l.width;
    l.laid_out_height = client_height;
    if (has_grid(group)) row_pass(v, group).arrange();
    return l.width;
}

// ---- Cells that reach over the rows below

// Rows are painted from the last one up then: a row's background lies under the cells from above.
void table_body_flow::draw_items(view& v, element& group, gool::graphics& g, gool::point at) const {
    const tool::handle<table_grid> grid = table_grid::of(group);
    if (!grid || !grid->has_row_spans) return block_flow::draw_items(v, group, g, at);
    // The overhang widens the range on both sides, so a row above the clip box whose cell reaches
    // down into it is still painted.
    const int overhang = layout::get_overhang(v, group);
    const int first = layout::first_item_below(v, group, g.clip_box.top - at.y - overhang),
              last = layout::first_item_below(v, group, g.clip_box.bottom - at.y + overhang);
    // last may lie one past the end when no row starts below the clip box, so it is cut to the
    // last index.
    for (int i = std::min(last, int(grid->rows.size()) - 1); i >= first; --i) {
        const table_row* const row = &grid->rows[size_t(i)];
        element& e = *row->element;
        const gool::rect box = get_placed_paint_box(v, e).translated(at);
        if (table_row_is_skipped(v, &e) || layout::is_stacked(v, e) || !box.overlaps(g.clip_box)) continue;
        const gool::point place = at + gool::point{e.layout().x, e.layout().y};
        const color_v& color = e.used_style().background_color;
        for (const table_cell_ref& c : grid->cells_of(*row)) {
            if (c.rows() == 1 || color.is_transparent() || !c.cell->has_box()) continue;
            gool::rect below = c.cell->layout().border_box();
            // Row coordinates are used here: the rectangle starts at the row's lower edge and ends
            // with the cell. In a row 20 high, a cell that is 50 high gets the row's colour from
            // 20 to 50 behind it.
            below.top = row->height;
            g.fill_rect(color.to_color().to_argb(), below.translated(place));
        }
        e.draw(v, g, place);
    }
}

element* table_body_flow::find_element_at(view& v, element& group, gool::point p, int mode) const {
    // Spanning cells are tried before the usual search, since a point in their lower part lies
    // within the box of a later row, and a search by rows would look there.
    if (table_grid* grid = table_grid::of(group); grid && grid->has_row_spans) {
        const int first = layout::first_item_below(v, group, p.y - layout::get_overhang(v, group));
        for (const table_row& row : std::span(grid->rows).subspan(size_t(first))) {
            // Rows are stacked downwards, so from the first one that begins below the point, no
            // cell can reach up to it.
            if (row.y > p.y) break;
            for (const table_cell_ref& c : grid->cells_of(row)) {
                if (c.rows() == 1 || !c.cell->has_box() || !c.cell->is_visible(v)) continue;
                const layout_record& l = c.cell->layout();
                const gool::point in_row = p - gool::point{row.element->layout().x, row.y};
                if (!layout::is_pixel_of(l.border_box(), in_row)) continue;
                if (element* found = layout::find_in_child(v, *c.cell, {l.x, l.y}, in_row, mode)) return found;
            }
        }
    }
    return block_flow::find_element_at(v, group, p, mode);
}

// ---- Questions

int table_body_flow::get_row_count(const element& e) const {
    const table_grid* grid = table_grid::of(e);
    return grid ? int(grid->rows.size()) : 0;
}

// The columns belong to the table, so all its groups give the same count, even one whose own rows
// are shorter.
int table_body_flow::get_column_count(const element& e) const { return int(columns_of(e).size()); }

tool::array<element*> table_body_flow::get_row_items(const element& e, int row) const {
    tool::array<element*> items;
    if (row < 0 || row >= get_row_count(e)) return items;
    table_grid& grid = *table_grid::of(e);
    for (const table_cell_ref& c : grid.cells_of(grid.rows[size_t(row)])) items.push(c.cell.get());
    return items;
}

tool::array<element*> table_body_flow::get_column_items(const element& e, int column) const {
    tool::array<element*> items;
    for (int row = 0; row < get_row_count(e); ++row) {
        // Rows without a cell in this column are left out, so an index in the answer isn't a row
        // number.
        if (element* cell = get_cell(e, row, column)) items.push(cell);
    }
    return items;
}

bool table_body_flow::get_row_extent(const element& e, int row, int& top, int& bottom) const {
    if (row < 0 || row >= get_row_count(e)) return false;
    const table_row& r = table_grid::of(e)->rows[size_t(row)];
    // The bottom is the last pixel that belongs to the row: 10 with a height of 20 gives 10 to 29.
    // A row without height has its bottom one above its top.
    top = r.y, bottom = r.y + r.height - 1;
    return true;
}

bool table_body_flow::get_column_extent(const element& e, int column, int& left, int& right) const {
    if (column < 0 || column >= get_column_count(e)) return false;
    const table_column& c = columns_of(e)[size_t(column)];
    left = c.x, right = c.x + c.width - 1;
    return true;
}

int table_body_flow::row_at(view&, element& e, int y) const {
    const int count = get_row_count(e);
    for (int row = 0; row < count; ++row) {
        const table_row& r = table_grid::of(e)->rows[size_t(row)];
        // Only the lower edge is tested, so a point in the gap between two rows belongs to the row
        // below it, and one above them all to row 0. Past the end the last row is given, and -1 if
        // there are none.
        if (y < r.y + r.height) return row;
    }
    return count - 1;
}

int table_body_flow::column_at(view&, element& e, int x) const {
    const std::vector<table_column>& columns = columns_of(e);
    for (size_t i = 0; i < columns.size(); ++i) {
        // As in row_at, only the far edge is tested. A point past all columns gives -1 here, not
        // the last column.
        if (x < columns[i].x + columns[i].width) return int(i);
    }
    return -1;
}

element* table_body_flow::get_cell(const element& e, int row, int column) const {
    const table_grid* grid = table_grid::of(e);
    return grid ? grid->cell_at(row, column) : nullptr;
}

const layout_flow& table_body_flow_object() {
    static constinit table_body_flow flow;
    return flow;
}

}  // namespace html
