#include "layout/flows/collapsed_borders.h"

#include "graphics/drawing_interface.h"
#include "layout/flows/table_structure.h"
#include "layout/layout_flow.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shape.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <algorithm>

namespace html {

namespace {

enum side { left, top, right, bottom };

struct placed_cell {
    element* cell = nullptr;
    gool::point at;  // of its content

    gool::rect box() const { return border_box(*cell).translated(at); }
    int border(int side) const { return cell->used_style().draws_border(side) ? all_borders(*cell)[side] : 0; }
    color_v ink(int side) const {
        const style& s = cell->used_style();
        const color_v& own = s.border_color[size_t(side)];
        return !own.is_defined() || own.is_current() ? s.color : own;
    }
};

class shared_borders {
public:
    shared_borders(view& v, element& table, gool::graphics& g, gool::point at)
        : view_(v),
          graphics_(g),
          from_right_(table.used_style().direction == direction::rtl),
          last_(table_columns::of(table)->columns.size()) {
        for (const tool::handle<element>& item : tool::array<tool::handle<element>>(table.layout().items)) {
            table_grid* grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
            if (grid) paint_group(*grid, at + gool::point{item->layout().x, item->layout().y});
        }
    }

private:
    // The rows that are seen, and the one above them.
    void paint_group(table_grid& grid, gool::point at) {
        const gool::rect& visible = graphics_.clip_box;
        auto row = std::partition_point(grid.rows.begin(), grid.rows.end(), [&](const table_row& r) {
            return at.y + r.element->layout().y + r.element->layout().height < visible.top;
        });
        if (row != grid.rows.begin()) --row;
        for (; row != grid.rows.end() && at.y + row->element->layout().y <= visible.bottom; ++row) {
            const gool::point place = at + gool::point{row->element->layout().x, row->element->layout().y};
            for (const table_cell_ref& c : grid.cells_of(*row)) add(c, place);
        }
    }

    void add(const table_cell_ref& c, gool::point row) {
        if (!c.cell->has_box() || size_t(c.last_column) >= last_.size()) return;
        const placed_cell now{c.cell.get(), row + gool::point{c.cell->layout().x, c.cell->layout().y}};
        if (c.first_column && !from_right_) meet(last_[size_t(c.first_column) - 1], right, now, left);
        const element* done = nullptr;
        for (int i = c.first_column; i <= c.last_column; ++i) {
            placed_cell& above = last_[size_t(i)];
            if (above.cell != done) meet(above, bottom, now, top);
            done = above.cell;
            above = now;
        }
    }

    void meet(const placed_cell& first, int its_side, const placed_cell& second, int side) {
        if (!first.cell) return;
        const int width = first.border(its_side), other = second.border(side);
        if (width == other && (!width || first.ink(its_side) == second.ink(side))) return;
        const gool::rect area = first.box().intersect(second.box());
        width >= other ? paint(first, its_side, width, area) : paint(second, side, other, area);
    }

    void paint(const placed_cell& cell, int side, int width, const gool::rect& shared) {
        if (!cell.cell->is_visible(view_)) return;
        gool::rect line = cell.box();
        if (side == right) line.left = line.right - width;
        if (side == left) line.right = line.left + width;
        if (side == bottom) line.top = line.bottom - width;
        if (side == top) line.bottom = line.top + width;
        const bool is_vertical = side == left || side == right;
        if (is_vertical)
            line.top = std::max(line.top, shared.top), line.bottom = std::min(line.bottom, shared.bottom);
        else
            line.left = std::max(line.left, shared.left), line.right = std::min(line.right, shared.right);
        if (line.is_empty()) return;
        gool::state_guard state(graphics_);
        graphics_.clip_rect(line.to_rectf());
        paint_borders(view_, *cell.cell, graphics_, cell.at);
    }

    view& view_;
    gool::graphics& graphics_;
    const bool from_right_;
    std::vector<placed_cell> last_;  // by columns: the lowest cell so far
};

}  // namespace

void paint_shared_borders(view& v, element& table, gool::graphics& g, gool::point at) {
    if (layout::has_collapsed_borders(table) && table_columns::of(table)) shared_borders(v, table, g, at);
}

}  // namespace html
