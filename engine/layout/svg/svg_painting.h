// Drawings as they are painted and hit: shapes and groups, and boxes of HTML that stand among them.
#pragma once

#include "dom/element.h"
#include "graphics/drawing_interface.h"

#include <functional>

namespace html {

// What a shape or a group is painted with, made anew after a change.
struct svg_element_data final : tool::resource_x<svg_element_data> {
    tool::handle<const style> made_with;
    int changes = -1;  // those of the root that it has seen

    tool::handle<gool::path> outline;  // null for groups
    tool::handle<element> copy;        // of what a USE element shows, see svg_copies.h
    gool::affine_t matrix;
    gool::rectf copy_clip;  // what shows of a copy, where not all of it does
    tool::handle<gool::brush> fill, stroke;
    float stroke_width = 1, miter_limit = 4;
    gool::line_join line_join = gool::line_join::miter;
    gool::line_cap line_cap = gool::line_cap::butt;
    tool::array<float> dash_array;
    float dash_offset = 0;
};

namespace svg {

// Brought up to date.
svg_element_data& data_of(view&, element&, element& root);
void each_drawn_child(view&, element& container, const std::function<void(element&)>&);
void paint_children(view&, element& container, gool::graphics&);
// Where an element of a drawing is seen, in device pixels of the outermost drawing's content. False for all others.
bool find_seen_box(view&, element&, element*& drawing, gool::rectf& box);
// Measured in the container's plane; null when nothing is hit.
element* find_element_at(view&, element& container, gool::pointf, int mode);

}  // namespace svg

}  // namespace html
