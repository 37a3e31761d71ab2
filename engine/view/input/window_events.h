// What the window of a view reports, in the view's own words.
#pragma once

#include "graphics/geometry.h"

#include <optional>

namespace wing {
struct window_event;
}

namespace html {

class view;

// Its size, its focus, and all input. Whether it was for the view: the window's owner closes it, paints it and follows
// its state. Popups have windows that begin elsewhere in the view.
bool on_window_event(view&, wing::window_event&, gool::point window_in_view = {});
// By the numbers of frame_area. False for what belongs to no frame.
bool answer_hit_test(wing::window_event&, std::optional<int> area);

}  // namespace html
