/*
 * Puts an object into the prototype chain of the global object that answers property lookups with
 * the page's element of that id, so that a variable on the global object itself comes first.
 */
#include "script/dom/named_elements.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "script/binding/class_table.h"
#include "script/binding/native_objects.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"

namespace qjs {

namespace {

int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst, JSAtom name) {
    html::document* page = xcontext(c).document();
    html::element* e = page ? page->find_by_id(to_wstring(c, hvalue(JS_AtomToString(c, name)).get())) : nullptr;
    if (!e || html::is_edited_markup(*e)) return 0;  // that may be anybody's
    // A script may take the name for a variable of its own.
    if (out) *out = {hidden, wrap_node(c, e), JS_UNDEFINED, JS_UNDEFINED};
    return 1;
}

constinit const JSClassExoticMethods hooks{.get_own_property = get_own_property};
constinit const auto no_members = functions(tag("WindowProperties"));
constinit const script_class named_elements_class{
    .name = "WindowProperties", .published_on = nullptr, .members = no_members, .exotic = &hooks};

}  // namespace

void declare_named_elements(JSContext* c) {
    declare(c, named_elements_class);
    const hvalue global(JS_GetGlobalObject(c)), elements(new_object(c, named_elements_class, nullptr));
    // The new object must take over the global's former prototype before it becomes that prototype
    // itself. The other way round, it would be linked to itself.
    JS_SetPrototype(c, elements.get(), hvalue(JS_GetPrototype(c, global.get())).get());
    JS_SetPrototype(c, global.get(), elements.get());
}

}  // namespace qjs
