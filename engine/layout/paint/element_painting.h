// Paints elements: their layers in order, and what they contain between them.
#pragma once

#include "dom/element.h"

#include <functional>

namespace html {

// What a container holds besides its flow: positioned descendants below and above, floats, and outlines over all.
// The function paints the rest, with the place of the content's own origin.
void paint_contained(view&, element& container, gool::graphics&, gool::point origin,
                     const std::function<void(gool::point)>& paint_flow);

// What the flow of the element draws, as far as it can be seen; its background and borders aren't part of it.
void paint_content(view&, element&, gool::graphics&, gool::point origin);

}  // namespace html
