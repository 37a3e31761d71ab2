/*
 * Stores values as properties of script objects under symbols, and for a node outside a page also
 * puts its object into a list of the page, which a deferred task empties.
 */
#include "script/dom/kept_values.h"

#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "script/script_view.h"

namespace qjs {

void note(const xcontext& c, JSValueConst object, symbol key, hvalue value) {
    JS_DefinePropertyValue(c, object, c.runtime()[key], value.release(), JS_PROP_C_W_E);
}

hvalue noted(const xcontext& c, JSValueConst object, symbol key) {
    return hvalue(script_own_value(c, object, c.runtime()[key]));
}

hvalue object_to_keep(const xcontext& c, html::node& n) {
    hvalue object(wrap_node(c, &n));
    auto* v = tool::as<xview>(c.view());
    if (!v || n.is_connected()) return object;
    std::vector<hvalue>& held = c.page().parts().held_objects;
    // Only the first entry defers the emptying; the handle keeps the page's context alive until
    // then.
    if (held.empty())
        v->defer(new tool::function_functor([page = tool::handle<context>(&c.page())] {
            // Swapped out first, so that whatever runs while these are released finds an empty
            // list.
            const std::vector<hvalue> ending = std::exchange(page->parts().held_objects, {});
        }));
    held.push_back(object);
    return object;
}

void keep_with(const xcontext& c, html::node& n, symbol key, hvalue value) {
    note(c, object_to_keep(c, n).get(), key, std::move(value));
}

hvalue kept_with(const xcontext& c, const html::node& n, symbol key) {
    // Makes no object: a node without one can't have anything kept.
    void* object = keeper_of(c).object_of(n);
    return object ? noted(c, JS_MKPTR(JS_TAG_OBJECT, object), key) : hvalue(JS_UNDEFINED);
}

}  // namespace qjs
