// How many clicks in a row an element has got.
#include "foundation/dispatch.h"
#include "platform/system_services.h"
#include "view/input/mouse.h"
#include "view/input/timers.h"
#include "view/view.h"

namespace html {

namespace {

constexpr int largest_click = 5;  // dips between the presses, and from a press to its release

}  // namespace

// A press elsewhere, or of another button, ends the row before it begins its own. So does one on what a double click
// has brought to that place.
void mouse_input::count_press(element* e, unsigned buttons) {
    const unsigned time = std::exchange(time_, 0);
    const bool is_late = time && clicks_began_ && time - clicks_began_ > unsigned(platform::system().double_click_ms());
    const bool is_new = is_late || buttons != click_buttons_ || (clicks_ > 1 && clicked_.get() != e);
    const bool goes_on = clicks_ && !is_new && !has_moved(pressed_at_, position_, largest_click);
    if (!goes_on || clicks_ > 1) tell_clicks();
    if (!goes_on) clicks_ = 0, clicks_began_ = time;
    clicked_ = e;
    click_buttons_ = buttons;
    untold_ = ++clicks_;
    if (goes_on) return;
    is_click_time_over_ = false;
    click_time_ends_ = tool::async::clock_ms() + platform::system().double_click_ms();
    view_.start_timer(platform::system().double_click_ms(), input_timer::clicks);
}

// Behind the "click" of this release, which buttons post.
void mouse_input::count_release() {
    const bool is_last = is_click_time_over_ && !held_buttons_;
    if (clicks_ > 1 || is_last) {
        view_.post([this] {
            if (!held_buttons_) tell_clicks();
        });
    }
    if (is_last) clicks_ = 0;
}

// A program that was busy until now has yet to hear of the next press, which may have come in time.
bool mouse_input::may_have_missed_press() {
    constexpr int late_ms = 50, to_hear_of_it_ms = 20;
    const bool is_late = std::exchange(click_time_ends_, INT64_MAX) < tool::async::clock_ms() - late_ms;
    if (is_late) view_.start_timer(to_hear_of_it_ms, input_timer::clicks);
    return is_late;
}

void mouse_input::tell_clicks() {
    const int count = std::exchange(untold_, 0);
    const tool::handle<element> clicked = clicked_.lock();
    if (!clicked || has_moved(pressed_at_, released_at_, largest_click)) return;
    constexpr int codes[] = {0, mouse_code::single_click, mouse_code::double_click, mouse_code::triple_click};
    if (count < 1 || count >= int(std::size(codes))) return;
    view_update_guard guard(view_);
    event_mouse e(clicked, codes[count], pressed_at_, click_buttons_, event::last_modifiers);
    view_.dispatch_event(e);
}

}  // namespace html
