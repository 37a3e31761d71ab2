// The elements that a view remembers: who has the focus, who is under the mouse, who shows as a popup.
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
    parts_->popups.element_leaving(e);
    parts_->mouse.element_leaving(e);
    parts_->focus.element_leaving(e);
}

view_popups& view::popups() const { return parts_->popups; }

}  // namespace html
