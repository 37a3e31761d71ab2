// Sizes of elements in pixels, as the flows need them; the flows never read CSS lengths themselves.
#pragma once

#include "layout/axis.h"

namespace html::layout {

// A length of an element's style in pixels; springs and what isn't set count 0.
int to_pixels(view&, const element&, const size_v&, axis, int base);

// The insets from the style into the layout record. Upper bounds of lengths come back as limits.
struct inset_limits {
    int margin[2], border[2], padding[2];  // of what lies outside the declared size; unset where there is none
};
// Percentages are parts of the container's width, also above and below.
void compute_insets(view&, element&, axis, int container_size, inset_limits* = nullptr);
// As the style has it, whatever others share of it.
int get_border_width(view&, const element&, int side);
int get_margin(view&, const element&, int side);  // without what its container makes of it
int inset_to_pixels(view&, const element&, const size_v&, axis, int container_size);
inline void compute_horizontal_insets(view& v, element& e, gool::size container) {
    compute_insets(v, e, axis::horizontal, container.width);
}
inline void compute_vertical_insets(view& v, element& e, gool::size container) {
    compute_insets(v, e, axis::vertical, container.height);
}

// Sums from the style; springs and percentages count 0. Outer extras have the margins, inner ones don't.
int get_horizontal_outer_extras(view&, element&);
int get_horizontal_inner_extras(view&, element&);
// Of the paddings inside of the declared size, what depends on the container; without a base, as the box has them now.
int get_horizontal_inner_shares(view&, const element&, int base = gool::unset_int);
int get_vertical_outer_extras(view&, element&);
int get_vertical_inner_extras(view&, element&);
int get_vertical_flex_weight(const element&);
int get_inner_vertical_flex_weight(const element&);

// What the content asks for by itself, measured when it isn't known yet. Paddings in per cent count once the
// container's width is known.
int get_min_content_width(view&, element&, int base = 0);
int get_max_content_width(view&, element&, int base = 0);
int get_min_content_height(view&, element&);
int get_max_content_height(view&, element&);
int get_content_height_at(view&, element&, int width);  // as if its box had this width

// What a container without a width of its own must offer for the whole margin box. Kept until the element changes.
struct width_range {
    int least, most;
};
width_range get_width_range(view&, element&);
// How much less than that the box needs, where its text decides; below one pixel.
float get_spare_width(view&, element&);

// A size that a behavior gives the element where its style leaves it open; unset when none does.
int get_behavior_size(view&, element&, axis);

// The height that a style gives, or that of the row which the box fills; unset while the content decides.
int find_definite_height(view&, const element&);

// Where proportions tie it to a height that is given, or limited; unset otherwise.
int get_greatest_width_by_ratio(view&, element&);
// Canvases and films: what they show is all that lies in their box.
bool is_picture_of_behavior(const element&);

// A table's attribute gives it a spring for a percentage. Where springs have no meaning, it is a percentage again.
bool is_table_with_share(const element&);
// "fit-content": as wide as the content where there is room for it.
bool fits_its_room(const size_v& width);
int get_declared_width(view&, element&);
int get_declared_height(view&, element&);
int get_min_used_width(view&, element&, int base);  // the smallest that the element may be given
int get_min_used_height(view&, element&, int base);
int get_outer_min_width(view&, element&);
int get_preferred_width(view&, element&, int base);  // unset when it has no preference
int get_preferred_height(view&, element&, int base);
int get_width_in_container(view&, element&);
int get_shrink_to_fit_width(view&, element&, int base, int taken = 0);
// By its minimum and maximum.
int clamp_to_limits(view&, element&, axis, int size, int base);
// Percentages of a container without a height of its own (0) follow the content.
int get_used_height(view&, element&, gool::size container);
int get_used_max_height(view&, element&, gool::size container);  // unset when nothing limits it
int get_percentage_base_width(view&, element&);
int get_percentage_base_height(view&, element&);

// Places a child across its container: margins, borders, paddings and its width share the room.
// Without a given width (unset) the container's holds.
void compute_child_width(view&, element& container, element& child, int given_width, gool::size container_size);

// The content box without what lies inside the declared size: where children go.
gool::size get_client_size(const element&);
// Lines that layout has made around loose text have no sizes of their own: the block around them, or the given one.
const element& get_sized_block(const element&);
// The height that percentages of the content refer to while the element is measured: the one that its style fixes, or
// 0.
int get_fixed_height(view&, const element&);
// An inline element that has a box because of its position. Where it holds blocks it takes lines of its own, as they
// do.
bool is_inline_around_blocks(const element&);
// Whether its style, or the boxes around it, give an element its height, and not its content: percentages of heights in
// it then have something to refer to.
bool has_definite_height(const element&);
// The size that percentages of an element refer to: its container's, or the view's.
gool::size get_container_size(view&, const element&);
// Whether nothing that happens inside can change the element's own box, so that a new layout begins there.
bool is_layout_boundary(const element&);
// The box inside the scroll bars.
gool::rect get_client_box(view&, element&);
// view/scrolling/scroll_context.cpp
void update_scrollbars(view&, element&);
int get_horizontal_bar_height(view&, element&);  // that the content needs at its present width
int get_lasting_bar_width(view&, element&);      // of one that stands there whatever the content

}  // namespace html::layout
