// What is dragged over a view, and what somebody drags out of it.
#pragma once

#include "graphics/bitmap.h"
#include "view/events/event_records.h"

#include <functional>

namespace html {

// What may become of dragged data: bits. Whoever takes it chooses one.
struct drag_effect {
    enum : int { none = 0, copy = 1, move = 2, either = copy | move };
};

// What a window needs for a drag that begins in it.
struct drag_request {
    tool::handle<clipboard::data> data;
    int effects = drag_effect::either;   // what the source allows; then what was done
    tool::handle<gool::bitmap> picture;  // follows the mouse
    gool::point hot_spot;                // where in the picture the mouse is
};

// A part of its view's mouse. An element takes what is dragged over it when it handles "dragaccept".
class drag_and_drop {
public:
    explicit drag_and_drop(view& v) : view_(v) {}

    // ---- What the window reports, in pixels of the view. They answer whether somebody takes the data, and what the
    // effect is to be.
    bool on_drag_over(int& effect, clipboard::data&, gool::point);
    bool on_drop(int& effect, clipboard::data&, gool::point);
    void on_drag_leave();

    // ---- Dragging out of the view, with a picture of the element or another one. Returns when the user has let go.
    // False when nothing came of it.
    bool start(element&, clipboard::data&, int& effects);
    bool start(gool::image&, clipboard::data&, int& effects, gool::point hot_spot);
    // The part around the mouse that is painted. The rest of it may be a million pixels high.
    gool::rect shown_of(const gool::rect& dragged) const;
    bool is_dragging() const { return is_dragging_; }
    // Set by windows that can do it: returns when the user has let go, with what was done as the effects.
    std::function<bool(drag_request&)> run_in_window;

private:
    bool take(int code, int& effect, clipboard::data&, gool::point);
    tool::handle<element> find_acceptor(const event_exchange& cause);
    void change_target(element* next, const event_exchange& cause);
    bool run(drag_request&, element& source, int& effects);

    view& view_;
    tool::weak_handle<element> target_;
    bool is_dragging_ = false;
    // Where the running drag began, if that was in a page of this thread, and what may become of the data.
    static thread_local tool::weak_handle<element> source_;
    static thread_local int offered_;
};

}  // namespace html
