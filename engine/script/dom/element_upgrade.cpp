/*
 * Gives an element's existing script object a script class by running that class's constructor on
 * it. give_class leaves the object in a thread-local slot; construct_element, reached when the
 * chain of super() calls arrives at Element, takes it out and returns it in place of a new object.
 * take_class puts back the prototype registered for the object's own class.
 */
#include "script/dom/element_upgrade.h"

#include "script/script_runtime.h"

namespace qjs {

namespace {

thread_local JSValueConst upgraded = JS_UNDEFINED;  // whose constructor is about to run

void set_prototype(const xcontext& c, JSValueConst object, JSValueConst prototype) {
    if (JS_SetPrototype(c, object, prototype) < 0) throw exec_exception();
}

}  // namespace

JSValue construct_element(JSContext* context, JSValueConst new_target, int count, JSValueConst* arguments,
                          int class_id) {
    // Emptied at once, so that a further `new` inside the same constructor goes to
    // construct_unbound instead of taking this object again.
    const JSValueConst object = std::exchange(upgraded, JS_UNDEFINED);
    if (!JS_IsObject(object)) return construct_unbound(context, new_target, count, arguments, class_id);
    return guarded(context, [&] {
        const xcontext c(context);
        set_prototype(c, object, c.get(new_target, name::prototype).get());
        return hvalue::hold(object).release();
    });
}

void give_class(const xcontext& c, html::element& e, JSValueConst its_class, std::span<const hvalue> arguments) {
    const hvalue object(wrap_node(c, &e)), before(JS_GetPrototype(c, object.get()));
    script_call_scope scope(c.view());
    upgraded = object.get();
    const hvalue made(JS_CallConstructor(c, its_class, int(arguments.size()),
                                         reinterpret_cast<JSValue*>(const_cast<hvalue*>(arguments.data()))));
    // A constructor that throws early never reaches construct_element, and the next plain `new`
    // would then take this object.
    upgraded = JS_UNDEFINED;
    c.request_pending_jobs();
    // A constructor may return some other object, so success means that the same one came back.
    const bool is_same = JS_IsObject(made.get()) && JS_VALUE_GET_PTR(made.get()) == JS_VALUE_GET_PTR(object.get());
    if (is_same) return;
    const hvalue thrown(JS_IsException(made.get()) ? JS_GetException(c) : JS_UNDEFINED);
    set_prototype(c, object.get(), before.get());
    if (thrown.is_defined()) throw om::js_error(thrown);
    throw om::type_error("the class of an element stands on Element");
}

void take_class(const xcontext& c, html::element& e) {
    const hvalue object(wrap_node(c, &e));
    set_prototype(c, object.get(), hvalue(JS_GetClassProto(c, script_class_of(object.get()))).get());
}

}  // namespace qjs
