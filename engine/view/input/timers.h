// The view's own timers that input starts, by the numbers that tell them apart.
#pragma once

namespace html {

struct input_timer {
    enum : int { mouse_idle = 12, first_tick = 13, next_tick = 14, gesture_hold = 15, clicks = 16, overlay_bars = 17 };
};

}  // namespace html
