/*
 * Turns a flow code into the shared object for it, and answers questions about rows and columns
 * for flows that have no answer of their own: each item is a row, and there is one column. The
 * answers come from the items of the layout record, so they hold for the last layout. Items and
 * extent of a row go through the virtual get_cell, and follow a flow that overrides it; the other
 * answers read the list itself.
 */
#include "layout/layout_flow.h"

namespace html {

// Both table codes share a function and differ by its flag. Codes without a case, such as block
// and detached, get the block flow.
const layout_flow& layout_flow::of(int code) {
    switch (code) {
        case flow_code::text: return text_flow_object();
        case flow_code::image: return image_flow_object();
        case flow_code::svg: return svg_flow_object();
        case flow_code::svg_element: return svg_element_flow_object();
        case flow_code::vertical: return vertical_flow_object();
        case flow_code::horizontal: return horizontal_flow_object();
        case flow_code::horizontal_wrap: return horizontal_wrap_flow_object();
        case flow_code::vertical_wrap: return vertical_wrap_flow_object();
        case flow_code::grid: return grid_flow_object();
        case flow_code::w3grid: return css_grid_flow_object();
        case flow_code::stack: return stack_flow_object();
        case flow_code::waterfall: return waterfall_flow_object();
        case flow_code::columns: return columns_flow_object();
        case flow_code::table: return table_flow_object(false);
        case flow_code::table_fixed: return table_flow_object(true);
        case flow_code::table_body: return table_body_flow_object();
        case flow_code::table_row: return table_row_flow_object();
        case flow_code::null: return null_flow_object();
        default: return block_flow_object();
    }
}

// ---- A single column, as most flows have it

namespace {

const tool::array<tool::handle<element>>& items_of(const element& e) { return e.layout().items; }

}  // namespace

int layout_flow::get_row_count(const element& e) const { return items_of(e).size(); }
int layout_flow::get_column_count(const element&) const { return 1; }

tool::array<element*> layout_flow::get_row_items(const element& e, int row) const {
    element* item = get_cell(e, row, 0);
    return item ? tool::array<element*>{item} : tool::array<element*>();
}

tool::array<element*> layout_flow::get_column_items(const element& e, int column) const {
    tool::array<element*> all;
    if (column == 0) {
        for (const tool::handle<element>& item : items_of(e)) all.push(item.get());
    }
    return all;
}

// Without a cell, top and bottom stay as the caller had them.
bool layout_flow::get_row_extent(const element& e, int row, int& top, int& bottom) const {
    const element* item = get_cell(e, row, 0);
    if (!item) return false;
    gool::rect box = item->layout().margin_box();
    top = box.top, bottom = box.bottom;
    return true;
}

// Content that can't shrink widens the column: a width of 300 with a least width of 420 gives 0 to
// 420. An unset least width counts as 0. Both ends are written even when the answer is false.
bool layout_flow::get_column_extent(const element& e, int column, int& left, int& right) const {
    left = 0, right = std::max(e.layout().width, gool::or_zero(e.layout().min_content_width));
    return column == 0;
}

int layout_flow::row_at(view&, element& e, int y) const {
    const auto& items = items_of(e);
    for (int i = 0; i < items.size(); ++i) {
        // The bottom edge belongs to the next row: with boxes from 0 to 20 and 20 to 40, y = 20
        // gives row 1. Where boxes overlap the first one wins, and a gap gives -1.
        gool::rect box = items[i]->layout().margin_box();
        if (y >= box.top && y < box.bottom) return i;
    }
    return -1;
}

int layout_flow::column_at(view&, element& e, int) const { return items_of(e).is_empty() ? -1 : 0; }

element* layout_flow::get_cell(const element& e, int row, int column) const {
    return column <= 0 ? items_of(e).at(row).get() : nullptr;
}

bool layout_flow::get_baseline(view&, element&, text_line, int&) const { return false; }

}  // namespace html
