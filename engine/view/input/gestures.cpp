#include "view/input/gestures.h"

#include "dom/document.h"
#include "foundation/dispatch.h"
#include "view/input/mouse.h"
#include "view/input/timers.h"
#include "view/view.h"

#include <cmath>

namespace html {

bool gesture_input::take(gesture_sample sample, int device) {
    const tool::handle<document> page = view_.root();
    if (!page || page->view() != &view_) return false;
    const tool::handle<view> keep(&view_);
    constexpr int until_hold_ms = 100;
    constexpr float trembling = 2;  // dips that still count as a rest
    switch (sample.code) {
        case gesture_code::start:
            is_active_ = true;
            panned_.reset();
            count_ = 0;
            view_.start_timer(until_hold_ms, input_timer::gesture_hold);
            break;
        case gesture_code::end:
            is_active_ = false;
            axes_ = 0;
            break;
        case gesture_code::pan:
            steps_[count_++ % steps_.size()] = {sample.time_ms, sample.pan};
            if (std::hypot(sample.pan.x, sample.pan.y) > trembling) view_.stop_timer(input_timer::gesture_hold);
            break;
        case gesture_code::swipe:
            view_.stop_timer(input_timer::gesture_hold);
            if (sample.velocity == gool::pointf()) {
                if (!count_) return false;
                sample.velocity = find_velocity();
            }
            count_ = 0;
            break;
        default: break;
    }
    view_update_guard guard(view_);
    event_gesture e(sample, device, view_.mouse().position());
    e.target = view_.mouse().find_gesture_target();
    const bool is_handled = e.target && view_.dispatch_event(e);
    if (sample.code != gesture_code::start) return is_handled;
    axes_ = e.axes;
    return axes_;
}

void gesture_input::hold() {
    gesture_sample press;
    press.code = gesture_code::press;
    press.time_ms = int(tool::async::clock_ms());
    take(press, by_timer);
}

gool::point gesture_input::panned_position(element& e, gool::point now, gool::point by) {
    if (panned_.get() != &e) panned_ = &e, panned_to_ = now;
    return panned_to_ = panned_to_ - by;
}

// That of the latest pans, each of which counts twice as much as the one before it.
gool::pointf gesture_input::find_velocity() const {
    constexpr float frame_ms = 16, per_second = 1400;  // a little more than the fingers had
    const size_t known = std::min(count_, steps_.size());
    auto step_at = [&](size_t back) { return steps_[(count_ - 1 - back) % steps_.size()]; };
    float weight = 1, weights = 0;
    gool::pointf sum;
    for (size_t i = 0; i < known; ++i, weight /= 2) {
        const step now = step_at(i);
        const float ms = i + 1 < known ? std::max(frame_ms, float(now.time_ms - step_at(i + 1).time_ms)) : frame_ms;
        weights += weight;
        sum = {sum.x + weight * now.by.x / ms, sum.y + weight * now.by.y / ms};
    }
    return {sum.x / weights * per_second, sum.y / weights * per_second};
}

}  // namespace html
