// The FILTER elements of drawings, which anything may be seen through.
#pragma once

#include "dom/element.h"
#include "graphics/filter_graph_builder.h"
#include "layout/svg/svg_masks.h"

namespace html::svg {

// Adds its steps to those of a layer in which something with that box is drawn.
void add_filter(view&, element& filter, gool::filter_graph_builder&, const gool::rectf& box, const element& shown);
// Where it may leave something.
gool::rectf get_filter_region(view&, element& filter, const gool::rectf& box, const element& shown);

}  // namespace html::svg
