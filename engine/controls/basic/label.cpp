/*
 * Passes the mouse on from a text to the control it belongs to. For each event the target is
 * looked up anew, then hover, active, focus and the click go to it instead of the label. Whatever
 * is pressed inside a control within the label is left to that control.
 */
#include "controls/basic/label.h"

#include "dom/writers.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

namespace {

bool is_control(const element& e) {
    constexpr int label = 38;
    const int role = e.role();
    return role && role != ctl::no_role && role != label;
}

// The one that it names, or else the first that it holds. In that of a text, the program may have words and a field.
tool::handle<element> find_target(const element& e, const element* pressed) {
    const tool::ustring& wanted = e.get_attribute(attr::for_);
    // A name that finds nothing gives no target; the search among the contents isn't tried then.
    if (!wanted.is_empty()) return e.find_nearest_by_id(wanted, true);
    return find_meant(pressed && is_quoted(e) ? *pressed : e, e, is_control);
}

// What is pressed there isn't the text.
bool is_in_control(const element* pressed, const element& e) {
    while (pressed && pressed != &e && !is_control(*pressed)) pressed = event_parent(*pressed);
    // The walk ends at the label itself only if no control was on the way. A null start counts as
    // in a control, so the label keeps out of it.
    return pressed != &e;
}

void click(view& v, element& target) {
    method_call call;
    call.id = 0;
    // The target gets method 0 first. Only one that doesn't answer it is focused instead.
    if (!target.call_behavior_method(v, call)) v.set_focus(&target, focus_cause::mouse);
}

}  // namespace

bool label::handle_mouse(view& v, element& e, event_mouse& m) {
    // On the way down there is no target, so the label acts only after the elements inside it had
    // their turn.
    const tool::handle<element> target = m.is_sinking() ? nullptr : find_target(e, m.target.get());
    if (!target) return false;
    switch (m.code_word) {
        case mouse_code::enter: target->set_state(&v, element_state::hover); return false;
        case mouse_code::leave:
            target->clear_state(&v, element_state::hover);
            target->clear_state(&v, element_state::active);
            return false;
        case mouse_code::down:
            if (!(m.buttons & main_button) || is_in_control(m.target.get(), e)) return false;
            target->set_state(&v, element_state::active);
            v.set_focus(target.get(), focus_cause::mouse);
            v.focus().was_redirected = true;  // it stays there
            return true;
        case mouse_code::up:
            if (!(m.buttons & main_button) || !e.stored_state().has(element_state::pressed)) return false;
            // This comes before the next test, so that a release over an inner control doesn't
            // leave the target looking pressed.
            target->clear_state(&v, element_state::active);
            if (is_in_control(m.target.get(), e)) return false;
            if (!target->is_disabled()) click(v, *target);
            return true;
        default: return false;
    }
}

}  // namespace html::behavior
