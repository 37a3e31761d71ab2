// How an event travels: from the root down to its target, and back up.
#include "view/events/delivery.h"

#include "dom/field_states.h"
#include "style/computed_style.h"
#include "view/accessibility/notices.h"
#include "view/events/event_way.h"
#include "view/framed_view.h"
#include "view/input/mouse.h"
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
        case event_group::gesture: return handler.handle_gesture(v, to, static_cast<event_gesture&>(e));
        case event_group::command: return handler.handle_command(v, to, static_cast<event_command&>(e));
        default: return false;
    }
}

// What its page says of the element itself; whoever lies in a disabled one finds that out on the way up.
bool is_disabled(const element& e) {
    static const int property = attr::id_of_name("-disabled");
    if (bars_people(e)) return true;
    const tool::value* disabled = e.has_style() ? e.used_style().custom_properties.find(property) : nullptr;
    return disabled && (!disabled->is(tool::value::kind::boolean) || disabled->get_bool());
}

}  // namespace

element* view::get_enabled_event_target(element* target) const {
    element* candidate = nullptr;
    for (element* e = target && target->is_connected() ? target : nullptr; e; e = event_parent(*e)) {
        if (!candidate) candidate = e;
        if (is_disabled(*e)) candidate = nullptr;
    }
    return candidate;
}

namespace {

constexpr unsigned pointer_groups = event_group::mouse | event_group::gesture;

// A page in a frame answers for itself whether it may go: those around it stay.
bool ends_at_page(const event& e) {
    const bool is_question = e.group() == event_group::behavior && e.code() == behavior_code::document_close_request;
    return is_question && e.target && e.target->is_document() && e.target->parent();
}

// The view, and the behaviors of its window. What ends in a frame only concerns the view itself.
void give_to_window(view& v, element& whole, event& e) {
    if (e.is_sinking() && offer(v, v, whole, e)) e.code_word |= event::handled;
    any_behavior(e.ends_in_frame ? nullptr : v.window_behaviors(), [&](ctl& c) {
        if (c.subscription & e.group() && offer(c, v, whole, e)) e.code_word |= event::handled;
        return false;
    });
    if (!e.is_sinking() && offer(v, v, whole, e)) e.code_word |= event::handled;
}

// Every phase runs, whoever has handled the event; handlers can ask for that themselves. Those who have heard of it
// with an earlier target don't hear it twice.
bool deliver(view& v, tool::handle<element> target, event& e, element* earlier = nullptr, element* last = nullptr) {
    if (e.group() & (pointer_groups | event_group::key | event_group::focus)) {
        target = v.get_enabled_event_target(target.get());
        if (!target) return false;
        e.has_enabled_way = true;
    }
    tool::handle<element> whole = target ? target : tool::handle<element>(v.root());
    if (!whole) return false;

    event_way way(v, target.get(), e.bubbles(), last);
    const auto tell_window = [&] {
        if (!earlier) give_to_window(v, *whole, e);
    };
    const tool::handle<element> common = common_event_parent(target.get(), earlier);
    e.code_word |= event::sinking;
    tell_window();
    way.sink(e, common.get());
    way.bubble(e, common.get());
    tell_window();
    return e.is_handled();
}

}  // namespace

// Programs work with the view that they are in, also on pages of frames that have another one.
static view* find_own_view(const view& v, const event& e) {
    view* own = around_frame::count && e.target ? e.target->view() : nullptr;
    return own && own != &v && own->view_around() ? own : nullptr;
}

// While an element has the view to itself, the mouse reaches nobody else, and others get what it has left over. What
// is for nobody only the window hears.
bool view::dispatch_event(event& e) {
    if (view* own = find_own_view(*this, e)) return own->dispatch_event(e);
    tool::handle<view> keep(this);
    e.ends_in_frame = ends_at_page(e);
    if (e.ends_in_frame) return deliver(*this, e.target, e, nullptr, e.target.get());
    constexpr unsigned input = pointer_groups | event_group::key | event_group::focus | event_group::behavior;
    const bool is_of_page = e.group() == event_group::behavior && e.target && e.target->is_document();  // as its end
    const bool is_input = e.target && e.group() & input && e.bubbles() && !is_of_page;
    const tool::handle<element> modal = is_input ? modal_root() : nullptr;
    if (!modal || is_inside_in_view(*e.target, *modal)) return deliver(*this, e.target, e);
    if (e.group() & pointer_groups) return deliver(*this, modal, e);
    return deliver(*this, modal, e) || deliver(*this, e.target, e, modal.get());
}

bool view::send_event(event& e) {
    if (view* own = find_own_view(*this, e)) return own->send_event(e);
    tool::handle<view> keep(this);
    if (accessibility::listener::current) accessibility::tell_of_event(*this, e);
    if (!e.target || e.bubbles()) {
        if (!dispatch_event(e)) return false;
        if (e.group() == event_group::behavior) mouse().follow();
        return true;
    }
    event_way(*this, e.target.get(), false).bubble(e);
    return e.is_handled();
}

// ---- Behaviors

bool is_for_scripts(const view& v, const event& e) { return !e.skips_scripts && v.script_groups & e.group(); }

// A popup lies beside whoever has opened it: a press there begins nothing in a field or a list.
static bool is_beside(const ctl& c, const event& e) {
    if (e.group() != event_group::mouse || !static_cast<const event_mouse&>(e).is_from_popup) return false;
    const int code = e.code();
    const bool comes_or_goes =
        code == mouse_code::enter || code == mouse_code::leave || code == mouse_code::over || code == mouse_code::out;
    return !comes_or_goes && !c.hears_popups();
}

bool offer_to_behaviors(view& v, element& e, event& what) {
    constexpr unsigned not_for_disabled =
        event_group::command | event_group::scroll | event_group::focus | event_group::key | event_group::mouse;
    const bool has_listener = is_for_scripts(v, what);
    if (!has_listener && !e.behaviors()) return what.is_handled();
    if (what.group() & not_for_disabled && (what.has_enabled_way ? e.is_control_in_edited_text() : e.is_disabled()))
        return false;
    if (has_listener && v.offer_to_script(e, what)) return true;
    // A behavior that another style takes away goes before it is asked, and not in the middle of its answer.
    if (e.view() == &v) e.used_style(v);
    any_behavior(e.behaviors(), [&](ctl& c) {
        if (!(c.subscription & what.group()) || is_beside(c, what) || !offer(c, v, e, what)) return false;
        what.code_word |= event::handled;
        return e.view() != &v;
    });
    return what.is_handled();
}

}  // namespace html
