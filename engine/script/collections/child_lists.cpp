/*
 * Gives scripts two live lists over the children of one element: one counts child elements only,
 * the other all child nodes. A list keeps no copy of the children, so length, item and list[0] are
 * worked out from the element at each access, and after a removal the later items have moved up by
 * one. For each list, one pair of a count and an item function serves the members and the
 * iterator, and the item function is also the template argument of the exotic hook.
 */
#include "script/collections/child_lists.h"

#include "script/dom/iterators.h"
#include "script/dom/markup_insertion.h"
#include "script/dom/wrapper_cache.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using html::node;

int element_count(element& e) { return e.element_count(); }
element* element_item(element& e, int index) { return e.element_at(index); }
int node_count(element& e) { return e.child_count(); }
node* node_item(element& e, int index) {
    // The index comes from a script and may be any number, so it is tested before the cast, where
    // -1 would become a huge position.
    return index >= 0 && index < e.child_count() ? e.children()[size_t(index)].get() : nullptr;
}

element* named_item(element& e, tool::wchars name) {
    // Without this, an empty name would match a child whose id, name or key is empty.
    if (name.is_empty()) return nullptr;
    // The order of the children comes before the order of the attributes: a first child with the
    // key "a" wins over a second one with the id "a".
    for (element* child = e.first_element(); child; child = child->next_element()) {
        for (int id : {html::attr::id, html::attr::name, html::attr::key}) {
            if (child->get_attribute(id).to_slice() == name) return child;
        }
    }
    return nullptr;
}

bool remove(const xcontext& c, element& e, int index) {
    // Holds the element while it leaves the tree, since its parent may have had the last
    // reference. With no element at the index the answer is false.
    tool::handle<element> leaving(e.element_at(index));
    return leaving && leaving->remove(true, c.view());
}

// list[0]: a property of the object itself, while there is such an item.
template <auto Item>
int get_own_property(JSContext* context, JSPropertyDescriptor* out, JSValueConst list, JSAtom name) {
    const int index = script_index_of(name);
    // A name that isn't an index, such as length, skips the lookup and gets 0, so the engine goes
    // on to the prototype and finds the member there.
    element* e = index < 0 ? nullptr : find_native<element>(native_in(list));
    node* item = e ? Item(*e, index) : nullptr;
    // Without a descriptor the engine asks only whether the item exists, and no script object is
    // made for it.
    if (item && out) {
        JSValue object = guarded(context, [&] { return wrap_node(context, item); });
        // The exception stays pending in the context, and -1 tells the engine so; the descriptor
        // is left unwritten.
        if (JS_IsException(object)) return -1;
        *out = {listed, object, JS_UNDEFINED, JS_UNDEFINED};
    }
    return item != nullptr;
}
constinit const JSClassExoticMethods element_hooks{.get_own_property = get_own_property<element_item>};
constinit const JSClassExoticMethods node_hooks{.get_own_property = get_own_property<node_item>};

constinit const auto element_list_members = members<self_or<"ElementList was deleted">>(
    tag("ElementList"), getter<element_count>("length", JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE),
    method<element_item>("item", 1), method<named_item>("namedItem", 1), method<append_content>("add", 2),
    method<remove>("remove", 1), method<iterate<element, element_count, element_item>>(symbol_iterator, 0));
constinit const auto node_list_members = members<self_or<"NodeList was deleted">>(
    tag("NodeList"), getter<node_count>("length", JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE),
    method<node_item>("item", 1), method<iterate<element, node_count, node_item>>(symbol_iterator, 0));

}  // namespace

constinit const script_class element_list_class{.name = "ElementList",
                                                .published_flags = hidden,
                                                .holds = holds<element>,
                                                .members = element_list_members,
                                                .finalizer = finalize_companion,
                                                .exotic = &element_hooks};
constinit const script_class node_list_class{.name = "NodeList",
                                             .published_flags = hidden,
                                             .holds = holds<element>,
                                             .members = node_list_members,
                                             .finalizer = finalize_companion,
                                             .exotic = &node_hooks};

hvalue new_element_list(JSContext* c, element* e) { return hvalue(new_companion(c, element_list_class, e)); }
hvalue new_node_list(JSContext* c, element* e) { return hvalue(new_companion(c, node_list_class, e)); }

}  // namespace qjs
