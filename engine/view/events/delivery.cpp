// How an event travels: from the root down to its target, and back up.
#include "view/events/delivery.h"

#include "style/computed_style.h"
#include "view/view.h"

namespace html {

namespace {

bool offer(event_handler& handler, view& v, element& to, event& e) {
    switch (e.group()) {
        case event_group::mouse: return handler.handle_mouse(v, to, static_cast<event_mouse&>(e));
        case event_group::key: return handler.handle_key(v, to, static_cast<event_key&>(e));
        case event_group::focus: return handler.handle_focus(v, to, static_cast<event_focus&>(e));
        case event_group::scroll: return handler.handle_scroll(v, to, static_cast<event_scroll&>(e));
        case event_group::behavior: return handler.handle_behavior_event(v, to, static_cast<event_behavior&>(e));
        case event_group::exchange: return handler.handle_exchange(v, to, e);
        case event_group::gesture: return handler.handle_gesture(v, to, e);
        case event_group::command: return handler.handle_command(v, to, static_cast<event_command&>(e));
        default: return false;
    }
}

// What starts inside a popup goes on in the element that opened it.
element* event_parent(view& v, const element& e) {
    element* owner = e.has_state(element_state::popup) ? v.get_popup_owner(e) : nullptr;
    return owner ? owner : e.layout_parent();
}

void give_to(view& v, element& to, event& e) {
    e.current_target = &to;
    if (auto* mouse = as<event_mouse>(&e)) mouse->local = to.view_to_local(v, mouse->in_view);
    if (to.handle_event(v, e)) e.code_word |= event::handled;
}

// Handlers may change the tree: each element on the way is held until the walk is back.
void sink(view& v, tool::handle<element> to, event& e) {
    if (!to || to->view() != &v) return;
    if (e.bubbles()) sink(v, event_parent(v, *to), e);
    give_to(v, *to, e);
}

void bubble(view& v, tool::handle<element> to, event& e) {
    while (to && to->view() == &v) {
        give_to(v, *to, e);
        to = e.bubbles() ? event_parent(v, *to) : nullptr;
    }
}

bool is_disabled(const element& e) {
    static const int property = attr::id_of_name("-disabled");
    if (e.is_disabled()) return true;
    const tool::value* disabled = e.has_style() ? e.used_style().custom_properties.find(property) : nullptr;
    return disabled && (!disabled->is(tool::value::kind::boolean) || disabled->get_bool());
}

}  // namespace

element* view::get_enabled_event_target(element* target) const {
    element* candidate = nullptr;
    for (element* e = target && target->is_connected() ? target : nullptr; e;
         e = event_parent(const_cast<view&>(*this), *e)) {
        if (!candidate) candidate = e;
        if (is_disabled(*e)) candidate = nullptr;
    }
    return candidate;
}

namespace {

// The view, and the behaviors of its window.
void give_to_window(view& v, element& whole, event& e) {
    if (e.is_sinking() && offer(v, v, whole, e)) e.code_word |= event::handled;
    any_behavior(v.window_behaviors(), [&](ctl& c) {
        if (c.subscription & e.group() && offer(c, v, whole, e)) e.code_word |= event::handled;
        return false;
    });
    if (!e.is_sinking() && offer(v, v, whole, e)) e.code_word |= event::handled;
}

}  // namespace

// Every phase runs, whoever has handled the event; handlers can ask for that themselves.
bool view::dispatch_event(event& e) {
    tool::handle<view> keep(this);
    tool::handle<element> target = e.target;
    if (e.group() & (event_group::mouse | event_group::gesture)) {
        target = get_enabled_event_target(target.get());
        if (!target) return false;
    }
    tool::handle<element> whole = target ? target : tool::handle<element>(root());
    if (!whole) return false;

    e.code_word |= event::sinking;
    give_to_window(*this, *whole, e);
    sink(*this, target, e);
    e.code_word &= ~unsigned(event::sinking);
    bubble(*this, target, e);
    e.current_target = nullptr;
    give_to_window(*this, *whole, e);
    return e.is_handled();
}

bool view::send_event(event& e) {
    if (!e.target || e.bubbles()) return dispatch_event(e);
    give_to(*this, *e.target, e);
    return e.is_handled();
}

// ---- Behaviors

bool offer_to_behaviors(view& v, element& e, event& what) {
    constexpr unsigned not_for_disabled =
        event_group::command | event_group::scroll | event_group::focus | event_group::key | event_group::mouse;
    if (what.group() & not_for_disabled && e.is_disabled()) return false;
    any_behavior(e.behaviors(), [&](ctl& c) {
        if (!(c.subscription & what.group()) || !offer(c, v, e, what)) return false;
        what.code_word |= event::handled;
        return e.view() != &v;
    });
    return what.is_handled();
}

}  // namespace html
