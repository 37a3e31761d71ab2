/*
 * Puts native iterators behind the script protocol: next() answers a fresh object with either
 * value or done, and Symbol.iterator answers the iterator itself, so that a loop can take it
 * directly.
 */
#include "script/dom/iterators.h"

#include "script/script_runtime.h"

namespace qjs {

namespace {

JSValue next(call& c, iterator& i) { return i.next(c); }
same_object itself(iterator&) { return {}; }

constinit const auto iterator_members = members<self_or<"Iterator was deleted">>(
    tag("Iterator"), method<next>("next", 0), method<itself>(symbol_iterator, 0));

// Takes over the value: held frees it if the object can't be made, and JS_DefinePropertyValue
// frees it even when it fails, hence release().
JSValue answer(call& c, name key, JSValue value) {
    hvalue object(JS_NewObject(c.context)), held(value);
    if (JS_IsException(object.get()) ||
        JS_DefinePropertyValue(c.context, object.get(), c.context.runtime()[key], held.release(), JS_PROP_C_W_E) < 0)
        throw exec_exception();
    return object.release();
}

}  // namespace

constinit const script_class iterator_class{
    .name = "Iterator", .published_on = nullptr, .holds = holds<iterator>, .members = iterator_members};

JSValue next_item(call& c, JSValue item) { return answer(c, name::value, item); }
JSValue finished(call& c) { return answer(c, name::done, JS_MKVAL(JS_TAG_BOOL, true)); }

}  // namespace qjs
