// Puts one child into the room that its flow has for it along one axis.
#pragma once

#include "layout/spring_distribution.h"
#include "layout/used_sizes.h"

namespace html::layout {

// A child's margins, borders, paddings and content, after they have shared the room.
struct box_fit {
    int content = 0;
    int before = 0, after = 0;  // insets on both sides of the content
    int left_over = 0;          // may be negative
};

enum class margins { included, left_out };

// Writes the insets into the child's record; its content is left to the caller. With `fill`, springs that add up to
// less than one unit take only that share.
box_fit spread_box(view&, element& child, axis, int room, const flex_item& content, int percentage_base, bool fill,
                   margins = margins::included);

// A stretch of the container along one axis, in its content coordinates.
struct slot {
    int start = 0, size = 0;
    int given = 0;  // the width of the child, where that is no matter of the slot
};
// Lay the child out in a slot and place it there. Alignments are the codes of the style; 0 and unset mean the start.
void fit_child_horizontally(view&, element& child, slot, int alignment, margins = margins::included);
void stretch_child_horizontally(view&, element& child, slot, int alignment);
void fit_child_vertically(view&, element& child, slot, int alignment, int row_baseline = gool::unset_int,
                          margins = margins::included);

// Lays the root element out in its view. It fills the view where its style gives no size; what is wider or higher than
// the root element overflows it.
void fit_page(view&, element& page, gool::size);

// Whether content that scrolls down is sure to need its bar, which isn't there yet.
bool is_much_longer_than_its_box(view&, element&, int width);

// Share a box's own size among its content and the insets inside its declared size; answer the content's part.
int distribute_inner_width(view&, element& box, int width);
int distribute_inner_height(view&, element& box, int height);

// Whether children may have a "flex" and stretch across the flow.
bool is_in_flex_mode(const element& container);

}  // namespace html::layout
