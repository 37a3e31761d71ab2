// The grid of the standard's properties, or nearly: boxes on columns and rows that templates describe.
#include "layout/baselines.h"
#include "layout/box_fitting.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/css_grid.h"
#include "layout/flows/flex_line.h"
#include "layout/flows/row_height.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

using namespace layout;

css_grid* css_grid::of(const element& e) { return tool::as<css_grid>(e.layout().flow_state.get()); }

namespace {

// The passes share the css_grid in flow_state. compute_intrinsic_widths makes it and places the
// items, layout_width sizes columns and then rows by need, and layout_height shares out the real
// height. The flow has no fields, so one object can serve all elements.
class css_grid_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::w3grid; }
    std::string_view class_name() const override { return "html.block_w3grid"; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;
};

void css_grid_flow::compute_intrinsic_widths(view& v, element& e) const {
    layout_record& l = e.layout();
    // Known widths mean that the grid in flow_state is still good, along with its repeats and
    // areas.
    if (l.has_intrinsic_widths()) return;
    // Heights follow from the columns, which are about to be made anew.
    l.min_content_height = l.max_content_height = gool::unset_int;
    tool::handle<css_grid> grid = new css_grid;
    l.flow_state = grid;
    place_grid_items(v, e, *grid, (e.used_style().grid->grid_auto_flow.or_default() & grid_auto_flow::column) != 0);
    // With no room to share, the columns report their least and most widths, from which both
    // content widths are taken.
    size_grid_tracks(v, e, *grid, axis::horizontal, 0);
    compute_horizontal_insets(v, e, {});
    l.min_content_width = l.inner_insets().horizontal() + grid->columns.least;
    // Keeps the maximum from falling below the minimum: insets of 20, least 100 and most 80 give
    // 120 for both.
    l.max_content_width = l.inner_insets().horizontal() + std::max(grid->columns.least, grid->columns.most);
}

int valign_in_grid(const element& grid, const element& item) {
    const style& s = item.used_style();
    const int own = s.align_self.or_default();
    const int usual = is_picture(item) ? vertical_align::top : vertical_align::stretch;
    // An align_self of 0 leaves the choice to the container's align_items. If that isn't set
    // either, pictures stay at the top and other items are stretched.
    return own ? own : grid.used_style().align_items.or_default(usual);
}

// Sizes the columns and lays the items out in them.
void lay_out_across(view& v, element& e, css_grid& grid, int room) {
    layout_record& l = e.layout();
    size_grid_tracks(v, e, grid, axis::horizontal, room);
    extent across;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        // A positioned item is met at the inner corner of the grid, whether or not it has an area.
        if (item->has_box() && item->is_positioned(v))
            meet_positioned(v, *item, {l.inner_insets().left, l.inner_insets().top});
        // An item past the end of areas gets an empty range and is skipped, like one that isn't
        // placed.
        const track_range columns = size_t(i) < grid.areas.size() ? grid.areas[size_t(i)].columns : track_range();
        if (columns.size() <= 0 || !item->has_box()) continue;
        const int start = grid.columns.start_of(columns), size = grid.columns.size_of(columns);
        const bool from_right = e.used_style().direction == direction::rtl;
        // Tracks are measured from the left, so right to left they are mirrored: in a room of 300,
        // a column at 0 that is 100 wide begins at 200.
        const slot room_of_item = {l.inner_insets().left + (from_right ? room - start - size : start), size};
        // Measured against the item's own columns, not the whole grid.
        compute_vertical_insets(v, *item, {size, 0});
        // The tracks that it stands on may have moved within its width.
        if (!get_shared_tracks(v, *item, axis::horizontal).empty()) item->layout().laid_out_width = gool::unset_int;
        fit_into_column(v, *item, room_of_item, get_alignment_in_column(e, *item));
        const gool::rect box = item->layout().margin_box();
        across.include(box.left, box.right);
    }
    l.content_extent.left = across.from, l.content_extent.right = across.to;
}

int css_grid_flow::layout_width(view& v, element& e, int) const {
    layout_record& l = e.layout();
    // Makes sure that there is a grid in flow_state, which the next line takes.
    compute_intrinsic_widths(v, e);
    tool::handle<css_grid> grid(css_grid::of(e));
    compute_horizontal_insets(v, e, get_container_size(v, e));
    const int room = get_client_box(v, e).width() - l.inner_insets().horizontal();
    compute_vertical_insets(v, e, {room, 0});
    // Another number of repeats changes the tracks of the template, so the old areas no longer fit
    // and every item is placed again before columns are sized.
    if (int repeats = count_track_repeats(v, e, axis::horizontal, room); repeats != grid->column_repeats) {
        grid->column_repeats = repeats;
        place_grid_items(v, e, *grid, false);
    }
    lay_out_across(v, e, *grid, room);
    // Comes after the columns, because the items' heights depend on their widths. Without a height
    // to fill, the rows report their natural one.
    size_grid_tracks(v, e, *grid, axis::vertical, 0);
    l.min_content_height = l.inner_insets().vertical() + grid->rows.natural;
    l.max_content_height = std::max(l.min_content_height, l.inner_insets().vertical() + grid->rows.most);
    return l.min_content_height;
}

// Of each row, from its upper edge.
std::vector<int> find_baselines(view& v, element& e, const css_grid& grid) {
    const layout_record& l = e.layout();
    std::vector<int> baselines(grid.rows.tracks.size() + 1);
    for (int i = 0; i < l.items.size() && size_t(i) < grid.areas.size(); ++i) {
        element& item = *l.items[i];
        const track_range rows = grid.areas[size_t(i)].rows;
        // An item across several rows doesn't move the baseline of any of them.
        if (rows.size() != 1 || !item.has_box() || valign_in_grid(e, item) != vertical_align::baseline) continue;
        // The height is set before the line box is asked for its ascent; fit_into_row settles the
        // final place later.
        item.set_height(v, get_used_height(v, item, {}));
        int& baseline = baselines[size_t(rows.first)];
        // The deepest ascent decides: 12 and 18 in one row give 18. A row without such items keeps
        // 0.
        baseline = std::max(baseline, get_line_box(v, item).ascent);
    }
    return baselines;
}

int css_grid_flow::layout_height(view& v, element& e, int height) const {
    layout_record& l = e.layout();
    l.height = height;
    const int client_height = get_client_box(v, e).height();
    tool::handle<css_grid> grid(css_grid::of(e));
    // The same client height as last time would give the same rows, so the work is skipped. The
    // result is the width in either case.
    if (!grid || l.items.is_empty() || client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    const int room = client_height - l.inner_insets().vertical();
    if (int repeats = count_track_repeats(v, e, axis::vertical, room); repeats != grid->row_repeats) {
        grid->row_repeats = repeats;
        place_grid_items(v, e, *grid, true);
        // Placing the items anew can move them to other columns, so widths must be settled again
        // before rows are sized.
        lay_out_across(v, e, *grid, get_client_box(v, e).width() - l.inner_insets().horizontal());
    }
    size_grid_tracks(v, e, *grid, axis::vertical, room);
    const std::vector<int> baselines = find_baselines(v, e, *grid);
    extent down;
    for (int i = 0; i < l.items.size() && size_t(i) < grid->areas.size(); ++i) {
        tool::handle<element> item = l.items[i];
        const track_range rows = grid->areas[size_t(i)].rows;
        if (rows.size() <= 0 || !item->has_box()) continue;
        const slot room_of_item = {l.inner_insets().top + grid->rows.start_of(rows), grid->rows.size_of(rows)};
        // The rows under a subgrid may have moved although its height is the same. Forgetting the
        // height keeps the check at the top of layout_height from skipping it.
        if (!get_shared_tracks(v, *item, axis::vertical).empty()) item->layout().laid_out_height = gool::unset_int;
        fit_into_row(v, *item, room_of_item, valign_in_grid(e, *item), baselines[size_t(rows.first)]);
        down.include(item->layout().margin_box().top, item->layout().margin_box().bottom);
    }
    l.content_extent.top = down.from, l.content_extent.bottom = down.to;
    return l.width;
}

}  // namespace

const layout_flow& css_grid_flow_object() {
    static constinit css_grid_flow flow;
    return flow;
}

}  // namespace html
