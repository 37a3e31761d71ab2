// Boxes one under the other, in columns that end with the height.
#include "layout/box_fitting.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/line_springs.h"
#include "layout/flows/row_height.h"
#include "layout/flows/wrap_lines.h"
#include "layout/margin_collapsing.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::is_set;
using gool::or_zero;

namespace {

class vertical_wrap_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::vertical_wrap; }
    std::string_view class_name() const override { return "html.block_vertical_wrap"; }

    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;
    bool get_natural_size(view&, element&, bool horizontal, int& size) const override;

    int get_row_count(const element& e) const override { return wrap_lines::of(e).longest(); }
    int get_column_count(const element& e) const override { return int(wrap_lines::of(e).lines.size()); }
    tool::array<element*> get_row_items(const element& e, int row) const override { return items_across_lines(e, row); }
    tool::array<element*> get_column_items(const element& e, int column) const override {
        return items_in_line(e, column);
    }
    bool get_column_extent(const element& e, int column, int& left, int& right) const override {
        return find_extent(items_in_line(e, column), axis::horizontal, left, right);
    }
    bool get_row_extent(const element& e, int row, int& top, int& bottom) const override {
        return find_extent(items_across_lines(e, row), axis::vertical, top, bottom);
    }
    element* get_cell(const element& e, int row, int column) const override { return item_in_line(e, column, row); }
};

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
        for (int i = 0; i < items_.size(); ++i) {
            element& item = *items_[i];
            if (!is_in_row(view_, item)) continue;
            const int own = measure(item);
            int gap = collapse_vertical_margins(view_, wrap_, before, &item).pixels;
            const bool is_full =
                quota_ ? count == quota_ : height + gap + own + item.layout().margins.bottom > room_.height;
            if (before && (is_full || begins_line(item, before))) {
                finish_column(first, i - 1);
                first = i, height = count = 0;
                gap = item.layout().margins.top;
            }
            height += gap + own, ++count;
            before = &item;
        }
        if (!items_.is_empty()) finish_column(first, items_.size() - 1);
        l_.content_extent = {across_.from, down_.from, across_.to, down_.to};
        return tallest_;
    }

private:
    int find_quota() {
        int widest = 0, count = 0;
        for (const tool::handle<element>& item : items_) {
            if (!is_in_row(view_, *item)) continue;
            const int preferred = get_preferred_width(view_, *item, room_.width);
            widest = std::max(widest, is_set(preferred) ? preferred : get_max_content_width(view_, *item));
            ++count;
        }
        const int columns = widest ? std::max(1, room_.width / widest) : 1;
        return (count + columns - 1) / columns;
    }

    int outer_width(element& item) {
        const layout_record& l = item.layout();
        return get_width_in_container(view_, item) + l.outer_insets().horizontal() + l.margins.horizontal();
    }

    // The height of its border box, when its column is as wide as it likes.
    int measure(element& item) {
        compute_horizontal_insets(view_, item, room_);
        compute_vertical_insets(view_, item, room_);
        fit_child_horizontally(view_, item, {0, outer_width(item)}, 0);
        return get_min_used_height(view_, item, room_.height) + item.layout().outer_insets().vertical();
    }

    void finish_column(int first, int last) {
        int width = 0;
        for (int i = first; i <= last; ++i) {
            if (is_in_row(view_, *items_[i])) width = std::max(width, outer_width(*items_[i]));
        }
        const gool::insets inner = l_.inner_insets();
        const bool from_right = wrap_.used_style().direction == direction::rtl;
        const int x = inner.left + (from_right ? room_.width - used_width_ - width : used_width_);
        line_springs springs(view_, wrap_, axis::vertical, last - first + 1);
        for (int i = first; i <= last; ++i) {
            element& item = *items_[i];
            if (!is_in_row(view_, item)) continue;
            compute_vertical_insets(view_, item, room_);
            fit_child_horizontally(view_, item, {x, width}, wrap_.used_style().get_halign());
            springs.add(item, height_spring(item));
        }
        springs.add_last_margin();
        springs.distribute(room_.height, true);

        int y = inner.top;
        for (int i = first; i <= last; ++i) {
            element& item = *items_[i];
            leave_positioned(view_, item, room_, {x, y});
            if (!is_in_row(view_, item)) continue;
            const line_springs::place place = springs.take(item);
            layout_record& c = item.layout();
            c.y = y += place.before;
            item.set_height(view_, place.size);
            y += c.height + place.after;
            across_.include(c.margin_box().left, c.margin_box().right);
            down_.include(c.margin_box().top, c.margin_box().bottom);
        }
        tallest_ = std::max(tallest_, y + springs.take_last_margin() - inner.top);
        used_width_ += width + gap_;
        lines_.lines.push_back({first, last});
    }

    flex_item height_spring(element& item) {
        const size_v& height = item.used_style().height;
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
    return !horizontal;
}

int build_columns(view& v, element& wrap, int client_height) {
    const layout_record& l = wrap.layout();
    const gool::insets inner = l.inner_insets();
    wrap_lines::of(wrap).laid_out_height = client_height;
    return column_breaker(
               v, wrap,
               {get_client_box(v, wrap).width() - inner.horizontal(), std::max(0, client_height - inner.vertical())})
        .run();
}

// The height that the wrap will have, as far as its style tells.
int expected_height(view& v, element& wrap) {
    const size_v& height = wrap.used_style().height;
    if (height.is_definite_length()) return to_pixels(v, wrap, height, axis::vertical, 0);
    return or_zero(get_behavior_size(v, wrap, axis::vertical));
}

int vertical_wrap_flow::layout_width(view& v, element& wrap, int) const {
    layout_record& l = wrap.layout();
    compute_intrinsic_widths(v, wrap);
    compute_horizontal_insets(v, wrap, get_container_size(v, wrap));
    compute_vertical_insets(v, wrap, {l.width, 0});
    const int height = build_columns(v, wrap, expected_height(v, wrap));
    return l.min_content_height = l.max_content_height = l.inner_insets().vertical() + height;
}

int vertical_wrap_flow::layout_height(view& v, element& wrap, int height) const {
    layout_record& l = wrap.layout();
    l.height = height;
    l.laid_out_height = get_client_box(v, wrap).height();
    if (l.laid_out_height != wrap_lines::of(wrap).laid_out_height) build_columns(v, wrap, l.laid_out_height);
    return l.width;
}

}  // namespace

const layout_flow& vertical_wrap_flow_object() {
    static constinit vertical_wrap_flow flow;
    return flow;
}

}  // namespace html
