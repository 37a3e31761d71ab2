// Moving and sizing windows whose frame their owner draws.
#pragma once

#include "platform/x11/connection.h"

#include "platform/wing/window.h"

namespace x11 {

class platform;
class window;

// The owner says what a point of the window is for. Captions go on to the window manager once the pointer moves, so
// that the page still hears of clicks; edges are dragged by ourselves, since only the owner knows what sizes it allows.
class frame_drag {
public:
    explicit frame_drag(platform& p) : platform_(p) {}

    // True when the event was for an edge, and the owner isn't to hear of it.
    bool on_motion(window&, const XIDeviceEvent&);
    bool on_button(window&, const XIDeviceEvent&);

private:
    wing::frame_area area_at(window&, const XIDeviceEvent&);
    void show_cursor(window&, wing::frame_area);
    void drag_to(window&, gool::point on_screen);

    platform& platform_;
    tool::weak_handle<window> dragged_;
    wing::frame_area area_ = wing::frame_area::client;
    gool::rect rectangle_;  // of the window, when it began
    gool::point start_;     // of the pointer, on the screen
    bool moves_ = false;    // a caption by ourselves, without a window manager
    wing::frame_area shown_ = wing::frame_area::client;
    tool::handle<wing::cursor> cursors_[4];  // for the edges, by their shape
};

}  // namespace x11
