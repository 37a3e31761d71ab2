// Who is told that the mouse comes and goes.
#include "view/events/event_way.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

// "mouseleave" and "mouseenter" go to those between the two elements and what holds both; "mouseout" and "mouseover" to
// everybody above them, too.
void mouse_input::change_hover(element* next, const event_mouse& cause) {
    const tool::handle<element> from = hover_.lock(), to = next;
    if (from == to && (!to || to->stored_state().has(element_state::hover))) return;
    hover_ = to;
    const tool::handle<element> common = common_event_parent(from.get(), to.get());
    auto tell = [&](const tool::handle<element>& whom, int near, int far) {
        event_mouse crossing(cause);
        crossing.target = whom;
        event_way way(view_, whom.get());
        auto pass = [&](int code, const element* stop) {
            crossing.code_word = unsigned(code);
            way.sink(crossing, stop);
            way.bubble(crossing, stop);
        };
        pass(near, common.get());
        if (from != to) pass(far, nullptr);
    };
    if (from) tell(from, mouse_code::leave, mouse_code::out);
    if (to && hover_ == to) tell(to, mouse_code::enter, mouse_code::over);
}

// Its popups have windows of their own. The one that the mouse enters tells of it in a moment.
void mouse_input::leave_window() {
    auto leave = [this] { take(mouse_code::leave, 0, event::last_modifiers, position_); };
    if (view_.popups().shown().is_empty()) return leave();
    may_have_left_ = true;
    view_.post([this, leave] {
        if (may_have_left_) leave();
    });
}

void mouse_input::move_hover(element* to) {
    change_hover(to, event_mouse(nullptr, mouse_code::leave, position_, 0, modifiers_known_in(view_)));
}

// What holds the element is still below the mouse, and hears when that goes.
void mouse_input::element_leaving(element& e) {
    for (tool::weak_handle<element>* remembered : {&pressed_, &capture_, &modal_root_, &clicked_}) {
        const element* held = remembered->get();
        if (held && is_inside_in_view(*held, e)) remembered->reset();
    }
    element* hovered = hover();
    if (!hovered || !is_inside_in_view(*hovered, e)) return;
    hover_ = event_parent(e);
    constexpr uint64_t states = element_state::hover | element_state::active | element_state::pressed;
    for (element* at = hovered; at != hover(); at = event_parent(*at)) at->set_stored_state(states, false);
    view_.recheck_mouse();
}

}  // namespace html
