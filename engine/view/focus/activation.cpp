// The window gets and loses the keys, and its page with it.
#include "dom/document.h"
#include "dom/writers.h"
#include "view/focus/focus.h"
#include "view/view.h"

namespace html {

void view_focus::on_activate(bool active) {
    is_active_ = active;  // also for the page that is still to come
    if (active) is_away_ = false;
    const tool::handle<document> page = view_.root();
    if (!page) return;
    view_update_guard guard(view_);
    if (!active) {
        page->clear_state(&view_, element_state::owns_focus);
        view_.post([this] { release(); });  // later: the keys may only go to a popup and back
        return;
    }
    page->set_state(&view_, element_state::owns_focus);
    tool::handle<element> to = last_.lock();
    if (to && (!to->is_connected() || is_out_of_reach(*to))) to = nullptr;
    static const int autofocus = attr::id_of_name("autofocus");
    // The next key may press it, or go into it: no text of somebody names it.
    if (!to) to = find_reaching(*page, u"[autofocus]", autofocus);
    if (!to && page->select_first(u"[autofocus]"))
        debug_printf(debug_subsystem::markup, debug_severity::info,
                     "\"autofocus\" counts for nothing in a text, as of \"innerHTML\", or in a record: call focus()\n");
    if (!to && view_.kind() == window_kind::dialog) to = find_reaching(*page, u"[role='default-button']", attr::role);
    if (to) {
        const bool is_unasked = to.get() == unasked_.get();
        view_.set_focus(to.get(), focus_cause::code);
        if (is_unasked) unasked_ = get();
    } else {
        // The page shows its beginning.
        bool wrapped;
        last_ = find_next(focus_step::first, nullptr, wrapped);
        begin();
    }
    tell_window(focus_code::in, to.get());
}

// By the tab key, people come to the first control, or back to the last one. A press of the mouse names one itself. In
// all other cases, the focus is where it was.
void view_focus::enter(int cause) {
    is_active_ = true, is_away_ = false;
    const tool::handle<document> page = view_.root();
    if (!page) return;
    view_update_guard guard(view_);
    page->set_state(&view_, element_state::owns_focus);
    if (cause == focus_cause::next_key || cause == focus_cause::previous_key) last_ = {}, lost_ = {};
    const tool::handle<element> to = cause == focus_cause::mouse ? nullptr : last_.lock();
    if (cause == focus_cause::previous_key)
        move(focus_step::last);
    else if (to && to->is_connected() && !is_out_of_reach(*to))
        view_.set_focus(to.get(), focus_cause::code, true);
}

void view_focus::begin() {
    if (move(focus_step::first)) unasked_ = get();
    if (get() && is_out_of_reach(*get())) view_.set_focus(nullptr);  // else people would go on typing there
}

void view_focus::release() {
    const tool::handle<element> now = now_.lock();
    is_away_ = !is_active_;
    if (is_active_ || !now || !now->stored_state().has(element_state::focus)) return;
    tell_window(focus_code::out, last());
    is_by_keys_ = now->stored_state().has(element_state::tab_focus);  // it comes back as it was
    view_.set_focus(nullptr, focus_cause::code);
}

// Only the behaviors of the window itself.
void view_focus::tell_window(int code, element* other) {
    if (!get() || !view_.root()) return;
    event_focus e(get(), other, code, focus_cause::code);
    e.forced = true;
    any_behavior(view_.window_behaviors(), [&](ctl& c) {
        if (c.subscription & event_group::focus && c.handle_focus(view_, *view_.root(), e))
            e.code_word |= event::handled;
        return false;
    });
}

}  // namespace html
