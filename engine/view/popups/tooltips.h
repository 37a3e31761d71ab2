// What an element says about itself while the mouse rests over it.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"

namespace html {

// A part of the mouse input of a view.
class tooltips {
public:
    explicit tooltips(view& v) : view_(v) {}

    void mouse_rests(gool::point);
    void mouse_moved(gool::point);    // away from the element, it goes
    void mouse_pressed(gool::point);  // it goes, too, and doesn't come again before the mouse has left the element
    void mouse_left();

private:
    view& view_;
    tool::weak_handle<element> owner_;
};

}  // namespace html
