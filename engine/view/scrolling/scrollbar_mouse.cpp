// What the mouse does to a scroll bar.
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/scrolling/scrollbar.h"
#include "view/view.h"

namespace html {

// Sends a request and leaves the bar's own position alone: the slider moves when somebody answers
// it with set_position and lay_out.
void scrollbar::notify(view& v, element& e, int code, int position) {
    constexpr int by_bar = 2;
    event_scroll request(&e, code, vertical_, position, by_bar, 0);
    v.send_event(request);
}

// The parts look different then.
void scrollbar::set_hot(view& v, element& e, part p, bool pressed) {
    // The mouse moves many times within one part, and that mustn't draw the bar again each time.
    if (hot_part_ == p && pressed_ == pressed) return;
    hot_part_ = p;
    pressed_ = pressed;
    v.refresh_element(e, box_);
}

// The slider and the bare track ask for nothing when they are pressed.
void scrollbar::press(view& v, element& e, part p) {
    switch (p) {
        case prev: return notify(v, e, scroll_code::step_minus);
        case next: return notify(v, e, scroll_code::step_plus);
        case prev_page: return notify(v, e, scroll_code::page_minus);
        case next_page: return notify(v, e, scroll_code::page_plus);
        default: return;
    }
}

// The slider's way is what the track leaves it; the content's, what doesn't fit.
void scrollbar::drag(view& v, element& e, int to) {
    const int length = vertical_ ? box_.height() : box_.width();
    const int64_t way = length - prev_length_ - next_length_ - slider_length_, rest = whole() - page_;
    // Either there would be nothing to divide by, or there is nowhere to scroll to.
    if (way <= 0 || rest <= 0) return;
    // In a bar of 200 with buttons of 17 and a slider of 17, the way is 149. Grabbed 8 pixels from
    // its start and dragged to 110, the slider has an offset of 85, which for a rest of 900 asks
    // for position 513.
    const int64_t offset = std::clamp<int64_t>(to - grabbed_at_ - prev_length_, 0, way);
    // The way begins at min_ - before_, so this can ask for a place outside the present range, in
    // content that is still to come.
    notify(v, e, scroll_code::position, int(min_ - before_ + (offset * rest + way / 2) / way));
}

bool scrollbar::handle_mouse(view& v, element& e, event_mouse& m) {
    const int code = m.code();
    const bool leaves = code == mouse_code::leave && !m.is_sinking();
    if (!leaves && !m.is_sinking()) return false;
    const bool is_inside = !leaves && m.target == &e && box_.contains(m.local);
    const part under = is_inside ? part_at(m.local) : base;
    if (is_overlay() && (leaves || code == mouse_code::move))
        v.mouse().overlay_bars.mouse_moved(e, *this, is_inside || pressed_);
    // What was pressed elsewhere is dragged across it, and dropped on it.
    const bool passes_by = code != mouse_code::down && code != mouse_code::wheel && m.buttons & main_button;
    // Once pressed, the bar keeps following the mouse outside of its box, so a drag may stray from
    // it.
    if ((!is_inside || passes_by) && !pressed_) {
        set_hot(v, e, base, false);
        return false;
    }
    m.cursor = gool::cursor::stock(0);
    const bool is_main = m.buttons == main_button;
    switch (code) {
        case mouse_code::move:
            if (!pressed_)
                set_hot(v, e, under, false);
            else if (hot_part_ == slider && is_main)
                drag(v, e, along(m.local));
            return true;
        case mouse_code::down:
            if (!is_main) return true;
            set_hot(v, e, under, true);
            v.set_capture(&e, true);
            // Has to be known before drag, which subtracts it to keep the slider under the same
            // point of the mouse.
            grabbed_at_ = along(m.local) - slider_start_;
            if (m.key_modifiers & key_modifier::shift && slider_length_) {
                // To where the mouse is, at once.
                hot_part_ = slider;
                // Puts the middle of the slider under the mouse.
                grabbed_at_ = slider_length_ / 2;
                drag(v, e, along(m.local));
            } else if (under == slider) {
                notify(v, e, scroll_code::slider_pressed, position());
            } else {
                press(v, e, under);
            }
            return true;
        case mouse_code::tick:
            // Holding the button repeats the press while the mouse is still on the same part.
            // Paging stops by itself when the slider has come under the mouse.
            if (pressed_ && is_inside && under == hot_part_) press(v, e, under);
            return true;
        case mouse_code::up:
            // Has to come before set_hot, which forgets what was pressed.
            if (pressed_ && hot_part_ == slider) notify(v, e, scroll_code::slider_released, position());
            set_hot(v, e, under, false);
            return true;
        case mouse_code::refresh: return true;
        // The wheel, for one, isn't used up by the bar.
        default: return false;
    }
}

}  // namespace html
