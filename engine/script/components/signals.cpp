/*
 * Runs the graph of signals. Reading one links it with the signal whose function is running and
 * notes it in the frame that is rendering; storing a value runs the dependents, asks observing
 * components to render again and updates the elements that show it. Each run drops the old links
 * first and gathers new ones by reading. Busy flags keep circles from going on without end. The
 * second half finds signals again by their calling place and binds them to the values of elements.
 */
#include "script/components/signals.h"

#include "foundation/scope.h"
#include "script/components/component_updates.h"
#include "script/components/render_frame.h"
#include "script/context_parts.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

namespace {

reactive_state& state_of(const xcontext& c) { return c.page().parts().reactive; }

// While a signal's function runs, what it reads is the signal's, and not that of a component which renders around it.
class observer_scope {
public:
    observer_scope(const xcontext& c, signal& observer)
        : context_(c), before_{std::exchange(state_of(c).observer, &observer), std::exchange(state_of(c).frame, {})} {}
    // Runs nest, as when an effect sets a signal that another one has read, so each gives back the
    // observer and frame that it found.
    ~observer_scope() { std::tie(state_of(context_).observer, state_of(context_).frame) = before_; }
    observer_scope(const observer_scope&) = delete;

private:
    const xcontext& context_;
    const std::tuple<signal*, render_frame*> before_;
};

}  // namespace

signal::signal(kind k, hvalue value, hvalue function)
    : kind_(k), value_(std::move(value)), function_(std::move(function)) {}

// Frames have signals of the pages around them, and those of theirs.
hvalue signal::read(const xcontext& c) {
    JSContext* const reader = script_calling_page(JS_GetRuntime(c));
    const reactive_state& state = state_of(reader ? reader : c.engine());
    if (state.frame) state.frame->signals.emplace_back(this);
    // Links go both ways: dependents_ tells whom to run after a change, and sources_ lets the
    // observer unlink itself before it runs anew. A computed that reads itself gets no link.
    if (state.observer && state.observer != this) {
        dependents_.add(*state.observer);
        state.observer->sources_.add(*this);
    }
    return value_;
}

// True only if the value was stored. Computed signals and effects refuse, as does a signal that is
// still telling others of its last change.
bool signal::set(const xcontext& c, JSValueConst value, const html::element* told_by) {
    return kind_ == kind::source && !is_busy_ && !script_is_same(c, value, value_.get()) &&
           store(c, hvalue::hold(value), told_by);
}

bool signal::send(const xcontext& c, JSValueConst value) {
    return kind_ != kind::effect && !is_busy_ && store(c, hvalue::hold(value));
}

bool signal::store(const xcontext& c, hvalue value, const html::element* told_by) {
    // What runs below may drop the last other handle to this signal.
    const tool::handle<signal> keep(this);
    const tool::auto_state busy(is_busy_, true);
    value_ = std::move(value);
    // Counted as unsigned, so that after 2147483647 comes -2147483648 and not an undefined
    // overflow. outer_calls only compares for equality.
    changes_ = int(unsigned(changes_) + 1);
    // Whoever runs reads it again, and so stays.
    const tool::weak_list<signal> waiting = std::exchange(dependents_, {});
    // If s goes from 2 to 3, a computed s * 2 runs here, links itself to s again by reading it,
    // and stores 6, which runs its own dependents before this loop goes on.
    for (const tool::weak_handle<signal>& one : waiting.items()) {
        const tool::handle<signal> dependent = one.lock();
        if (!dependent) continue;
        // A busy one isn't run now and so won't read this signal again; it is put back by hand, or
        // it would miss later changes.
        if (dependent->is_busy_)
            dependents_.add(*dependent);
        else
            dependent->run(c);
    }
    // An element may stand in another page than the signal, so the update is asked for in the
    // context of its own document, if that has one.
    for (const tool::handle<html::element>& e : observers_.living()) {
        html::document* const shown_in = e->get_document();
        const context* const own = shown_in ? context::existing(*shown_in) : nullptr;
        request_component_update(own ? own->engine() : c.engine(), *e);
    }
    for (const tool::handle<html::element>& e : value_elements_.living()) {
        // The element that the value came from has it already.
        if (e != told_by) show_value(*e, js_to_value(c, value_.get()));
    }
    return true;
}

void signal::forget_sources() {
    for (const tool::handle<signal>& source : std::exchange(sources_, {}).living()) source->dependents_.remove(*this);
}

// In the page of its function, whoever has changed something.
void signal::run(const xcontext& asking) {
    if (function_.is_empty() || (kind_ == kind::computed && is_busy_)) return;
    JSContext* const own = script_realm_of(asking, function_.get());
    if (!own) return asking.report_exception();  // a proxy that was revoked
    const xcontext c(own);
    if (c.page().is_closed()) return;
    const tool::handle<signal> keep(this);
    // Only what this run reads shall count: after a.value ? b.value : 0 with a at 0, changes of b
    // no longer run it.
    forget_sources();
    // Only a computed is busy while it runs. An effect that reads s and sets s + 1 starts once
    // more inside its own run, but s is still busy then and refuses the second set, which ends it.
    const bool was_busy = std::exchange(is_busy_, kind_ == kind::computed);
    hvalue result;
    const bool has_run = reported(c, [&] {
        const observer_scope scope(c, *this);
        // Held here because the function may dispose its own signal, which empties function_
        // during the call.
        const hvalue function = function_, self(wrap(c, keep));
        result = c.call(function.get(), self.get(), {});
    });
    is_busy_ = was_busy;
    // An equal result stops the change here, and dependents don't run. After an exception the old
    // value stays, as do the links made before it, so a later change tries again.
    if (has_run && kind_ == kind::computed && !script_is_same(c, result.get(), value_.get()))
        store(c, std::move(result));
}

void signal::dispose(const xcontext& c) {
    forget_sources();
    // Both are held to the end, so that they are freed only when the signal has let go of
    // everything else.
    const hvalue value = std::exchange(value_, {}), function = std::exchange(function_, {});
    observers_ = {};
    dependents_ = {};
    // This comes last: the list may hold the last reference to the script object, and through it
    // to this signal.
    if (kind_ == kind::effect)
        std::erase_if(state_of(c).effects, [&](const hvalue& e) { return JS_VALUE_GET_PTR(e.get()) == object; });
}

void signal::add_observer(html::element& e) { observers_.add(e); }
void signal::add_value_element(html::element& e) { value_elements_.add(e); }
void signal::remove_value_element(html::element& e) { value_elements_.remove(e); }

// A function often refers to its own signal, a circle that counting alone never frees; the
// collector sees it only if both are marked.
void signal::mark(JSRuntime* engine, JS_MarkFunc* mark) const {
    JS_MarkValue(engine, value_.get(), mark);
    JS_MarkValue(engine, function_.get(), mark);
}

// ---- Making them

tool::handle<signal> make_signal(hvalue initial) { return new signal(signal::kind::source, std::move(initial)); }

static tool::handle<signal> make_running(const xcontext& c, signal::kind kind, JSValueConst function) {
    if (!JS_IsFunction(c, function)) throw om::type_error("function expected");
    const tool::handle<signal> made = new signal(kind, {}, hvalue::hold(function));
    // Runs at once, so a computed has its value and its sources from the start. What the function
    // throws is reported, and the signal is made all the same, without a value.
    made->run(c);
    return made;
}
tool::handle<signal> make_computed(const xcontext& c, JSValueConst function) {
    return make_running(c, signal::kind::computed, function);
}
tool::handle<signal> make_effect(const xcontext& c, JSValueConst function) {
    const tool::handle<signal> made = make_running(c, signal::kind::effect, function);
    // Sources know their dependents only weakly, so this list keeps an effect alive that no script
    // has stored.
    state_of(c).effects.emplace_back(wrap(c, made));
    return made;
}

namespace {

// What the calling place of a script has made for the element; calls of one rendering are counted.
class own_place {
public:
    own_place(const xcontext& c, html::element& e, render_frame* frame)
        : c_(c), store_(kept_with(c, e, symbol::signals)) {
        int position = 0;
        const void* code = script_call_site(c, &position);
        // Two passes of a loop call from the same place and get the counts 0 and 1, so each has
        // its own signal. The depth keeps apart nested functions that stand for one element. All
        // this needs calls to come in the same order at each rendering.
        const int before = frame ? frame->made[{code, position}]++ : 0, depth = frame ? frame->depth : 0;
        name_ = hatom(c, JS_NewAtom(c, tool::format("%x:%d:%d:%d", intptr_t(code), position, depth, before).c_str()));
        if (JS_IsObject(store_.get())) return;
        store_ = hvalue(JS_NewObjectProto(c, JS_NULL));
        keep_with(c, e, symbol::signals, store_);
    }
    tool::handle<signal> known() const { return find_native<signal>(native_in(c_.get(store_.get(), name_).get())); }
    void keep(const tool::handle<signal>& made) {
        JS_DefinePropertyValue(c_, store_.get(), name_, wrap(c_, made), JS_PROP_C_W_E);
    }

private:
    const xcontext& c_;
    hvalue store_;
    hatom name_;
};

tool::handle<signal> signal_at(own_place place, hvalue initial) {
    // The initial value counts only the first time: signal(0) in a later rendering answers the
    // same signal, with 5 if that was set meanwhile.
    if (tool::handle<signal> known = place.known()) return known;
    tool::handle<signal> made = make_signal(std::move(initial));
    place.keep(made);
    return made;
}

}  // namespace

tool::handle<signal> signal_of_element(const xcontext& c, html::element& e, hvalue initial) {
    // Without a frame nothing is counted, so repeated calls from one place share one signal.
    return signal_at({c, e, nullptr}, std::move(initial));
}

tool::handle<signal> make_own_signal(const xcontext& c, hvalue initial) {
    render_frame* frame = state_of(c).frame;
    if (!frame || !frame->running) return make_signal(std::move(initial));
    return signal_at({c, *frame->running, frame}, std::move(initial));
}

tool::handle<signal> make_own_effect(const xcontext& c, JSValueConst function) {
    render_frame* frame = state_of(c).frame;
    if (!frame || !frame->running) return make_effect(c, function);
    own_place place(c, *frame->running, frame);
    // The effect of the last rendering would stay in the page's list and run beside the new one.
    if (const tool::handle<signal> before = place.known()) before->dispose(c);
    const tool::handle<signal> made = make_effect(c, function);
    place.keep(made);
    return made;
}

// ---- Elements that show a signal

void show_value(html::element& e, const tool::value& value) {
    // With a view and a behavior the value is set through the element; otherwise it is left with
    // the element as its only waiting value.
    if (html::view* v = e.view(); v && e.behaviors()) {
        e.set_value(v, value);
        return;
    }
    for (tool::value before; e.take_value(before);) continue;  // the first one would win
    e.add_value(value);
}

static signal* bound_to(const xcontext& c, html::element& e) {
    return find_native<signal>(native_in(kept_with(c, e, symbol::value).get()));
}

// True only if the element had a signal and now has none.
bool bind_value(const xcontext& c, html::element& e, signal* s) {
    const tool::handle<signal> before = bound_to(c, e);
    if (before == s) return false;
    if (before) before->remove_value_element(e);
    keep_with(c, e, symbol::value, s ? hvalue(wrap(c, tool::handle<signal>(s))) : hvalue(JS_UNDEFINED));
    if (!s) return true;
    s->add_value_element(e);
    // Peeked, not read: a component that binds a signal while it renders would otherwise render
    // again at each change of the value.
    show_value(e, js_to_value(c, s->peek().get()));
    return false;
}

void value_changed(const xcontext& c, html::element& e) {
    const tool::handle<signal> s = bound_to(c, e);
    tool::value value;
    // Passing the element keeps store from showing it the value it just gave. If a computed is
    // bound, set refuses and the signal stays as it was.
    if (s && e.get_value(e.view(), value)) s->set(c, hvalue(value_to_js(c, value)).get(), &e);
}

}  // namespace qjs
