// Tables: captions and groups of rows, one under the other, over columns that they share.
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "layout/block_flow.h"
#include "layout/flows/collapsed_borders.h"
#include "layout/flows/column_elements.h"
#include "layout/flows/column_widths.h"
#include "layout/flows/hidden_columns.h"
#include "layout/flows/table_structure.h"
#include "layout/paint/element_painting.h"
#include "layout/spring_distribution.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;

namespace {

// Measures a table's columns from its cells, shares the table's width among them and places
// captions around the row groups. compute_intrinsic_widths builds a grid for each group and a
// table_columns for the table, and column_needs merges what the cells ask into it. layout_width
// runs that step first, then shares out the width and gives the columns their x and width in
// pixels, before the base class lays out the items. layout_height places the captions last, once
// the table's own height is known. The results are kept in the flow_state of the table and its
// groups.
class table_flow final : public vertical_flow {
public:
    explicit constexpr table_flow(bool is_fixed) : is_fixed_(is_fixed) {}
    // column_needs and row_pass tell the two kinds of table apart by this code, so it has to agree
    // with is_fixed_.
    int code() const override { return is_fixed_ ? flow_code::table_fixed : flow_code::table; }
    std::string_view class_name() const override { return is_fixed_ ? "html.block_table_fixed" : "html.block_table"; }
    // The groups stand on the columns of the last pass.
    bool keeps_results() const override { return false; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    void draw_items(view&, element&, gool::graphics&, gool::point at) const override;

private:
    const bool is_fixed_;
};

// Columns are measured in parts of a pixel until they get their places: the texts in them aren't whole pixels wide.
constexpr int part_bits = 6, parts = 1 << part_bits;

// The product is taken in 64 bits and then cut to 16,777,215 parts, about 262,143 pixels, on
// either side of zero. Up to 128 such sizes can be added in an int without overflow.
int in_parts(int pixels) {
    constexpr int most = INT32_MAX / 128;  // what hostile pages ask for can still be added up
    return int(std::clamp<int64_t>(int64_t(pixels) * parts, -most, most));
}
// The spacing may be negative, and it is cut before it is multiplied by the number of gaps: 1000
// pixels are 64,000 parts, which leaves room in an int for some 33,000 gaps.
int spacing_in_parts(view& v, element& table) {
    constexpr int most = 1000;  // between thousands of columns
    return in_parts(std::clamp(table_column_spacing(v, table), -most, most));
}
// Rounds up, so that columns measured in parts still fit once the table has whole pixels: 64 parts
// are 1 pixel, 65 parts are 2.
int up_to_pixels(int64_t size) { return int((size + parts - 1) / parts); }

// What the cells ask of the columns.
class column_needs {
public:
    column_needs(view& v, element& table, table_columns& shared)
        : view_(v),
          shared_(shared),
          is_fixed_(table.flow().code() == flow_code::table_fixed),
          has_fixed_columns_(has_fixed_columns(table)),
          spacing_(spacing_in_parts(v, table)) {}

    // Needed only where the columns are declared: there the cells aren't collected, and collecting
    // is what otherwise looks for hidden columns on its way.
    void find_hidden(const element& group) {
        const table_grid& grid = *table_grid::of(group);
        hidden_.find(view_, grid, 0, grid.rows.size(), shared_.columns);
    }
    void collapse_hidden() { hidden_.collapse(shared_.columns); }

    // The first row tells all, and what columns say of themselves comes before.
    void collect_declared(const element& group) {
        table_grid& grid = *table_grid::of(group);
        const auto row = std::ranges::find_if(
            grid.rows, [&](const table_row& r) { return !table_row_is_skipped(view_, r.element.get()); });
        // The test for the end comes first, so a group whose rows are all skipped doesn't use up
        // has_first_row_, and the next group can still supply the first row.
        if (row == grid.rows.end() || std::exchange(has_first_row_, true)) return;
        for (const table_cell_ref& c : grid.cells_of(*row)) {
            c.cell->ensure_layout(view_);
            const size_v& width = c.cell->used_style().width;
            if (!c.cell->has_box() || (!width.is_share() && !width.is_definite_length() && !width.is_flex())) continue;
            // The insets have to be computed before outer_insets is read for the size below.
            compute_horizontal_insets(view_, *c.cell, {});
            // A share of the table has the cell's padding beside it.
            const int size = in_parts(c.cell->layout().outer_insets().horizontal() +
                                      (width.is_share() ? 0 : or_zero(get_preferred_width(view_, *c.cell, 0))));
            share_among_seen(columns_from(c.first_column, c.columns()), [&](std::span<table_column> columns) {
                const int count = int(columns.size());
                for (table_column& column : columns) {
                    // A column that already has a share, a width or a weight keeps it. That is how
                    // column elements, added before any cell is looked at, win over the first row.
                    if (column.share || column.has_width || column.weight) continue;
                    column.weight = width.flex_weight() / count;
                    column.share = share_of(width) / count;
                    column.has_width = width.is_definite_length();
                    // The size covers the gaps between the columns too, so these come off before
                    // it is divided. A cell of 200 pixels over two columns with a spacing of 2
                    // gives (12,800 - 128) / 2 = 6336 parts, or 99 pixels each. A flexible cell
                    // leaves the widths alone and sets only the weight.
                    if (!width.is_flex())
                        column.min_width = column.max_width = std::max(0, size - (count - 1) * spacing_) / count;
                }
            });
        }
    }

    void collect(const element& group) {
        const tool::handle<table_grid> grid = table_grid::of(group);
        const tool::handle<item_stretches> stretches = grid->stretches;
        // Without stretches the cells are merged straight into the shared columns. With them, each
        // stretch keeps its own needs, so that only stretches whose has_widths is unset are
        // measured again.
        if (!stretches) return collect(group, *grid, 0, grid->rows.size(), shared_.columns);
        for (size_t i = 0; i < stretches->list.size(); ++i) {
            row_needs& needs = row_needs::of(stretches->list[i]);
            if (!std::exchange(stretches->list[i].has_widths, true)) {
                needs.columns.assign(shared_.columns.size(), {});
                // need_of reports springs through the shared flag. It is cleared for this stretch
                // and put back afterwards, so that needs.has_springs tells of these rows alone and
                // can be used again in a later pass.
                const bool had_springs = std::exchange(shared_.has_springs, false);
                collect(group, *grid, size_t(stretches->list[i].first), size_t(stretches->end_of(i)), needs.columns);
                needs.has_springs = std::exchange(shared_.has_springs, had_springs);
            }
            shared_.has_springs |= needs.has_springs;
            // Kept needs may come from a pass with another number of columns, so only the columns
            // that both have are merged.
            for (size_t c = 0; c < std::min(needs.columns.size(), shared_.columns.size()); ++c)
                include(shared_.columns[c], needs.columns[c]);
        }
    }

    // A width takes the place of what the cells would like, but not of what they need. Beside springs, it isn't given
    // up.
    void settle_declared_widths() {
        for (table_column& column : shared_.columns) {
            // The order of these steps matters: the declared width first replaces the wish, then
            // the need may rise, and last the wish is lifted to the need. With a need of 80, a
            // wish of 300 and a declared width of 50, the wish becomes 50 and then 80.
            column.has_width = column.has_width || column.declared;
            if (column.declared) column.max_width = column.declared;
            if (has_fixed_columns_ || shared_.has_springs)
                column.min_width = std::max(column.min_width, column.declared);
            column.max_width = std::max(column.min_width, column.max_width);
        }
    }

    // After all others, the narrowest first: a heading over several columns widens them only where they don't hold it
    // already.
    void share_spanning_cells() {
        std::ranges::sort(spanning_, {}, &spanning_cell::columns);
        for (spanning_cell& c : spanning_) {
            const auto all = columns_from(c.first, c.columns);
            // A spanning cell also covers the spacing between its columns, so they have to supply
            // only what is left without it.
            const int gaps = table_columns::gap_count(all) * spacing_;
            c.need.least -= gaps, c.need.most -= gaps;
            share_among_seen(all, [&](std::span<table_column> spanned) {
                // Without springs, the three steps build on each other: widen_wishes ranks columns
                // by the shares that share_percentage has just set, and counts the widths that
                // widen_least has already raised, so nothing is added twice.
                if (shared_.has_springs)
                    return widen_spanned<&table_column::min_width, &table_column::max_width>(spanned, c.need);
                share_percentage(spanned, c.share);
                widen_least(spanned, c.need.least);
                widen_wishes(spanned, c.need.most);
            });
        }
    }

private:
    struct spanning_cell {
        int first, columns;
        table_need need;
        int share;
    };

    // The range has to lie within the shared columns, since subspan doesn't check it.
    // compute_intrinsic_widths cuts the spans of the cells to the column count before any needs
    // are collected.
    std::span<table_column> columns_from(int first, int count) {
        return std::span(shared_.columns).subspan(size_t(first), size_t(count));
    }
    static const size_v& width_of(const table_cell_ref& c) { return c.cell->used_style().width; }

    // Takes the larger value of each field, so neither the order of cells, stretches and groups
    // nor merging the same needs twice changes the result. has_width isn't merged here, as
    // settle_declared_widths derives it from declared.
    static void include(table_column& column, const table_column& need) {
        column.min_width = std::max(column.min_width, need.min_width);
        column.max_width = std::max(column.max_width, need.max_width);
        column.weight = std::max(column.weight, need.weight);
        column.share = std::max(column.share, need.share);
        column.declared = std::max(column.declared, need.declared);
        column.cells = std::max(column.cells, need.cells);
    }

    void collect(const element& group, const table_grid& grid, size_t from, size_t to,
                 std::vector<table_column>& columns) {
        hidden_.find(view_, grid, from, to, columns);
        each_cell(group, grid, from, to, [&](const table_cell_ref& c) {
            const table_need need = need_of(*c.cell);
            const size_v& width = width_of(c);
            // A cell over several columns says nothing yet about any one of them. It is set aside
            // for share_spanning_cells, which needs the finished widths of all the single cells.
            if (c.columns() > 1) return spanning_.push_back({c.first_column, c.columns(), need, share_of(width)});
            include(columns[size_t(c.first_column)], {.min_width = need.least,
                                                      .max_width = need.most,
                                                      .weight = need.weight,
                                                      .share = share_of(width),
                                                      .declared = width.is_definite_length() ? need.most : 0});
        });
    }

    // As the table would share its width among them.
    static void widen_least(std::span<table_column> columns, int need) {
        int64_t sum = 0;
        for (const table_column& column : columns) sum += column.min_width;
        if (need <= sum) return;
        // share_table_width leaves its answer in column.width, which serves as scratch space here.
        // Needs are only ever raised to it, so a column that gets less than it had keeps its old
        // need.
        share_table_width(columns, need);
        for (table_column& column : columns) {
            column.min_width = std::max(column.min_width, column.width);
            column.max_width = std::max(column.min_width, column.max_width);
        }
    }

    // Columns with a width keep it while there are others, and so do those with a share of the table.
    static void widen_wishes(std::span<table_column> columns, int need) {
        // The lowest rank found among the columns takes all of the widening: plain columns before
        // those with a share, and those before columns with a width. Over a plain column and one
        // with a width, only the plain one grows.
        auto rank_of = [](const table_column& column) { return column.share ? 1 : column.has_width ? 2 : 0; };
        int first = 2;
        for (const table_column& column : columns) {
            need -= column.max_width;
            first = std::min(first, rank_of(column));
        }
        int64_t all = 0;
        for (const table_column& column : columns) all += rank_of(column) == first ? std::max(1, column.max_width) : 0;
        for (table_column& column : columns) {
            if (need <= 0 || rank_of(column) != first) continue;
            // Both the rest and the sum of weights shrink as columns are served, so rounding loses
            // nothing. With 10 parts left for three equal weights, the columns get 10 / 3 = 3, 7 /
            // 2 = 3 and 4 / 1 = 4. Empty columns weigh 1, which also keeps the divisor above zero.
            const int weight = std::max(1, column.max_width), given = int(int64_t(need) * weight / all);
            column.max_width += given;
            need -= given, all -= weight;
        }
    }

    // Columns without a share of their own have what the others leave of it.
    static void share_percentage(std::span<table_column> columns, int share) {
        int64_t all = 0, open = 0;
        for (const table_column& column : columns) {
            share -= column.share;
            all += column.share ? 0 : column.max_width, open += !column.share;
        }
        for (table_column& column : columns) {
            if (share <= 0 || column.share) continue;
            // What is left is split by the columns' wishes, or evenly if none has any. A cell with
            // a share of 50,000 over one column with 20,000 and two open ones that wish for 100
            // and 200 leaves 30,000, so these get 10,000 and 20,000.
            const int64_t weight = all ? column.max_width : 1, whole = all ? all : open;
            column.share = int(share * weight / std::max<int64_t>(whole, 1));
        }
    }

    template <class Visit>
    void each_cell(const element& group, const table_grid& grid, size_t from, size_t to, Visit&& visit) {
        for (size_t i = from; i < to; ++i) {
            const table_row& row = grid.rows[i];
            if (table_row_is_skipped(view_, row.element.get())) continue;
            for (const table_cell_ref& c : grid.cells_of(row)) {
                // The layout has to be made sure of before has_box is asked. Cells without a box
                // and those out of the flow ask nothing of the columns.
                c.cell->ensure_layout(view_);
                if (c.cell->has_box() && !c.cell->is_out_of_flow(view_)) visit(c);
            }
            // Skipped rows have gone on to the next one above, so this stops after the first row
            // of a tbody that counts. Other groups of a fixed table are read to their end.
            if (is_fixed_ && group.tag == tag::tbody) return;
        }
    }

    table_need need_of(element& cell) {
        const style& s = cell.used_style();
        layout_record& l = cell.layout();
        // A set outer_min_width means that the cell has been measured and its sizes still hold.
        // measure sets both sizes together, so testing one is enough.
        if (!is_set(l.outer_min_width)) measure(cell);
        if (s.width.is_flex()) shared_.has_springs = true;
        const int most = in_parts(l.outer_max_width) - int(get_spare_width(view_, cell) * parts);
        // The spare part of a pixel is taken from the wish only. Where both sizes are equal, the
        // need has to follow, or it would be the larger one: at 40 pixels and a spare of a half,
        // both become 2560 - 32 = 2528 parts.
        const bool is_one_word = l.outer_min_width == l.outer_max_width;
        return {is_one_word ? most : in_parts(l.outer_min_width), most, table_weight_of(s.width)};
    }

    void measure(element& cell) {
        compute_horizontal_insets(view_, cell, {});
        const int extras = cell.layout().outer_insets().horizontal();
        const style& s = cell.used_style();
        int least = get_min_used_width(view_, cell, 0), preferred = get_preferred_width(view_, cell, 0);
        // A column is never narrower than a word in it, whatever width it is given, but narrower than that in need.
        if (!is_fixed_ && s.overflow_x.or_default() == overflow::none) {
            // A cell with a length for its width may become narrower than that length, so its
            // least starts from min-width instead. The next line lifts it to its narrowest
            // content.
            if (s.width.is_definite_length()) least = to_pixels(view_, cell, s.min_width, axis::horizontal, 0);
            least = std::max(least, get_min_content_width(view_, cell));
        }
        // A share can't be resolved while the table's width is still unknown, so such a cell
        // wishes for its content's width, as one without any width does.
        if (!is_set(preferred) || s.width.is_share()) preferred = get_max_content_width(view_, cell);
        cell.layout().outer_min_width = least + extras, cell.layout().outer_max_width = preferred + extras;
    }

    view& view_;
    table_columns& shared_;
    const bool is_fixed_, has_fixed_columns_;
    // Held in parts, as the columns are, so that it can be taken from their needs directly.
    const int spacing_;
    bool has_first_row_ = false;
    std::vector<spanning_cell> spanning_;
    hidden_columns hidden_;
};

}  // namespace

// So wide that columns with a share of the table have what they would like, and the others in what is left, too.
static int64_t width_for_shares(const std::vector<table_column>& columns, int64_t sum) {
    // Shares are counted in 100,000ths of the table. A column that wishes for 100 with a share of
    // 25,000 needs a table of 400, and other columns that wish for 300 in the remaining 75,000
    // need 400 as well.
    constexpr int whole = 100'000;
    int64_t shares = 0, others = 0, most = sum;
    for (const table_column& column : columns) {
        // Shares beyond the whole are cut in column order: after 70,000, a column with 50,000
        // counts as 30,000, and later ones with a share ask for nothing here.
        const int share = int(std::min<int64_t>(column.share, whole - shares));
        if (share > 0) most = std::max(most, int64_t(column.max_width) * whole / share);
        if (!column.share) others += column.max_width;
        shares += share;
    }
    // If the shares use up the whole while other columns still want room, no width is enough, so
    // the largest allowed one stands in. That case also avoids a division by zero.
    if (others && shares) most = shares < whole ? std::max(most, others * whole / (whole - shares)) : INT32_MAX / 4;
    return std::min<int64_t>(most, INT32_MAX / 4);
}

void table_flow::compute_intrinsic_widths(view& v, element& table) const {
    layout_record& l = table.layout();
    if (l.has_intrinsic_widths()) return;
    tool::handle<table_columns> shared = new table_columns;
    const tool::handle<table_columns> before = table_columns::of(table);
    // The places from the last pass are carried over to the new table_columns. forget_moved_cells
    // compares against them to see whether the rows can keep their heights.
    if (before) shared->places = std::move(before->places);
    l.flow_state = shared;
    const tool::array<tool::handle<element>> items = l.items;

    int count = 0, reach = 0;
    tool::array<tool::handle<element>> groups;
    for (const tool::handle<element>& item : items) {
        item->ensure_layout(v);
        if (!item->is_table_body()) continue;
        item->drop_intrinsic_sizes();
        const tool::handle<table_grid> grid = build_table_grid(v, *item);
        count = std::max(count, grid->column_count);
        reach = std::max(reach, grid->widest_row());
        item->layout().flow_state = grid;
        groups.push(item);
    }
    // Where the widest row reaches past the columns counted so far, column elements can still add
    // some. The cells' spans are cut to the final count further down, so a span alone makes no
    // columns.
    if (reach > count) count = std::max(count, count_column_elements(v, table, reach));
    shared->columns.resize(size_t(count));
    add_column_elements(v, table, shared->columns);
    for (table_column& column : shared->columns) {
        // Column elements leave their declared widths in pixels. They are converted here, before
        // cells with widths in parts are merged into the same field.
        column.declared = in_parts(column.declared);
        shared->has_springs |= column.weight && !column.share;
    }
    for (const tool::handle<element>& group : groups) table_grid::of(*group)->cut_column_spans(count);
    measure_shared_borders(v, table);
    column_needs needs(v, table, *shared);
    const bool is_declared = has_fixed_columns(table);
    // With declared columns, the hidden ones of all groups have to be found and collapsed before
    // the first row shares out its widths, hence the separate loop after collapse_hidden.
    // Otherwise collect does both jobs in one go.
    for (const tool::handle<element>& group : groups) is_declared ? needs.find_hidden(*group) : needs.collect(*group);
    needs.collapse_hidden();
    for (int i = 0; is_declared && i < groups.size(); ++i) needs.collect_declared(*groups[i]);
    needs.settle_declared_widths();
    needs.share_spanning_cells();

    const int gaps = table_columns::gap_count(shared->columns) * spacing_in_parts(v, table);
    int64_t least_size = gaps, most_size = gaps;
    for (table_column& column : shared->columns) {
        column.max_width = std::max(column.min_width, column.max_width);
        least_size += column.min_width, most_size += column.max_width;
    }
    // width_for_shares knows nothing of the spacing, so the gaps are taken off before the call and
    // put back afterwards.
    most_size = std::max(most_size, width_for_shares(shared->columns, most_size - gaps) + gaps);
    int least = up_to_pixels(least_size), most = up_to_pixels(most_size);
    for (const tool::handle<element>& group : groups) {
        const table_grid& grid = *table_grid::of(*group);
        if (grid.stretches) continue;  // all are rows
        for (const table_row& row : grid.rows) {
            // Boxes among the rows that aren't rows themselves have no cells in the columns. They
            // lie across the whole group, so they can only widen the table as a whole.
            if (row.element->is_table_row() || table_row_is_skipped(v, row.element.get())) continue;
            const width_range range = get_width_range(v, *row.element);
            least = std::max(least, range.least), most = std::max(most, range.most);
        }
    }
    for (const tool::handle<element>& group : groups) {
        compute_horizontal_insets(v, *group, {});
        layout_record& g = group->layout();
        const int bar = get_lasting_bar_width(v, *group);
        // The group with the widest insets, margins and lasting scroll bar sets the limit for all,
        // as they share the same columns. distribute_columns takes this off the room.
        shared->group_insets = std::max(shared->group_insets, (g.outer_insets() + g.margins).horizontal() + bar);
        g.min_content_width = g.inner_insets().horizontal() + least + bar;
        g.max_content_width = g.inner_insets().horizontal() + most + bar;
    }
    vertical_flow::compute_intrinsic_widths(v, table);
    if (groups.is_empty()) return;
    // A caption is broken into lines rather than wider than the columns.
    int widest = 0;
    for (const tool::handle<element>& group : groups) {
        const layout_record& g = group->layout();
        widest = std::max(widest, g.max_content_width + (g.outer_insets() + g.margins).horizontal());
    }
    // Replaces the widest size from the base class with one made from the groups alone, so that a
    // long caption doesn't stretch the table. The least width, captions included, remains the
    // lower bound.
    l.max_content_width = std::max(l.min_content_width, l.inner_insets().horizontal() + widest);
}

namespace {

// Each begins and ends at the nearest pixel.
void place_columns(const element& table, std::vector<table_column>& columns, int spacing, int room) {
    const bool from_right = table.used_style().direction == direction::rtl;
    auto to_pixel = [](int at) { return (at + parts / 2) >> part_bits; };
    int at = from_right ? room : 0;
    for (table_column& column : columns) {
        const int start = from_right ? at - column.width : at, end = start + column.width;
        // Both edges are rounded and the width is what lies between them, so errors don't add up.
        // Three columns of 6421 parts without spacing end at pixels 100, 201 and 301 and are 100,
        // 101 and 100 wide. The end has to be taken before the width is overwritten.
        column.x = to_pixel(start), column.width = to_pixel(end) - column.x;
        // A collapsed column doesn't move the position on, so neither its width nor a spacing
        // beside it takes any room.
        if (!column.is_collapsed) at = from_right ? start - spacing : end + spacing;
    }
}

// Rows keep their heights while the columns stay where they are.
void forget_moved_cells(const element& table, table_columns& shared) {
    std::vector<std::pair<int, int>> places;
    for (const table_column& column : shared.columns) places.emplace_back(column.x, column.width);
    // The comparison is in whole pixels, after rounding, so a change too small to move any edge
    // costs no new layout of the rows.
    if (places == shared.places) return;
    shared.places = std::move(places);
    for (const tool::handle<element>& item : table.layout().items) {
        table_grid* grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
        if (!grid) continue;
        forget_heights(*item);
        if (grid->stretches) grid->stretches->forget_places();
        for (const table_row& row : grid->rows) {
            if (row.element->is_table_row()) forget_heights(*row.element);
        }
    }
}

// Beside springs, percentages are the springs that they would be elsewhere, and columns without a width get hardly more
// than they need.
void share_among_springs(std::span<table_column> columns, int room, bool has_rest) {
    constexpr int64_t weight_scale = 10000;
    int64_t all = 0;
    for (const table_column& column : columns) all += column.weight ? 0 : column.max_width;
    flex_distributor springs;
    springs.reserve(int(columns.size()));
    for (const table_column& column : columns) {
        // All columns without a weight together weigh at most as much as one spring of weight 1,
        // or 10,000. Columns that wish for 100 and 300 get 2500 and 7500. In fixed tables has_rest
        // is false, and they stay at their least width.
        const int64_t rest = has_rest ? weight_scale * column.max_width / std::max<int64_t>(all, 1) : 0;
        const int64_t weight = column.weight ? column.weight * weight_scale : rest;
        springs.add(column.min_width, gool::unset_int, int(std::min<int64_t>(weight, INT32_MAX)));
    }
    springs.distribute(room, false);
    for (size_t i = 0; i < columns.size(); ++i) columns[i].width = springs.result(int(i));
}

void distribute_columns(view& v, element& table, bool is_fixed) {
    const layout_record& l = table.layout();
    table_columns& shared = *table_columns::of(table);
    std::vector<table_column>& columns = shared.columns;
    if (columns.empty()) return;
    const int inner = l.inner_insets().horizontal(), room = get_client_box(v, table).width() - inner;
    const int spacing = spacing_in_parts(v, table), gaps = table_columns::gap_count(columns) * spacing;
    // Paper isn't wider than it is: words that don't fit are broken.
    const int least = v.is_print_view() ? 0 : or_zero(l.min_content_width) - inner;
    // place_columns adds the spacing itself and so gets this whole total, while the sharing below
    // works on the total without the gaps.
    const int total = in_parts(std::max(room, least) - shared.group_insets);
    share_among_seen(columns, [&](std::span<table_column> seen) {
        if (has_fixed_columns(table))
            share_fixed_table_width(seen, total - gaps);
        else if (shared.has_springs || is_fixed)
            share_among_springs(seen, total - gaps, !is_fixed);
        else
            share_table_width(seen, total - gaps);
        if (v.is_print_view()) narrow_widest_columns(seen, total - gaps);
    });
    place_columns(table, columns, spacing, total);
    forget_moved_cells(table, shared);
}

}  // namespace

namespace {

bool is_caption(const element& e, int side) {
    const style& s = e.used_style();
    return table_part_of(e, s) == tag::caption && s.rare_text->caption_side.or_default() == side;
}
int height_with_margins(const layout_record& l) { return l.border_box().height() + l.margins.vertical(); }

// As wide as the table's border box.
void place_caption(view& v, const layout_record& table, element& caption, int top) {
    layout_record& l = caption.layout();
    const gool::insets outer = l.outer_insets() + l.margins;
    // The x is counted from inside the table's border and padding, so their left side is taken off
    // to start at the border's edge. A caption with a width of its own keeps the x and width that
    // the base class gave it.
    if (caption.used_style().width.is_undefined_or_auto()) {
        l.x = outer.left - table.outer_insets().left;
        caption.set_width(v, table.border_box().width() - outer.horizontal());
        caption.set_height(v, l.height);
    }
    l.y = top + outer.top;
}

}  // namespace

int table_flow::layout_width(view& v, element& table, int width) const {
    // Has to come first: distribute_columns reads the table_columns that this puts into
    // flow_state. The columns then have to be placed before the base class lays out the items.
    compute_intrinsic_widths(v, table);
    compute_horizontal_insets(v, table, get_container_size(v, table));
    distribute_columns(v, table, is_fixed_);
    return vertical_flow::layout_width(v, table, width);
}

// Captions stand outside of the table's border, and have its place.
int table_flow::layout_height(view& v, element& table, int height) const {
    const tool::auto_state<element*> own_floats(v.float_container, &table);  // captions get their width here
    const int width = vertical_flow::layout_height(v, table, height);
    layout_record& l = table.layout();
    const gool::insets outer = l.outer_insets();
    int top = -outer.top, bottom = l.height + outer.bottom;
    for (const tool::handle<element>& item : l.items) {
        if (!is_caption(*item, caption_side::top)) continue;
        place_caption(v, l, *item, top);
        top += height_with_margins(item->layout());
    }
    // Goes backwards from the lower border edge, so captions keep their order with the last one
    // lowest. With a height of 100, an outer inset of 2 and two captions of 20, the last stands at
    // 82 and the one before it at 62.
    for (int i = l.items.size() - 1; i >= 0; --i) {
        const tool::handle<element> item = l.items[i];
        if (is_caption(*item, caption_side::bottom))
            place_caption(v, l, *item, bottom -= height_with_margins(item->layout()));
    }
    return width;
}

void table_flow::draw_items(view& v, element& table, gool::graphics& g, gool::point at) const {
    // The order of the calls is the order of painting: column backgrounds lie under the rows, and
    // shared borders over them.
    paint_column_backgrounds(v, table, g, at);
    vertical_flow::draw_items(v, table, g, at);
    if (!is_in_hidden()) paint_shared_borders(v, table, g, at);
}

const layout_flow& table_flow_object(bool is_fixed) {
    // Two objects serve all tables. That works because a flow holds nothing but is_fixed_, and all
    // that belongs to one table is kept with its layout.
    static constinit table_flow automatic(false), fixed(true);
    return is_fixed ? fixed : automatic;
}

}  // namespace html
