// Boxes in columns of equal width; each goes to the column that is the shortest so far.
#include "layout/block_flow.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/row_height.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::or_zero;
using gool::unset_int;

namespace {

// The items stand from top to bottom, and the place is kept so that later questions need no new
// layout.
struct waterfall_column {
    tool::array<tool::handle<element>> items;
    int height = 0;  // with the gap after its last item
    int width = 0, x = 0;
};

// Hangs on the element as its flow state, because the one flow object is shared by all elements.
struct waterfall_columns final : tool::resource_x<waterfall_columns> {
    std::vector<waterfall_column> columns;
};

const std::vector<waterfall_column>& columns_of(const element& e) {
    // An element not laid out yet has no columns; the static empty list gives the returned
    // reference something lasting to refer to.
    static const std::vector<waterfall_column> none;
    const auto* state = tool::as<waterfall_columns>(e.layout().flow_state.get());
    return state ? state->columns : none;
}

class waterfall_flow final : public vertical_flow {
public:
    int code() const override { return flow_code::waterfall; }
    std::string_view class_name() const override { return "html.block_waterfall"; }
    bool keeps_results() const override { return false; }
    // An item can end above an earlier one: in two columns, a first item 100 high reaches lower
    // than a second one 30 high.
    bool is_ordered_by_y() const override { return false; }
    bool lets_items_float() const override { return false; }

    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element& e, int height) const override {
        // The height is only noted, as layout_width() has already placed the items and the columns
        // do not depend on it.
        e.layout().laid_out_height = e.layout().height = height;
        return e.layout().width;
    }

    // A row is the n-th item of each column, so the fullest column has the count.
    int get_row_count(const element& e) const override {
        int most = 0;
        for (const waterfall_column& column : columns_of(e)) most = std::max(most, column.items.size());
        return most;
    }
    int get_column_count(const element& e) const override { return int(columns_of(e).size()); }
    tool::array<element*> get_row_items(const element&, int row) const override;
    tool::array<element*> get_column_items(const element&, int column) const override;
    bool get_row_extent(const element&, int row, int& top, int& bottom) const override;
    bool get_column_extent(const element&, int column, int& left, int& right) const override;
    // The n-th items of the columns begin and end at different heights, so rows can overlap and a
    // point is not matched to one.
    int row_at(view&, element&, int) const override { return -1; }
    int column_at(view&, element&, int) const override { return -1; }
    element* get_cell(const element&, int, int) const override { return nullptr; }
};

// Keeps tiny items in a wide room from making a column for every few pixels.
constexpr int most_columns = 1000;

// As many as have room for the widest item.
std::vector<waterfall_column> make_columns(view& v, element& e, int room) {
    const layout_record& l = e.layout();
    const size_v& gap = e.used_style().border_spacing_x;
    const int gap_width = to_pixels(v, e, gap, axis::horizontal, room);
    // The minimum width comes from compute_intrinsic_widths(), which must have run. It includes
    // the insets, which are taken off here.
    const int least = or_zero(l.min_content_width) - l.inner_insets().horizontal();
    // There is one gap fewer than there are columns, hence the gap added to the room. A room of
    // 500 with gaps of 10 and a least width of 100 gives 510 / 110, so 4 columns; they need 430
    // and share the remaining 70. Without a least width there is one column, which also avoids
    // dividing by zero.
    const int count = least > 0 ? std::clamp((room + gap_width) / (gap_width + least), 1, most_columns) : 1;
    flex_distributor springs;
    springs.reserve(2 * count);
    for (int i = 0; i < count; ++i) {
        // Springs alternate between gap and column, with an empty gap before the first. Gap i is
        // therefore result 2 * i, and column i is result 2 * i + 1.
        springs.add(i ? gap_width : 0, unset_int, i ? gap.flex_weight() : 0);
        springs.add(least, unset_int, 1000);
    }
    springs.distribute(room, true);
    std::vector<waterfall_column> columns(static_cast<size_t>(count));
    int x = l.inner_insets().left;
    for (int i = 0; i < count; ++i) {
        waterfall_column& column = columns[size_t(i)];
        column.x = x += springs.result(2 * i);
        column.width = springs.result(2 * i + 1);
        x += column.width;
    }
    if (e.used_style().direction == direction::rtl) {
        const int ends = 2 * l.inner_insets().left + room;
        // Mirrors each column within the inner box: with an inset of 10 and a room of 300, one at
        // 10 that is 100 wide moves to 210 and ends at 310, the right inner edge.
        for (waterfall_column& column : columns) column.x = ends - column.x - column.width;
    }
    return columns;
}

int waterfall_flow::layout_width(view& v, element& e, int) const {
    layout_record& l = e.layout();
    compute_intrinsic_widths(v, e);
    compute_horizontal_insets(v, e, get_container_size(v, e));
    // The room comes from the client box rather than from the width passed in, and needs the
    // horizontal insets computed just before.
    const int room = get_client_box(v, e).width() - l.inner_insets().horizontal();
    compute_vertical_insets(v, e, {room, 0});
    const int top = l.inner_insets().top, row_gap = to_pixels(v, e, e.used_style().border_spacing_y, axis::vertical, 0);
    tool::handle<waterfall_columns> state = new waterfall_columns;
    state->columns = make_columns(v, e, room);

    int bottom = 0;
    extent across, down;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        waterfall_column& column =
            *std::min_element(state->columns.begin(), state->columns.end(),
                              [](const waterfall_column& a, const waterfall_column& b) { return a.height < b.height; });
        // A positioned item learns where it would stand, and the column grows only if it takes
        // room as well.
        if (item->has_box() && item->is_positioned(v)) meet_positioned(v, *item, {column.x, top + column.height});
        if (!takes_room(v, *item)) continue;
        compute_vertical_insets(v, *item, {room, 0});
        // Width before height, because the height of the content follows from the width of the
        // column.
        fit_child_horizontally(v, *item, {column.x, column.width}, item->used_style().get_halign());
        layout_record& c = item->layout();
        // The position lies inside the border and padding, so their top is added to make the
        // border box begin where the column ends.
        c.y = top + column.height + c.outer_insets().top;
        item->set_height(v, get_used_height(v, *item, {column.width, 0}));
        const gool::rect box = c.border_box();
        across.include(box.left, box.right), down.include(box.top, box.bottom);
        column.height += box.height() + row_gap;
        column.items.push(item);
        bottom = std::max(bottom, column.height);
    }
    // The new columns replace the old ones in one step, after all items are placed.
    l.flow_state = state;
    l.content_extent = {across.from, down.from, across.to, down.to};
    return l.min_content_height = l.max_content_height = l.inner_insets().vertical() + bottom;
}

tool::array<element*> waterfall_flow::get_row_items(const element& e, int row) const {
    tool::array<element*> items;
    // Each column adds one entry, so the index in the result is the column number. Entries can be
    // null, which get_row_extent() checks for.
    for (const waterfall_column& column : columns_of(e)) items.push(column.items.at(row).get());
    return items;
}

tool::array<element*> waterfall_flow::get_column_items(const element& e, int column) const {
    tool::array<element*> items;
    if (column < 0 || column >= get_column_count(e)) return items;
    for (const tool::handle<element>& item : columns_of(e)[size_t(column)].items) items.push(item.get());
    return items;
}

bool waterfall_flow::get_row_extent(const element& e, int row, int& top, int& bottom) const {
    extent all;
    for (const element* item : get_row_items(e, row)) {
        if (item) all.include(item->layout().border_box().top, item->layout().border_box().bottom);
    }
    // Both are written even when the row is empty; the answer tells whether they mean anything.
    top = all.from, bottom = all.to;
    return !all.is_empty;
}

bool waterfall_flow::get_column_extent(const element& e, int column, int& left, int& right) const {
    if (column < 0 || column >= get_column_count(e)) return false;
    const waterfall_column& c = columns_of(e)[size_t(column)];
    // Taken from the column itself, so one without items has an extent too. For a number out of
    // range both values stay untouched.
    left = c.x, right = c.x + c.width;
    return true;
}

}  // namespace

const layout_flow& waterfall_flow_object() {
    static constinit waterfall_flow flow;
    return flow;
}

}  // namespace html
