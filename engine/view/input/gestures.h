// What fingers do on a touchpad or a touch screen.
#pragma once

#include "view/events/event_records.h"

#include <array>
#include <cmath>

namespace html {

// A part of its view. A gesture goes to the element under the mouse, as that stands still meanwhile.
class gesture_input {
public:
    explicit gesture_input(view& v) : view_(v) {}

    enum device : int { by_timer = 0, from_window = 5 };
    // For a start: whether an element is going to scroll with it.
    bool take(gesture_sample, int device);
    void hold();  // the fingers have rested since the start

    // Where the content would stand by now if it had no ends, for the element that follows the fingers.
    gool::point panned_position(element&, gool::point now, gool::point by);

    bool is_active() const { return is_active_; }
    bool is_scrolling() const { return axes_; }
    bool is_scrolling(gool::pointf by) const { return axes_ & (std::abs(by.x) > std::abs(by.y) ? 1 : 2); }

private:
    struct step {
        int time_ms;
        gool::pointf by;
    };
    gool::pointf find_velocity() const;

    view& view_;
    bool is_active_ = false;
    int axes_ = 0;  // that scroll with the gesture
    tool::weak_handle<element> panned_;
    gool::point panned_to_;
    std::array<step, 16> steps_;  // the latest pans, in a ring
    size_t count_ = 0;            // of all since the start
};

}  // namespace html
