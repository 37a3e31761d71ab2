// Pictures of elements, and the pictures that elements show.
#pragma once

#include "graphics/bitmap.h"

namespace html {
class element;
class view;
}  // namespace html

namespace qjs {

// What an <img> shows, else its background; null when there is none.
tool::handle<gool::image> element_picture(html::view&, html::element&);

// In pixels, with its border.
gool::size shown_size(html::view&, html::element&);

// The element alone as it would look at this size, then scaled. The page stays as it is. Throws om::type_error while
// the page is painted.
tool::handle<gool::bitmap> take_snapshot(html::view&, html::element&, gool::size, float scale, gool::color background);

}  // namespace qjs
