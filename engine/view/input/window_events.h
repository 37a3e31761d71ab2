// What the window of a view reports, in the view's own words.
#pragma once

namespace wing {
struct window_event;
}

namespace html {

class view;

// Its size, its focus, and all input. Whether it was for the view: the window's owner closes it, paints it and follows
// its state.
bool on_window_event(view&, wing::window_event&);

}  // namespace html
