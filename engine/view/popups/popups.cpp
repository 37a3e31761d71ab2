/*
 * Opens and closes the popups of one view and keeps the list of those that show, the latest last.
 * show() enters an element in the list, restyles it and gets it a window or leaves the painting to
 * the view; take_back() undoes this, and close() adds the events, the hover and the focus around
 * it. Handlers may run in between and change the list, so loops that close several work on a copy,
 * and find() is asked again whether the same popup object is still there. Groups close through
 * close_if() at once, or through close_soon() by posted work.
 */
#include "view/popups/popups.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "platform/wing/wing.h"
#include "style/restyle_scope.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/in_page.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/stranger_limits.h"
#include "view/view.h"

namespace html {

// An element has at most one popup here, as show() reuses the one that is open. Callers compare
// the answer with the object they hold to notice that it was closed and opened anew.
popup* view_popups::find(const element& root) const {
    for (const tool::handle<popup>& p : shown_) {
        if (p->root == &root) return p.get();
    }
    return nullptr;
}

element* view_popups::owner_of(const element& root) const {
    const popup* p = find(root);
    return p ? p->owner.get() : nullptr;
}

bool view_popups::has_any_of(const element& owner) const {
    return std::any_of(shown_.begin(), shown_.end(),
                       [&](const tool::handle<popup>& p) { return p->owner.get() == &owner; });
}

// ---- Opening

namespace {

bool shows_in_page(view& v, element& e) { return e.parent() && !e.used_style(v).is_hidden(); }
bool lies_in_sight(view& v, const element& e) { return e.parent() && e.parent()->is_visible_up_to(v); }

// Beside a window that nobody sees, nothing opens. But a place on the screen may be that of its icon in the panel, and
// the menu there has others.
bool is_place_seen(view& v, const element* owner, const popup_params& params) {
    // Placements made by at_point() have all upper bits set: at_point(7) is 0xFFFF0007, and
    // shifted right by 16 that is -1. The named placements are small numbers and give 0.
    const bool is_given = params.placement >> 16 == -1;
    while (owner && !owner->is_shown_as_popup()) owner = owner->parent();
    // After the loop, owner is the popup around the opener, or null. So a submenu of a menu that
    // already shows may open though the window is out of sight.
    return !v.window().is_out_of_sight() || is_given || owner;
}

// Pages in frames may have views of their own. What opens beside an element there belongs to the frame.
element* find_owner(const view& v, element* e) {
    while (e && e->view() && e->view() != &v) e = e->view()->frame();
    return e;
}

}  // namespace

bool view_popups::show(element& e, element* beside, popup_params params) {
    // Flushing updates and closing other popups run handlers, and the view has to outlive them.
    const tool::handle<view> keep_view(&view_);
    element* const owner = find_owner(view_, beside);
    if (beside && !owner) return false;
    if (owner != beside) params.beside = beside;
    const in_page root(view_, &e), opener(view_, owner);
    // Nor for an element that lies in it, by whatever way.
    auto may_show = [&] { return root && (!owner || (opener && opener->can_hold(e))); };
    if (!is_place_seen(view_, owner, params) || !may_show() || !may_use_window(view_)) return false;
    if (e.written_by.is_built_in && is_strangers_doing()) return false;  // it pastes, and people haven't asked for it
    // Only the params change. The owner is fixed when the popup is made, so showing it again
    // beside another element places it anew but keeps the first owner.
    if (popup* open = find(e)) {
        open->params = params;
        view_.flush_updates();
        return true;
    }
    // A tooltip leaves open menus alone. Any other popup first closes those that don't contain its
    // owner: opened from an item of menu A, it closes an unrelated menu B and keeps A.
    if (owner && params.kind != window_kind::element_popup) {
        close_outside(*owner);
        if (find(e)) return true;  // by a handler
        if (!may_show()) return false;
    }

    const tool::handle<popup> p = new popup(e, owner, params);
    // Remembered before anything changes, so that close() can give the focus back.
    p->focus_before = view_.focus().chosen();
    p->was_in_sight = lies_in_sight(view_, e);
    // Asked while the element still has the style of its place in the page. Its parent is laid out
    // anew because the element no longer takes up room there.
    if (shows_in_page(view_, e)) view_.request_full_relayout(*e.parent());
    // It must be in the list before the updates are flushed, for find() has to know it by then;
    // the check after the flush relies on that as well.
    shown_.push(p);
    e.extras().popup_owner = owner;
    e.drop_layout(&view_);
    e.set_stored_state(element_state::content_non_editable, true);
    e.set_state(&view_, element_state::popup);
    // Rules may speak of what lies in the owner.
    e.reset_subtree_style();
    view_.request_restyle(e);
    view_.flush_updates();
    if (find(e) != p) return false;  // a handler has closed it
    p->is_in_frame = shows_in_frame(view_, *p);
    // When no window can be had, everything done so far is undone. No event has gone out yet and
    // the owner hasn't got its state, so take_back() alone is enough.
    if (!p->is_in_frame && !view_.window().open_popup_window(*p)) {
        take_back(*p);
        return false;
    }
    start_entrance(*p);
    if (opener) opener->set_state(&view_, element_state::owns_popup);
    // Posted and not sent, so its handlers don't run inside show().
    view_.post_event(event_behavior(owner, &e, behavior_code::popup_ready));
    view_.recheck_mouse();
    return true;
}

// ---- Closing

// The element is again what it is in its page.
void view_popups::take_back(popup& p) {
    // The list may hold the last handle, and the popup is still needed after it has been removed
    // there.
    const tool::handle<popup> keep(&p);
    element& e = *p.root;
    view_.refresh_element(e);
    // From here on find() no longer knows the popup, so a close() that comes in during the steps
    // below returns at once.
    shown_.remove_if([&](const tool::handle<popup>& one) { return one == &p; });
    // The member is null before the window closes, so nothing that runs meanwhile can close it a
    // second time.
    if (p.window) std::exchange(p.window, nullptr)->close();
    p.notify(view_, popup::closed);
    element_extras& extras = e.extras();
    extras.popup_owner.reset();
    extras.placement = nullptr;
    // The forced size is reset only for a popup that flies; for others it is left as it is.
    if (p.flight) extras.forced_width = extras.forced_height = gool::unset_int;
    e.set_stored_state(element_state::popup, false);
    restyle_scope::states_changed(view_, e, element_state::popup);
    e.drop_layout(&view_);
    // An element that has left its document has no page to be styled or laid out in.
    if (!e.is_connected()) return;
    view_.request_restyle(e);
    if (shows_in_page(view_, e)) view_.request_full_relayout(*e.parent());
}

void view_popups::close(element& e) {
    const tool::handle<view> keep_view(&view_);
    const tool::handle<element> keep(&e);
    const tool::handle<popup> p = find(e);
    if (!p) return;
    // Inner popups go first, while the element they were opened from still shows.
    close_in(e);
    // The owner is weak and may be gone; then the popup's own element stands in as the source of
    // both events.
    const tool::handle<element> owner = p->owner.lock(), from = owner ? owner : keep;
    event_behavior dismissing(from, keep, behavior_code::popup_dismissing);
    view_.send_event(dismissing);
    // A handler may have closed the popup, or closed it and opened another for the same element.
    // In both cases the rest isn't ours to do.
    if (find(e) != p) return;

    // The hover moves to the owner while the popup still stands. That can run handlers too, hence
    // the same check once more.
    if (const element* hovered = view_.hover_element(); hovered && is_inside_in_view(*hovered, e))
        view_.mouse().move_hover(owner.get());
    if (find(e) != p) return;
    // Asked before take_back(), since afterwards the element isn't a popup any more and may not
    // show at all.
    const bool has_focus = view_.focus_element() && is_inside_in_view(*view_.focus_element(), e);
    take_back(*p);
    if (owner) owner->clear_state(&view_, element_state::owns_popup);
    if (has_focus) {
        const in_page before(view_, p->focus_before.lock().get());
        // The focus returns to where it was if that is still in the page and visible, otherwise to
        // the owner. With the owner gone, too, nothing has it.
        element* const to = before && before->is_visible_up_to(view_) ? before.get() : owner.get();
        // The keyboard stays where it is: a command may have opened another window.
        view_.set_focus(to, focus_cause::code, !p->flight);
    }
    event_behavior dismissed(from, keep, behavior_code::popup_dismissed);
    view_.send_event(dismissed);
    // The document drops the popup only if no handler of the last event has opened it again.
    if (document* page = find(e) ? nullptr : e.get_document()) page->drop_popup(view_, e);
    view_.recheck_mouse();
}

// Closes just the windows. The popups stay in the list and no event is sent, so close() still has
// its full work to do later.
void view_popups::conceal(element& e) {
    bool any = false;
    for (const tool::handle<popup>& p : tool::array(shown_)) {
        if (!p->window || !is_inside_in_view(*p->root, e)) continue;
        p->window->close();
        any = true;
    }
    if (any) wing::paint_uncovered();
}

// Each may have opened those that come after it.
template <class Test>
void view_popups::close_if(Test&& test) {
    // Closing changes the list, so the loop goes over a copy, and each popup is looked up again
    // because an earlier step may have closed it. A flying one is passed over; it ends by landing.
    const tool::array<tool::handle<popup>> all(shown_);
    for (int i = all.size(); i-- > 0;) {
        if (find(*all[i]->root) == all[i] && !all[i]->flight && test(*all[i])) close(*all[i]->root);
    }
}

void view_popups::close_in(element& e) {
    const tool::handle<element> keep(&e);
    // Popups opened inside a frame are in the list of the view of that frame, so each such view is
    // asked for itself.
    for (const tool::handle<view>& inner : view_.framed_views()) {
        if (inner->root() && is_inside_in_view(*inner->frame(), e)) inner->popups().close_in(*inner->root());
    }
    close_if([&](const popup& p) { return p.root != &e && is_inside_in_view(*p.root, e); });
}

// A menu that people have opened at the mouse, or a script at a place.
bool view_popups::is_at_point(const element& root) const {
    const popup* p = find(root);
    // Such a popup doesn't depend on where its owner lies. Tooltips are left out, though they open
    // at the pointer as well.
    return p && p->params.kind != window_kind::element_popup &&
           (p->params.placement == popup_placement::at_pointer || p->params.placement >> 16 == -1);
}

void view_popups::close_beside_owners(element& e) {
    const tool::handle<element> keep(&e);
    for (const tool::handle<view>& inner : view_.framed_views()) {
        if (inner->root() && is_inside_in_view(*inner->frame(), e)) inner->popups().close_beside_owners(*inner->root());
    }
    close_if([&](const popup& p) {
        const element* at = p.root.get();
        while (at && at != &e && !is_at_point(*at)) at = event_parent(*at);
        return at == &e && p.root != &e;
    });
}

void view_popups::close_outside(const element& e) {
    const tool::handle<const element> keep(&e);
    // The test asks whether e lies in the popup, so with nested menus all those around e stay.
    close_if([&](const popup& p) { return !is_inside_in_view(e, *p.root); });
}

void view_popups::close_tooltips() {
    close_if([](const popup& p) { return p.params.kind == window_kind::element_popup; });
}

template <class Test>
void view_popups::close_soon(Test&& test) {
    for (const tool::handle<popup>& p : tool::array(shown_)) {
        // The test is made now and not repeated. When the posted call runs, it only checks that
        // the same popup still shows.
        if (p->flight || !test(*p)) continue;
        view_.post([this, p] {
            if (find(*p->root) == p) close(*p->root);
        });
    }
}

void view_popups::close_covered() {
    // A popup that is painted in its frame is covered along with it, so only those that can reach
    // out of it are asked.
    close_soon([&](const popup& p) { return !p.is_in_frame && is_covered(view_, p); });
}

void view_popups::close_hidden() {
    // One that was opened from a part of the page that was hidden even then has lost nothing and
    // stays.
    close_soon([&](const popup& p) { return p.was_in_sight && !lies_in_sight(view_, *p.root); });
}

// Closes at most one popup for each call and answers whether it did. Tooltips and flying popups
// are skipped, so they neither use up the key nor keep it from the menu below.
bool view_popups::close_above(const element* button) {
    for (int i = shown_.size(); i-- > 0;) {
        const tool::handle<popup> p = shown_[i];
        if (p->flight || p->params.kind == window_kind::element_popup) continue;
        if (button && is_inside_in_view(*button, *p->root)) return false;
        close(*p->root);
        return true;
    }
    return false;
}

// In the window that was pressed, all popups opened from there close, unless somebody knows better.
void view_popups::close_beside(element& pressed) {
    // A press on the frame element itself spares the popups of its page; those of all other frames
    // close here.
    for (const tool::handle<view>& inner : view_.framed_views()) {
        if (inner->root() && inner->frame() != &pressed) inner->popups().close_in(*inner->root());
    }
    if (shown_.is_empty()) return;
    tool::handle<element> top(&pressed);
    auto is_popup = [&](const element& e) {
        const popup* p = e.is_shown_as_popup() ? find(e) : nullptr;
        return p && !p->flight;
    };
    while (!is_popup(*top) && top->layout_parent()) top = top->layout_parent();
    // For the view's own popups only a notice goes out, to the popup that was pressed in or,
    // without one, to the outermost box.
    event_behavior notice(top, top, behavior_code::pressed_beside_popups);
    view_.send_event(notice);
}

void view_popups::clear() {
    // The list is emptied before the windows close, so find() already answers null to whatever
    // that sets off.
    for (const tool::handle<popup>& p : std::exchange(shown_, {})) {
        if (p->window) std::exchange(p->window, nullptr)->close();
        p->root->extras().placement = nullptr;  // each would keep the other
    }
}

// Its page hears of it when the element is gone.
void view_popups::element_leaving(element& e) {
    const tool::array<tool::handle<popup>> all(shown_);
    for (const tool::handle<popup>& p : all) {
        if (find(*p->root) != p || !is_inside_in_view(*p->root, e)) continue;
        const tool::handle<element> owner = p->owner.lock();
        // Not close(): the element is leaving in any case, so there is no event beforehand and the
        // focus isn't moved. What comes after is posted, as handlers mustn't run while the tree
        // changes.
        take_back(*p);
        if (owner) owner->clear_state(&view_, element_state::owns_popup);
        view_.post_event(event_behavior(owner ? owner : p->root, p->root, behavior_code::popup_dismissed));
    }
}

}  // namespace html
