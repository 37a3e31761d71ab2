// Where a window of the X server lies.
#pragma once

#include "graphics/geometry.h"
#include "platform/x11/connection.h"

#include <optional>

namespace x11 {

// The desktop has the last word. What it was asked for, what it has answered, and what it is to be asked again, is
// known here alone. Places are those of the client area, whatever frame lies around it.
class window_place {
public:
    window_place(const connection& c, bool is_chosen) : is_chosen(is_chosen), connection_(c) {}

    bool is_chosen;  // by somebody, who is to get it; else the desktop finds one

    // What was told before doesn't count any more.
    void ask(Window, const gool::rect&);
    // Once the desktop has changed the window's state: it gives back an old place then, on a busy machine long after it
    // was asked for another one.
    void keep(const gool::rect& wanted) { kept_ = wanted; }
    void forget_kept() { kept_.reset(); }
    std::optional<gool::rect> take_kept() { return std::exchange(kept_, {}); }

    void on_configure(const XConfigureEvent&);
    void on_reparent(Window parent);
    void on_frame_configure(Window frame);  // of any window
    // No event has told it, or a request was refused: the server is asked.
    void doubt_position() { knows_position_ = false; }
    void doubt() { knows_position_ = knows_size_ = false; }

    struct answer {
        std::optional<gool::point> position;
        std::optional<gool::size> size;
    };
    // What is new, once all events are read that tell it: of several places that come together, only the last holds.
    answer take_answer(Window);
    gool::point find_position(Window) const;

private:
    const connection& connection_;
    std::optional<gool::rect> kept_;
    std::optional<XConfigureEvent> told_;
    unsigned long serial_ = 0;  // of the last request
    bool knows_position_ = true, knows_size_ = true;
    Window frame_ = none;
};

}  // namespace x11
