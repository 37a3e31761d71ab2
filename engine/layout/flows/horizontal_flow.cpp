// Boxes side by side in one row, from the side where the text begins.
#include "layout/block_flow.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/flex_line.h"
#include "layout/flows/line_springs.h"
#include "layout/flows/row_height.h"
#include "layout/margin_collapsing.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

#include <cmath>

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;
using gool::unset_int;

namespace {

// What an automatic width weighs beside the springs of a style.
constexpr int automatic_weight = 10000;

// The widths by content come first; layout_width() then shares out the width, places the items and
// answers the height, and layout_height() fits them into the final height and answers the width.
// Nothing is kept in the object itself: all results go into the layout records, and the state of
// one pass lives in row_pass.
class horizontal_flow final : public block_flow {
public:
    int code() const override { return flow_code::horizontal; }
    std::string_view class_name() const override { return "html.block_horizontal"; }
    bool is_ordered_by_y() const override { return false; }
    bool lets_items_float() const override { return false; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    int get_row_count(const element&) const override { return 1; }
    // Items that take no room are counted too, so a column number is an index into the items of
    // the layout record.
    int get_column_count(const element& e) const override { return e.layout().items.size(); }
    tool::array<element*> get_row_items(const element& e, int row) const override {
        // The base class answers are used with rows and columns exchanged.
        return block_flow::get_column_items(e, row);
    }
    tool::array<element*> get_column_items(const element& e, int column) const override {
        return block_flow::get_row_items(e, column);
    }
    bool get_column_extent(const element&, int column, int& left, int& right) const override;
    bool get_row_extent(const element& e, int row, int& top, int& bottom) const override {
        // The content height counts when it is larger than the height set so far, and an unset one
        // counts as zero.
        top = 0, bottom = std::max(e.layout().height, or_zero(e.layout().min_content_height));
        return row == 0;
    }
    int row_at(view&, element&, int) const override { return 0; }
    int column_at(view&, element&, int x) const override;
    element* get_cell(const element& e, int row, int column) const override {
        return row == 0 ? e.layout().items.at(column).get() : nullptr;
    }
};

flex_item width_spring(view& v, element& item, int room) {
    const style& s = item.used_style();
    int least = get_min_used_width(v, item, room), preferred = get_preferred_width(v, item, room);
    // An automatic width, or none at all without a minimum either, starts from the preferred or
    // else the widest content and carries the automatic weight. Other widths bring the weight of
    // their own style.
    if (s.width.is_auto() || (!s.width.is_defined() && !s.min_width.is_defined()))
        return {least, is_set(preferred) ? preferred : get_max_content_width(v, item), 0, automatic_weight};
    return {least, preferred, 0, s.width.flex_weight()};
}

}  // namespace

void horizontal_flow::compute_intrinsic_widths(view& v, element& row) const {
    layout_record& l = row.layout();
    // The widths are kept in the record until it no longer has them, so repeated calls cost
    // nothing.
    if (l.has_intrinsic_widths()) return;
    l.min_content_height = l.max_content_height = unset_int;
    compute_horizontal_insets(v, row, {});
    double least = l.inner_insets().horizontal(), most = least;
    tool::handle<element> before;
    const bool is_flexible = is_in_flex_mode(row);
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_room(v, *item)) continue;
        compute_horizontal_insets(v, *item, {});
        // The margin between two neighbours is counted once, with the later one. The first item
        // has no neighbour before it, and the margin after the last is added below the loop.
        int extras = collapse_horizontal_margins(v, row, before.get(), item.get()).pixels +
                     item->layout().outer_insets().horizontal();
        before = item;
        if (is_flexible) {
            const flex_box width = get_flexible_width(v, *item, 0);
            // In flex mode an item that may shrink counts with its least width, and one that may
            // not with the width it wants.
            least += extras + (width.shrink > 0 ? width.least : width.wanted());
            most += extras + get_free_width(v, *item, width);
            continue;
        }
        int preferred = get_preferred_width(v, *item, 0);
        least += extras + get_min_used_width(v, *item, 0);
        most += extras + (is_set(preferred) ? preferred : get_max_content_width(v, *item));
    }
    int last = collapse_horizontal_margins(v, row, before.get(), nullptr).pixels;
    most = std::max(least, most);
    l.min_content_width = int(std::ceil(least)) + last;
    l.max_content_width = int(std::ceil(most)) + last;
    // What rounding up has added: 100.25 becomes 101 and leaves 0.75 to spare. The last margin is
    // in whole pixels and plays no part.
    l.spare_width = float(std::ceil(most) - most);
}

namespace {

// One pass along the row: springs for everything in it, then the items at their places.
class row_pass {
public:
    // The members are built in the order of their declaration, so l_ must stay declared before
    // springs_, which is built from it. For a row from the right the items are reversed here, and
    // the rest of the pass can go from left to right.
    row_pass(view& v, element& row, int room)
        : view_(v),
          row_(row),
          l_(row.layout()),
          room_(room),
          from_right_(is_from_right(row)),
          springs_(v, row, axis::horizontal, l_.items.size()) {
        for (int i = 0; i < l_.items.size(); ++i) items_.push(l_.items[from_right_ ? l_.items.size() - 1 - i : i]);
    }

    // The order of adding is a contract with place_items(), which takes the results back in the
    // same order: left border, left padding, the boxes, last margin, right padding, right border.
    // A change in one needs the same change in the other.
    void share_width() {
        add_own(0, true), add_own(0, false);
        tool::array<element*> boxes;
        for (const tool::handle<element>& item : items_) {
            if (!takes_room(view_, *item)) continue;
            compute_horizontal_insets(view_, *item, {room_, room_});
            boxes.push(item.get());
        }
        if (is_in_flex_mode(row_)) {
            // Flex mode has settled the widths already, so they enter as plain sizes and not as
            // springs of the style.
            const std::vector<flex_box> widths = share_row(view_, row_, boxes, room_);
            for (int i = 0; i < boxes.size(); ++i) springs_.add(*boxes[i], {widths[size_t(i)].size});
        } else {
            for (element* box : boxes) springs_.add(*box, width_spring(view_, *box, room_));
        }
        springs_.add_last_margin();
        add_own(2, false), add_own(2, true);
        // The room excludes the insets of the row, but these are in the list as well, so they are
        // added again.
        const int left_over = springs_.distribute(room_ + l_.inner_insets().horizontal(), false);
        gaps_ = justify_line(row_, left_over, boxes.size());
    }

    void place_items() {
        l_.inner_border_widths.left = springs_.take_inset(), l_.inner_padding.left = springs_.take_inset();
        int x = l_.inner_insets().left, n = 0;
        extent across;
        for (const tool::handle<element>& item : items_) {
            // A positioned item takes no width from the row. It is met where it would have stood,
            // or at the start of the content in flex mode.
            if (item->has_box() && item->is_positioned(view_))
                meet(*item, is_in_flex_mode(row_) ? l_.inner_insets().left : x + gaps_.offset(n));
            if (!takes_room(view_, *item)) continue;
            const line_springs::place place = springs_.take(*item);
            x += place.before;
            layout_record& c = item->layout();
            // The gaps from justifying are added only to the item's place. x itself runs on
            // without them, since offset() is asked anew with the number of boxes before each
            // item.
            c.x = x + gaps_.offset(n++);
            compute_vertical_insets(view_, *item, {room_, 0});
            item->set_width(view_, place.size);
            // Goes on by the width in the record after set_width(), not by the size that was
            // handed out.
            x += c.width + place.after;
            across.include(c.margin_box().left, c.margin_box().right);
            height_.include(view_, row_, *item, room_);
        }
        // Only the horizontal half is known now; layout_height() fills in top and bottom.
        l_.content_extent = {across.from, 0, across.to, 0};
        springs_.take_last_margin();
        l_.inner_padding.right = springs_.take_inset(), l_.inner_border_widths.right = springs_.take_inset();
    }

    // Answers the height of the row with its insets.
    int finish() {
        // Must follow place_items(), where the heights of the items were gathered. The baseline
        // stored here is read again by layout_height().
        compute_vertical_insets(view_, row_, {room_, 0});
        const int insets = l_.inner_insets().vertical();
        l_.baseline_offset = height_.baseline();
        l_.max_content_height = insets + height_.most();
        return l_.min_content_height = insets + height_.least();
    }

private:
    void add_own(int side, bool border) {
        const style& s = row_.used_style();
        const int inset = border ? l_.inner_border_widths[side] : l_.inner_padding[side];
        const bool is_inside = border ? s.sizing_includes_border(side) : s.sizing_includes_padding(side);
        // A border or padding acts as a spring only where the sizing includes it. Otherwise it
        // enters with weight 0 and its computed width.
        springs_.add_inset(inset, is_inside ? (border ? s.border_width : s.padding)[side].flex_weight() : 0);
    }

    void meet(element& item, int x) {
        compute_insets(view_, item, axis::horizontal, room_);
        compute_insets(view_, item, axis::vertical, 0);
        gool::insets before = item.layout().outer_insets() + item.layout().margins;
        meet_positioned(view_, item, {x + before.left, l_.inner_insets().top + before.top});
    }

    view& view_;
    element& row_;
    layout_record& l_;
    const int room_;
    const bool from_right_;
    tool::array<tool::handle<element>> items_;  // from left to right
    line_springs springs_;
    line_gaps gaps_;
    row_height height_;
};

}  // namespace

// The width passed in isn't used: the room is that of the row's client box less its horizontal
// insets. These have to be computed before the pass, which starts from them. The answer is the
// least height of the content.
int horizontal_flow::layout_width(view& v, element& row, int) const {
    layout_record& l = row.layout();

    if (!l.has_intrinsic_widths()) compute_intrinsic_widths(v, row);
    compute_horizontal_insets(v, row, get_container_size(v, row));
    row_pass pass(v, row, get_client_box(v, row).width() - l.inner_insets().horizontal());
    pass.share_width();
    pass.place_items();
    return pass.finish();
}

int horizontal_flow::layout_height(view& v, element& row, int height) const {
    layout_record& l = row.layout();
    l.height = height;
    const int client_height = get_client_box(v, row).height();
    // With the same client height as last time the items already stand right, so only the new
    // height is recorded.
    if (l.items.is_empty() || client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    const int room = distribute_inner_height(v, row, client_height);
    extent down;
    // All items form one row, from the first index to the last, set on the baseline that
    // layout_width() left.
    fit_items_into_row(v, row, 0, l.items.size() - 1, {l.inner_insets().top, room}, l.baseline_offset, down);
    l.content_extent.top = down.from, l.content_extent.bottom = down.to;
    return l.width;
}

bool horizontal_flow::get_column_extent(const element& e, int column, int& left, int& right) const {
    const element* item = get_cell(e, 0, column);
    // Ends the loop in column_at(), which has no other bound.
    if (!item) return false;
    gool::rect box = item->layout().margin_box();
    left = box.left, right = box.right;
    return true;
}

int horizontal_flow::column_at(view&, element& e, int x) const {
    for (int i = 0, left, right; get_column_extent(e, i, left, right); ++i) {
        // The right edge belongs to the next box: of two margin boxes from 0 to 50 and 50 to 90, x
        // = 50 hits the second. A point in a gap between boxes gives -1.
        if (x >= left && x < right) return i;
    }
    return -1;
}

const layout_flow& horizontal_flow_object() {
    // One object serves all rows, which works because its methods are const and it has no fields
    // of its own.
    static constinit horizontal_flow flow;
    return flow;
}

}  // namespace html
