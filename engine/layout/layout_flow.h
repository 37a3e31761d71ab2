// How an element lays out its content. There is one stateless object for each flow; elements point to theirs.
#pragma once

#include "dom/element.h"
#include "layout/layout_record.h"

namespace html {

struct flow_code {
    enum : int {
        block = 0,
        vertical,
        horizontal,
        horizontal_wrap,
        vertical_wrap,
        grid,
        w3grid,
        table,
        table_fixed,
        stack,
        text,
        table_row,
        table_body,
        columns,
        null,
        image,
        svg,
        svg_element,
        detached,
        waterfall
    };
};

class layout_flow {
public:
    // The flow of a code; those without a class of their own are blocks.
    static const layout_flow& of(int code);

    virtual int code() const = 0;
    virtual std::string_view class_name() const = 0;
    virtual bool is_block() const { return true; }

    // The passes, in this order; a container calls them through the element's set_width and set_height.
    virtual void compute_intrinsic_widths(view&, element&) const = 0;
    virtual int layout_width(view&, element&, int width) const = 0;  // answers the content's height
    virtual int layout_height(view&, element&, int height) const = 0;
    virtual void items_built(view&, element&) const {}

    // Rows and columns, for keyboard movement and lists.
    virtual int get_row_count(const element&) const;
    virtual int get_column_count(const element&) const;
    virtual tool::array<element*> get_row_items(const element&, int row) const;
    virtual tool::array<element*> get_column_items(const element&, int column) const;
    virtual bool get_row_extent(const element&, int row, int& top, int& bottom) const;
    virtual bool get_column_extent(const element&, int column, int& left, int& right) const;
    virtual int row_at(view&, element&, int y) const;
    virtual int column_at(view&, element&, int x) const;
    virtual element* get_cell(const element&, int row, int column) const;

    // The child under a point in the element's coordinates, or null.
    virtual element* find_element_at(view&, element&, gool::point, int mode) const;
    virtual bool get_first_baseline(view&, element&, int& baseline) const;
    virtual void paginate(view&, element&, struct page_break&) const;
    virtual void draw_content(view&, element&, gool::graphics&, gool::point origin) const;
    // Whether items come in order of their tops, so that painting and hit tests may stop early.
    virtual bool is_ordered_by_y() const { return false; }

protected:
    ~layout_flow() = default;
};

}  // namespace html
