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

enum class text_line { first, last };

class layout_flow {
public:
    // The flow of a code; those without a class of their own are blocks.
    static const layout_flow& of(int code);

    virtual int code() const = 0;
    virtual std::string_view class_name() const = 0;
    virtual bool is_block() const { return true; }

    // The passes, in this order; a container calls them through the element's set_width and set_height, which know
    // what need not be done again, keep the sizes of the passes, and make room for scroll bars.
    virtual void compute_intrinsic_widths(view&, element&) const = 0;
    virtual int layout_width(view&, element&, int width) const = 0;  // answers the content's height
    virtual int layout_height(view&, element&, int height) const = 0;
    virtual void items_built(view&, element&) const {}
    // Whether the places and sizes of the items are all that a width pass leaves behind, so that they can be put back.
    virtual bool keeps_results() const { return false; }

    // A size that the content has by itself, where the style leaves one open. Along the other axis, the width counts.
    virtual bool get_natural_size(view&, element&, bool /*horizontal*/, int&) const { return false; }
    // Attributes that nobody else turns into styles, as shapes have them.
    virtual void attribute_changed(view&, element&, int /*attribute*/) const {}
    // Whose box shows the element, and is painted anew when it changes.
    virtual element& painted_with(view&, element& e) const { return e; }
    // The picture that the content is, if it is one.
    virtual gool::image* get_picture(const element&) const { return nullptr; }
    // Whether the content shows the image, which has just arrived or failed.
    virtual bool image_changed(view&, element&, const gool::image_ref&) const { return false; }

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

    // What lies under a point in the element's coordinates: of the positioned elements, the floats, then the items.
    virtual element* find_element_at(view&, element&, gool::point, int mode) const;
    // In one of the items, whose places are those of the container's content.
    virtual element* find_in_item(view&, element& container, element& item, gool::point, int mode) const;
    // What the item may touch.
    virtual gool::rect get_item_paint_box(view&, element& container, element& item) const;
    // Of the first or the last line, measured from the top of the content box; false without text.
    virtual bool get_baseline(view&, element&, text_line, int& baseline) const;
    // Puts what fits of the content on the page, and answers how many items that were; layout/pagination.h.
    virtual int paginate_content(view&, element&, struct page_break&) const;
    virtual void draw_content(view&, element&, gool::graphics&, gool::point origin) const;
    // Those among the items that are neither floating nor positioned; measured from the content's origin.
    virtual void draw_items(view&, element&, gool::graphics&, gool::point origin) const;
    // Flows that have a place for each item leave "float" aside.
    virtual bool lets_items_float() const { return true; }
    // Whether items come in order of their tops, so that painting and hit tests may stop early.
    virtual bool is_ordered_by_y() const { return false; }

protected:
    ~layout_flow() = default;
};

// One function for each flow; layout_flow::of knows them all.
const layout_flow& null_flow_object();
const layout_flow& block_flow_object();
const layout_flow& text_flow_object();
const layout_flow& image_flow_object();
const layout_flow& svg_flow_object();
const layout_flow& svg_element_flow_object();
const layout_flow& vertical_flow_object();
const layout_flow& horizontal_flow_object();
const layout_flow& horizontal_wrap_flow_object();
const layout_flow& vertical_wrap_flow_object();
const layout_flow& flexible_columns_flow_object();
const layout_flow& waterfall_flow_object();
const layout_flow& columns_flow_object();
const layout_flow& grid_flow_object();
const layout_flow& css_grid_flow_object();
const layout_flow& stack_flow_object();
const layout_flow& table_flow_object(bool is_fixed);
const layout_flow& table_body_flow_object();
const layout_flow& table_row_flow_object();

namespace layout {

// Whether an element with another style lies above or below others, or holds others of what is positioned in it.
bool has_other_part_in_stack(const style&, const style&);
// Such an element is put in its place, with what is positioned in it, once all have their styles.
void note_restacking(element&);
// For a container with other children than before, but for those in front of the place.
void request_new_boxes(view&, element&, int from);
// Afterwards, for a child that has gone: its box goes with it.
void drop_box_of(element& container, node& child);
// What it is laid out with, also while that waits for new boxes; null where some have gone.
const tool::array<tool::handle<element>>& lasting_items(const element& container);

}  // namespace layout
}  // namespace html
