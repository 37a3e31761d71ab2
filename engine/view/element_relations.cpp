// The elements that a view remembers: who has the focus, who is under the mouse, who owns a popup.
#include "dom/element_extras.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

element* view::focus_element() const { return parts_->focus.get(); }
element* view::hover_element() const { return parts_->hover.get(); }
element* view::capture_element() const { return parts_->capture.get(); }

void view::clear_current_in(element& parent) {
    tool::array<tool::handle<element>> current;
    for (element* child = parent.first_element(); child; child = child->next_element()) {
        if (child->has_state(element_state::current)) current.push(child);
    }
    for (const tool::handle<element>& child : current) child->clear_state(this, element_state::current);
}

void view::forget_element(element& e) {
    for (tool::weak_handle<element>* remembered : {&parts_->focus, &parts_->hover, &parts_->capture}) {
        if (*remembered == &e) remembered->reset();
    }
}

// Also what lies inside it.
void view::element_leaving(element& e, bool) {
    for (tool::weak_handle<element>* remembered : {&parts_->focus, &parts_->hover, &parts_->capture}) {
        element* held = remembered->get();
        if (held && held->is_descendant_of(e, true)) remembered->reset();
    }
}

// The nearest element that takes the focus gets it; the old one hears of it first.
void view::set_focus(element* wanted, int cause) {
    constexpr int lost = 0, gained = 1, by_key = 2;
    tool::handle<element> to(wanted), from(focus_element());
    while (to && !to->is_focusable(*this)) to = to->layout_parent();
    if (to == from) return;
    tool::handle<view> keep(this);
    parts_->focus = to;
    if (from) {
        from->clear_focus_state(*this);
        event_focus out(from, to, lost, cause);
        dispatch_event(out);
    }
    if (!to || focus_element() != to.get()) return;  // a handler has moved it on
    to->set_focus_state(*this, cause >= by_key);
    event_focus in(to, from, gained, cause);
    dispatch_event(in);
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

void view::close_popups() {
    const tool::array<shown_popup> shown(parts_->popups);
    for (int i = shown.size(); i-- > 0;) {
        tool::handle<element> e = shown[i].element.lock();
        if (e && e->get_attribute(attr::role) == u"tooltip") close_popup(*e);
    }
}

}  // namespace html
