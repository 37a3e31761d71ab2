/*
 * Has components render anew, and carries what they throw up to the components around them. A
 * request for an element in a view becomes an event posted to it; other elements get a mark in
 * their stay and an entry in a list per thread, which posted work goes through. render_requested
 * drains both at once, in rounds, since rendering may request more. Both ways end in render_again,
 * which patches by the noted component or by the element's own render method.
 */
#include "script/components/component_updates.h"

#include "script/components/component_places.h"
#include "script/components/element_patch.h"
#include "script/components/outer_calls.h"
#include "script/context_parts.h"
#include "script/dom/element_stay.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "view/posted_work.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

// A component needn't have the member: what is missing or no function is passed over.
void call_member(const xcontext& c, const hvalue& object, name member) {
    reported(c, [&] {
        const hvalue function = c.get(object.get(), member);
        if (JS_IsFunction(c, function.get())) c.call(function.get(), object.get(), {});
    });
}

// Each own property; answers whether one of them is another one now. Equal texts are the same.
bool assign(const xcontext& c, JSValueConst object, JSValueConst from) {
    // Properties that only the object has stay as they are. With {a: 1, b: 3} as the object and
    // {a: 1, b: 2} given, only b is written, and the answer is true.
    bool has_changed = false;
    for_each_property(c, from, [&](JSAtom name, const hvalue& value) {
        const hvalue before = c.get(object, name);
        if (script_is_same(c, before.get(), value.get())) return;
        has_changed = true;
        if (JS_SetProperty(c, object, name, hvalue(value).release()) < 0) throw exec_exception();
    });
    return has_changed;
}

// Components without an element hear no events: the next work of their page renders them.
thread_local std::vector<tool::weak_handle<element>> requested_places;

bool render_places(const context& page) {
    bool has_rendered = false;
    // The list is taken out first: what is requested during the loop goes into a new one, and
    // doesn't disturb the iteration. Elements that are gone, and those of closed pages, drop out
    // here.
    for (const tool::weak_handle<element>& one : std::exchange(requested_places, {})) {
        const tool::handle<element> e = one.lock();
        element_stay* stay = e ? keeper_of(page).stay_of(*e) : nullptr;
        if (!stay || stay->page->is_closed()) continue;
        // The list serves all pages of the thread, so entries of another page go back for its own
        // work. The mark is cleared before rendering, so that a request made meanwhile counts as a
        // new one.
        if (stay->page != &page)
            requested_places.push_back(one);
        else if (std::exchange(stay->needs_update, false))
            render_again(page, *e), has_rendered = true;
    }
    return has_rendered;
}

}  // namespace

void request_component_update(const xcontext& c, element& e) {
    html::view* v = e.is_connected() ? e.view() : nullptr;
    if (v) return v->post_event({&e, &e, component_update}, true);
    // The mark keeps the list free of duplicates: three requests before the next work add one
    // entry.
    const bool is_requested = std::exchange(follow(c, e)->needs_update, true);
    if (is_requested || !has_place(c, e)) return;
    requested_places.emplace_back(&e);
    // The work runs later, so it holds the page by a handle and looks again whether it was closed.
    c.page().post([page = tool::handle<context>(&c.page())] {
        if (!page->is_closed()) render_places(*page);
    });
}

void render_requested(const xcontext& c) {
    const tool::handle<html::document> page = c.document();
    const tool::handle<html::view> v = c.view();
    constexpr int most_rounds = 32;  // what renders may request more
    for (int round = 0; round < most_rounds && page && v; ++round) {
        const reactive_state& state = c.page().parts().reactive;  // new ones, once it was closed
        if (state.frame || state.observer) return;
        const auto requested = v->posted().take_events(component_update, *page);
        for (const tool::handle<html::event_behavior>& e : requested) {
            // Rendering one element may close the page or take a later one out of it, so both are
            // asked before each.
            if (!c.page().is_closed() && e->target->is_connected()) render_again(c, *e->target);
        }
        // The places render also in a round that took events. Another round follows if either kind
        // had something to do; the first with neither ends the loop.
        if (c.page().is_closed() || (!render_places(c.page()) && requested.empty())) return;
    }
}

void update_component(const xcontext& c, element& e, JSValueConst object, JSValueConst value) {
    if (JS_IsObject(value) && !assign(c, object, value)) return;
    outer_calls::forget(c, e);  // they may have read what has changed
    request_component_update(c, e);
}

// Calls componentDidUpdate only after a patch that went through: patch and patch_again answer null
// when something was thrown, and that has gone to component_has_thrown by then.
void render_again(const xcontext& c, element& e) {
    const tool::handle<element> keep(&e);
    reported(c, [&] {
        const hvalue object(wrap_node(c, &e));
        bool has_rendered = false;
        if (!factory_of(c, e).is_empty()) {
            has_rendered = patch_again(c, e);
        } else {
            // An element whose script class has a `render`.
            const hvalue render = c.get(object.get(), name::render);
            if (!JS_IsFunction(c, render.get())) return;
            const hvalue result = c.call(render.get(), object.get(), {});
            has_rendered = virtual_node::is_one(c, result.get()) && patch(c, e, result.get());
        }
        if (has_rendered) call_member(c, object, name::componentDidUpdate);
    });
}

void component_has_thrown(const xcontext& c, element& source) {
    // Taking the exception clears it from the context, so that the handlers can be called.
    const hvalue thrown(JS_GetException(c));
    const hvalue told(JS_NewObject(c));
    reported(c, [&] {
        for (const name part : {name::message, name::stack})
            JS_SetProperty(c, told.get(), c.runtime()[part], c.get(thrown.get(), part).release());
    });
    bool is_handled = false;
    // Begins with the source itself and goes up by parents; elements without a script object are
    // skipped.
    for (tool::handle<element> e = &source; e && !is_handled; e = e->parent()) {
        if (!keeper_of(c).object_of(*e)) continue;
        reported(c, [&] {
            const hvalue object(wrap_node(c, e.get())), handler = c.get(object.get(), name::componentDidCatch);
            if (!JS_IsFunction(c, handler.get())) return;
            const hvalue answer = c.call(handler.get(), object.get(), {told, hvalue(wrap_node(c, &source))});
            // Only a plain false passes the error on; a handler that returns nothing has handled
            // it. One that throws leaves this unset, so the next one up is asked.
            is_handled = !JS_IsBool(answer.get()) || JS_VALUE_GET_BOOL(answer.get());
        });
    }
    if (!is_handled) c.report_exception(thrown.get());
}

}  // namespace qjs
