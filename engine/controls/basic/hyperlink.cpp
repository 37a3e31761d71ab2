/*
 * Mouse, keys, an access key or a method call end in the same place: one posted hyperlink_click
 * event, whose handlers do the rest. Mouse and keys work in two halves. The press checks that the
 * link leads somewhere, and the release follows it only while the stored pressed state is set. A
 * text editor around the link takes this away, so that a click there can place the caret.
 */
#include "controls/basic/hyperlink.h"

#include "controls/basic/buttons.h"
#include "controls/shared/keys.h"
#include "dom/document.h"
#include "view/events/event_way.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// In a text that somebody writes, a link is a part of it.
bool is_written_in(const element& e) {
    if (!e.stored_state().has(element_state::content_editable)) return false;
    element* above = e.parent();
    // It holds "above" by reference, so each round of the loop asks the behaviors of the ancestor
    // reached by then. The loop tests the view first, because this needs one.
    auto is_editor = [&](ctl& c) { return c.accepts_text_input(*above->view(), *above); };
    while (above && above->view() && !any_behavior(above->behaviors(), is_editor)) above = above->parent();
    return above;
}

// An anchor without an address is a place, and leads nowhere.
bool leads_somewhere(const element& e) { return !e.get_attribute(attr::href).is_empty() && !is_written_in(e); }

void follow(view& v, element& e, int reason) {
    event_behavior click(&e, &e, behavior_code::hyperlink_click, reason);
    // Only the mouse gives a position; for keys and access keys the event keeps its default one.
    if (reason == by_mouse) click.in_view = v.mouse().position();
    v.post_event(click);
}

// Whoever has the mouse for itself hears of it wherever it is.
bool is_over(view& v, const element& e, const event_mouse& m) {
    // Pending changes come first, or the search for the element under the mouse would use an
    // outdated layout.
    v.flush_updates();
    document* const page = v.root();
    const element* hit = page ? page->element_at_point(v, page->view_to_local(v, m.in_view)) : nullptr;
    return hit && is_inside_in_view(*hit, e);
}

// While the mouse is held, nobody else keeps these.
void show_pressed(view& v, element& e, bool on) {
    for (uint64_t state : {element_state::hover, element_state::active})
        on ? e.set_state(&v, state) : e.clear_state(&v, state);
}

}  // namespace

bool hyperlink_ctl::is_focusable(element& e) { return leads_somewhere(e); }

bool hyperlink_ctl::get_value(view&, element& e, tool::value& value) {
    value = tool::value::make_utf8(e.get_url_attribute(attr::href));
    return true;
}

bool hyperlink_ctl::set_value(view& v, element& e, const tool::value& value) {
    if (value.is_defined())
        e.set_attribute(attr::href, value.to_string(), &v, writer::anybody);
    else
        e.remove_attribute(attr::href, &v);
    return true;
}

bool hyperlink_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    // The button is tested before the kind of event, so a move without the main button held does
    // nothing here either.
    if (!(m.buttons & main_button) || !leads_somewhere(e)) return false;
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            v.set_capture(&e);
            return true;
        case mouse_code::move:
            // With the capture, moves arrive from outside the link too: it looks pressed only
            // while the mouse is over it, and looks so again when the mouse comes back.
            if (v.capture_element() == &e) show_pressed(v, e, is_over(v, e, m));
            return false;
        case mouse_code::up:
            if (!e.stored_state().has(element_state::pressed) || !is_over(v, e, m)) return false;
            follow(v, e, by_mouse);
            return true;
        default: return false;
    }
}

bool hyperlink_ctl::handle_key(view& v, element& e, event_key& k) {
    if (k.target != &e) return false;
    if (k.code_word == event_key::down) {
        const bool presses = k.key_code == key::space || k.key_code == key::enter || k.key_code == key::keypad_enter;
        if (!presses || has_modifiers(k) || !leads_somewhere(e)) return false;
        held_key_ = k.key_code;
        e.set_state(&v, element_state::active);
        e.set_stored_state(element_state::pressed, true);
        return true;
    }
    if (k.code_word != event_key::up) return false;
    // The key is forgotten at the first release, whatever key that is, so one press gives one
    // click at most. Enter down, then Enter up follows the link; a release without its press here
    // finds 0 and does nothing.
    const int held = std::exchange(held_key_, 0);
    if (!held || held != k.key_code || !e.stored_state().has(element_state::pressed)) return false;
    e.clear_state(&v, element_state::active);
    e.set_stored_state(element_state::pressed, false);
    follow(v, e, by_keyboard);
    return true;
}

bool hyperlink_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    if (what.code_word != behavior_code::access_key || what.target != &e) return false;
    follow(v, e, by_code);
    return true;
}

bool hyperlink_ctl::on_method_call(view& v, element& e, method_call& call) {
    constexpr int click = 0;
    if (call.id != click) return false;
    // Method 0 is also what a label calls on its target. It counts as a mouse click, so the event
    // carries the current mouse position.
    follow(v, e, by_mouse);
    return true;
}

}  // namespace html::behavior
