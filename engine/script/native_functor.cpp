/*
 * Wraps a native function in a script object that can be called like any function. The object owns
 * one reference to the function, taken when it is made and given back by the finalizer; a call
 * converts the arguments, invokes the function and converts its answer. declare_native_functor has
 * to run for a context before objects are made there, as it registers the class and sets its
 * prototype.
 */
#include "script/native_functor.h"

#include "script/script_errors.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"

namespace qjs {

namespace {

// One id serves the whole process, while each runtime still has to register the class under it.
JSClassID class_id() {
    static const JSClassID id = new_class_id();
    return id;
}

tool::native_functor_holder* function_of(JSValueConst object) {
    return static_cast<tool::native_functor_holder*>(JS_GetOpaque(object, class_id()));
}

void finalize(JSRuntime* engine, JSValue object) {
    tool::native_functor_holder* function = function_of(object);
    if (!function) return;
    // Finalizers run while the engine frees objects, where no script may run. The function goes
    // into a value for end_later first, so that the release below isn't what ends it.
    runtime::of(engine).end_later(tool::value::make_resource(function));
    function->release();
}

JSValue call(JSContext* c, JSValueConst object, JSValueConst, int count, JSValueConst* given, int flags) {
    return guarded(c, [&] {
        if (flags & JS_CALL_FLAG_CONSTRUCTOR) throw om::type_error("not a constructor");
        // Holds the function during the call: what it invokes may drop the last reference to the
        // script object.
        const tool::handle<tool::native_functor_holder> function = function_of(object);
        constexpr int usual = 8;
        tool::value few[usual];
        tool::array<tool::value> many;
        // Up to 8 arguments stay on the stack; a ninth moves all of them to the array.
        if (count > usual) many.resize(count);
        tool::value* arguments = count > usual ? many.begin() : few;
        for (int i = 0; i < count; ++i) arguments[i] = js_to_value(c, given[i]);
        return value_to_js(c, function->invoke({arguments, size_t(count)}));
    });
}

JSValue construct(JSContext* c, JSValueConst, int, JSValueConst*) {
    return JS_ThrowTypeError(c, "NativeFunctor: only native code makes them");
}

}  // namespace

JSValue new_native_functor(JSContext* c, tool::native_functor_holder& function) {
    JSValue object = JS_NewObjectClass(c, int(class_id()));
    if (JS_IsException(object)) return object;
    // Only after the object exists, so that a failed creation leaves no reference behind.
    function.add_ref();
    JS_SetOpaque(object, &function);
    return object;
}

void declare_native_functor(JSContext* c) {
    static constexpr JSClassDef definition{"NativeFunctor", finalize, nullptr, call, nullptr};
    JSRuntime* engine = JS_GetRuntime(c);
    // The class belongs to the runtime, the prototype and constructor to the context. A second
    // context of the same runtime skips this step but needs all that follows.
    if (!JS_IsRegisteredClass(engine, class_id())) JS_NewClass(engine, class_id(), &definition);
    const hvalue global(JS_GetGlobalObject(c)), function(JS_GetPropertyStr(c, global.get(), "Function"));
    const hvalue functions(JS_GetPropertyStr(c, function.get(), "prototype"));  // call, apply and bind
    JSValue prototype = JS_NewObjectProto(c, functions.get());
    const hvalue tag_of(JS_GetPropertyStr(c, global.get(), "Symbol"));
    const hvalue tag_symbol(JS_GetPropertyStr(c, tag_of.get(), "toStringTag"));
    JS_DefinePropertyValue(c, prototype, hatom(c, JS_ValueToAtom(c, tag_symbol.get())),
                           JS_NewString(c, definition.class_name), JS_PROP_CONFIGURABLE);
    JSValue constructor = JS_NewCFunction2(c, construct, definition.class_name, 2, JS_CFUNC_constructor_or_func, 0);
    // Borrows both values. It must come before the next two calls, which take over the constructor
    // and the prototype.
    JS_SetConstructor(c, constructor, prototype);
    JS_DefinePropertyValueStr(c, global.get(), definition.class_name, constructor, JS_PROP_CONFIGURABLE);
    JS_SetClassProto(c, class_id(), prototype);
}

}  // namespace qjs
