// What follows when the states of an element change: who may refuse it, what has to be restyled, and who is told.
#include "dom/element_extras.h"
#include "dom/standstill.h"
#include "style/computed_style.h"
#include "style/restyle_scope.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

using es = element_state;

// The states that a change of these may change as well.
static uint64_t with_companions(uint64_t mask) {
    // A change of checked brings mixed along, and one of expanded brings collapsed, so the rules
    // for both are looked at again.
    for (uint64_t pair : {uint64_t(es::expanded | es::collapsed), uint64_t(es::checked | es::mixed)}) {
        if (mask & pair) mask |= pair;
    }
    return mask;
}

// Asks the behaviors of the element and then of those around it, and the first that says yes ends
// the matter: set_state and clear_state then report success without touching the bits. Only
// changes of current and checked are offered, and only in a document with a view.
bool element::is_state_taken(html::view* v, uint64_t mask, state_offer offer) {
    if (!v || !get_document() || !(mask & (es::current | es::checked))) return false;
    // The handle holds each element while its behaviors run.
    for (tool::handle<element> e = this; e; e = e->layout_parent()) {
        if (any_behavior(e->behaviors(), [&](ctl& c) { return (c.*offer)(*v, *e, *this, mask); })) return true;
    }
    return false;
}

bool element::set_state(html::view* v, uint64_t mask) {
    init_state_from_attributes();
    // One bit that is there already is enough to return: asking a checked element for checked and
    // focus together doesn't move the focus.
    if (state_.has_stored(mask)) return true;
    // The view knows which element has the focus, so it has to move it; a bit set here alone would
    // leave the view with the old one. What else is in the mask goes through this method once
    // more.
    if (v && get_document() && mask & es::focus) {
        // Holds the element while the focus moves, as it is still needed afterwards.
        const tool::handle<element> keep(this);
        v->set_focus(this, focus_cause::code);
        mask &= ~uint64_t(es::focus);
        return !mask || set_state(v, mask);
    }
    return is_state_taken(v, mask, &ctl::on_state_changing) || apply_state(v, mask);
}

bool element::clear_state(html::view* v, uint64_t mask) {
    init_state_from_attributes();
    // A focus that another element has is left there.
    if (v && mask & es::focus && v->focus_element() == this) v->set_focus(nullptr, focus_cause::code);
    return is_state_taken(v, mask, &ctl::on_state_clearing) || drop_state(v, mask);
}

// Callers rely on this: one bit that is set already leaves all of them as they are.
bool element::apply_state(html::view* v, uint64_t mask) {
    init_state_from_attributes();
    if (state_.has_stored(mask)) return true;
    const bool is_shown = v && get_document();
    // Has to happen before the bit is set, or this element would lose it along with the others.
    if (element* above = is_shown && mask & es::current ? parent() : nullptr) v->clear_current_in(*above);
    state_.set_bits(mask);
    standstill::element_changed();
    // Without a view or a document, nobody is told and nothing is restyled.
    if (!is_shown) return true;
    if (mask & es::current) {
        event_behavior changed(this, this, behavior_code::current_state_change);
        v->send_event(changed);
    }
    state_changed(*v, mask, true);
    return true;
}

bool element::drop_state(html::view* v, uint64_t mask) {
    init_state_from_attributes();
    if (!v || !get_document()) {
        state_.clear_bits(mask);
        standstill::element_changed();
        return true;
    }
    // As long as one of its popups is open, the element goes on owning it.
    if (mask & es::owns_popup && v->popups().has_any_of(*this)) mask &= ~uint64_t(es::owns_popup);
    if (!state_.has_stored(mask)) return true;
    // With popup alone in the mask, closing is all that is done here. Other states in it are still
    // cleared below.
    if (mask & es::popup && state_.has(es::popup)) {
        v->popups().close(*this);
        if (mask == es::popup) return true;
    }
    state_.clear_bits(mask);
    standstill::element_changed();
    state_changed(*v, mask, false);
    return true;
}

void element::state_changed(html::view& v, uint64_t mask, bool on) {
    restyle_scope::states_changed(v, *this, with_companions(mask));
    // Opening or closing changes the room that the content needs, so new styles alone wouldn't do.
    if (mask & (es::expanded | es::collapsed)) v.request_full_relayout(*this);
    if (mask & es::disabled) pass_on_state(v, behavior_code::disabled_state_change, es::disabled, on);
    if (mask & es::read_only) pass_on_state(v, behavior_code::readonly_state_change, es::read_only, on);
}

// Disabled and read-only hold for everything inside.
void element::pass_on_state(html::view& v, int event_code, uint64_t state, bool on) {
    event_behavior changed(this, this, event_code);
    changed.data = on;
    v.send_event(changed);
    // Goes through a copy, as whoever gets the event may add or remove children. Only the event
    // and the restyling go down: the bits of the elements inside stay as they are.
    for (const tool::handle<node>& child : tool::array<tool::handle<node>>(children())) {
        element* e = child->as_element();
        if (!e) continue;
        restyle_scope::states_changed(v, *e, state);
        e->pass_on_state(v, event_code, state, on);
    }
}

bool element::set_focus_state(html::view& v, bool by_tab) {
    uint64_t mask = es::focus | (by_tab ? es::tab_focus : 0);
    // The bits are set even without a document. The false that follows says only that there was
    // nothing to restyle.
    state_.set_bits(mask);
    if (!get_document()) return false;
    restyle_scope::states_changed(v, *this, mask);
    return true;
}

bool element::clear_focus_state(html::view& v) {
    // Here nothing is touched without a document, unlike in set_focus_state.
    if (!get_document()) return false;
    constexpr uint64_t mask = es::active | es::focus | es::tab_focus;
    // A press ends together with the focus. Only those bits that were set are restyled for.
    uint64_t cleared = state_.all() & mask;
    state_.clear_bits(mask);
    restyle_scope::states_changed(v, *this, cleared);
    return true;
}

bool element::wants_focus() const {
    return any_behavior(behaviors(), [&](ctl& c) { return c.is_focusable(const_cast<element&>(*this)); });
}

bool element::is_focusable(html::view& v) const {
    // These refuse before anything below can agree: a disabled element isn't focusable even with a
    // tab index. What can be scrolled takes the focus without any behavior asking for it.
    if (state_.has(es::no_tab_stop) || !is_visible_up_to(v) || is_disabled()) return false;
    // A negative index only keeps it out of the order of the tab key.
    return gool::is_set(tab_index()) || wants_focus() || used_style().is_scrollable_x() ||
           used_style().is_scrollable_y();
}

}  // namespace html
