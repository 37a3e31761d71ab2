// The animated elements of a view, and the clock that they share.
#pragma once

#include "style/animation/animation.h"

#include <optional>

namespace html {

struct view_animations {
    // Milliseconds until something has to be drawn anew; −1 when nothing moves.
    int next_due_ms(int64_t now) const;

    // Forgets the elements whose animations are over.
    void sweep();

    tool::array<tool::handle<element>> animated;  // in the order they started; each once
    std::optional<int64_t> standing_clock;        // set by hand
    bool is_frame_requested = false;              // the platform calls when it wants one
    bool is_view_resized = false;                 // since the last step
    bool enabled = true;                          // for what follows from changes of style
};

}  // namespace html
