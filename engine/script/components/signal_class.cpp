// The script class of signals.
#include "script/binding/class_table.h"
#include "script/components/signals.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

// Stands behind both "value" and valueOf, so s.value and s + 1 each make the reader depend on the
// signal. Only peek reads without that.
hvalue value(const xcontext& c, signal& s) { return s.read(c); }
void set_value(const xcontext& c, signal& s, JSValueConst value) { s.set(c, value); }
// Unlike an assignment, this tells the dependents even when the value is the same, as after a
// change inside an object.
bool send(const xcontext& c, signal& s, JSValueConst value) { return s.send(c, value); }
tool::ustring to_text(const xcontext& c, signal& s) { return to_wstring(c, s.read(c).get()); }
hvalue peek(signal& s) { return s.peek(); }
bool dispose(const xcontext& c, signal& s) { return s.dispose(c), true; }

std::vector<tool::handle<html::element>> value_elements(signal& s) { return s.value_elements().living(); }
std::vector<tool::handle<html::element>> observing_elements(signal& s) { return s.observers().living(); }

constinit const auto signal_members = members(
    tag("Signal"), accessor<value, set_value>("value", JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE),
    method<send>("send", 1), method<value>("valueOf", 0), method<to_text>("toString", 0), method<dispose>("dispose", 0),
    method<peek>("peek", 0), getter<value_elements>("valueElements"), getter<observing_elements>("observingElements"));

void mark_signal(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    // The collector takes marked values for garbage along with the object. A signal that lives on
    // without the object must not report them, or it would be left with freed values.
    if (const signal* s = held_alone<signal>(object)) s->mark(engine, mark);
}
void finalize_signal(JSRuntime*, JSValue object) {
    auto* s = static_cast<signal*>(script_native_of(object));
    if (!s) return;
    // The signal may outlive its script object. The pointer is cleared so that the next wrap makes
    // a new object and doesn't revive a dead one.
    s->object = nullptr;
    // Gives back the reference that the object had to the signal; this may delete it, so nothing
    // may touch it afterwards.
    s->release();
}

// Whatever it is given: scripts set the value afterwards.
JSValue construct_signal(JSContext* context, JSValueConst new_target, int, JSValueConst*, int class_id) {
    return guarded(context, [&] {
        const tool::handle<signal> made = make_signal(hvalue(JS_NULL));
        const JSValue object = construct(context, new_target, class_id, stored_form(made));
        // The signal learns its object here, so that wrap later answers this very one, also when a
        // script class extends Signal.
        if (!JS_IsException(object)) made->object = JS_VALUE_GET_PTR(object);
        return object;
    });
}

constinit const script_class signal_class{.name = "Signal",
                                          .holds = holds<signal>,
                                          .constructor = {construct_signal},
                                          .members = signal_members,
                                          .mark = mark_signal,
                                          .finalizer = finalize_signal};

}  // namespace

void declare_signal_class(JSContext* c) { declare(c, signal_class); }

// One signal has one living object, so scripts can compare signals with ===, and dispose finds an
// effect by its pointer. The signal's pointer counts no reference, else the two would keep each
// other alive; the caller gets one of its own.
JSValue native<signal>::wrap(JSContext* c, signal& s) {
    if (s.object) return hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, s.object)).release();
    const JSValue made = new_object(c, signal_class, stored_form(tool::handle<signal>(&s)));
    s.object = JS_VALUE_GET_PTR(made);
    return made;
}

}  // namespace qjs
