/*
 * Walks through the column elements of a table and gives each its range of columns, counted from
 * zero with the end left out. Counting, widths and backgrounds all use each_column_element() with
 * a visitor of their own, so they agree on which columns an element stands for. The running index
 * `at` belongs to the caller, and never passes the number of columns.
 */
#include "layout/flows/column_elements.h"

#include "graphics/drawing_interface.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html::layout {

void each_column_element(view& v, const element& around, int count, int& at, const column_visitor& visit) {
    static const int span = attr::id_of_name("span");
    // A table that layout has made around cells lists children of another element, which has more of them.
    for (int i = 0; i < around.child_count() && at < count; ++i) {
        element* const e = around.children()[size_t(i)]->as_element();
        if (!e) continue;
        const int part = table_part_of(*e, e->used_style(v)), first = at;
        if (part != tag::col && part != tag::colgroup) continue;
        element* inner = part == tag::colgroup ? e->first_element() : nullptr;
        // Only the first element in a group decides whether the group takes its range from what it
        // holds or from its own span.
        if (inner && table_part_of(*inner, inner->used_style(v)) == tag::col) {
            int end = at;
            // A trial run that moves only `end`: the group has to be visited before its columns,
            // but its range is known only after counting them.
            each_column_element(v, *e, count, end, [](element&, int, int, bool) {});
            visit(*e, first, end, true);
            each_column_element(v, *e, count, at, visit);
        } else {
            // A span below one counts as one, and the range stops at the last column: at 3 of 5, a
            // span of 4 gives 3 to 5.
            at = std::min(count, at + std::max(1, e->attributes().get_int(span, 1)));
            visit(*e, first, at, false);
        }
    }
}

int count_column_elements(view& v, const element& table, int limit) {
    int count = 0;
    if (limit) each_column_element(v, table, limit, count, [](element&, int, int, bool) {});
    return count;
}

void add_column_elements(view& v, const element& table, std::vector<table_column>& columns) {
    int at = 0;
    each_column_element(v, table, int(columns.size()), at, [&](element& e, int first, int end, bool holds_others) {
        const size_v width = e.used_style(v).width;
        const int px =
            width.is_undefined_or_auto() || width.is_share() ? 0 : to_pixels(v, e, width, axis::horizontal, 0);
        // A group that holds others starts at its end, so the loop doesn't run and its width is
        // not handed to the columns in it.
        for (int i = holds_others ? end : first; i < end; ++i) {
            table_column& column = columns[size_t(i)];
            // The greater value stays, so a column never gets narrower by this than it was already
            // asked to be.
            column.declared = std::max(column.declared, px);
            column.weight = std::max(column.weight, table_weight_of(width));
            column.share = std::max(column.share, share_of(width));
            column.has_width = px;
            column.is_collapsed = e.used_style().visibility == visibility::collapse;
        }
    });
}

void paint_column_backgrounds(view& v, element& table, gool::graphics& g, gool::point at) {
    const table_columns* shared = table_columns::of(table);
    if (!shared) return;
    int column = 0;
    // As groups are visited first, the color of a column lands over that of its group.
    each_column_element(v, table, int(shared->columns.size()), column, [&](element& e, int first, int end, bool) {
        const color_v& color = e.used_style(v).background_color;
        if (color.is_transparent()) return;
        // Behind the cells that begin in the column.
        for (const tool::handle<element>& group : table.layout().items) {
            table_grid* grid = group->is_table_body() ? table_grid::of(*group) : nullptr;
            if (!grid) continue;
            for (const table_row& row : grid->rows) {
                const gool::point corner = at + gool::point{group->layout().x + row.element->layout().x,
                                                            group->layout().y + row.element->layout().y};
                for (const table_cell_ref& c : grid->cells_of(row)) {
                    // The whole cell is filled, even where it spans further columns: one over
                    // columns 0 and 1 takes the color of column 0 and nothing from column 1.
                    const gool::rect area = c.cell->layout().border_box().translated(corner);
                    if (c.first_column >= first && c.first_column < end && c.cell->has_box() &&
                        area.overlaps(g.clip_box))
                        g.fill_rect(color.to_color().to_argb(), area);
                }
            }
        }
    });
}

}  // namespace html::layout
