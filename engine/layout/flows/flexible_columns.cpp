// "display: flex" in columns that wrap: boxes one under the other, and the next column where the height ends.
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/column_wrap_flow.h"
#include "layout/flows/flex_line.h"
#include "layout/flows/row_height.h"
#include "layout/flows/wrap_lines.h"
#include "layout/margin_collapsing.h"

namespace html {

using namespace layout;

namespace {

// Keeps no state between calls: measuring and placing each make a column_pass of their own.
class flexible_columns final : public column_wrap_flow {
    void compute_intrinsic_widths(view&, element&) const override;
    int expected_height(view&, element&) const override;
    int place_in_columns(view&, element&, gool::size room) const override;
};

// An object serves one call of measure() or run(), since places_ is only added to. places_ and
// lines_.lines go together by index: one has the position and width of a column, the other its
// first and last box.
class column_pass {
public:
    // A height of 0 has room for everything.
    column_pass(view& v, element& e, gool::size room)
        : view_(v), container_(e), l_(e.layout()), items_(l_.items), room_(room), lines_(wrap_lines::of(e)) {
        const style& s = e.used_style();
        gap_ = to_pixels(v, e, s.border_spacing_x, axis::horizontal, room.width);
    }

    // How wide the columns are whose boxes are as wide as they like.
    int measure() {
        break_into_columns();
        // Without boxes there are no columns, and the number of gaps must not become -1.
        int width = gap_ * std::max(0, int(places_.size()) - 1);
        for (const slot& column : places_) width += column.size;
        return width;
    }

    // Answers the height of the highest column.
    int run() {
        break_into_columns();
        // Settles the widths and starts of the columns, which fill() needs to align and stretch
        // the boxes.
        place_lines(container_, axis::horizontal, room_.width, gap_, places_);
        int tallest = 0;
        for (size_t i = 0; i < places_.size(); ++i) tallest = std::max(tallest, fill(lines_.lines[i], places_[i]));
        // Has to follow the loop, as fill() widens both extents by the boxes it places.
        l_.content_extent = {across_.from, down_.from, across_.to, down_.to};
        return tallest;
    }

private:
    void break_into_columns() {
        lines_.lines.clear();
        int height = 0;
        element* before = nullptr;
        for (int i = 0; i < items_.size(); ++i) {
            element& item = *items_[i];
            leave_positioned(view_, item, room_, {l_.inner_insets().left, l_.inner_insets().top});
            if (!takes_room(view_, item)) continue;
            // As wide as it likes.
            compute_vertical_insets(view_, item, room_);
            // Being aligned to the left keeps a box without a width from filling the room. Its
            // width has to be set before its height is asked for, since text breaks by it.
            fit_into_column(view_, item, {0, room_.width}, text_align::left);
            const layout_record& c = item.layout();
            const int own = int(get_flexible_height(view_, item, room_).wanted()) + c.outer_insets().vertical();
            const int gap = collapse_vertical_margins(view_, container_, before, &item).pixels;
            // In a room of 100, the third of three boxes of 40 without margins would end at 120,
            // so it opens a column. A box that is too high by itself still gets one, as the test
            // isn't repeated there.
            const bool is_full = room_.height && height + gap + own + c.margins.bottom > room_.height;
            if (!before || is_full) {
                lines_.lines.push_back({i, i});
                places_.push_back({});
                height = 0, before = nullptr;
            }
            height += (before ? gap : c.margins.top) + own;
            before = &item;
            lines_.lines.back().last = i;
            // The margin below counts only for the line. The running height leaves it out, because
            // the gap to the next box covers it.
            lines_.lines.back().height = height + c.margins.bottom;
            places_.back().size = std::max(places_.back().size, c.margin_box().width());
        }
    }

    int fill(const wrap_line& column, slot place) {
        tool::array<element*> boxes;
        for (int i = column.first; i <= column.last; ++i) {
            element& item = *items_[i];
            // Boxes that take no room can lie between the first and the last of a column.
            if (!takes_room(view_, item)) continue;
            // The second time for this box: now the column has its width, and the box can fill it.
            // Percentages still refer to the whole container.
            fit_into_column(view_, item, {l_.inner_insets().left + place.start, place.size},
                            get_alignment_in_column(container_, item), room_.width);
            boxes.push(&item);
        }
        // The last box goes on top, and justify_line then starts the pile at the bottom.
        if (is_from_bottom(container_)) std::reverse(boxes.begin(), boxes.end());
        const std::vector<flex_box> heights =
            share_column(view_, container_, boxes, room_, room_.height ? room_.height : column.height);

        int used = 0, springs = 0;
        element* before = nullptr;
        for (int i = 0; i < boxes.size(); ++i) {
            used += collapse_vertical_margins(view_, container_, before, boxes[i]).pixels + heights[size_t(i)].size +
                    boxes[i]->layout().outer_insets().vertical();
            springs += takes_rest(*boxes[i], 1) + takes_rest(*boxes[i], 3);
            before = boxes[i];
        }
        used += collapse_vertical_margins(view_, container_, before, nullptr).pixels;
        const int free = room_.height ? room_.height - used : 0;
        // Margins that take the rest go before "justify-content". With 60 free and three such
        // margins in the column, each gets 20. If nothing is free, they get nothing.
        const line_gaps gaps = springs && free > 0 ? line_gaps() : justify_line(container_, free, boxes.size());
        const double share = springs && free > 0 ? double(free) / springs : 0;

        double y = l_.inner_insets().top;
        before = nullptr;
        for (int i = 0; i < boxes.size(); ++i) {
            element& item = *boxes[i];
            layout_record& c = item.layout();
            y += collapse_vertical_margins(view_, container_, std::exchange(before, &item), &item).pixels +
                 share * takes_rest(item, 1) + c.outer_insets().top;
            // y keeps its fractions down the column and is cut only here, so that the shares of
            // the margins don't lose a pixel each time.
            c.y = int(y) + gaps.offset(i);
            item.set_height(view_, heights[size_t(i)].size);
            y += c.height + c.outer_insets().bottom + share * takes_rest(item, 3);
            across_.include(c.margin_box().left, c.margin_box().right);
            down_.include(c.margin_box().top, c.margin_box().bottom);
        }
        return used;
    }

    static bool takes_rest(const element& item, int side) {
        const size_v& margin = item.used_style().margin[size_t(side)];
        return margin.is_auto() || margin.is_flex();
    }

    view& view_;
    element& container_;
    layout_record& l_;
    const tool::array<tool::handle<element>> items_;  // they may change meanwhile
    const gool::size room_;
    wrap_lines& lines_;
    int gap_ = 0;
    std::vector<slot> places_;  // of the columns
    extent across_, down_;
};

void flexible_columns::compute_intrinsic_widths(view& v, element& e) const {
    layout_record& l = e.layout();
    if (l.has_intrinsic_widths()) return;
    column_wrap_flow::compute_intrinsic_widths(v, e);
    const gool::insets inner = l.inner_insets();
    const int height = expected_height(v, e) - inner.vertical();
    // Without a height nothing wraps, and the widths of the base class stand.
    if (height <= 0) return;
    const int widest = l.max_content_width - inner.horizontal();
    // The columns can only add to the width. Insets are taken off for the pass, which works with
    // the room inside, and put back afterwards.
    l.max_content_width = std::max(widest, column_pass(v, e, {widest, height}).measure()) + inner.horizontal();
}

int flexible_columns::expected_height(view& v, element& e) const {
    const style& s = e.used_style();
    const int height = gool::or_zero(find_definite_height(v, e));
    if (!s.max_height.is_definite_length()) return height;
    const int most = to_pixels(v, e, s.max_height, axis::vertical, 0);
    // A maximum alone also makes columns end: without a height, 200 is the answer for a maximum of
    // 200, and with a height of 150 it is 150.
    return height ? std::min(height, most) : most;
}

int flexible_columns::place_in_columns(view& v, element& e, gool::size room) const {
    return column_pass(v, e, room).run();
}

}  // namespace

const layout_flow& flexible_columns_flow_object() {
    // One object serves all elements, so whatever belongs to a single layout has to live in
    // column_pass.
    static constinit flexible_columns flow;
    return flow;
}

}  // namespace html
