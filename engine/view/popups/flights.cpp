// Elements that take off from their page, and land in it again.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "platform/application.h"
#include "style/restyle_scope.h"
#include "view/in_page.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

namespace {

// The stored state changes first, so that the restyling which follows already finds the new one.
void set_popup_state(view& v, element& e, bool on) {
    e.set_stored_state(element_state::popup, on);
    restyle_scope::states_changed(v, e, element_state::popup);
}

}  // namespace

// An element that already flies keeps its popup and only gets a new flight; one that is open as an
// ordinary popup is closed first. Whether it needs a window is decided last, when its new box is
// known.
void view_popups::take_off(element& e, const flight& where) {
    const tool::handle<view> keep_view(&view_);
    const in_page flying(view_, &e);
    if (!flying) return;
    if (const popup* open = find(e); open && !open->flight) close(e);
    // Closing may have taken the element out of the page, so both are asked again.
    if (!flying || !e.parent()) return;
    tool::handle<popup> p = find(e);
    if (!p) {
        p = new popup(e, e.parent(), {window_kind::tool});
        // The element leaves a gap where it stood, so what is around it has to be laid out anew.
        if (!e.used_style(view_).is_hidden()) view_.request_full_relayout(*e.parent());
    }
    // Removed before it is pushed, so that it is never listed twice.
    shown_.remove_if([&](const tool::handle<popup>& one) { return one == p; });
    shown_.push(p);  // above the others
    p->flight = where;
    p->traits = where.traits;
    // window_moved() measures the next move from here.
    window_at_ = view_.application().position_on_screen(view_);
    // The place is read while the element still has its layout in the page. Alignment 0 makes
    // find_flight() take it as it is, not as an anchor.
    if (where.where == flight::attached_in_place) p->flight->at = e.position_in_view(view_), p->flight->alignment = 0;

    element_extras& extras = e.extras();
    if (!extras.placement) e.drop_layout(&view_);
    extras.placement = p;
    const gool::size size = where.size;
    // A size counts only with both sides above 0: 300 by 0 forces nothing. The same size again
    // costs no new layout.
    if (size.width > 0 && size.height > 0 && size != gool::size{extras.forced_width, extras.forced_height}) {
        extras.forced_width = size.width;
        extras.forced_height = size.height;
        e.drop_layout(&view_);
    }
    // needs_window() compares boxes, so the layout must be up to date. The flush may also end this
    // flight, hence the check after it.
    view_.flush_updates();
    if (find(e) != p) return;
    if (where.where == flight::in_page && !needs_window(*p))
        take_window(*p);
    else if (!e.stored_state().has(element_state::popup))
        give_window(*p);
}

// An ordinary popup isn't touched. What is open inside goes first, and as that may already have
// ended this flight, the popup is looked up again before it is taken back.
void view_popups::land(element& e) {
    const tool::handle<popup> p = find(e);
    if (!p || !p->flight) return;
    close_in(e);
    if (find(*p->root) == p) take_back(*p);
}

// Not where it lies within the window that its parent shows in, and nothing with a window lies above it.
bool view_popups::needs_window(const popup& p) const {
    const gool::rect box = p.root->get_border_box(view_, origin::view);
    const element* top = p.root->parent();
    while (top && !top->is_shown_as_popup()) top = top->layout_parent();
    const gool::rect around =
        top ? const_cast<element*>(top)->get_border_box(view_, origin::view) : view_.window().area();
    // Any part that sticks out is enough: a box from 700 to 900 in a window 800 wide needs its
    // own.
    if (box.intersect(around) != box) return true;
    return std::any_of(shown_.begin(), shown_.end(), [&](const tool::handle<popup>& other) {
        return other != &p && other->window && other->root != top &&
               other->root->get_border_box(view_, origin::view).overlaps(box);
    });
}

// The state is set before the window opens and taken back if that fails, since take_off() and
// take_window() read it as the sign of a window.
bool view_popups::give_window(popup& p) {
    set_popup_state(view_, *p.root, true);
    if (view_.window().open_popup_window(p)) return true;
    set_popup_state(view_, *p.root, false);
    return false;
}

void view_popups::take_window(popup& p) {
    if (!p.root->stored_state().has(element_state::popup)) return;
    // The popup forgets its window before closing it, so whatever the closing calls finds none
    // here.
    if (p.window) std::exchange(p.window, nullptr)->close();
    set_popup_state(view_, *p.root, false);
    view_.refresh_element(*p.root);
}

}  // namespace html
