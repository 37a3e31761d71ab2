// What lies under and over an element's content: a colour, and images in layers.
#pragma once

#include "dom/element.h"
#include "style/computed_style.h"

#include <functional>

namespace html {

// Both place the element's content box at the origin. What ends at the letters of a text needs them painted: by
// default those in the element.
void paint_background(view&, element&, gool::graphics&, gool::point origin,
                      const std::function<void()>& paint_letters = {});
void paint_foreground(view&, element&, gool::graphics&, gool::point origin);
// The root element's background fills the whole view, and so does that of its body where only the body has one.
bool is_background_of_view(view&, element&);

enum class image_place { background, foreground, mask };
// The first one there, as it is shown; null when there is none.
tool::handle<gool::image> get_shown_image(view&, element&, image_place);
// One of several, with what the lists of its style say about it.
image_layer get_layer(const image_layers&, int index);
// One image of a style, into one of the element's boxes.
void paint_image_layer(view&, element&, gool::graphics&, const image_layer&, int index, image_place,
                       const gool::rect& box);

}  // namespace html
