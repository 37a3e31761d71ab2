// The pictures of the mouse pointer: those of the user's theme, and our own where a theme has none.
#pragma once

#include "graphics/cursor.h"
#include "platform/wing/window.h"

namespace xwing {

// What the pointer looks like in one window. Views tell it with each event.
class window_cursor {
public:
    void show(wing::window&, const gool::cursor*, const gool::resolution_provider&);  // null for the arrow

private:
    tool::handle<const gool::cursor> shown_;
};

}  // namespace xwing
