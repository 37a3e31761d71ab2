// Tables: captions and groups of rows, one under the other, over columns that they share.
#include "graphics/drawing_interface.h"
#include "layout/block_flow.h"
#include "layout/flows/collapsed_borders.h"
#include "layout/flows/table_structure.h"
#include "layout/spring_distribution.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <functional>

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;

namespace {

class table_flow final : public vertical_flow {
public:
    explicit constexpr table_flow(bool is_fixed) : is_fixed_(is_fixed) {}
    int code() const override { return is_fixed_ ? flow_code::table_fixed : flow_code::table; }
    std::string_view class_name() const override { return is_fixed_ ? "html.block_table_fixed" : "html.block_table"; }
    // The groups stand on the columns of the last pass.
    bool keeps_results() const override { return false; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;

    void draw_items(view&, element&, gool::graphics&, gool::point at) const override;

private:
    const bool is_fixed_;
};

// What the cells ask of the columns.
class column_needs {
public:
    column_needs(view& v, element& table, table_columns& shared)
        : view_(v),
          shared_(shared),
          is_fixed_(table.flow().code() == flow_code::table_fixed),
          collapsed_(has_collapsed_borders(table)),
          spacing_(table_column_spacing(v, table)) {}

    void collect(const element& group) {
        each_cell(group, [&](const table_cell_ref& c) {
            if (c.columns() > 1) return;
            const table_need need = need_of(*c.cell);
            table_column& column = shared_.columns[size_t(c.first_column)];
            column.min_width = std::max(column.min_width, need.least);
            column.max_width = std::max(column.max_width, need.most);
            column.weight = std::max(column.weight, need.weight);
            column.is_share = column.is_share || c.cell->used_style().width.is_percent();
            column.has_width = column.has_width || c.cell->used_style().width.is_definite_length();
        });
    }

    // After all others: a heading over several columns widens them only where they don't hold it already.
    void share_spanning_cells(const element& group) {
        if (!table_grid::of(group)->has_column_spans) return;
        each_cell(group, [&](const table_cell_ref& c) {
            if (c.columns() == 1) return;
            table_need need = need_of(*c.cell);
            const int gaps = (c.columns() - 1) * spacing_;
            need.least -= gaps, need.most -= gaps;
            auto spanned = std::span(shared_.columns).subspan(size_t(c.first_column), size_t(c.columns()));
            widen_spanned<&table_column::min_width, &table_column::max_width>(spanned, need);
        });
    }

private:
    template <class Visit>
    void each_cell(const element& group, Visit&& visit) {
        const tool::handle<table_grid> grid = table_grid::of(group);
        for (const table_row& row : grid->rows) {
            if (table_row_is_skipped(view_, row.element.get())) continue;
            for (const table_cell_ref& c : grid->cells_of(row)) {
                c.cell->ensure_layout(view_);
                if (c.cell->has_box() && !c.cell->is_out_of_flow(view_)) visit(c);
            }
            if (is_fixed_ && group.tag == tag::tbody) return;
        }
    }

    table_need need_of(element& cell) {
        const style& s = cell.used_style();
        layout_record& l = cell.layout();
        if (!is_set(l.outer_min_width)) measure(cell);
        if (s.width.is_flex()) shared_.has_springs = true;
        return {l.outer_min_width, l.outer_max_width, table_weight_of(s.width)};
    }

    void measure(element& cell) {
        compute_horizontal_insets(view_, cell, {});
        const int extras = get_cell_insets(cell, collapsed_).horizontal();
        const style& s = cell.used_style();
        int least = get_min_used_width(view_, cell, 0), preferred = get_preferred_width(view_, cell, 0);
        // A column is never narrower than a word in it, whatever width it is given.
        if (!is_fixed_ && s.overflow_x.or_default() == overflow::none)
            least = std::max(least, get_min_content_width(view_, cell));
        if (!is_set(preferred) || s.width.is_percent()) preferred = get_max_content_width(view_, cell);
        cell.layout().outer_min_width = least + extras, cell.layout().outer_max_width = preferred + extras;
    }

    view& view_;
    table_columns& shared_;
    const bool is_fixed_, collapsed_;
    const int spacing_;
};

}  // namespace

namespace {

// A "col", or a group of columns, and those that it is about. Groups come before what they hold.
using column_visitor = std::function<void(element&, int first, int end, bool holds_others)>;
void each_column_element(view& v, const element& around, int count, int& at, const column_visitor& visit) {
    static const int span = attr::id_of_name("span");
    for (element* e = around.first_element(); e && at < count; e = e->next_element()) {
        const int part = table_part_of(*e, e->used_style(v)), first = at;
        if (part != tag::col && part != tag::colgroup) continue;
        element* inner = part == tag::colgroup ? e->first_element() : nullptr;
        if (inner && table_part_of(*inner, inner->used_style(v)) == tag::col) {
            int end = at;
            each_column_element(v, *e, count, end, [](element&, int, int, bool) {});
            visit(*e, first, end, true);
            each_column_element(v, *e, count, at, visit);
        } else {
            at = std::min(count, at + std::max(1, e->attributes().get_int(span, 1)));
            visit(*e, first, at, false);
        }
    }
}

// They say how wide their columns are, as a cell in each of them would.
void add_column_elements(view& v, const element& table, std::vector<table_column>& columns) {
    int at = 0;
    each_column_element(v, table, int(columns.size()), at, [&](element& e, int first, int end, bool holds_others) {
        const size_v width = e.used_style(v).width;
        const int px =
            width.is_undefined_or_auto() || width.is_percent() ? 0 : to_pixels(v, e, width, axis::horizontal, 0);
        for (int i = holds_others ? end : first; i < end; ++i) {
            table_column& column = columns[size_t(i)];
            column.min_width = std::max(column.min_width, px), column.max_width = std::max(column.max_width, px);
            column.weight = std::max(column.weight, table_weight_of(width));
            column.has_width = column.has_width || px;
        }
    });
}

// Under the rows.
void paint_column_backgrounds(view& v, element& table, gool::graphics& g, gool::point at) {
    const table_columns* shared = table_columns::of(table);
    const element *top = nullptr, *bottom = nullptr;
    for (const tool::handle<element>& item : table.layout().items) {
        if (!item->is_table_body()) continue;
        if (!top) top = item.get();
        bottom = item.get();
    }
    if (!shared || !top) return;
    const layout_record &first_group = top->layout(), &last_group = bottom->layout();
    int column = 0;
    each_column_element(v, table, int(shared->columns.size()), column, [&](element& e, int first, int end, bool) {
        const color_v& color = e.used_style(v).background_color;
        if (color.is_transparent() || first == end) return;
        const table_column &a = shared->columns[size_t(first)], &b = shared->columns[size_t(end - 1)];
        const gool::rect area{std::min(a.x, b.x), first_group.y, std::max(a.x + a.width, b.x + b.width),
                              last_group.y + last_group.height};
        g.fill_rect(color.to_color().to_argb(), area.translated(at + gool::point{first_group.x, 0}));
    });
}

gool::insets find_outer_borders(view& v, const tool::array<tool::handle<element>>& groups, int column_count) {
    gool::insets widest;
    auto consider = [&](const element& cell, int side) {
        const style& s = cell.used_style();
        if (!s.draws_border(side)) return;
        const axis a = side % 2 ? axis::vertical : axis::horizontal;
        widest[side] = std::max(widest[side], to_pixels(v, cell, s.border_width_or_default(side), a, 0));
    };
    for (const tool::handle<element>& group : groups) {
        const table_grid& grid = *table_grid::of(*group);
        for (const table_cell_ref& c : grid.cells) {
            c.cell->used_style(v);
            if (c.first_column == 0) consider(*c.cell, 0);
            if (c.last_column == column_count - 1) consider(*c.cell, 2);
            if (group == groups.front() && c.first_row == 0) consider(*c.cell, 1);
            if (group == groups.back() && c.last_row == int(grid.rows.size()) - 1) consider(*c.cell, 3);
        }
    }
    return widest;
}

// Rows whose own cells are as they were, but stand elsewhere because of others.
void forget_changed_rows(table_grid& before, table_grid& after) {
    for (size_t i = 0; i < after.rows.size(); ++i) {
        const table_row& row = after.rows[i];
        auto same_cells = [&] {
            return i < before.rows.size() && std::ranges::equal(before.cells_of(before.rows[i]), after.cells_of(row));
        };
        if (!same_cells()) forget_heights(*row.element);
    }
}

}  // namespace

// So wide that columns with a share of the table have what they would like, and the others in what is left, too.
static int width_for_shares(const std::vector<table_column>& columns, int sum) {
    constexpr int whole = 1000;
    int64_t shares = 0, others = 0, most = sum;
    for (const table_column& column : columns) {
        const int share = column.is_share ? int(std::min<int64_t>(column.weight, whole - shares)) : 0;
        if (share > 0) most = std::max(most, int64_t(column.max_width) * whole / share);
        if (!column.is_share) others += column.max_width;
        shares += share;
    }
    if (others && shares) most = shares < whole ? std::max(most, others * whole / (whole - shares)) : INT32_MAX / 4;
    return int(std::min<int64_t>(most, INT32_MAX / 4));
}

void table_flow::compute_intrinsic_widths(view& v, element& table) const {
    layout_record& l = table.layout();
    if (l.has_intrinsic_widths()) return;
    tool::handle<table_columns> shared = new table_columns;
    const tool::handle<table_columns> before = table_columns::of(table);
    if (before) shared->places = std::move(before->places);
    l.flow_state = shared;
    const tool::array<tool::handle<element>> items = l.items;

    int count = 0;
    tool::array<tool::handle<element>> groups;
    for (const tool::handle<element>& item : items) {
        item->ensure_layout(v);
        if (!item->is_table_body()) continue;
        item->drop_intrinsic_sizes();
        const tool::handle<table_grid> before = table_grid::of(*item), grid = build_table_grid(v, *item);
        if (before) forget_changed_rows(*before, *grid);
        count = std::max(count, grid->column_count);
        item->layout().flow_state = grid;
        groups.push(item);
    }
    shared->columns.resize(size_t(count));
    add_column_elements(v, table, shared->columns);
    column_needs needs(v, table, *shared);
    for (const tool::handle<element>& group : groups) {
        table_grid::of(*group)->cut_column_spans(count);
        needs.collect(*group);
    }
    for (const tool::handle<element>& group : groups) needs.share_spanning_cells(*group);
    if (has_collapsed_borders(table) && !groups.is_empty())
        shared->outer_borders = find_outer_borders(v, groups, count);

    const int least_gaps = std::max(0, count - 1) * table_column_spacing(v, table);
    int least = least_gaps, most = least;
    for (table_column& column : shared->columns) {
        column.max_width = std::max(column.min_width, column.max_width);
        least += column.min_width, most += column.max_width;
    }
    most = std::max(most, width_for_shares(shared->columns, most - least_gaps) + least_gaps);
    for (const tool::handle<element>& group : groups) {
        for (const table_row& row : table_grid::of(*group)->rows) {
            if (row.element->is_table_row() || table_row_is_skipped(v, row.element.get())) continue;
            const width_range range = get_width_range(v, *row.element);
            least = std::max(least, range.least), most = std::max(most, range.most);
        }
    }
    for (const tool::handle<element>& group : groups) {
        compute_horizontal_insets(v, *group, {});
        layout_record& g = group->layout();
        shared->group_insets = std::max(shared->group_insets, (g.outer_insets() + g.margins).horizontal());
        g.min_content_width = g.inner_insets().horizontal() + least;
        g.max_content_width = g.inner_insets().horizontal() + most;
    }
    vertical_flow::compute_intrinsic_widths(v, table);
    if (groups.is_empty()) return;
    // A caption is broken into lines rather than wider than the columns.
    int widest = 0;
    for (const tool::handle<element>& group : groups) {
        const layout_record& g = group->layout();
        widest = std::max(widest, g.max_content_width + (g.outer_insets() + g.margins).horizontal());
    }
    l.max_content_width = std::max(l.min_content_width, l.inner_insets().horizontal() + widest);
}

namespace {

// Percentages take their part of the table, and columns without a width share the rest as their content would like;
// beside springs they get hardly more than they need.
constexpr int whole = 1000, least_rest = 1, weight_scale = 10000;

int weight_of_rest(const table_columns& shared) {
    if (shared.has_springs) return least_rest;
    int left = whole;
    for (const table_column& column : shared.columns) left -= std::min(left, column.weight);
    return std::max(left, least_rest);
}

void place_columns(const element& table, std::vector<table_column>& columns, int spacing, int room) {
    const bool from_right = table.used_style().direction == direction::rtl;
    int x = from_right ? room : 0;
    for (table_column& column : columns) {
        column.x = from_right ? x - column.width : x;
        x += from_right ? -column.width - spacing : column.width + spacing;
    }
}

// Rows keep their heights while the columns stay where they are.
void forget_moved_cells(const element& table, table_columns& shared) {
    std::vector<std::pair<int, int>> places;
    for (const table_column& column : shared.columns) places.emplace_back(column.x, column.width);
    if (places == shared.places) return;
    shared.places = std::move(places);
    for (const tool::handle<element>& item : table.layout().items) {
        table_grid* grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
        if (!grid) continue;
        forget_heights(*item);
        for (const table_row& row : grid->rows) forget_heights(*row.element);
    }
}

void distribute_columns(view& v, element& table, bool is_fixed) {
    const layout_record& l = table.layout();
    table_columns& shared = *table_columns::of(table);
    std::vector<table_column>& columns = shared.columns;
    if (columns.empty()) return;

    const int inner = l.inner_insets().horizontal(), room = get_client_box(v, table).width() - inner;
    const bool fits =
        table.used_style().width.is_undefined_or_auto() && room >= or_zero(l.max_content_width) - inner && !is_fixed;
    auto is_open = [](const table_column& column) { return !column.weight && !column.has_width; };
    const bool has_open = std::ranges::any_of(columns, is_open);
    int64_t all = 0;
    int open_count = 0;
    for (const table_column& column : columns) {
        if (column.weight || (has_open && column.has_width)) continue;
        all += column.max_width, ++open_count;
    }
    // Where none holds anything, they are alike.
    const bool are_empty = !all;
    if (are_empty) all = open_count;
    const int64_t rest = is_fixed ? 0 : int64_t(weight_of_rest(shared)) * weight_scale;
    flex_distributor springs;
    springs.reserve(int(columns.size()));
    for (const table_column& column : columns) {
        const bool keeps_width = has_open && column.has_width && !column.weight;
        const int64_t weight = keeps_width     ? 0
                               : column.weight ? int64_t(column.weight) * weight_scale
                                               : rest * (are_empty ? 1 : column.max_width) / std::max<int64_t>(all, 1);
        springs.add(fits || keeps_width ? column.max_width : column.min_width, gool::unset_int,
                    int(std::min<int64_t>(weight, INT32_MAX)));
    }
    const int spacing = table_column_spacing(v, table), gaps = (int(columns.size()) - 1) * spacing;
    const int total = std::max(room, or_zero(l.min_content_width) - inner) - shared.group_insets;
    springs.distribute(total - gaps, false);
    for (size_t i = 0; i < columns.size(); ++i) columns[i].width = springs.result(int(i));
    place_columns(table, columns, spacing, total);
    forget_moved_cells(table, shared);
}

}  // namespace

int table_flow::layout_width(view& v, element& table, int width) const {
    compute_intrinsic_widths(v, table);
    compute_horizontal_insets(v, table, get_container_size(v, table));
    distribute_columns(v, table, is_fixed_);
    return vertical_flow::layout_width(v, table, width);
}

void table_flow::draw_items(view& v, element& table, gool::graphics& g, gool::point at) const {
    paint_column_backgrounds(v, table, g, at);
    vertical_flow::draw_items(v, table, g, at);
    paint_shared_borders(v, table, g, at);
}

const layout_flow& table_flow_object(bool is_fixed) {
    static constinit table_flow automatic(false), fixed(true);
    return is_fixed ? fixed : automatic;
}

}  // namespace html
