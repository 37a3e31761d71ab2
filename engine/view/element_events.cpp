// What an element itself does with an event, around offering it to its behaviors.
#include "foundation/dispatch.h"
#include "style/restyle_scope.h"
#include "view/events/delivery.h"
#include "view/input/element_defaults.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

namespace html {

namespace {

bool handle_behavior_event(view& v, element& e, event_behavior& what) {
    // An event may pass its target while sinking and again afterwards; only the second time
    // counts, so the steps below aren't done twice.
    bool is_target = what.target == &e && !what.is_sinking();
    // Who shows "empty" differently looks at the new content.
    if (is_target && what.code() == behavior_code::change) restyle_scope::states_changed(v, e, element_state::empty);
    // Such a popup closes without its behaviors being asked.
    if (is_target && what.code() == behavior_code::popup_close_request && e.stored_state().has(element_state::popup))
        return v.popups().close(e), true;
    bool is_handled = offer_to_behaviors(v, e, what);
    // Compares the whole word and not code(): once a flag such as handled is in it, no menu of the
    // style is offered.
    const bool asks_for_menu = what.code_word == behavior_code::context_menu;  // and nobody has one, or refuses it
    if (asks_for_menu && !is_handled) is_handled = what.has_menu_of_style = offer_menu_of_style(v, e, what);
    // Comes after the behaviors, which can still see the state, and happens whatever they have
    // answered.
    if (is_target && what.code() == behavior_code::popup_dismissed) e.clear_state(&v, element_state::owns_popup);
    if (is_handled || what.is_sinking() || what.code() != behavior_code::pressed_beside_popups) return is_handled;
    v.popups().close_in(*what.target);
    return true;
}

}  // namespace

// The group alone decides the cast, which nothing checks: an event has to be of the record type
// that its group stands for. Groups without a case go straight to the behaviors.
bool element::handle_event(html::view& v, event& e) {
    switch (e.group()) {
        case event_group::mouse: return handle_mouse(v, *this, static_cast<event_mouse&>(e));
        case event_group::key: return handle_key(v, *this, static_cast<event_key&>(e));
        case event_group::focus: return handle_focus(v, *this, static_cast<event_focus&>(e));
        case event_group::behavior: return handle_behavior_event(v, *this, static_cast<event_behavior&>(e));
        case event_group::scroll: return handle_scroll(v, *this, static_cast<event_scroll&>(e));
        case event_group::gesture: return handle_gesture(v, *this, static_cast<event_gesture&>(e));
        default: return offer_to_behaviors(v, *this, e);
    }
}

void element::notify_subtree(html::view& v, event_behavior& notice) {
    tool::handle<element> keep(this);
    notice.code_word &= ~unsigned(event::handled);  // by another branch
    // The source isn't told itself, but what lies below it is. Whoever handles the notice ends it
    // for its own branch alone; its siblings still hear it.
    if (notice.source() != this && handle_event(v, notice)) return;
    for (const tool::handle<element>& child : children_with_generated()) child->notify_subtree(v, notice);
}

// The timer's three numbers: the caller's, and two that tell it from the engine's own.
void element::set_timer(int milliseconds, int id, bool of_engine) {
    html::document* page = get_document();
    tool::async::dispatch* dispatch = page ? page->dispatch() : nullptr;
    if (!dispatch) return;
    // Zero or less stops the timer. Both calls pass the same numbers, so stopping the caller's
    // timer 1 doesn't name the engine's timer 1.
    if (milliseconds > 0)
        dispatch->start_timer(milliseconds, id, 0, of_engine, this);
    else
        dispatch->stop_timer(id, 0, of_engine, this);
}

}  // namespace html
