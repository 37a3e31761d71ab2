// The mouse in one view: who lies under it, who is pressed, who holds it.
#pragma once

#include "view/drag_and_drop.h"
#include "view/popups/tooltips.h"
#include "view/scrolling/overlay_bars.h"

#include <optional>

namespace html {

// With it, fractions of a notch wait until they make a whole one. For all views of the process; hosts may turn it off.
inline bool wheel_turns_by_notches = true;

// A part of its view. Elements are remembered weakly: whoever is gone counts as nobody.
class mouse_input {
public:
    explicit mouse_input(view& v) : overlay_bars(v), tooltips(v), drags(v), view_(v) {}

    // What the window or the host reports, by its mouse_code. For the wheel, the buttons are its deltas.
    bool take(int kind, unsigned buttons, unsigned modifiers, gool::point);
    // When the next press has happened, in milliseconds, if somebody knows: it may have waited for a busy program.
    void note_time(unsigned ms) { time_ = ms; }
    bool on_timer(int id);  // of the view; whether it goes on

    element* hover() const { return hover_.get(); }
    gool::point position() const { return position_; }
    gool::point pressed_at() const { return pressed_at_; }
    bool is_inside() const { return is_inside_; }
    bool is_pressed() const { return held_buttons_; }
    element* pressed() const { return pressed_.get(); }  // by the main button, as long as it is held
    int press_count() const { return clicks_; }          // in a row, on one place

    // Until a button is released, the element gets what lies outside of it, too. With strict, it gets everything
    // itself.
    void set_capture(element*, bool strict = false);
    element* capture() const { return capture_.get(); }
    // Keeps the mouse, and all other input, to one element of the page and what lies in it.
    void set_modal_root(element*);
    element* modal_root() const { return modal_root_.get(); }

    // The page has changed below the mouse. Unless it is forced, only when the mouse hasn't just moved.
    void refresh(bool forced);
    void follow();        // where the window knows the pointer to be by now
    void leave_window();  // maybe for another one of the same view
    void window_moved() { has_window_moved_ = true; }
    // The page won't hear of the release, as it waits for a question: the buttons count as released outside of it.
    void let_go();
    void move_hover(element*);  // as when what it hovers over disappears
    // Whoever goes on with the keys is done with clicking: they come after the event of a double click.
    void end_clicks() {
        if (!held_buttons_) clicks_ = 0, tell_clicks();
    }

    // As that for the mouse at its place; without a capture, the element that it hovers over.
    tool::handle<element> find_gesture_target();

    html::overlay_bars overlay_bars;
    html::tooltips tooltips;
    drag_and_drop drags;

    void element_leaving(element&);  // with all that it holds

private:
    struct aim {
        tool::handle<element> target;
        bool is_strict = false;  // nobody is hovered over meanwhile
    };
    aim find_target();
    void forget_held(unsigned buttons);
    void end_scrolling();
    bool process(int kind, unsigned buttons, unsigned modifiers);
    bool deliver(event_mouse&, element* to);
    bool deliver_move(event_mouse&);
    bool deliver_press(event_mouse&, element* to);
    bool deliver_release(event_mouse&);
    bool deliver_wheel(event_mouse&);
    bool is_on_frame(const event_mouse&);
    bool has_moved(gool::point from, gool::point to, int dips) const;  // by that, or more

    void change_hover(element* to, const event_mouse&);  // hover.cpp
    // clicks.cpp: the second and the third are told at once, the first when there was time for another
    void count_press(element*, unsigned buttons);
    void count_release();
    void tell_clicks();
    bool may_have_missed_press();

    view& view_;
    gool::point position_, pressed_at_, released_at_;
    bool is_inside_ = false, may_have_left_ = false, has_window_moved_ = false;
    unsigned held_buttons_ = 0;
    int last_kind_ = 0;
    tool::weak_handle<element> hover_, pressed_, capture_, modal_root_;
    bool is_strict_ = false;
    tool::weak_handle<element> dragged_;  // as the last event said
    int drag_mode_ = 0;
    bool may_drag_ = false;  // since the press, nobody was asked yet
    gool::point wheel_rest_;

    int clicks_ = 0, untold_ = 0;  // in a row; which of them nobody has heard of
    unsigned time_ = 0, clicks_began_ = 0;
    bool is_click_time_over_ = false;
    int64_t click_time_ends_ = 0;  // by the clock
    unsigned click_buttons_ = 0;
    tool::weak_handle<element> clicked_;
};

}  // namespace html
