// What the two flows share whose boxes stand one under the other, in columns that end with the height.
#pragma once

#include "layout/box_fitting.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/wrap_lines.h"
#include "view/view.h"

namespace html {

// Does the measuring, the caching and the queries for both flows; a derived flow only tells the
// height it expects and places its items. A column is one line in wrap_lines, so a row is made of
// the items with the same index in each line.
class column_wrap_flow : public arranged_flow {
public:
    int code() const final { return flow_code::vertical_wrap; }
    std::string_view class_name() const final { return "html.block_vertical_wrap"; }

    int layout_width(view& v, element& e, int) const final {
        layout_record& l = e.layout();
        compute_intrinsic_widths(v, e);
        layout::compute_horizontal_insets(v, e, layout::get_container_size(v, e));
        // Needs the width that the horizontal insets step has just settled. The columns are then
        // built for the expected height, and the height they really take is the answer.
        layout::compute_vertical_insets(v, e, {l.width, 0});
        const int height = build(v, e, expected_height(v, e));
        return l.min_content_height = l.max_content_height = l.inner_insets().vertical() + height;
    }
    int layout_height(view& v, element& e, int height) const final {
        layout_record& l = e.layout();
        l.height = height;
        l.laid_out_height = layout::get_client_box(v, e).height();
        // Another height breaks the columns elsewhere, so they are built again; at the same height
        // those from layout_width stay.
        if (l.laid_out_height != wrap_lines::of(e).laid_out_height) build(v, e, l.laid_out_height);
        return l.width;
    }

    // The longest column decides how many rows there are, so shorter columns have no item in the
    // last ones.
    int get_row_count(const element& e) const final { return wrap_lines::of(e).longest(); }
    int get_column_count(const element& e) const final { return int(wrap_lines::of(e).lines.size()); }
    tool::array<element*> get_row_items(const element& e, int row) const final {
        return layout::items_across_lines(e, row);
    }
    tool::array<element*> get_column_items(const element& e, int column) const final {
        return layout::items_in_line(e, column);
    }
    bool get_column_extent(const element& e, int column, int& left, int& right) const final {
        return layout::find_extent(layout::items_in_line(e, column), layout::axis::horizontal, left, right);
    }
    bool get_row_extent(const element& e, int row, int& top, int& bottom) const final {
        return layout::find_extent(layout::items_across_lines(e, row), layout::axis::vertical, top, bottom);
    }
    element* get_cell(const element& e, int row, int column) const final {
        // Line first, then the place in it: the arguments swap, because lines are columns here.
        return layout::item_in_line(e, column, row);
    }

protected:
    // As far as the style tells; 0 where the content decides.
    virtual int expected_height(view&, element&) const = 0;
    // Answers the height of the highest column.
    virtual int place_in_columns(view&, element&, gool::size room) const = 0;

private:
    int build(view& v, element& e, int client_height) const {
        const gool::insets inner = e.layout().inner_insets();
        // Noted for layout_height, which compares it with the final height. A height smaller than
        // the insets leaves a room of 0, never a negative one.
        wrap_lines::of(e).laid_out_height = client_height;
        return place_in_columns(
            v, e,
            {layout::get_client_box(v, e).width() - inner.horizontal(), std::max(0, client_height - inner.vertical())});
    }
};

}  // namespace html
