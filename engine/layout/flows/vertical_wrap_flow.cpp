// Boxes one under the other, in columns that end with the height.
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/column_wrap_flow.h"
#include "layout/flows/line_springs.h"
#include "layout/flows/row_height.h"
#include "layout/flows/wrap_lines.h"
#include "layout/margin_collapsing.h"

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;

namespace {

class vertical_wrap_flow final : public column_wrap_flow {
    bool get_natural_size(view&, element&, bool horizontal, int& size) const override;
    int expected_height(view&, element&) const override;
    int place_in_columns(view&, element&, gool::size room) const override;
};

// Makes one pass over the items and is then done with: run() finds where each column ends, and
// finish_column() sizes and places the items of that column. The widths used so far and the
// extents add up from column to column, so a new pass needs a new object.
class column_breaker {
public:
    column_breaker(view& v, element& wrap, gool::size room)
        : view_(v),
          wrap_(wrap),
          l_(wrap.layout()),
          items_(l_.items),
          lines_(wrap_lines::of(wrap)),
          room_(room),
          gap_(to_pixels(v, wrap, wrap.used_style().border_spacing_x, axis::horizontal, room.width)) {
        // finish_column() only appends, so the lines of the pass before have to go first.
        lines_.lines.clear();
        const style& s = wrap.used_style();
        // Where the height is given, the columns share the items evenly; otherwise each is filled.
        const bool shares_items = !s.height.is_undefined_or_auto();
        if (shares_items && !s.is_scrollable_x() && !s.is_scrollable_y()) quota_ = find_quota();
    }

    // Answers the height of the tallest column.
    int run() {
        int first = 0, height = 0, count = 0;
        element* before = nullptr;
        // With a room of 100 and items 40 high without margins, two make 80, and the third would
        // make 120 and begins a new column. An item higher than the room still gets a column,
        // because the first item never breaks.
        for (int i = 0; i < items_.size(); ++i) {
            element& item = *items_[i];
            if (!takes_room(view_, item)) continue;
            const int own = measure(item);
            int gap = collapse_vertical_margins(view_, wrap_, before, &item).pixels;
            const bool is_full =
                quota_ ? count == quota_ : height + gap + own + item.layout().margins.bottom > room_.height;
            if (before && (is_full || begins_line(item, before))) {
                // Items that take no room stay in the range of the column before the break, so the
                // ranges join without holes.
                finish_column(first, i - 1);
                first = i, height = count = 0;
                // Nothing stands above it now, so its own top margin replaces the one collapsed
                // with the item before.
                gap = item.layout().margins.top;
            }
            height += gap + own, ++count;
            before = &item;
        }
        // This runs even if no item takes room, so that positioned ones among them still get their
        // place.
        if (!items_.is_empty()) finish_column(first, items_.size() - 1);
        l_.content_extent = {across_.from, down_.from, across_.to, down_.to};
        return tallest_;
    }

private:
    int find_quota() {
        int widest = 0, count = 0;
        for (const tool::handle<element>& item : items_) {
            if (!takes_room(view_, *item)) continue;
            // An item without a preferred width counts with its longest unwrapped content.
            const int preferred = get_preferred_width(view_, *item, room_.width);
            widest = std::max(widest, is_set(preferred) ? preferred : get_max_content_width(view_, *item));
            ++count;
        }
        const int columns = widest ? std::max(1, room_.width / widest) : 1;
        // Rounded up: seven items at most 100 wide in a room of 350 make three columns and a quota
        // of 3, so they fall into 3, 3 and 1. Without items the quota is 0, and the height
        // decides.
        return (count + columns - 1) / columns;
    }

    // Reads insets and margins from the layout record, so measure() has to compute them before
    // this is called.
    int outer_width(element& item) {
        const layout_record& l = item.layout();
        return get_width_in_container(view_, item) + l.outer_insets().horizontal() + l.margins.horizontal();
    }

    // The height of its border box, when its column is as wide as it likes.
    int measure(element& item) {
        compute_horizontal_insets(view_, item, room_);
        compute_vertical_insets(view_, item, room_);
        // The width has to be set before the height is asked for, as text wraps by it. The
        // position 0 is provisional; finish_column() fits the item again when the width of the
        // whole column is known.
        fit_child_horizontally(view_, item, {0, outer_width(item)}, 0);
        return get_min_used_height(view_, item, room_.height) + item.layout().outer_insets().vertical();
    }

    void finish_column(int first, int last) {
        int width = 0;
        for (int i = first; i <= last; ++i) {
            if (takes_room(view_, *items_[i])) width = std::max(width, outer_width(*items_[i]));
        }
        const gool::insets inner = l_.inner_insets();
        const bool from_right = wrap_.used_style().direction == direction::rtl;
        // From the right, a room of 300 with 110 used and a column 100 wide leaves it 90 from the
        // left inner edge.
        const int x = inner.left + (from_right ? room_.width - used_width_ - width : used_width_);
        line_springs springs(view_, wrap_, axis::vertical, last - first + 1);
        for (int i = first; i <= last; ++i) {
            element& item = *items_[i];
            if (!takes_room(view_, item)) continue;
            compute_vertical_insets(view_, item, room_);
            fit_child_horizontally(view_, item, {x, width}, wrap_.used_style().get_halign());
            springs.add(item, height_spring(item));
        }
        springs.add_last_margin();
        // All items have to be added before the room is shared, and are taken out below in the
        // same order.
        springs.distribute(room_.height, true);

        int y = inner.top;
        for (int i = first; i <= last; ++i) {
            element& item = *items_[i];
            // Done before the test for room, since an item that takes none would otherwise be
            // skipped without being told where it would stand.
            leave_positioned(view_, item, room_, {x, y});
            if (!takes_room(view_, item)) continue;
            const line_springs::place place = springs.take(item);
            layout_record& c = item.layout();
            c.y = y += place.before;
            item.set_height(view_, place.size);
            // The height is read back from the record after it was set, so the next item follows
            // what this one really got.
            y += c.height + place.after;
            across_.include(c.margin_box().left, c.margin_box().right);
            down_.include(c.margin_box().top, c.margin_box().bottom);
        }
        // Measured from the inner top, so the insets of the container are not part of it.
        tallest_ = std::max(tallest_, y + springs.take_last_margin() - inner.top);
        used_width_ += width + gap_;
        lines_.lines.push_back({first, last});
    }

    flex_item height_spring(element& item) {
        const size_v& height = item.used_style().height;
        // A flexible height starts from the least the item needs, so that its weight can share out
        // the rest; any other starts from the height it uses.
        return {height.is_flex() ? get_min_used_height(view_, item, room_.height) : get_used_height(view_, item, room_),
                get_preferred_height(view_, item, room_.height), 0, flex_weight_in_line(wrap_, item, height)};
    }

    view& view_;
    element& wrap_;
    layout_record& l_;
    const tool::array<tool::handle<element>> items_;  // they may change meanwhile
    wrap_lines& lines_;
    const gool::size room_;
    const int gap_;
    int quota_ = 0;  // items in a column; 0 where the height decides
    int used_width_ = 0, tallest_ = 0;
    extent across_, down_;
};

bool vertical_wrap_flow::get_natural_size(view& v, element& wrap, bool horizontal, int& size) const {
    constexpr int natural_height = 150;
    size = to_pixels(v, wrap, size_v(length_unit::px, 1000 * natural_height), axis::vertical, 0);
    // The size is filled in either way, but the answer makes it count for the height only.
    return !horizontal;
}

int vertical_wrap_flow::expected_height(view& v, element& wrap) const {
    const size_v& height = wrap.used_style().height;
    if (height.is_definite_length()) return to_pixels(v, wrap, height, axis::vertical, 0);
    // A height that is not a definite length falls back to the size the behavior reports, or to 0
    // if that is unset.
    return or_zero(get_behavior_size(v, wrap, axis::vertical));
}

int vertical_wrap_flow::place_in_columns(view& v, element& wrap, gool::size room) const {
    return column_breaker(v, wrap, room).run();
}

}  // namespace

const layout_flow& vertical_wrap_flow_object() {
    static constinit vertical_wrap_flow flow;
    return flow;
}

}  // namespace html
