/*
 * Sorts items by whether they take up room, stand in line or are painted there, on one shared test
 * of visibility.
 */
#include "layout/flow_members.h"

#include "dom/element.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"

namespace html::layout {

static bool has_place(const element& item) {
    return item.has_box() && !item.used_style().is_hidden_or_collapsed() && !item.is_shown_as_popup();
}

bool takes_room(view& v, element& item) {
    item.ensure_layout(v);
    return has_place(item) && !item.is_out_of_flow(v);
}

bool takes_part_in_flow(view& v, element& item) { return takes_room(v, item) && !item.float_side(v); }

// Doesn't bring the layout up to date, unlike the two above.
bool is_shown_in_flow(view& v, element& item) { return has_place(item) && !is_stacked(v, item) && !item.float_side(v); }

}  // namespace html::layout
