// Sizes of elements in pixels, as the flows need them; the flows never read CSS lengths themselves.
#pragma once

#include "layout/layout_record.h"

namespace html::layout {

// The insets from the style into the layout record. Upper bounds of lengths come back as limits.
struct inset_limits {
    int margin[2], outer_border[2], inner_border[2], outer_padding[2], inner_padding[2];
};
void compute_horizontal_insets(view&, element&, gool::size container, inset_limits* = nullptr);
void compute_vertical_insets(view&, element&, gool::size container, inset_limits* = nullptr);

// Sums from the style; springs count 0. Outer extras have the margins, inner ones don't.
int get_horizontal_outer_extras(view&, element&);
int get_horizontal_inner_extras(view&, element&);
int get_vertical_outer_extras(view&, element&);
int get_vertical_inner_extras(view&, element&);
int get_vertical_flex_weight(const element&);
int get_inner_vertical_flex_weight(const element&);

// Measured when they aren't known yet.
int get_min_content_width(view&, element&);
int get_max_content_width(view&, element&);
int get_min_content_height(view&, element&);
int get_max_content_height(view&, element&);

int get_declared_width(view&, element&);
int get_declared_height(view&, element&);
int get_min_used_width(view&, element&, int base);  // the smallest that the element may be given
int get_outer_min_width(view&, element&);
int get_preferred_width(view&, element&, int base);  // unset when it has no preference
int get_preferred_height(view&, element&, int base);
int get_width_in_container(view&, element&);
int get_shrink_to_fit_width(view&, element&, int base);
int get_used_height(view&, element&, gool::size container);
int get_used_max_height(view&, element&, gool::size container);
int get_percentage_base_width(view&, element&);
int get_percentage_base_height(view&, element&);

// Places a child across its container: margins, borders, paddings and its width share the room.
// Without a given width (unset) the container's holds.
void compute_child_width(view&, element& container, element& child, int given_width, gool::size container_size);

// The box inside the scroll bars.
gool::rect get_client_box(view&, element&);
void update_scrollbars(view&, element&);

}  // namespace html::layout
