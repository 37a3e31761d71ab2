// Boxes side by side, in rows that end where the width does.
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/flex_line.h"
#include "layout/flows/line_springs.h"
#include "layout/flows/row_height.h"
#include "layout/flows/wrap_lines.h"
#include "layout/margin_collapsing.h"
#include "view/view.h"

#include <cmath>

namespace html {

using namespace layout;
using gool::is_set;
using gool::unset_int;

namespace {

// Sets items side by side and starts a new row where the next one would pass the inner width. In
// the width pass, compute_intrinsic_widths measures the items and leaves their shared widths in
// the element's wrap_lines; row_breaker estimates from these where rows end, lays each row out and
// records it there. The height pass, layout_height, reads those records and shares the given
// height among the rows, in one way for flex mode and in another for the rest. Questions about
// rows and columns are answered from the same records, so they need a width pass first.
class horizontal_wrap_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::horizontal_wrap; }
    std::string_view class_name() const override { return "html.block_horizontal_wrap"; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    int get_row_count(const element& e) const override { return int(wrap_lines::of(e).lines.size()); }
    int get_column_count(const element& e) const override { return wrap_lines::of(e).longest(); }
    tool::array<element*> get_row_items(const element& e, int row) const override { return items_in_line(e, row); }
    tool::array<element*> get_column_items(const element& e, int column) const override {
        return items_across_lines(e, column);
    }
    bool get_column_extent(const element& e, int column, int& left, int& right) const override {
        return find_extent(items_across_lines(e, column), axis::horizontal, left, right);
    }
    // The bottom is the last pixel inside the row: one at y 10 with a height of 20 answers 10 and
    // 29. A row out of range answers false, which is also what ends the loop in row_at.
    bool get_row_extent(const element& e, int row, int& top, int& bottom) const override {
        if (row < 0 || row >= get_row_count(e)) return false;
        const wrap_line& line = wrap_lines::of(e).lines[size_t(row)];
        top = line.y, bottom = line.y + line.height - 1;
        return true;
    }
    // A y in the gap between two rows, above the first or below the last belongs to none and
    // answers -1.
    int row_at(view&, element& e, int y) const override {
        for (int row = 0, top, bottom; get_row_extent(e, row, top, bottom); ++row) {
            if (y >= top && y <= bottom) return row;
        }
        return -1;
    }
    int column_at(view&, element&, int) const override { return -1; }
    element* get_cell(const element& e, int row, int column) const override { return item_in_line(e, row, column); }
};

// Breaks the items into rows, and lays each out.
class row_breaker {
public:
    row_breaker(view& v, element& wrap, int room)
        : view_(v),
          wrap_(wrap),
          l_(wrap.layout()),
          items_(l_.items),
          lines_(wrap_lines::of(wrap)),
          room_(room),
          is_flexible_(is_in_flex_mode(wrap)),
          y_(l_.inner_insets().top) {
        // finish_line only appends, so the rows of an earlier run have to go first.
        lines_.lines.clear();
        // Percentages refer to 0 here, as the height isn't known yet; the height pass resolves the
        // gap again with the real room.
        if (const size_v& gap = wrap.used_style().border_spacing_y; gap.is_defined())
            row_gap_ = to_pixels(v, wrap, gap, axis::vertical, 0);
    }

    // Answers the height of all rows.
    int run() {
        // The open row starts at index first, is used pixels wide so far and holds that many
        // flexible parts. In contrast to these, before is kept when a row ends, so that
        // begins_line still sees the neighbour.
        int first = 0, parts = 0;
        double used = 0;
        element* before = nullptr;
        for (int i = 0; i < items_.size(); ++i) {
            element& item = *items_[i];
            // Such items are not measured, but they stay within the index range of their row, and
            // finish_line meets them there.
            if (!takes_room(view_, item)) continue;
            compute_horizontal_insets(view_, item, {room_, room_});
            int gap = collapse_horizontal_margins(view_, wrap_, before, &item).pixels;
            const double width = estimate_width(item);
            const bool is_part = is_flexible_ && is_part_of_row(item);
            // With two parts in the row and a third at hand, (2 + 1) / 2 adds one pixel, so a room
            // of 100 counts as 101.
            const int room = room_ + (parts + is_part) / 2;  // whole pixels are rounded up by half a one each
            // Without an item before it nothing breaks, so one wider than the room still gets a
            // row instead of leaving an empty one. In a room of 100, with items of 40 and margins
            // of 10 that collapse to 10 between them, the second would need 50 + 10 + 40 + 10 =
            // 110 and moves down.
            if (before && (begins_line(item, before) || used + gap + width + item.layout().margins.right > room)) {
                finish_line(first, i - 1);
                first = i, used = 0, parts = 0;
                // At the start of a row there is no neighbour to collapse with, so the item's own
                // margin counts.
                gap = item.layout().margins.left;
            }
            parts += is_part;
            used += gap + width;
            before = &item;
        }
        // Closes the row still open. This happens even if no item takes room, since finish_line
        // also handles those that don't.
        if (!items_.is_empty()) finish_line(first, items_.size() - 1);
        l_.content_extent = {across_.from, 0, across_.to, y_};
        // Each row has added a gap below itself, and the one after the last is taken off again.
        return lines_.lines.empty() ? 0 : y_ - row_gap_ - l_.inner_insets().top;
    }

private:
    // Serves only to find the breaks; finish_line settles the real widths. Outside flex mode, an
    // item with an open max-width counts as wide as the widest of all. The shared widths already
    // hold margins and insets, so insets are added only to an item's own width, which is used when
    // no shared one applies.
    double estimate_width(element& item) {
        const style& s = item.used_style();
        const int insets = item.layout().outer_insets().horizontal();
        if (is_flexible_) return insets + get_flexible_width(view_, item, room_).wanted();
        int width = s.min_width.is_auto() ? lines_.item_min_width : 0;
        if (s.max_width.is_auto()) width = std::max(width, lines_.item_max_width);
        return width ? width : insets + get_width_in_container(view_, item);
    }

    // Gives the limits between which a box outside flex mode may stretch. With an open max-width
    // it may grow toward the widest item; as item_max_width was measured with insets, they come
    // off here: 120 with insets of 20 leaves 100.
    flex_item width_spring(element& item) {
        const style& s = item.used_style();
        flex_item width;
        width.min = get_width_in_container(view_, item);
        width.max = s.max_width.is_auto() ? lines_.item_max_width - item.layout().outer_insets().horizontal()
                                          : get_preferred_width(view_, item, room_);
        width.flex = flex_weight_in_line(wrap_, item, s.width);
        return width;
    }

    // Lays out the items from first to last, both included, as one row: it gathers those that take
    // room, shares the width among them, then walks from left to right to place them. Springs are
    // added and taken in the same order.
    void finish_line(int first, int last) {
        const bool from_right = is_from_right(wrap_);
        line_springs springs(view_, wrap_, axis::horizontal, last - first + 1);
        // Rows from the right are turned round, so that items 2 to 4 come as 4, 3, 2 and x can
        // still grow from left to right. The handles hold the elements while they are laid out;
        // boxes has only plain pointers to them.
        tool::array<tool::handle<element>> row;
        for (int i = first; i <= last; ++i) row.push(items_[from_right ? last - (i - first) : i]);
        tool::array<element*> boxes;
        for (const tool::handle<element>& item : row) {
            if (!takes_room(view_, *item)) continue;
            // An estimated width has asked for percentages of the container.
            if (!is_flexible_) compute_horizontal_insets(view_, *item, {room_, room_});
            boxes.push(item.get());
        }
        if (is_flexible_) {
            // share_row has one width for each entry of boxes, in the same order, so the index
            // joins the two.
            const std::vector<flex_box> widths = share_row(view_, wrap_, boxes, room_);
            for (int i = 0; i < boxes.size(); ++i) springs.add(*boxes[i], {widths[size_t(i)].size});
        } else {
            for (element* box : boxes) springs.add(*box, width_spring(*box));
        }
        springs.add_last_margin();
        const int left_over = springs.distribute(room_, !is_flexible_);
        const line_gaps gaps = justify_line(wrap_, left_over, boxes.size());

        int x = l_.inner_insets().left, n = 0;
        row_height height;
        for (const tool::handle<element>& item : row) {
            // An item without room is told the spot that the row has reached, and x doesn't move
            // for it.
            leave_positioned(view_, *item, {room_, 0}, {x + gaps.offset(n), y_});
            if (!takes_room(view_, *item)) continue;
            const line_springs::place place = springs.take(*item);
            layout_record& c = item->layout();
            x += place.before;
            // The offset goes into the box's place but not into x, so each offset counts from the
            // start of the row and not from the box before.
            c.x = x + gaps.offset(n++);
            compute_vertical_insets(view_, *item, {room_, 0});
            item->set_width(view_, place.size);
            // Goes on by the width the box has after set_width, which need not be the one it was
            // offered.
            x += c.width + place.after;
            across_.include(c.margin_box().left, c.margin_box().right);
            height.include(view_, wrap_, *item, room_);
        }
        // The least height is stored twice: the height pass overwrites height, but begins from
        // min_height each time, so it can be repeated with another height.
        lines_.lines.push_back({first, last, y_, height.least(), height.least(), height.weight(), height.baseline()});
        y_ += height.least() + row_gap_;
    }

    view& view_;
    element& wrap_;
    // Has to stand before items_ and y_, as members are initialized in the order of declaration
    // and both are read from it.
    layout_record& l_;
    const tool::array<tool::handle<element>> items_;  // they may change meanwhile
    wrap_lines& lines_;
    const int room_;
    const bool is_flexible_;
    int y_, row_gap_ = 0;
    extent across_;
};

// The least width is that of the widest single item, since each may get a row to itself; the
// greatest is that of the longest run without a forced break. The shared item widths found on the
// way are what row_breaker works with, so it relies on this having run.
void horizontal_wrap_flow::compute_intrinsic_widths(view& v, element& wrap) const {
    layout_record& l = wrap.layout();
    if (l.has_intrinsic_widths()) return;
    l.min_content_height = l.max_content_height = unset_int;
    wrap_lines& lines = wrap_lines::of(wrap);
    lines.item_min_width = lines.item_max_width = 0;
    double longest = 0, line = 0;
    tool::handle<element> before;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_room(v, *item)) continue;
        compute_horizontal_insets(v, *item, {});
        // Only the margin toward the item before is counted here, already collapsed; the one after
        // the last item is added together with the element's own insets.
        const int extras = collapse_horizontal_margins(v, wrap, before.get(), item.get()).pixels +
                           item->layout().outer_insets().horizontal();
        double least, most = extras;
        if (is_in_flex_mode(wrap)) {
            const flex_box width = get_flexible_width(v, *item, 0);
            least = width.least;
            most += get_free_width(v, *item, width);
        } else {
            const int preferred = get_preferred_width(v, *item, 0);
            least = get_min_used_width(v, *item, 0);
            most += is_set(preferred) ? preferred : get_max_content_width(v, *item);
        }
        lines.item_min_width = std::max(lines.item_min_width, int(std::ceil(extras + least)));
        lines.item_max_width = std::max(lines.item_max_width, int(std::ceil(most)));
        // Only forced breaks end a line here, because the greatest width is the one at which
        // nothing else has to wrap.
        if (begins_line(*item, before.get())) line = 0;
        line += most;
        longest = std::max(longest, line);
        before = item;
    }
    compute_horizontal_insets(v, wrap, {});
    const int insets =
        l.inner_insets().horizontal() + collapse_horizontal_margins(v, wrap, before.get(), nullptr).pixels;
    l.min_content_width = insets + lines.item_min_width;
    longest = std::max(longest, double(lines.item_min_width));
    l.max_content_width = insets + int(std::ceil(longest));
    // Keeps what rounding up has added: a longest line of 100.25 gives 101 and spares 0.75.
    l.spare_width = float(std::ceil(longest) - longest);
}

// Answers the height that the rows need with insets, which is both the least and the greatest, as
// the width alone has fixed the rows. The width passed in isn't read: the room comes from the
// client box.
int horizontal_wrap_flow::layout_width(view& v, element& wrap, int) const {
    layout_record& l = wrap.layout();
    compute_intrinsic_widths(v, wrap);
    // Measuring may have left insets that were resolved without a container, so they are resolved
    // again before the room is taken from them.
    compute_horizontal_insets(v, wrap, get_container_size(v, wrap));
    const int room = get_client_box(v, wrap).width() - l.inner_insets().horizontal();
    // Must come before row_breaker, whose first row starts at the inner top edge.
    compute_vertical_insets(v, wrap, {room, 0});
    const int height = row_breaker(v, wrap, room).run();
    return l.min_content_height = l.max_content_height = l.inner_insets().vertical() + height;
}

// Rows of flexible boxes take the same of what is left, or stand as "align-content" says.
void place_flexible_rows(view& v, element& wrap, int room, extent& down) {
    std::vector<wrap_line>& lines = wrap_lines::of(wrap).lines;
    std::vector<slot> rows;
    for (const wrap_line& line : lines) rows.push_back({0, line.min_height});
    // Each slot goes in with the start 0 and the row's least height; the final start and size are
    // read back from it below.
    place_lines(wrap, axis::vertical, room,
                to_pixels(v, wrap, wrap.used_style().border_spacing_y, axis::vertical, room), rows);
    for (size_t i = 0; i < rows.size(); ++i) {
        wrap_line& line = lines[i];
        line.y = wrap.layout().inner_insets().top + rows[i].start, line.height = rows[i].size;
        fit_items_into_row(v, wrap, line.first, line.last, {line.y, line.height}, line.baseline, down);
    }
}

// Each row brings two springs, its gap and then its height, so row i has them at 2i and 2i + 1.
// The first row gets a gap of zero without any weight, which keeps this count even.
void place_rows_by_springs(view& v, element& wrap, int room, extent& down) {
    std::vector<wrap_line>& lines = wrap_lines::of(wrap).lines;
    const size_v& gap = wrap.used_style().border_spacing_y;
    flex_distributor springs;
    springs.reserve(2 * int(lines.size()));
    for (const wrap_line& line : lines) {
        const bool is_first = &line == &lines.front();
        springs.add(is_first ? 0 : to_pixels(v, wrap, gap, axis::vertical, room), unset_int,
                    is_first ? 0 : gap.flex_weight());
        springs.add(line.min_height, unset_int, line.weight);
    }
    springs.distribute(room, true);
    const line_gaps gaps = spread_lines(wrap, axis::vertical, springs.free(), int(lines.size()));
    // With an inner top of 10, rows of 20 and 30, a gap of 5 and nothing left to spread, the rows
    // stand at 10 and 35.
    int y = wrap.layout().inner_insets().top, at = 0;
    for (wrap_line& line : lines) {
        y += springs.result(at++);
        // The index has just passed the gap, so it is 1, 3, 5 for the first three rows, and half
        // of it is the row's number: 0, 1, 2.
        line.y = y + gaps.offset(at / 2);
        line.height = springs.result(at++);
        y += line.height;
        fit_items_into_row(v, wrap, line.first, line.last, {line.y, line.height}, line.baseline, down);
    }
}

int horizontal_wrap_flow::layout_height(view& v, element& wrap, int height) const {
    layout_record& l = wrap.layout();
    l.height = height;
    const int client_height = get_client_box(v, wrap).height();
    // The same client height would place the rows as they are, and without rows there is nothing
    // to place.
    if (wrap_lines::of(wrap).lines.empty() || client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    const int room = distribute_inner_height(v, wrap, client_height);
    extent down;
    (is_in_flex_mode(wrap) ? place_flexible_rows : place_rows_by_springs)(v, wrap, room, down);
    // Left and right stay as the width pass has set them.
    l.content_extent.top = down.from, l.content_extent.bottom = down.to;
    return l.width;
}

}  // namespace

const layout_flow& horizontal_wrap_flow_object() {
    static constinit horizontal_wrap_flow flow;
    return flow;
}

}  // namespace html
