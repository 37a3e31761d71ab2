// What lies under and over an element's content: a colour, and images in layers.
#pragma once

#include "dom/element.h"

namespace html {

// Both place the element's content box at the origin.
void paint_background(view&, element&, gool::graphics&, gool::point origin);
void paint_foreground(view&, element&, gool::graphics&, gool::point origin);
// The root element's background fills the whole view, and so does that of its body where only the body has one.
bool is_background_of_view(view&, element&);

enum class image_place { background, foreground };
// The first one there, as it is shown; null when there is none.
tool::handle<gool::image> get_shown_image(view&, element&, image_place);
// One image of a style, into one of the element's boxes.
void paint_image_layer(view&, element&, gool::graphics&, const image_layer&, int index, image_place,
                       const gool::rect& box);

}  // namespace html
