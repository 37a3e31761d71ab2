// What layout found out about an element: its box, its extents, and the links to what it contains.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

#include <memory>

namespace html {

class floats_ctx;
class kept_results;
class list_marker;
class out_of_flow_list;
class scroll_ctx;
class text_flow;

// Positions are those of the content box, in the content coordinates of whoever lays the element out. The outer
// insets lie outside the declared size, the inner ones inside it; a side's border or padding is in one of them.
class layout_record : public tool::resource_x<layout_record> {
public:
    // Every element refers to this one until it is laid out.
    static const tool::handle<layout_record>& none();

    layout_record();
    ~layout_record() override;
    std::string_view class_name() const override { return "html.layout_data"; }

    void reset();
    void drop_text();
    void drop_intrinsic_sizes();
    bool is_valid() const;
    bool has_intrinsic_widths() const { return gool::is_set(min_content_width) && gool::is_set(max_content_width); }
    bool has_intrinsic_heights() const { return gool::is_set(min_content_height) && gool::is_set(max_content_height); }
    gool::insets outer_insets() const { return border_widths + padding; }
    gool::insets inner_insets() const { return inner_border_widths + inner_padding; }
    // In the container's coordinates.
    gool::rect border_box() const { return gool::rect::at({x, y}, {width, height}).inflated(outer_insets()); }
    gool::rect margin_box() const { return border_box().inflated(margins); }
    gool::insets scrollbar_room() const;  // taken from the content by its bars

    int width = 0, height = 0;
    int x = 0, y = 0;
    gool::point content_offset;  // by alignment and scrolling
    gool::rect content_extent;   // the children's margin boxes together

    int min_content_width = gool::unset_int, max_content_width = gool::unset_int;
    float spare_width = 0;                     // by which the greatest width has been rounded up
    int min_content_height = gool::unset_int;  // at the last width
    int max_content_height = gool::unset_int;
    int baseline = gool::unset_int;
    int laid_out_width = 0, laid_out_height = 0;    // of the last passes
    int confirmed_width = 0, confirmed_height = 0;  // last told to the view

    gool::insets border_widths, inner_border_widths, padding, inner_padding, margins;
    gool::rect foreground_image_box;

    // The layout children in order: elements, and anonymous blocks around runs of text.
    tool::array<tool::handle<element>> items;
    tool::handle<const style> items_placed_with;  // the style that the last pass has read
    int item_index = -1;                          // among the items of its container
    int baseline_offset = gool::unset_int;

    // What its container has placed it by, and need not do again while that is the same.
    struct placement {
        gool::size room = {-1, -1};
        int start = 0;  // of the room: tables share borders that the cells decide
        int space_before = 0;
        const element* after = nullptr;  // its neighbour then; only compared
    } placed;
    // What it asks of its container's width; unset after changes.
    int outer_min_width = gool::unset_int, outer_max_width = gool::unset_int;
    int height_aside = gool::unset_int;  // of a line whose text nobody has looked at yet; layout/text/text_block.h

    bool needs_distribution = false;
    bool live = false;           // belongs to the element's current flow
    bool holds_hanging = false;  // something in it may reach out of its own container; stays, as that is asked again
    bool may_reach_out = false;  // the same, or a negative margin has moved something out of it
    bool paint_box_known = false, reach_known = false;
    bool items_overlap = false;  // known with the overhang
    short first_page = 0, last_page = 0;

    std::unique_ptr<floats_ctx> floats;             // layout/floats.h
    std::unique_ptr<kept_results> kept;             // layout/width_pass.h
    std::unique_ptr<out_of_flow_list> out_of_flow;  // layout/out_of_flow_list.h
    std::unique_ptr<scroll_ctx> scroll;             // view/scrolling/scroll_context.h
    std::unique_ptr<text_flow> text;                // layout/text/text_block.h
    tool::handle<tool::resource> flow_state;        // what the flow itself remembers: columns, tracks, a picture
    tool::handle<gool::image> layer_cache;
    std::unique_ptr<list_marker> marker;

    unsigned last_pass = 0;    // in which the width pass ran; layout/width_pass.cpp
    unsigned last_insets = 0;  // the inner ones of that pass, as one number
    // Painting: everything that the element and what overflows it may touch, in its own coordinates.
    gool::rect paint_box;
    gool::rect reach;  // of its border box and those that hang out of it; layout/box_reach.h
    int overhang = -1;  // how far the items reach beyond their boxes; −1 until it is asked for
    int overflow = 0;   // how far the flow inside reaches out of the border box; known with the paint box
    void forget_paint_box() { paint_box_known = reach_known = false, overhang = -1; }
};

}  // namespace html
