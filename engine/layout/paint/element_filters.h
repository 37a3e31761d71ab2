// What an element is seen through: the filters of its style, and those that drawings describe.
#pragma once

#include "dom/element.h"
#include "graphics/drawing_interface.h"
#include "style/effects/filter_list.h"

namespace html {

// For a layer in which the element has this box; null when there is nothing to filter.
tool::handle<gool::filter_graph_builder> make_filter(view&, element&, gool::graphics&, const filter_list&,
                                                     const gool::rectf& box);
// The area that the filters of drawings may fill, around the same box.
gool::rectf get_filter_area(view&, element&, const filter_list&, const gool::rectf& box);

}  // namespace html
