/*
 * Keeps listeners in the order in which they were added and asks them newest first. Adding parses
 * each name into a subscription, tells the runtime's interest and the element's flags what is now
 * awaited, and then stores the listener. The remove methods differ in the test that they give
 * remove_if. has_left tells a walk still under way that a listener has been taken off. Letting a
 * handler go, or asking for its handleEvent, may run scripts that change this very list, so the
 * order of steps matters.
 */
#include "script/events/listeners.h"

#include "dom/element_extras.h"
#include "dom/event_demand.h"
#include "layout/layout_record.h"
#include "script/script_runtime.h"
#include "view/events/event_table.h"

namespace qjs {

// An object will do if it can be called or has handleEvent, its own or inherited. JS_HasProperty
// gives -1 when it fails, which counts as no.
bool is_event_handler(const xcontext& c, JSValueConst value) {
    if (!JS_IsObject(value)) return false;
    return JS_IsFunction(c, value) || JS_HasProperty(c, value, c.runtime()[name::handleEvent]) > 0;
}

namespace {

// By identity. Values that aren't objects are never the same, not even undefined and undefined.
bool is_same(JSValueConst a, JSValueConst b) {
    return JS_IsObject(a) && JS_IsObject(b) && JS_VALUE_GET_PTR(a) == JS_VALUE_GET_PTR(b);
}

template <class Each>
void for_each_word(tool::wchars text, Each&& each) {
    // Two spaces in a row yield an empty word, which is passed over: "click  keydown" gives two
    // words.
    while (!text.is_empty()) {
        if (const tool::wchars word = text.chop(u' '); !word.is_empty()) each(word);
    }
}

// Libraries look for their handlers by the name that they have listened to.
tool::ustring other_name(tool::wchars asked_for) {
    // "~click.menu" comes down to "click": the mark in front and the part from the dot on are cut
    // off. The name is kept only if it is the engine's spelling, differs from the script's and has
    // no hyphen; otherwise the answer is empty.
    if (!asked_for.is_empty() && (asked_for[0] == u'~' || asked_for[0] == u'^')) asked_for = asked_for.skip(1);
    const tool::ustring name(asked_for.chop(u'.'));
    const html::event_name* const row = html::find_event_name(name);
    const bool is_other = row && row->script_name != row->engine_name && equals_ascii(name, row->engine_name);
    return is_other && row->engine_name.find('-') == row->engine_name.npos ? name : tool::ustring();
}

}  // namespace

// Some events are only made for elements that wait for them.
void listener_list::ask_for(const html::subscription& events) {
    if (runtime* r = runtime::existing()) r->interest.add(events);
    // A list without a living element has nothing to flag, but the runtime has been told by then.
    const tool::handle<html::element> e = of_.lock();
    if (!e) return;
    const bool is_notice = events.group == int(html::event_group::behavior);
    if (is_notice && events.code == html::behavior_code::size_change) e->set_flag(html::wants_size_change, true);
    if (is_notice && events.code == html::behavior_code::visibility_state_change)
        e->set_flag(html::element::wants_visibility_change, true);
    // "resize" at a document relies on the flag for size changes too. told_size starts from the
    // present layout, if there is a box to take it from.
    if (!e->is_document() || events.name != u"resize") return;
    e->set_flag(html::wants_size_change, true);
    if (e->has_box()) e->extras().told_size = {e->layout().width, e->layout().height};
}

void listener_list::add(tool::wchars names, tool::wchars selector, JSValueConst handler, listener_options options,
                        html::element* owner) {
    for_each_word(names, [&](tool::wchars word) {
        html::subscription events(word, selector);
        // Capturing may be asked for by the name or by the options; either is enough.
        events.is_sinking |= options.capture;
        // is_meant_by is asked both ways, as one name may cover another without being equal to it.
        // Owner, selector and direction must agree too, so one function can listen on the way down
        // and on the way up.
        const auto is_it = [&](const tool::handle<listener>& l) {
            return is_same(l->handler.get(), handler) && l->owner.get() == owner &&
                   l->events.is_sinking == events.is_sinking && l->events.selector == events.selector &&
                   l->events.is_meant_by(events) && events.is_meant_by(l->events);
        };
        // Skips only this word; the others of "click keydown" are still added.
        if (options.only_once_each && std::ranges::any_of(listeners_, is_it)) return;
        // Has to come before the next line, which moves events away.
        ask_for(events);
        listeners_.emplace_back(new listener(std::move(events), handler, owner));
        listeners_.back()->once = options.once;
        listeners_.back()->other_name = other_name(word);
    });
}

// Keeps one declared listener for each owner and name. A new one takes over the place of the old,
// so its turn among the others stays the same.
void listener_list::set_declared(tool::wchars name, JSValueConst handler, html::element* owner) {
    const tool::handle<listener> fresh = new listener(html::subscription(name), handler, owner);
    fresh->is_declared = true;
    ask_for(fresh->events);
    for (tool::handle<listener>& l : listeners_) {
        if (!l->is_declared || l->owner.get() != owner || !l->events.is_meant_by(fresh->events)) continue;
        l->has_left = true;
        // Holds the old listener until the list has the fresh one. Its release may run scripts,
        // which then find the list whole.
        const tool::handle<listener> before = std::exchange(l, fresh);
        return;
    }
    listeners_.push_back(fresh);
}

// The test is called while the list is being rearranged, so it must neither run scripts nor touch
// the list. Answers whether anything was removed.
bool listener_list::remove_if(const std::function<bool(const listener&)>& test) {
    // What is let go may run a script's last words, so the list is in order by then.
    std::vector<tool::handle<listener>> leaving;
    std::erase_if(listeners_, [&](tool::handle<listener>& l) {
        if (!test(*l)) return false;
        l->has_left = true;
        leaving.push_back(l);
        return true;
    });
    return !leaving.empty();
}

// An undefined handler stands for any. The direction must match: removing without is_capturing
// leaves the capturing listeners in place, and the other way round.
void listener_list::remove(tool::wchars names, JSValueConst handler, bool is_capturing) {
    for_each_word(names, [&](tool::wchars word) {
        const html::subscription pattern(word);
        remove_if([&](const listener& l) {
            return (JS_IsUndefined(handler) || is_same(l.handler.get(), handler)) &&
                   l.events.is_sinking == is_capturing && l.events.is_meant_by(pattern);
        });
    });
}

// Without an owner, the handler goes whoever owns it.
bool listener_list::remove_handler(JSValueConst handler, const html::element* owner) {
    return remove_if([&](const listener& l) {
        return is_same(l.handler.get(), handler) && (!owner || l.owner.lock().get() == owner);
    });
}

bool listener_list::remove_name(tool::wchars text, const html::element* owner) {
    const html::subscription pattern(text);
    return remove_if(
        [&](const listener& l) { return l.events.is_meant_by(pattern) && (!owner || l.owner.lock().get() == owner); });
}

bool listener_list::remove_owned_by(const html::element& owner) {
    return remove_if([&](const listener& l) { return l.owner.lock().get() == &owner; });
}

// A handler belongs to the page in whose realm its function was made; for an object, its
// handleEvent decides. A first pass over a copy picks the listeners and may run getters; the
// second removes them by identity alone, which runs no script inside remove_if.
bool listener_list::remove_made_in(const xcontext& page) {
    // By then, none of its scripts is to run any more.
    auto made_by = [&](JSValueConst handler) -> JSContext* {
        if (!script_may_have(page.runtime().engine(), handler)) return nullptr;
        // Either branch gives a reference that method then owns; hold() adds one for the function,
        // as JS_GetProperty does for its result.
        const hvalue method(JS_IsFunction(page, handler)
                                ? hvalue::hold(handler).release()
                                : JS_GetProperty(page, handler, page.runtime()[name::handleEvent]));
        // A getter that throws must not leave its exception pending on the page.
        if (JS_IsException(method.get())) JS_FreeValue(page, JS_GetException(page));
        return script_realm_of(page, method.get());
    };
    // A getter of another page may be asked, which changes the list.
    std::vector<tool::handle<listener>> its_own = listeners_;
    std::erase_if(its_own, [&](const auto& l) { return made_by(l->handler.get()) != page.engine(); });
    return remove_if(
        [&](const listener& l) { return std::ranges::any_of(its_own, [&](const auto& one) { return one == &l; }); });
}

void listener_list::take_all(listener_list& from) {
    // Empties the source first. Its listeners go behind those already here, so they are asked
    // before them.
    for (const tool::handle<listener>& l : std::exchange(from.listeners_, {})) {
        l->has_left = false;
        listeners_.push_back(l);
    }
}

void listener_list::take_declared(listener_list& from, const html::element& owner) {
    for (const tool::handle<listener>& l : from.listeners_) {
        if (l->is_declared && l->owner.get() == &owner) listeners_.push_back(l);
    }
    from.remove_owned_by(owner);
}

void listener_list::remove(listener& one) {
    remove_if([&](const listener& l) { return &l == &one; });
}

// Reports the handlers to the cycle collector. Without this, a handler whose closure leads back to
// the holder of this list would form a cycle that can't be recognized and freed.
void listener_list::mark(JSRuntime* engine, JS_MarkFunc* mark) const {
    for (const tool::handle<listener>& l : listeners_) JS_MarkValue(engine, l->handler.get(), mark);
}

// The copy keeps the listeners alive and the walk valid while handlers add and remove others.
// Those added meanwhile aren't asked in this walk, those removed are passed over by has_left, and
// the first false from ask ends it.
void listener_list::ask_newest_first(const std::function<bool(listener&)>& ask) {
    if (listeners_.empty()) return;
    const std::vector<tool::handle<listener>> now = listeners_;
    for (auto l = now.rbegin(); l != now.rend(); ++l) {
        if (!(*l)->has_left && !ask(**l)) return;
    }
}

}  // namespace qjs
