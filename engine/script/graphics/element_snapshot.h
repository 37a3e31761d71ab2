// Pictures of elements, and the pictures that elements show.
#pragma once

#include "graphics/bitmap.h"

namespace html {
class element;
class view;
}  // namespace html

namespace qjs {

// A picture, and its size as those count who draw it: a canvas may have more pixels.
struct shown_picture {
    tool::handle<gool::image> image;
    gool::sizef size;
    bool goes_on = false;  // a canvas or a film: a moment later, it shows something else

    // Both areas may be given from any corner.
    void draw(gool::graphics&, gool::rectf to, gool::rectf part, int opacity) const;
};

// What its canvas holds, or the frame of its film; else what an <img> shows, else its background.
shown_picture picture_of(html::element&);
shown_picture picture_of(gool::image*);

// Whether scripts get another picture. It counts as soon as a stranger has asked.
bool has_room_for_picture(int64_t width, int64_t height);

// In pixels, with its border.
gool::size shown_size(html::view&, html::element&);

// The element alone as it would look at this size, then scaled. The page stays as it is. Throws om::type_error while
// the page is painted.
tool::handle<gool::bitmap> take_snapshot(html::view&, html::element&, gool::size, float scale, gool::color background);

}  // namespace qjs
