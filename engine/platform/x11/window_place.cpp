#include "platform/x11/window_place.h"

namespace x11 {

void window_place::ask(Window w, const gool::rect& place) {
    XWindowChanges wanted{.x = place.left, .y = place.top, .width = place.width(), .height = place.height()};
    serial_ = NextRequest(connection_.display);
    told_.reset();
    knows_position_ = knows_size_ = true;
    x().XConfigureWindow(connection_.display, w, CWX | CWY | CWWidth | CWHeight, &wanted);
}

void window_place::on_configure(const XConfigureEvent& e) {
    if (e.serial < serial_) return;
    told_ = e;
    // Inside a frame, the place counts from the frame's corner, unless the window manager has written the event.
    knows_position_ = !frame_ || e.send_event;
}

void window_place::on_reparent(Window parent) {
    frame_ = parent != connection_.root ? parent : none;
    if (frame_) x().XSelectInput(connection_.display, frame_, StructureNotifyMask);
}

// Window managers are to tell its window of it. That of Weston doesn't.
void window_place::on_frame_configure(Window frame) {
    if (frame == frame_ && !(told_ && told_->send_event)) doubt_position();
}

window_place::answer window_place::take_answer(Window w) {
    answer now;
    if (const auto told = std::exchange(told_, {})) {
        if (knows_position_) now.position = {told->x, told->y};
        now.size = {told->width, told->height};
    }
    if (!std::exchange(knows_position_, true)) now.position = find_position(w);
    XWindowAttributes its{};
    if (!std::exchange(knows_size_, true) && x().XGetWindowAttributes(connection_.display, w, &its))
        now.size = {its.width, its.height};
    return now;
}

gool::point window_place::find_position(Window w) const {
    gool::point place;
    Window child;
    x().XTranslateCoordinates(connection_.display, w, connection_.root, 0, 0, &place.x, &place.y, &child);
    return place;
}

}  // namespace x11
