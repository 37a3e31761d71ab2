/*
 * Shows the attributes of an element to scripts as a live list. The members item and getNamedItem
 * return small objects with a name and a value, while the exotic hooks let list[0] and list.title
 * read, and list.title = "x" write, the element directly. The list object stores no attributes:
 * each hook finds the element anew through element_of, and when there is none, reads find no
 * property and writes do nothing but still report success.
 */
#include "script/collections/attribute_list.h"

#include "foundation/text_convert.h"
#include "script/dom/iterators.h"
#include "script/dom/new_nodes.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "style/declared_properties.h"

namespace qjs {

namespace {

using html::element;

// What scripts get for one attribute: an object of its own, which changes nothing.
struct attribute {
    tool::string name;
    tool::ustring value;
};

}  // namespace

template <>
struct result<attribute> {
    // JS_DefinePropertyValue takes over the reference to each string, so only the object itself
    // needs an hvalue.
    static JSValue make(call& c, const attribute& a) {
        hvalue object(JS_NewObject(c.context));
        const runtime& names = c.context.runtime();
        JS_DefinePropertyValue(c.context, object.get(), names[name::name], make_string_utf8(c.context, a.name),
                               JS_PROP_C_W_E);
        JS_DefinePropertyValue(c.context, object.get(), names[name::value], make_string(c.context, a.value),
                               JS_PROP_C_W_E);
        return object.release();
    }
};

namespace {

int count(element& e) { return int(e.attributes().items().size()); }
std::optional<attribute> item(element& e, int index) {
    // Tested before the cast to size_t, which would turn -1 into a huge position. With three
    // attributes, item(3) and item(-1) both give null.
    if (index < 0 || index >= count(e)) return {};
    const html::attribute_item& one = e.attributes().items()[size_t(index)];
    return attribute{html::attr::name_of_id(one.id), one.value};
}

std::optional<attribute> named_item(element& e, tool::string name) {
    // What a style attribute said, once it has become declarations.
    if (name == "style" && !e.has_attribute(html::attr::style) && e.runtime_style())
        return attribute{name, e.runtime_style()->to_css_text()};
    const html::attribute_item* one = e.attributes().find(html::attr::find_id(name));
    return one ? std::optional(attribute{name, one->value}) : std::nullopt;
}

// ---- As properties: list[0], list.title = "x", delete list.title, "title" in list

element* element_of(JSValueConst list) { return find_native<element>(native_in(list)); }
// Only set_property passes true for registers; reading, deleting and "in" look a name up without
// it.
int id_of(JSContext* c, JSAtom name, bool registers = false) {
    const hvalue text(JS_AtomToString(c, name));
    return keeper_of(c).attribute_id(c, text.get(), registers);
}

// Answers 1 for a property, 0 for none and -1 for an exception, as the engine expects. A name that
// is an index goes by position and any other by attribute name: list[0] gives an object with name
// and value, but list.title gives just the text.
int get_own_property(JSContext* context, JSPropertyDescriptor* out, JSValueConst list, JSAtom name) {
    element* e = element_of(list);
    if (!e) return 0;
    const int index = script_index_of(name);
    const html::attribute_item* named = index < 0 ? e->attributes().find(id_of(context, name)) : nullptr;
    if (!named && (index < 0 || index >= count(*e))) return 0;
    // The engine passes no descriptor when it only wants to know whether the property exists, so
    // no value is made that nobody would free.
    if (!out) return 1;
    // to_script wants a call, and a hook has none; this one has no arguments and serves for its
    // context.
    call c{context, list, 0, nullptr};
    JSValue value =
        guarded(context, [&] { return named ? make_string(context, named->value) : to_script(c, item(*e, index)); });
    if (JS_IsException(value)) return -1;
    *out = {listed, value, JS_UNDEFINED, JS_UNDEFINED};
    return 1;
}

// 1 means that the delete succeeded, which holds as well for an attribute that was never there.
int delete_property(JSContext* context, JSValueConst list, JSAtom name) {
    if (element* e = element_of(list)) e->remove_attribute(id_of(context, name), xcontext(context).view());
    return 1;
}

int set_property(JSContext* context, JSValueConst list, JSAtom name, JSValueConst value, JSValueConst, int flags) {
    element* e = element_of(list);
    // The length is computed, so writing it is ignored without an error. This comes before the
    // test for undefined, so that list.length = undefined doesn't remove an attribute either.
    if (!e || name == runtime::of(context)[name::length]) return 1;
    // list.title = undefined does the same as delete list.title, and is settled before the name is
    // registered.
    if (JS_IsUndefined(value)) return delete_property(context, list, name);
    const int id = id_of(context, name, true);
    e->set_attribute(id, to_wstring(context, value), xcontext(context).view(),
                     writer_of_attribute(flags & SCRIPT_NAME_IS_WRITTEN, id, value));
    return 1;
}

// Object.defineProperty comes down to an assignment of the value. Getter, setter and flags are
// dropped, and the 0 means that SCRIPT_NAME_IS_WRITTEN is not passed on.
int define_own_property(JSContext* context, JSValueConst list, JSAtom name, JSValueConst value, JSValueConst,
                        JSValueConst, int) {
    return set_property(context, list, name, value, list, 0);
}

int has_property(JSContext* context, JSValueConst list, JSAtom name) {
    element* e = element_of(list);
    return e && e->has_attribute(id_of(context, name));
}

// There is no get_property hook, so the engine reads through get_own_property first and goes on to
// the prototype when that answers 0. That is how list.item reaches the method, and why an
// attribute called "item" would hide it.
constinit const JSClassExoticMethods hooks{.get_own_property = get_own_property,
                                           .delete_property = delete_property,
                                           .define_own_property = define_own_property,
                                           .has_property = has_property,
                                           .set_property = set_property};

constinit const auto rows = members<self_or<"Element was deleted">>(
    tag("Element.AttributeList"), getter<count>("length", JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE),
    method<item>("item", 1), method<named_item>("getNamedItem", 1),
    method<iterate<element, count, item>>(symbol_iterator, 0));

}  // namespace

constinit const script_class attribute_list_class{.name = "AttributeList",
                                                  .published_on = "Element",
                                                  .holds = holds<element>,
                                                  .members = rows,
                                                  .finalizer = finalize_companion,
                                                  .exotic = &hooks};

}  // namespace qjs
