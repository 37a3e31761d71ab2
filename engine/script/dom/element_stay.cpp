/*
 * Tells the classes of elements when these come into a page or leave it, and ends or resumes what
 * scripts have begun there. note_move queues an element that has a stay, and one posted task runs
 * tell_of_moves, which compares where the element stands now with what its stay last heard, then
 * calls come_in or leave. An element taken out and put back before that task is therefore not
 * unmounted. The mark on each object decides whether it is told, and end_stays_in does the same
 * work at once for a page that closes.
 */
#include "script/dom/element_stay.h"

#include "dom/event_demand.h"
#include "script/components/component_updates.h"
#include "script/context_parts.h"
#include "script/dom/element_hooks.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"
#include "script/window/script_window.h"

#include <algorithm>

namespace qjs {

namespace {

using html::element;

// The element's own, and those of classes whose components it has rendered.
template <class Each>
void for_each_object(const xcontext& c, hvalue object, Each&& each) {
    // The next object is looked up only after each has run, so the link as the callback leaves it
    // counts.
    for (; JS_IsObject(object.get()); object = noted(c, object.get(), symbol::inner)) each(object);
}

// Noted on each object that is told: whether it is mounted.
bool has_mark(const xcontext& c, const hvalue& object, bool is_mounted) {
    // An object without a mark matches neither true nor false, so it is neither mounted nor
    // unmounted.
    const hvalue mark = noted(c, object.get(), symbol::mounted);
    return JS_IsBool(mark.get()) && bool(JS_VALUE_GET_BOOL(mark.get())) == is_mounted;
}
void set_mark(const xcontext& c, JSValueConst object, bool is_mounted) {
    note(c, object, symbol::mounted, hvalue(JS_NewBool(c, is_mounted)));
}

void call_member(const xcontext& c, const hvalue& object, name member, std::initializer_list<hvalue> arguments) {
    reported(c, [&] {
        const hvalue function = c.get(object.get(), member);
        if (JS_IsFunction(c, function.get())) c.call(function.get(), object.get(), arguments);
    });
}

void mount_waiting(const xcontext& c, element& e, const hvalue& own, bool by_style) {
    for_each_object(c, own, [&](const hvalue& object) {
        if (!has_mark(c, object, false)) return;
        // Marked before the call, so that a mount started from within componentDidMount doesn't
        // tell the object twice.
        set_mark(c, object.get(), true);
        if (JS_VALUE_GET_PTR(object.get()) == JS_VALUE_GET_PTR(own.get())) find_hooks(c, e, object.get());
        call_member(c, object, name::componentDidMount, {hvalue(JS_NewBool(c, by_style))});
    });
}

void come_in(element& e, element_stay& stay, const hvalue& object) {
    const xcontext& c = *stay.page;
    auto* v = tool::as<xview>(c.view());
    // Listeners move only on a real entry, but the mounts below run each time: a new class may
    // wait on an element that is already in the page.
    if (!std::exchange(stay.is_in_page, true) && v) v->window_listeners().take_all(stay.window_listeners);
    mount_waiting(c, e, object, false);
    if (std::exchange(stay.needs_update, false)) request_component_update(c, e);
}

// What the classes still begin when they are told ends, too.
void end_work(element& e, element_stay& stay, const hvalue& own) {
    const xcontext& c = *stay.page;
    for_each_object(c, own, [&](const hvalue& object) { unmount(c, object); });
    c.page().parts().timers.stop_all_of(e);
}

void leave(element& e, element_stay& stay, const hvalue& object) {
    // Set first: a window handler added during componentWillUnmount then goes to the stay's own
    // list, not to the view's.
    stay.is_in_page = false;
    end_work(e, stay, object);
    if (auto* v = tool::as<xview>(stay.page->view())) stay.window_listeners.take_declared(v->window_listeners(), e);
}

}  // namespace

void unmount(const xcontext& c, const hvalue& object) {
    if (!has_mark(c, object, true)) return;
    // Back to false rather than removed, so mount_waiting finds the object when the element
    // returns.
    set_mark(c, object.get(), false);
    call_member(c, object, name::componentWillUnmount, {});
}

std::shared_ptr<element_stay> follow(const xcontext& c, element& e) {
    const hvalue object = object_to_keep(c, e);
    return keeper_of(c).make_stay(c.page(), e);
}

void mount_soon(const xcontext& c, element& e, JSValueConst object) {
    // Must come first, as note_move ignores an element without a stay. Outside a view nothing is
    // queued, and the mark waits for a later move.
    follow(c, e);
    set_mark(c, object, false);
    keeper_of(c).note_move(e);
}

void mount_by_style(const xcontext& c, element& e) {
    const tool::handle<element> keep(&e);
    follow(c, e);
    const hvalue own(wrap_node(c, &e));
    // A mounted class keeps its mark and isn't told again; an unmarked one gets false, which
    // mount_waiting looks for.
    if (!has_mark(c, own, true)) set_mark(c, own.get(), false);
    mount_waiting(c, e, own, true);
}

void end_class(const xcontext& c, element& e) {
    element_stay* stay = keeper_of(c).stay_of(e);
    if (!stay) return;
    end_work(e, *stay, hvalue(wrap_node(c, &e)));
    if (const auto listeners = window_listeners_of(c, e)) listeners->remove_owned_by(e);
}

std::shared_ptr<listener_list> window_listeners_of(const xcontext& c, element& e) {
    xview* v = window_around(c, c.view());
    if (!v) return nullptr;
    const std::shared_ptr<element_stay> stay = follow(c, e);
    // Shares ownership of the stay while pointing at a list. The view isn't kept by it.
    return {stay, stay->is_in_page ? &v->window_listeners() : &stay->window_listeners};
}

void end_stays_in(html::document& page) {
    for (runtime* r : runtime::all()) r->nodes->end_stays_in(page);
}

// ---- What the tree tells

std::shared_ptr<element_stay> node_keeper::make_stay(context& page, element& e) {
    std::shared_ptr<element_stay>& stay = links_[&e].stay;
    if (!stay) {
        stay = std::make_shared<element_stay>(page);
        // Starts from where the element stands, by the same test as in tell_of_moves, so following
        // an element already in the page moves no listeners.
        stay->is_in_page = e.uid() && e.is_connected() && e.view();
        e.set_flag(html::followed_by_scripts, true);
    }
    return stay;
}

element_stay* node_keeper::stay_of(const html::node& n) const {
    auto known = links_.find(&n);
    return known == links_.end() ? nullptr : known->second.stay.get();
}

void node_keeper::note_move(element& e) {
    element_stay* stay = stay_of(e);
    html::view* v = stay ? e.view() : nullptr;
    // What was given up out of a page may be about to die.
    if (!v || (!e.uid() && !stay->is_in_page) || std::exchange(stay->has_moved, true)) return;
    // One task serves the whole batch. It captures nothing and asks each runtime's keeper.
    if (moved_.empty())
        v->post([] {
            for (runtime* r : runtime::all()) r->nodes->tell_of_moves();
        });
    moved_.push_back({&e, hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, object_of(e)))});
}

// The object holds what is known of the element.
void node_keeper::tell_of_moves() {
    // Taken out first: moves that scripts cause during the loop go into an empty list and post a
    // new task.
    for (const followed_element& f : std::exchange(moved_, {})) {
        element& e = *f.element;
        element_stay& stay = *stay_of(e);
        // Cleared before scripts run, so that they can queue the same element again.
        stay.has_moved = false;
        if (stay.page->is_closed()) continue;
        if (e.uid() && e.is_connected() && e.view())
            come_in(e, stay, f.object);
        else if (stay.is_in_page)
            leave(e, stay, f.object);
    }
}

void node_keeper::end_stays_in(html::document& page) {
    tell_of_moves();
    // Collected with their objects held before anyone is told, since scripts called by leave may
    // change links_.
    std::vector<followed_element> leaving;
    for (const auto& [n, known] : links_) {
        if (known.stay && known.stay->is_in_page && n->get_document() == &page)
            leaving.push_back(
                {const_cast<html::node*>(n)->as_element(), hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known.object))});
    }
    // The oldest first.
    std::ranges::sort(leaving, std::greater(), [](const followed_element& f) { return f.element->uid(); });
    for (const followed_element& f : leaving) {
        element_stay& stay = *stay_of(*f.element);
        // Asked again because the scripts of an earlier element may have changed this one's stay
        // or closed its page.
        if (stay.is_in_page && !stay.page->is_closed()) leave(*f.element, stay, f.object);
    }
}

}  // namespace qjs
