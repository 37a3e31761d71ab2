/*
 * Turns the constant class tables into classes of the engine and makes the objects that hold
 * native values. An id is given once for the process, the class is registered once in each
 * runtime, and prototype and constructor are built once in each context; declare goes through
 * these in that order. The ids index two tables that lead from a script object back to its class
 * and to the type it holds. A pointer handed in for a new object changes owner, so a failing path
 * releases it before it throws.
 */
#include "script/binding/class_table.h"

#include <mutex>

namespace qjs {

std::atomic<const native_type*> held_types[most_script_classes];

namespace {

// By class id. Written under the lock below, and only once for each.
std::atomic<const script_class*> classes[most_script_classes];

// The left operand's class is asked first, then the right one's, but the function gets both in
// their written order. For 2 * p the number has no class here, so the row of p runs with a = 2.
// Without a row the answer is 0.
int operate(JSContext* context, JSValue* out, ScriptOperator which, JSValueConst a, JSValueConst b) {
    for (JSValueConst operand : {a, b}) {
        const script_class* its = class_of(operand);
        if (!its) continue;
        for (const operator_row& row : its->members.operators) {
            if (row.which == which) return row.run(context, out, a, b);
        }
    }
    return 0;
}

// Null is an unbound object with nothing to release. Otherwise holds is set, because
// register_in_runtime picks this finalizer only for classes that hold something.
void finalize(JSRuntime*, JSValue object) {
    if (void* held = script_native_of(object)) class_of(object)->holds->release(held);
}

JSClassID id_in_process(const script_class& c) {
    static std::mutex lock;
    std::lock_guard guard(lock);
    if (JSClassID known = c.id) return known;
    JSClassID id = 0;
    JS_NewClassID(&id);
    if (id >= most_script_classes) throw std::length_error("too many script classes");
    if (!c.members.operators.empty()) script_set_operators(id, operate);
    // Only the first class to hold a type becomes its own_class; for a second one the exchange
    // finds a pointer there and leaves it.
    const script_class* none = nullptr;
    if (c.holds) c.holds->own_class.compare_exchange_strong(none, &c);
    classes[id] = &c;
    held_types[id] = c.holds;
    // Stored last, since register_in_runtime reads the id without the lock: whoever sees it set
    // finds the tables filled.
    return c.id = id;
}

void register_in_runtime(JSContext* context, const script_class& c) {
    JSClassID id = c.id ? c.id.load() : id_in_process(c);
    JSRuntime* runtime = JS_GetRuntime(context);
    if (JS_IsRegisteredClass(runtime, id)) return;
    JSClassDef definition{};
    definition.class_name = c.engine_name ? c.engine_name : c.name;
    definition.finalizer = c.finalizer ? c.finalizer : c.holds ? finalize : nullptr;
    definition.gc_mark = c.mark;
    definition.exotic = const_cast<JSClassExoticMethods*>(c.exotic);
    if (JS_NewClass(runtime, id, &definition)) throw std::bad_alloc();
}

hvalue checked(JSValue value) {
    if (JS_IsException(value)) throw exec_exception();
    return hvalue(value);
}

hvalue prototype_of(JSContext* context, const script_class& c) {
    // The registration is checked first because JS_GetClassProto indexes the context's prototypes
    // without a bounds check. A class that is registered but not yet declared in this context has
    // no object there, so the result is empty.
    hvalue prototype(c.id && JS_IsRegisteredClass(JS_GetRuntime(context), c.id) ? JS_GetClassProto(context, c.id)
                                                                                : JS_UNDEFINED);
    return JS_IsObject(prototype.get()) ? prototype : hvalue();
}

void publish(JSContext* context, JSValueConst constructor, const char* where, const char* name, int flags) {
    hvalue place(JS_GetGlobalObject(context));
    if (*where) place = checked(JS_GetPropertyStr(context, place.get(), where));
    JS_DefinePropertyValueStr(context, place.get(), name, JS_DupValue(context, constructor), flags);
}

JSValue bound_object(JSContext* context, const script_class& c, JSValueConst prototype, void* stored) {
    JSValue object = JS_NewObjectProtoClass(context, prototype, c.id);
    if (!JS_IsException(object)) {
        JS_SetOpaque(object, stored);
        return object;
    }
    if (stored && c.holds) c.holds->release(stored);
    throw exec_exception();
}

}  // namespace

void install(JSContext* context, JSValueConst object, member_rows rows) {
    // The engine keeps pointers to rows whose functions it makes later, so a table has to outlive
    // the contexts it is installed in.
    JS_SetPropertyFunctionList(context, object, rows.members.data(), int(rows.members.size()));
}

void declare(JSContext* context, const script_class& c) {
    register_in_runtime(context, c);
    if (!prototype_of(context, c).is_empty()) return;

    hvalue prototype =
        checked(c.parent ? JS_NewObjectProto(context, prototype_of(context, *c.parent).get()) : JS_NewObject(context));
    install(context, prototype.get(), c.members);
    // The class id travels as the function's magic number: the construct functions are shared by
    // classes and learn from it which one is meant.
    hvalue constructor = checked(JS_NewCFunctionMagic(
        context, c.constructor.run, c.name, c.constructor_length,
        c.constructor.works_as_function ? JS_CFUNC_constructor_or_func_magic : JS_CFUNC_constructor_magic, int(c.id)));
    install(context, constructor.get(), c.statics);
    JS_SetConstructor(context, constructor.get(), prototype.get());
    if (c.published_on) publish(context, constructor.get(), c.published_on, c.name, c.published_flags);
    // The prototype in this slot is also the mark that the class is declared. It's set last, so a
    // declaration that threw on the way can be tried again.
    JS_SetClassProto(context, c.id, prototype.release());
}

void publish(JSContext* context, const script_class& c, const char* place, const char* name) {
    const hvalue constructor = checked(JS_GetPropertyStr(context, prototype_of(context, c).get(), "constructor"));
    publish(context, constructor.get(), place, name, hidden);
}

const script_class* class_of(JSValueConst value) {
    JSClassID id = script_class_of(value);
    return id < most_script_classes ? classes[id].load(std::memory_order_relaxed) : nullptr;
}

void refuse_native(native_link found, const native_type& wanted, const char* message) {
    if (found.type == &out_of_reach) throw om::type_error("the object belongs to another page");
    if (message) throw om::type_error(message);
    const script_class* own = wanted.own_class;
    throw om::type_error(tool::string(own ? own->name : "Object") + " expected");
}

JSValue new_object(JSContext* context, const script_class& c, void* stored) {
    hvalue prototype = prototype_of(context, c);
    if (!prototype.is_empty()) return bound_object(context, c, prototype.get(), stored);
    if (stored && c.holds) c.holds->release(stored);
    throw om::type_error(tool::string(c.name) + " isn't available here");
}

JSValue new_object_for(JSContext* context, const native_type& held, void* stored) {
    if (const script_class* own = held.own_class) return new_object(context, *own, stored);
    held.release(stored);
    throw om::type_error("no class holds this object");
}

// ---- Constructors

JSValue construct_nothing(JSContext* context, JSValueConst, int, JSValueConst*, int class_id) {
    return JS_ThrowTypeError(context, "%s can't be constructed", classes[class_id].load()->name);
}

JSValue construct_unbound(JSContext* context, JSValueConst new_target, int, JSValueConst*, int class_id) {
    return guarded(context, [&] { return construct(context, new_target, class_id, nullptr); });
}

JSValue construct(JSContext* context, JSValueConst new_target, int class_id, void* stored) {
    const script_class& c = *classes[class_id].load();
    if (JS_IsUndefined(new_target)) return new_object(context, c, stored);  // called without `new`
    // Read from new.target, not from the class, so that objects of a script's subclass get the
    // subclass's prototype. The property can be a getter that throws, and then nothing else owns
    // stored.
    JSValue prototype = JS_GetPropertyStr(context, new_target, "prototype");
    if (JS_IsException(prototype)) {
        if (stored) c.holds->release(stored);
        throw exec_exception();
    }
    return bound_object(context, c, hvalue(prototype).get(), stored);
}

// ---- Arrays and buffers

int length_of_array(JSContext* context, JSValueConst array) {
    constexpr int most_items = 1 << 24;
    if (JS_IsArray(context, array) <= 0) throw om::type_error("Array expected");
    double length = to_double(context, checked(JS_GetPropertyStr(context, array, "length")).get());
    // A length may reach 4294967295, more than an int holds, so it's compared as a double before
    // the cast.
    if (length > most_items) throw om::range_error("the array is too long");
    return int(length);
}

hvalue item_of_array(JSContext* context, JSValueConst array, int index) {
    return checked(JS_GetPropertyUint32(context, array, uint32_t(index)));
}

tool::bytes bytes_of(JSContext* context, JSValueConst buffer) {
    size_t size = 0;
    const uint8_t* bytes = JS_GetArrayBuffer(context, &size, is_missing(buffer) ? JS_UNDEFINED : buffer);
    if (!bytes) throw exec_exception();
    return {bytes, size};
}

JSValue new_array(JSContext* context) { return checked(JS_NewArray(context)).release(); }

void add_item(JSContext* context, JSValueConst array, int index, JSValue item) {
    // Consumes item even when it fails, so the caller must not free it. Defining instead of
    // setting keeps setters on Array.prototype from running.
    if (JS_DefinePropertyValueUint32(context, array, uint32_t(index), item, JS_PROP_C_W_E) < 0) throw exec_exception();
}

}  // namespace qjs
