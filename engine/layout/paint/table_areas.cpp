/*
 * Works out what the decoration of table parts covers: a path of the cells of a row or row group,
 * and the border box of a table less its captions. area_of_cells finds the grid through the
 * parents and adds the visible cells row by row.
 */
#include "layout/paint/table_areas.h"

#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"
#include "layout/paint/box_shape.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

// Cells lie relative to their row, so "at" has to be where the row begins.
void add_cells(gool::path& area, table_grid& grid, const table_row& row, const gool::rect& visible, gool::point at) {
    for (const table_cell_ref& c : grid.cells_of(row)) {
        if (!c.cell->has_box()) continue;
        const gool::rect box = border_box(*c.cell).translated(at + gool::point{c.cell->layout().x, c.cell->layout().y});
        if (box.overlaps(visible)) area.add_rect(box.to_rectf());
    }
}

}  // namespace

tool::handle<gool::path> area_of_cells(view& v, element& e, const gool::rect& visible, gool::point origin) {
    const int kind = e.used_style().display;
    if (kind != display::table_row && kind != display::table_row_group) return nullptr;
    element* group = kind == display::table_row ? e.layout_parent() : &e;
    element* table = group ? group->layout_parent() : nullptr;
    table_grid* grid = group && group->is_table_body() ? table_grid::of(*group) : nullptr;
    if (!grid || !table || !table->is_table()) return nullptr;
    const bool has_space = layout::table_column_spacing(v, *table) || layout::table_row_spacing(v, *table);
    if (!has_space) return nullptr;
    tool::handle<gool::path> area = application::instance().create_path();
    // For a group, the place of each row is added to the origin. For a row, the origin is its own
    // already, and the other rows are passed over.
    for (const table_row& row : grid->rows) {
        if (&e == group)
            add_cells(*area, *grid, row, visible, origin + gool::point{row.element->layout().x, row.y});
        else if (row.element == &e)
            add_cells(*area, *grid, row, visible, origin);
    }
    return area;
}

gool::rect decorated_box(const element& e) {
    gool::rect box = border_box(e);
    if (!e.is_table() || !e.has_box()) return box;
    for (const tool::handle<element>& item : e.layout().items) {
        if (table_part_of(*item, item->used_style()) != tag::caption) continue;
        const int height = item->layout().border_box().height() + item->layout().margins.vertical();
        // A caption of 20 with margins of 10 in all moves the top of a box from 0 to 30, or its
        // bottom from 200 to 170.
        const bool is_below = item->used_style().rare_text->caption_side == caption_side::bottom;
        (is_below ? box.bottom : box.top) += is_below ? -height : height;
    }
    return box;
}

}  // namespace html
