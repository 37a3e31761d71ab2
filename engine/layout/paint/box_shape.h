// The outlines of an element's boxes, as backgrounds, borders and clips follow them.
#pragma once

#include "dom/element.h"
#include "graphics/path.h"
#include "layout/layout_record.h"

namespace html {

// In the element's own coordinates, where its content begins at 0, 0.
inline gool::rect content_area(const element& e) { return {0, 0, e.layout().width, e.layout().height}; }
inline gool::rect border_box(const element& e) { return content_area(e).inflated(e.layout().outer_insets()); }
inline gool::insets all_borders(const element& e) { return e.layout().border_widths + e.layout().inner_border_widths; }
inline gool::insets all_padding(const element& e) { return e.layout().padding + e.layout().inner_padding; }
// All that its view shows. The root element's background fills it, and what overflows the root element is seen there.
gool::rect get_view_area(view&, element&);
// By the codes of `clip`; the border box by default.
gool::rect clip_area(const element&, int clip_code);

// The radii of a box that lies inside another, or around it where the insets are negative.
gool::corner_radii inner_radii(const gool::corner_radii&, const gool::insets&);

// The corners of an element's box, as `clip` names it.
gool::corner_radii get_corners(view&, const element&, const gool::rect& box, int clip_code);

// Rounded by the element's radii, or in its border-shape. Null for a plain rectangle.
tool::handle<gool::path> box_shape(view&, element&, const gool::rect& box);
// The same for a box inside the border, as `clip` names it.
tool::handle<gool::path> inner_shape(view&, element&, const gool::rect& box, int clip_code);
tool::handle<gool::path> rounded_path(const gool::rectf&, const gool::corner_radii&);
// The ring between two rounded rectangles.
tool::handle<gool::path> ring_path(const gool::rectf& outer, const gool::corner_radii& outer_radii,
                                   const gool::rectf& inner, const gool::corner_radii& inner_radii);
// A side's part of a rounded border: up to the lines between the corners and the centres of the inner arcs.
void add_border_side(gool::path&, int side, const gool::rectf& outer, const gool::rectf& inner,
                     const gool::corner_radii& inner_radii);

}  // namespace html
