// Boxes in the cells of a grid. Rows and columns have springs, and cells over several of them have a say.
#include "layout/flows/constraint_grid.h"

#include "layout/baselines.h"
#include "layout/box_fitting.h"
#include "layout/flows/arranged_flow.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;
using gool::unset_int;

constraint_grid* constraint_grid::of(const element& e) {
    // Can be null, which the queries for rows, columns and cells check.
    return tool::as<constraint_grid>(e.layout().flow_state.get());
}

namespace {

// The work is spread over three calls that build on each other through the constraint_grid in the
// flow state. The intrinsic widths collect the cells and measure the columns; layout_width solves
// the columns, gives the boxes their widths and measures the rows; layout_height solves the rows
// and places the boxes in them. Rows can't be measured earlier, as heights depend on widths.
class grid_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::grid; }
    std::string_view class_name() const override { return "html.block_grid"; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    int get_row_count(const element& e) const override { return tracks_of(e, axis::vertical).count(); }
    int get_column_count(const element& e) const override { return tracks_of(e, axis::horizontal).count(); }
    tool::array<element*> get_row_items(const element&, int row) const override;
    tool::array<element*> get_column_items(const element&, int column) const override;
    bool get_row_extent(const element& e, int row, int& top, int& bottom) const override {
        return get_extent(e, axis::vertical, row, top, bottom);
    }
    bool get_column_extent(const element& e, int column, int& left, int& right) const override {
        return get_extent(e, axis::horizontal, column, left, right);
    }
    int row_at(view&, element& e, int y) const override { return track_at(e, axis::vertical, y); }
    int column_at(view&, element& e, int x) const override { return track_at(e, axis::horizontal, x); }
    element* get_cell(const element&, int row, int column) const override;

private:
    static const grid_tracks& tracks_of(const element& e, axis a) {
        // Stands in where there is no grid yet, so that counts are 0 and lookups find nothing.
        static const grid_tracks none;
        const constraint_grid* grid = constraint_grid::of(e);
        return !grid ? none : a == axis::horizontal ? grid->columns : grid->rows;
    }
    static int inset_before(const element& e, axis a) {
        const constraint_grid* grid = constraint_grid::of(e);
        // From right to left, the columns are moved by the room they leave free, and positions
        // have to include that.
        return e.layout().inner_insets()[start_side(a)] + (grid && a == axis::horizontal ? grid->left : 0);
    }
    static bool get_extent(const element&, axis, int track, int& start, int& end);
    static int track_at(const element&, axis, int position);
};

grid_spacing gap_of(view& v, const element& e, axis a, int base) {
    const size_v& gap = a == axis::horizontal ? e.used_style().border_spacing_x : e.used_style().border_spacing_y;
    // A gap may be a spring too, so its weight goes along with its size.
    return {to_pixels(v, e, gap, a, base), gap.flex_weight()};
}

// What a child asks of its columns or rows. Margins of blocks are space between the tracks; inline ones keep theirs
// inside.
grid_need need_of(view& v, element& child, axis a, int base) {
    // Comes first, since the extras below are read from the insets it sets.
    compute_insets(v, child, a, base);
    const layout_record& l = child.layout();
    const style& s = child.used_style();
    const bool is_across = a == axis::horizontal, is_inline = child.is_inline_level(v);
    const int first = start_side(a), last = end_side(a);
    int extras = l.outer_insets()[first] + l.outer_insets()[last];
    // A block with 100 of content, insets of 10 and margins of 5 on both sides needs 120 and asks
    // for 5 before and after. An inline box of that size needs 130 and asks for no space around
    // it.
    if (is_inline) extras += l.margins[first] + l.margins[last];

    grid_need need;
    need.min = extras + (is_across ? get_min_used_width(v, child, base) : get_min_used_height(v, child, base));
    need.flex = declared_size(s, a).flex_weight();
    // Only boxes that show their overflow ask for room for all their content; others can do with
    // the minimum.
    if ((is_across ? s.overflow_x : s.overflow_y).or_default() <= overflow::visible)
        need.pref = extras + (is_across ? get_max_content_width(v, child) : get_max_content_height(v, child));
    // Inline boxes get no maximum and no outer space: they are aligned inside the track instead of
    // filling it.
    if (is_inline) return need;
    const int preferred = is_across ? get_preferred_width(v, child, base) : get_preferred_height(v, child, base);
    // A declared size limits how far the track grows for this box; without one, the maximum is
    // left as it is.
    if (is_set(preferred)) need.max = or_zero(preferred) + extras;
    need.before = {l.margins[first], s.margin[first].flex_weight()};
    need.after = {l.margins[last], s.margin[last].flex_weight()};
    return need;
}

// "flow-columns: 100px repeat(2, 1*)": lists and repeats stand for what is in them. Ends with the last track.
class template_reader {
public:
    template_reader(view& v, const element& container, grid_tracks& tracks, axis a, bool from_right = false)
        : view_(v), container_(container), tracks_(tracks), axis_(a), from_right_(from_right) {}

    void apply(const tool::value& item) {
        // What the template lists beyond the last track is ignored. Tracks it doesn't reach keep
        // what the cells asked for.
        if (next_ >= tracks_.count()) return;
        if (item.is_array()) {
            for (const tool::value& each : item.style_items()) apply(each);
            return;
        }
        const tool::function_value* repeat = item.get_function_call(u"repeat");
        // Anything but a repeat with a number and a content describes a single track.
        if (!repeat || repeat->params.size() != 2 || !repeat->param(0).is_number())
            return apply_track_template(next_track(), item, view_, container_, axis_ == axis::horizontal);
        // An empty list would be repeated in vain.
        const int before = next_;
        // "100px repeat(2, 1*)" sets track 0 to 100px and tracks 1 and 2 to 1*. The place is
        // shared by all nested calls, so the repeat goes on where the list stopped, and a huge
        // number ends with the tracks.
        for (int i = repeat->param(0).get_int(); i > 0 && next_ < tracks_.count(); --i) {
            apply(repeat->param(1));
            if (next_ == before) return;
        }
    }

private:
    grid_track& next_track() {
        const int place = next_++;
        // Columns are stored from left to right. From right to left, the first entry of the
        // template is for the last of them: with 3 tracks, places 0, 1, 2 become 2, 1, 0.
        return tracks_[from_right_ ? tracks_.count() - 1 - place : place];
    }

    view& view_;
    const element& container_;
    grid_tracks& tracks_;
    const axis axis_;
    const bool from_right_;
    int next_ = 0;
};

void measure_columns(view& v, const element& e, constraint_grid& grid, int width) {
    // Runs twice for a layout, first with a width of 0 for the intrinsic widths, then with the
    // real room, against which shares are resolved. So the sizes of the former run have to go.
    grid.columns.clear_sizes();
    const grid_spacing gap = gap_of(v, e, axis::horizontal, width);
    // Cells in a single column come first, so that those over several columns meet tracks that
    // already know their own needs.
    for (const grid_cell& c : grid.cells) {
        if (c.first_column == c.last_column)
            grid.columns.add(c.first_column, need_of(v, *c.box, axis::horizontal, width), gap);
    }
    for (const grid_cell& c : grid.cells) {
        if (c.first_column != c.last_column)
            grid.columns.add(c.first_column, c.last_column, need_of(v, *c.box, axis::horizontal, width));
    }
    const tool::value& columns = e.used_style().grid->flow_columns;
    // The template goes last, on tracks that the cells have already measured.
    if (columns.is_array()) template_reader(v, e, grid.columns, axis::horizontal, grid.from_right).apply(columns);
}

void grid_flow::compute_intrinsic_widths(view& v, element& e) const {
    layout_record& l = e.layout();
    // While the widths are still valid, the grid they came from is kept as well, and layout_width
    // goes on with that one.
    if (l.has_intrinsic_widths()) return;
    // A new grid makes heights from an earlier layout invalid, so they are unset with it.
    l.min_content_height = l.max_content_height = unset_int;
    tool::handle<constraint_grid> grid = new constraint_grid;
    l.flow_state = grid;
    collect_grid_cells(v, e, *grid);
    measure_columns(v, e, *grid, 0);
    compute_horizontal_insets(v, e, {});
    const int inner = l.inner_insets().horizontal(), least = grid->columns.min_total();
    l.min_content_width = inner + least;
    // Never below the minimum, even if the columns prefer less in total.
    l.max_content_width = inner + std::max(least, grid->columns.pref_total());
}

void lay_out_in_column(view& v, element& child, slot column) {
    // Inline boxes keep their own width and are aligned in the column like text.
    if (child.is_inline_level(v)) return fit_child_horizontally(v, child, column, child.used_style().get_halign());
    const gool::insets insets = child.layout().outer_insets();
    child.layout().x = column.start + insets.left;
    // Blocks fill the column: in one of 200, insets of 10 on both sides leave 180. Their margins
    // aren't subtracted, as they are already space between the tracks.
    child.set_width(v, std::max(0, column.size - insets.horizontal()));
}

// Answers how far they reach across.
extent lay_out_cells(view& v, constraint_grid& grid, int left, int room) {
    extent across;
    // The tracks count even where no cell fills them; boxes that stick out of their columns widen
    // the extent below.
    across.include(left, left + grid.columns.total());
    for (const grid_cell& c : grid.cells) {
        if (!c.box->has_box()) continue;
        compute_vertical_insets(v, *c.box, {room, 0});
        const slot column = {left + grid.columns[c.first_column].position,
                             grid.columns.extent(c.first_column, c.last_column)};
        // Sets the width of each box, on which its height in measure_rows depends.
        lay_out_in_column(v, *c.box, column);
        const gool::rect box = c.box->layout().margin_box();
        across.include(box.left, box.right);
    }
    return across;
}

bool stands_on_baseline(view& v, element& child) {
    // Blocks never do; an inline box does unless its style aligns it in another way.
    return child.is_inline_level(v) &&
           child.used_style().vertical_align.or_default(vertical_align::baseline) == vertical_align::baseline;
}

void measure_rows(view& v, const element& e, constraint_grid& grid, int room) {
    grid.rows.clear_sizes();
    const grid_spacing gap = gap_of(v, e, axis::vertical, 0);
    // One line for each row: the greatest ascent and descent of its boxes on the baseline so far.
    std::vector<line_box> lines(size_t(grid.rows.count()));
    for (const grid_cell& c : grid.cells) {
        if (c.first_row != c.last_row || !c.box->has_box()) continue;
        grid_need need = need_of(v, *c.box, axis::vertical, 0);
        if (stands_on_baseline(v, *c.box)) {
            // The height has to be set before the line box is read, since that depends on the
            // finished layout of the box.
            c.box->set_height(v, get_used_height(v, *c.box, {room, 0}));
            const line_box own = get_line_box(v, *c.box);
            line_box& line = lines[size_t(c.first_row)];
            line = {std::max(line.ascent, own.ascent), std::max(line.descent, own.descent)};
            // Boxes on a common baseline can need more than the highest of them: 12 above and 4
            // below, next to 8 above and 10 below, take 12 + 10 = 22, not 18. The last box that
            // raises the line brings the full need.
            need.min = std::max(need.min, line.ascent + line.descent);
        }
        grid.rows.add(c.first_row, need, gap);
    }
    for (const grid_cell& c : grid.cells) {
        if (c.first_row == c.last_row || !c.box->has_box()) continue;
        grid_need need = need_of(v, *c.box, axis::vertical, 0);
        // Counts as a spring of at least 1, which cells in a single row and cells over several
        // columns don't.
        need.flex = std::max(need.flex, 1);
        grid.rows.add(c.first_row, c.last_row, need);
    }
    grid.baselines.clear();
    // A row without boxes on the baseline has none. The list gets one entry per row, and
    // layout_height takes an empty one as a sign that there is nothing to place.
    for (const line_box& line : lines) grid.baselines.push_back(line.ascent ? line.ascent : unset_int);
    const tool::value& rows = e.used_style().grid->flow_rows;
    if (rows.is_array()) template_reader(v, e, grid.rows, axis::vertical).apply(rows);
}

int grid_flow::layout_width(view& v, element& e, int) const {
    layout_record& l = e.layout();
    compute_intrinsic_widths(v, e);
    tool::handle<constraint_grid> grid(constraint_grid::of(e));
    compute_horizontal_insets(v, e, get_container_size(v, e));
    const int room = get_client_box(v, e).width() - l.inner_insets().horizontal();
    compute_vertical_insets(v, e, {room, 0});
    const gool::insets inner = l.inner_insets();
    const tool::array<tool::handle<element>> items = l.items;
    for (const tool::handle<element>& item : items) {
        // Positioned items are told the upper left corner of the content as their place.
        if (item->has_box() && item->is_positioned(v)) meet_positioned(v, *item, {inner.left, inner.top});
    }

    // Measured again, now that the room for shares is known. The order from here is fixed: solve
    // the columns, set the widths of the boxes, then measure the rows.
    measure_columns(v, e, *grid, room);
    grid->columns.solve(room);
    // From right to left, free room goes to the left of the columns: 300 of 500 start at 200.
    // Columns wider than the room start at 0.
    grid->left = e.used_style().direction == direction::rtl ? std::max(0, room - grid->columns.total()) : 0;
    const extent across = lay_out_cells(v, *grid, inner.left + grid->left, room);
    // Only the horizontal part is known yet; layout_height fills in top and bottom.
    l.content_extent = {across.from, 0, across.to, 0};
    measure_rows(v, e, *grid, room);
    const int least = grid->rows.min_total();
    l.min_content_height = inner.vertical() + least;
    l.max_content_height = inner.vertical() + std::max(least, grid->rows.pref_total());
    // Answers the least height; springs and preferred heights get their say in layout_height.
    return l.min_content_height;
}

int grid_flow::layout_height(view& v, element& e, int height) const {
    layout_record& l = e.layout();
    l.height = height;
    const int client_height = get_client_box(v, e).height();
    tool::handle<constraint_grid> grid(constraint_grid::of(e));
    // Stops before the rows are measured, and if they were already solved for this height.
    if (!grid || grid->baselines.empty() || client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    grid->rows.solve(client_height - l.inner_insets().vertical());
    const int top = l.inner_insets().top;
    extent down;
    down.include(top, top + grid->rows.total());
    for (const grid_cell& c : grid->cells) {
        if (!c.box->has_box()) continue;
        const slot row = {top + grid->rows[c.first_row].position, grid->rows.extent(c.first_row, c.last_row)};
        layout_record& child = c.box->layout();
        if (c.box->is_inline_level(v)) {
            // A box over several rows has no common baseline to stand on.
            const int baseline = c.first_row == c.last_row ? grid->baselines[size_t(c.first_row)] : unset_int;
            const int alignment = c.box->used_style().vertical_align.or_default(vertical_align::baseline);
            fit_child_vertically(v, *c.box, row, alignment, baseline);
        } else {
            const gool::insets insets = child.outer_insets();
            // Blocks are stretched to the height of their rows, less their insets, just as they
            // fill their columns.
            c.box->set_height(v, std::max(0, row.size - insets.vertical()));
            child.y = row.start + insets.top;
        }
        // Boxes that reach out of their rows enlarge the extent, so that they count as content.
        down.include(child.margin_box().top, child.margin_box().bottom);
    }
    l.content_extent.top = down.from, l.content_extent.bottom = down.to;
    return l.width;
}

// ---- Rows and columns

template <class Test>
tool::array<element*> find_items(const element& e, Test&& test) {
    tool::array<element*> found;
    if (const constraint_grid* grid = constraint_grid::of(e)) {
        for (const grid_cell& c : grid->cells) {
            if (test(c)) found.push(c.box.get());
        }
    }
    return found;
}

tool::array<element*> grid_flow::get_row_items(const element& e, int row) const {
    // A cell over several rows is listed only in its first one, so going through all rows meets
    // each box once. The same goes for columns, while get_cell finds it at every place it covers.
    return find_items(e, [&](const grid_cell& c) { return c.first_row == row; });
}

tool::array<element*> grid_flow::get_column_items(const element& e, int column) const {
    return find_items(e, [&](const grid_cell& c) { return c.first_column == column; });
}

element* grid_flow::get_cell(const element& e, int row, int column) const {
    const tool::array<element*> found = find_items(e, [&](const grid_cell& c) {
        return c.first_row <= row && row <= c.last_row && c.first_column <= column && column <= c.last_column;
    });
    // Where cells overlap, the first one collected is the answer.
    return found.is_empty() ? nullptr : found[0];
}

bool grid_flow::get_extent(const element& e, axis a, int track, int& start, int& end) {
    const grid_tracks& tracks = tracks_of(e, a);
    if (track < 0 || track >= tracks.count()) return false;
    // In the coordinates of the container, without the space between the tracks.
    start = inset_before(e, a) + tracks[track].position;
    end = start + tracks[track].size;
    return true;
}

// The space after a column belongs to it, that before a row to the row.
int grid_flow::track_at(const element& e, axis a, int position) {
    const grid_tracks& tracks = tracks_of(e, a);
    position -= inset_before(e, a);
    for (int i = 0; i < tracks.count(); ++i) {
        // Two columns of 100 with 10 between them: 105 belongs to the first. In rows of the same
        // sizes, it belongs to the second. For columns, this reads the position one past the last
        // track, so grid_tracks has to keep an entry there.
        const int end = a == axis::horizontal ? tracks[i + 1].position : tracks[i].position + tracks[i].size;
        // A position before the first track is counted to that track; only one behind the last
        // gives -1.
        if (position < end) return i;
    }
    return -1;
}

}  // namespace

const layout_flow& grid_flow_object() {
    // Shared by all grids, as the cells and tracks are kept with each container.
    static constinit grid_flow flow;
    return flow;
}

}  // namespace html
