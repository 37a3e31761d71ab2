/*
 * Settles which border is seen at each edge of a table whose cells share theirs, makes room for
 * the winners in the cells, and paints them. One kind of sweep over the rows serves both ends: it
 * tracks the cells of two neighbouring rows and picks a line per edge. During layout,
 * measure_shared_borders turns these lines into borders of the cells and the table, and notes
 * whether there are lines at all. Painting relies on that note and on finished row positions, and
 * sweeps again.
 */
#include "layout/flows/collapsed_borders.h"

#include "graphics/drawing_interface.h"
#include "layout/flows/column_elements.h"
#include "layout/flows/table_structure.h"
#include "layout/paint/line_stripes.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <algorithm>

namespace html {

using namespace layout;

namespace {

enum side { left, top, right, bottom };

// Of two lines of one width and kind, that of the inner box is seen.
enum class origin { table, column_group, column, row_group, row, cell };

// The line of an edge: a side of the box that it comes from.
struct line {
    const element* from = nullptr;
    // A width of -1 stands for a hidden border, which beats the others and shows nothing.
    int side = 0, width = 0;
    int rank = -1;  // the kind of line before the box

    bool is_hidden() const { return width < 0; }
    // Hidden wins outright, then the greater width, then the higher rank: a solid line of 2 yields
    // to a dotted one of 3, but not to its equal.
    bool gives_way_to(const line& other) const {
        if (is_hidden() || !other.from) return false;
        return other.is_hidden() || other.width > width || (other.width == width && other.rank > rank);
    }
    // Full ties keep the line that came first, so the order in which callers offer their boxes
    // matters.
    void consider(const line& other) {
        if (!from || gives_way_to(other)) *this = other;
    }
    int seen_width() const { return std::max(0, width); }
};

// Gives the place in the list, from 0 for inset to 7 for double. A style that isn't listed gets 8,
// the position of the end.
int rank_of(int border_style) {
    constexpr int weakest_first[] = {border_style::inset, border_style::groove, border_style::outset,
                                     border_style::ridge, border_style::dotted, border_style::dashed,
                                     border_style::solid, border_style::double_};
    const auto* found = std::ranges::find(weakest_first, border_style);
    return int(found - weakest_first);
}

// Goes through the rows of a table from the top down, and finds the lines above, before and behind each cell.
class border_sweep {
public:
    using cells = std::vector<table_cell_ref*>;  // that cover a row, from the left edge to the right one

    // The table's columns must exist already, and its structure must not change during the sweep,
    // which keeps bare pointers into it.
    border_sweep(view& v, element& table)
        : view_(v), table_(table), columns_(size_t(table_columns::of(table)->columns.size())) {
        from_right_ = table.used_style().direction == direction::rtl;
        int at = 0;
        each_column_element(v, table, int(columns_.size()), at, [&](element& e, int first, int end, bool is_group) {
            for (int i = first; i < end; ++i) (is_group ? columns_[size_t(i)].group : columns_[size_t(i)].own) = &e;
        });
        // From here on an index into columns_ is a place counted from the left, whatever the
        // direction; place_of does the same for cells.
        if (from_right_) std::reverse(columns_.begin(), columns_.end());
        for (const tool::handle<element>& item : table.layout().items) {
            table_grid* grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
            for (size_t i = 0; grid && i < grid->rows.size(); ++i) {
                // Skipped rows are left out, but the others keep their index within the group,
                // which is what last_row of a cell is compared with.
                if (!table_row_is_skipped(v, grid->rows[i].element.get())) rows_.push_back({item.get(), grid, int(i)});
            }
        }
    }

    struct row {
        element* group = nullptr;
        table_grid* grid = nullptr;
        int index = 0;  // in its group

        const table_row& get() const { return grid->rows[size_t(index)]; }
    };

    // Where a row is seen in its table: a group that scrolls shows only some.
    struct extent {
        int top, bottom;
        bool is_cut_off;  // the upper edge; that of a group always shows
    };
    // Takes the scrolled distance off the row's place, and clamps where the group clips. In a
    // group at 20 with height 100, scrolled by 30, a second row at 10 with height 40 is seen from
    // 20 to 40, its upper edge cut off.
    static extent extent_of(const row& r) {
        const layout_record& group = r.group->layout();
        const int top = r.get().element->layout().y - group.content_offset.y, bottom = top + r.get().height;
        if (!r.group->used_style().clips_overflow()) return {group.y + top, group.y + bottom, false};
        return {group.y + std::clamp(top, 0, group.height), group.y + std::clamp(bottom, 0, group.height),
                r.index > 0 && (top < 0 || top > group.height)};
    }

    // For each row, and once more below the last one: visit(row or null, cells, lines above, lines before) answers
    // whether to go on. Of the lines before the cells, there is one more than cells.
    template <class Visit>
    void run(Visit&& visit, size_t first = 0) {
        cells before(columns_.size()), now(columns_.size());
        std::vector<line> above(columns_.size()), upright(columns_.size() + 1);
        const row* last = nullptr;
        // The pass with i equal to the number of rows has no row of its own and yields the lines
        // below the last one.
        for (size_t i = start_for(first); i <= rows_.size(); ++i) {
            const row* r = i < rows_.size() ? &rows_[i] : nullptr;
            fill(r, last, before, now);
            for (size_t c = 0; c < columns_.size(); ++c)
                above[c] = line_between(last, before[c], r, now[c], columns_[c]);
            for (size_t c = 0; r && c <= columns_.size(); ++c) upright[c] = line_before(c, *r, now);
            if (i >= first && !visit(r, now, above, upright)) return;
            std::swap(before, now);
            last = r;
        }
    }

    // Whether any part of the table has one.
    bool has_lines() {
        auto has_line = [&](const element* e, origin from) {
            return e && std::ranges::any_of(known_of(*e, from).widths, [](int width) { return width; });
        };
        auto in_row = [&](const row& r) {
            return has_line(r.group, origin::row_group) || has_line(r.get().element.get(), origin::row) ||
                   std::ranges::any_of(r.grid->cells_of(r.get()),
                                       [&](const table_cell_ref& c) { return has_line(c.cell.get(), origin::cell); });
        };
        auto in_column = [&](const column& c) {
            return has_line(c.own, origin::column) || has_line(c.group, origin::column_group);
        };
        return has_line(&table_, origin::table) || std::ranges::any_of(columns_, in_column) ||
               std::ranges::any_of(rows_, in_row);
    }

    // The last row that begins at y or above it.
    size_t row_at(int y) const {
        // The search needs tops that don't decrease along rows_. With tops at 0, 20 and 40, a y of
        // 30 gives index 1; a y above them all gives 0.
        auto found = std::ranges::upper_bound(rows_, y, {}, [](const row& r) { return extent_of(r).top; });
        return found == rows_.begin() ? 0 : size_t(found - rows_.begin()) - 1;
    }

private:
    // Cells may reach down from the first row of their group.
    size_t start_for(size_t row) const {
        if (!row) return 0;
        // One row earlier, because the lines above a row depend on the cells over it.
        --row;
        return rows_[row].grid->has_row_spans ? row - size_t(rows_[row].index) : row;
    }

    struct column {
        const element *own = nullptr, *group = nullptr;
    };

    // Mirrors the column for right to left: of four columns, column 0 is at place 3.
    size_t place_of(int column) const { return from_right_ ? columns_.size() - 1 - size_t(column) : size_t(column); }

    // Cells that span down are carried over from the row above, then the row's own are written
    // over them. Carrying stops at the end of a group, since last_row counts within one.
    void fill(const row* r, const row* last, const cells& before, cells& now) {
        for (size_t c = 0; c < now.size(); ++c) {
            const bool reaches = r && last && r->group == last->group && before[c] && before[c]->last_row >= r->index;
            now[c] = reaches ? before[c] : nullptr;
        }
        if (!r) return;
        for (table_cell_ref& cell : r->grid->cells_of(r->get())) {
            for (int c = cell.first_column; c <= cell.last_column && c < int(now.size()); ++c) now[place_of(c)] = &cell;
        }
    }

    line line_between(const row* above, const table_cell_ref* upper, const row* below, const table_cell_ref* lower,
                      const column& c) {
        line l;
        // A cell that spans both rows has no line through its middle, whatever the other boxes
        // say.
        if (upper && upper == lower) return l;
        if (upper) l.consider(of(upper->cell.get(), bottom, origin::cell));
        if (lower) l.consider(of(lower->cell.get(), top, origin::cell));
        if (above) l.consider(of(above->get().element.get(), bottom, origin::row));
        if (below) l.consider(of(below->get().element.get(), top, origin::row));
        const bool is_edge = !above || !below;
        // At the edge of the table at least one row is null, so is_edge has to be tested before
        // the groups are compared.
        if (is_edge || above->group != below->group) {
            if (above) l.consider(of(above->group, bottom, origin::row_group));
            if (below) l.consider(of(below->group, top, origin::row_group));
        }
        if (!is_edge) return l;
        const int side = above ? bottom : top;
        l.consider(of(c.own, side, origin::column));
        l.consider(of(c.group, side, origin::column_group));
        l.consider(of(&table_, side, origin::table));
        return l;
    }

    // Edge c lies between the places c - 1 and c: three columns have edges 0 to 3, the first and
    // last being the table's own sides.
    line line_before(size_t c, const row& r, const cells& now) {
        line l;
        const table_cell_ref *before = c ? now[c - 1] : nullptr, *behind = c < now.size() ? now[c] : nullptr;
        // One cell on both sides spans this edge. Two gaps, both null, still get lines from the
        // columns.
        if (before && before == behind) return l;
        if (before) l.consider(of(before->cell.get(), right, origin::cell));
        if (behind) l.consider(of(behind->cell.get(), left, origin::cell));
        const bool is_edge = !c || c == now.size();
        const int side = c ? right : left;
        if (is_edge) {
            l.consider(of(r.get().element.get(), side, origin::row));
            l.consider(of(r.group, side, origin::row_group));
        }
        const column *one = c ? &columns_[c - 1] : nullptr, *other = c < columns_.size() ? &columns_[c] : nullptr;
        if (one) l.consider(of(one->own, right, origin::column));
        if (other) l.consider(of(other->own, left, origin::column));
        if (is_edge || one->group != other->group) {
            if (one) l.consider(of(one->group, right, origin::column_group));
            if (other) l.consider(of(other->group, left, origin::column_group));
        }
        if (is_edge) l.consider(of(&table_, side, origin::table));
        return l;
    }

    line of(const element* e, int side, origin from) {
        const int width = e ? known_of(*e, from).widths[side] : 0;
        if (!width) return {};
        // More than the six origins, so that the style counts before the origin: a solid table
        // border ranks 6 * 8 + 0 = 48, above a dashed cell border with 5 * 8 + 5 = 45.
        constexpr int origins = 8;
        return {e, side, width, rank_of(e->used_style().border_style[size_t(side)]) * origins + int(from)};
    }

    struct known {
        const style* of = nullptr;
        int widths[4] = {};
    };

    // Most cells have the same style.
    const known& known_of(const element& e, origin from) {
        const style& s = e.used_style();
        known& k = known_[size_t(from)];
        // Styles are told apart by address, so they have to stay in place during the sweep.
        if (k.of != &s) {
            k.of = &s;
            for (int i = 0; i < 4; ++i)
                k.widths[i] = s.border_style[size_t(i)] == border_style::hidden ? -1 : get_border_width(view_, e, i);
        }
        return k;
    }

    view& view_;
    element& table_;
    std::vector<column> columns_;  // as they are seen, from the left
    std::vector<row> rows_;
    known known_[6];
    bool from_right_ = false;
};

// Of an odd line, the larger part lies to the left of the edge, or above it.
int part_before(int width) { return width - width / 2; }
// The two parts add up to the whole: 3 is split into 2 and 1, and 1 into 1 and 0.
int part_behind(int width) { return width / 2; }

}  // namespace

namespace {

template <class Visit>
void each_row(const element& table, Visit&& visit) {
    const tool::array<tool::handle<element>> groups = table.layout().items;
    for (const tool::handle<element>& item : groups) {
        const tool::handle<table_grid> grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
        for (size_t i = 0; grid && i < grid->rows.size(); ++i) visit(grid->rows[i]);
    }
}

}  // namespace

// Takes the old borders off all cells, lets a sweep hand out the new ones, and compares the two,
// so that sizes and heights are dropped just where a border really changed.
void measure_shared_borders(view& v, element& table) {
    // A table whose cells have theirs for themselves may have been another one before.
    const bool is_shared = has_collapsed_borders(table);
    bool was_shared = false;
    for (const tool::handle<element>& item : table.layout().items) {
        const tool::handle<table_grid> grid = item->is_table_body() ? table_grid::of(*item) : nullptr;
        if (is_shared || was_shared || !grid || grid->is_kept) continue;
        was_shared = std::ranges::any_of(grid->rows, [](const table_row& row) {
            return std::ranges::any_of(table_grid::cells_of(row),
                                       [](const table_cell_ref& c) { return c.borders != gool::insets(); });
        });
    }
    // Goes on for a table that has stopped sharing: its leftovers are cleared below, and no new
    // borders are handed out.
    if (!is_shared && !was_shared) return;
    table_columns& shared = *table_columns::of(table);
    std::vector<gool::insets> before;
    each_row(table, [&](const table_row& row) {
        for (table_cell_ref& c : table_grid::cells_of(row)) {
            c.cell->used_style(v);
            // Has to be zero before the sweep, because give_borders can only raise a border.
            before.push_back(std::exchange(c.borders, {}));
        }
    });
    gool::insets outside;
    border_sweep::cells upper;
    // Splits each line between its two sides: of 3, the upper or left cell gets 2 and the other 1.
    // A cell along several lines takes the widest. Its bottom is set in a later pass, once the
    // line below is known.
    auto give_borders = [&](const border_sweep::row* r, const border_sweep::cells& now, const std::vector<line>& above,
                            const std::vector<line>& upright) {
        for (size_t c = 0; c < now.size(); ++c) {
            const int width = above[c].seen_width();
            // No upper cells yet marks the first row. What lies beyond the cells at the table's
            // four sides goes to outside.
            if (upper.empty()) outside.top = std::max(outside.top, part_before(width));
            if (!r) outside.bottom = std::max(outside.bottom, part_behind(width));
            if (!upper.empty() && upper[c] && upper[c] != now[c])
                upper[c]->borders.bottom = std::max(upper[c]->borders.bottom, part_before(width));
            if (!r || !now[c]) continue;
            gool::insets& own = now[c]->borders;
            if (upper.empty() || upper[c] != now[c]) own.top = std::max(own.top, part_behind(width));
            if (!c || now[c - 1] != now[c]) own.left = std::max(own.left, part_behind(upright[c].seen_width()));
            if (c + 1 == now.size() || now[c + 1] != now[c])
                own.right = std::max(own.right, part_before(upright[c + 1].seen_width()));
        }
        if (r && !now.empty()) {
            outside.left = std::max(outside.left, part_before(upright.front().seen_width()));
            outside.right = std::max(outside.right, part_behind(upright.back().seen_width()));
        }
        upper = now;
        return true;
    };
    border_sweep sweep(v, table);
    shared.has_collapsed_lines = is_shared && sweep.has_lines();
    if (shared.has_collapsed_lines) sweep.run(give_borders);
    shared.outer_borders = outside;
    // Neighbours may have changed a cell that is as it was.
    size_t i = 0;
    // Has to go through the cells in the same order as the first time, since before is matched by
    // position.
    each_row(table, [&](const table_row& row) {
        for (const table_cell_ref& c : table_grid::cells_of(row)) {
            if (c.borders == before[i++]) continue;
            c.cell->drop_intrinsic_sizes();  // a border may be a part of them
            forget_heights(*row.element);
        }
    });
}

// ---- Painting

namespace {

class line_painter {
public:
    line_painter(view& v, element& table, gool::graphics& g, gool::point at) : view_(v), graphics_(g), at_(at) {
        const std::vector<table_column>& columns = table_columns::of(table)->columns;
        // Sorted below, as columns may come from the right. Columns at 0 and 50 with widths 50 and
        // 30 give the edges 0, 50 and 80, one more than columns.
        for (const table_column& c : columns) edges_.push_back(c.x), end_ = std::max(end_, c.x + c.width);
        std::ranges::sort(edges_);
        edges_.push_back(end_);
    }

    // False below what is seen.
    bool add_row(const border_sweep::row* r, const std::vector<line>& above, const std::vector<line>& upright) {
        bool is_cut_off = false;
        if (r) {
            const border_sweep::extent seen = border_sweep::extent_of(*r);
            // top_ moves to this row while row_top_ stays with the one above, whose upright lines
            // run between the two.
            x_ = at_.x + r->group->layout().x, top_ = at_.y + seen.top, bottom_ = at_.y + seen.bottom;
            is_cut_off = seen.is_cut_off;
        } else {
            top_ = bottom_;
        }
        // The upright lines above end where these begin.
        for (size_t c = 0; c < before_.size(); ++c) add_upright(c, above);
        // A line between two sheets of paper is drawn on both of them, as a whole.
        const bool is_elsewhere = r && view_.is_off_page(*r->get().element);
        // A line of 3 lies 2 above the edge and 1 below it. Where the lower row is on another
        // sheet, all 3 go above; where the upper one was, all go below.
        const bool begins_sheet = std::exchange(was_elsewhere_, is_elsewhere);
        auto part_above = [&](int width) { return begins_sheet ? 0 : is_elsewhere ? width : part_before(width); };
        const bool has_neighbour = !before_.empty() || (r && !is_elsewhere);
        for (size_t c = 0; c < above.size() && !is_cut_off && has_neighbour; ++c) {
            const int width = above[c].seen_width();
            if (!width) continue;
            // The ends reach over the widest upright line met at each corner, so that no notch is
            // left there.
            const int start = part_before(width_at(before_, upright, r, c)),
                      end = part_behind(width_at(before_, upright, r, c + 1));
            // Dots and dashes go on from cell to cell.
            if (c && have_same_look(above[c - 1], above[c]))
                lines_.back().area.right = x_ + edges_[c + 1] + end;
            else
                lines_.push_back({above[c],
                                  {x_ + edges_[c] - start, top_ - part_above(width), x_ + edges_[c + 1] + end,
                                   top_ - part_above(width) + width},
                                  false});
        }
        upper_ = above;
        before_ = r && !is_elsewhere ? upright : std::vector<line>();
        row_top_ = top_;
        // The row's own upright lines would come in the next pass; stopping here drops them, as
        // they begin below what is seen.
        return top_ <= graphics_.clip_box.bottom + reach;
    }

    // The strongest come last, and so are seen where lines meet.
    void paint() {
        std::ranges::sort(lines_, [](const stripe& a, const stripe& b) { return a.of.gives_way_to(b.of); });
        for (const stripe& s : lines_) paint_line(ink_of(s.of), s, kind_of(s.of));
    }

private:
    static gool::argb ink_of(const line& l) {
        const style& from = l.from->used_style();
        const color_v& own = from.border_color[size_t(l.side)];
        return (!own.is_defined() || own.is_current() ? from.color : own).to_color().to_argb();
    }
    static int kind_of(const line& l) { return l.from->used_style().border_style[size_t(l.side)].or_default(); }
    // The widths are compared first: add_row passes a b that is seen, so an equal width proves
    // that a has a box to read the style from.
    static bool have_same_look(const line& a, const line& b) {
        return a.seen_width() == b.seen_width() && kind_of(a) == kind_of(b) && ink_of(a) == ink_of(b);
    }

    struct stripe {
        line of;
        gool::rect area;
        bool is_upright;
    };
    void paint_line(gool::argb color, const stripe& s, int kind) {
        // Each stroke gets about a third: a width of 3 gives 1, 1 between them and 1, and 5 gives
        // 2, 1 and 2.
        const int part = (s.of.width + 1) / 3;
        if (kind != border_style::double_ || s.of.width < 3)
            return paint_stripe(graphics_, color, s.area, s.is_upright, kind);
        gool::rect first = s.area, second = s.area;
        if (s.is_upright)
            first.right = first.left + part, second.left = second.right - part;
        else
            first.bottom = first.top + part, second.top = second.bottom - part;
        graphics_.fill_rect(color, first);
        graphics_.fill_rect(color, second);
    }

    static constexpr int reach = 100;  // of lines above their row

    // Of the widest line that meets others there: lines reach to its far edge.
    static int width_at(const std::vector<line>& upper, const std::vector<line>& lower, const border_sweep::row* r,
                        size_t c) {
        // Without a row, lower still holds the lines of the last one and must not be read; upper
        // is empty above the first row.
        return std::max(upper.empty() ? 0 : upper[c].seen_width(), r ? lower[c].seen_width() : 0);
    }
    static int width_across(const std::vector<line>& across, size_t c) {
        return std::max(c ? across[c - 1].seen_width() : 0, c < across.size() ? across[c].seen_width() : 0);
    }

    // Runs from the top of the row above to this one's, lengthened over the level lines at both
    // ends. Has to come before add_row replaces upper_ and before_.
    void add_upright(size_t c, const std::vector<line>& below) {
        const int width = before_[c].seen_width(), x = x_ + edges_[c];
        if (width)
            lines_.push_back({before_[c],
                              {x - part_before(width), row_top_ - part_before(width_across(upper_, c)),
                               x + part_behind(width), top_ + part_behind(width_across(below, c))},
                              true});
    }

    view& view_;
    gool::graphics& graphics_;
    const gool::point at_;
    std::vector<int> edges_;  // between columns, from the left
    int end_ = 0, x_ = 0, top_ = 0, bottom_ = 0, row_top_ = 0;
    std::vector<line> upper_, before_;  // of the row above
    bool was_elsewhere_ = false;        // that row, on another sheet
    std::vector<stripe> lines_;
};

}  // namespace

void paint_shared_borders(view& v, element& table, gool::graphics& g, gool::point at) {
    const table_columns* columns = table_columns::of(table);
    if (!has_collapsed_borders(table) || !columns || !columns->has_collapsed_lines) return;
    line_painter painter(v, table, g, at);
    border_sweep sweep(v, table);
    const size_t first = sweep.row_at(g.clip_box.top - at.y);
    // Begins a row early, since corners are joined with the upright lines of the row above, which
    // the painter has after being given that row.
    sweep.run([&](const border_sweep::row* r, const border_sweep::cells&, const std::vector<line>& above,
                  const std::vector<line>& upright) { return painter.add_row(r, above, upright); },
              first ? first - 1 : 0);
    painter.paint();
}

}  // namespace html
