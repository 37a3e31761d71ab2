// The elements that a view remembers: who has the focus, who is under the mouse, who owns a popup.
#include "dom/element_extras.h"
#include "view/events/event_way.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

void view::clear_current_in(element& parent) {
    tool::array<tool::handle<element>> current;
    for (element* child = parent.first_element(); child; child = child->next_element()) {
        if (child->has_state(element_state::current)) current.push(child);
    }
    for (const tool::handle<element>& child : current) child->clear_state(this, element_state::current);
}

void view::forget_element(element& e) { element_leaving(e, false); }

// Also what lies inside it.
void view::element_leaving(element& e, bool) {
    parts_->mouse.element_leaving(e);
    parts_->focus.element_leaving(e);
}

// ---- Popups

element* view::get_popup_owner(const element& e) const {
    return e.extras_if_any() ? e.extras_if_any()->popup_owner.get() : nullptr;
}

bool view::has_popup_of(const element& e) const {
    for (const shown_popup& popup : parts_->popups) {
        if (popup.element.get() && get_popup_owner(*popup.element.get()) == &e) return true;
    }
    return false;
}

gool::point view::popup_position(const element& e) const {
    for (const shown_popup& popup : parts_->popups) {
        if (popup.element == &e) return popup.position;
    }
    return {};
}

void view::close_popup(element& e) {
    tool::handle<element> keep(&e), owner(get_popup_owner(e));
    parts_->popups.remove_if([&](const shown_popup& popup) { return popup.element == &e; });
    e.set_stored_state(element_state::popup, false);
    if (e.extras_if_any()) e.extras().popup_owner.reset();
    if (element* above = e.layout_parent()) request_full_relayout(*above);
    if (!owner) return;
    event_behavior dismissed(&e, owner, behavior_code::popup_dismissed);
    send_event(dismissed);
}

// The latest first, which the others may have opened.
void view::close_popups_in(element& e) {
    const tool::handle<element> keep(&e);
    const tool::array<shown_popup> shown(parts_->popups);
    for (int i = shown.size(); i-- > 0;) {
        const tool::handle<element> popup = shown[i].element.lock();
        if (popup && popup != &e && popup->stored_state().has(element_state::popup) && is_inside_in_view(*popup, e))
            close_popup(*popup);
    }
}

void view::close_popups_outside(const element& e) {
    const tool::array<shown_popup> shown(parts_->popups);
    for (int i = shown.size(); i-- > 0;) {
        const tool::handle<element> popup = shown[i].element.lock();
        if (popup && popup->stored_state().has(element_state::popup) && !is_inside_in_view(e, *popup))
            close_popup(*popup);
    }
}

// In the window that was pressed, all popups opened from there close, unless somebody knows better.
void view::close_popups_beside(element& pressed) {
    if (parts_->popups.is_empty()) return;
    tool::handle<element> top(&pressed);
    while (!top->is_shown_as_popup() && top->layout_parent()) top = top->layout_parent();
    event_behavior notice(top, top, behavior_code::pressed_beside_popups);
    send_event(notice);
}

void view::close_popups() {
    const tool::array<shown_popup> shown(parts_->popups);
    for (int i = shown.size(); i-- > 0;) {
        tool::handle<element> e = shown[i].element.lock();
        if (e && e->get_attribute(attr::role) == u"tooltip") close_popup(*e);
    }
}

}  // namespace html
