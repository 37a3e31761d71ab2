/*
 * Makes and reads the marked arrays that stand for markup, and turns nested content into one flat
 * list of items with places. `make_virtual_node` builds and marks an array, `is_one` recognizes
 * it, and the constructor takes its parts out. `flat_children` and `flat_list` hand content to
 * `flattening`, whose `add` and `add_list` call each other: arrays and fragments are opened, while
 * other values become items. `check_nesting` ends content that contains itself.
 */
#include "script/components/virtual_nodes.h"

#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

hvalue item(JSContext* c, JSValueConst array, uint32_t index) {
    hvalue found(JS_GetPropertyUint32(c, array, index));
    if (JS_IsException(found.get())) throw exec_exception();
    return found;
}

uint32_t length_of(JSContext* c, JSValueConst array) {
    const hvalue length(JS_GetProperty(c, array, runtime::of(c)[name::length]));
    return JS_VALUE_GET_TAG(length.get()) == JS_TAG_INT ? uint32_t(JS_VALUE_GET_INT(length.get())) : 0;
}

// A null or a text where attributes or children belong counts as none given.
hvalue object_or_undefined(hvalue value) { return JS_IsObject(value.get()) ? value : hvalue(JS_UNDEFINED); }

}  // namespace

JSValue make_virtual_node(JSContext* c, JSValueConst, int count, JSValueConst* parts) {
    const JSValue node = script_new_array(c, count, parts);
    // Flags of 0 make the mark neither writable, enumerable nor configurable, so a script that
    // holds the array can't alter or delete it.
    if (!JS_IsException(node)) JS_DefinePropertyValue(c, node, runtime::of(c)[symbol::node], JS_TRUE, 0);
    return node;
}

// The length is tested as well, since the mark doesn't keep a script from making the array longer
// or shorter. The constructor counts on these three items.
bool virtual_node::is_one(JSContext* c, JSValueConst value) {
    return JS_IsObject(value) && JS_IsBool(script_own_value(c, value, runtime::of(c)[symbol::node])) &&
           length_of(c, value) == 3;
}

virtual_node::virtual_node(JSContext* c, JSValueConst node)
    : object(hvalue::hold(node)),
      tag(item(c, node, 0)),
      attributes(object_or_undefined(item(c, node, 1))),
      children(object_or_undefined(item(c, node, 2))) {}

virtual_node virtual_node::make(JSContext* c, hvalue tag, hvalue attributes, hvalue children) {
    JSValueConst parts[] = {tag.get(), attributes.get(), children.get()};
    return {c, hvalue(make_virtual_node(c, JS_UNDEFINED, 3, parts)).get()};
}

tool::string virtual_node::tag_name(JSContext* c) const { return to_string(c, tag.get()); }

bool virtual_node::is_fragment(JSContext* c) const {
    if (!JS_IsString(tag.get())) return false;
    const tool::string name = tag_name(c);
    return name.is_empty() || name == "fragment";
}

bool virtual_node::is_empty(JSContext* c) const {
    return !JS_IsObject(children.get()) || !length_of(c, children.get());
}

void check_nesting(int depth) {
    if (depth > 256) throw om::range_error("lists of children are nested too deeply");
}

// 0 and an empty text aren't among these: `flattening::add` makes items of them.
bool shows_nothing(JSValueConst value) { return JS_IsNull(value) || is_undefined(value) || JS_IsBool(value); }

namespace {

// The items of an array or a fragment; undefined for anything else.
hvalue items_of(const xcontext& c, JSValueConst value) {
    // A virtual node is an array itself, so this comes before JS_IsArray. Otherwise a div would be
    // opened into its tag, attributes and children.
    if (virtual_node::is_one(c, value)) {
        const virtual_node node(c, value);
        if (!node.is_fragment(c)) return hvalue(JS_UNDEFINED);
        return JS_IsObject(node.children.get()) ? node.children : hvalue(JS_NewArray(c));
    }
    return JS_IsArray(c, value) > 0 ? hvalue::hold(value) : hvalue(JS_UNDEFINED);
}

class flattening {
public:
    explicit flattening(const xcontext& c) : c_(c) {}

    void add(JSValueConst value, uint32_t place, int depth = 0) {
        if (shows_nothing(value))
            all.push_back({{}, place});
        else if (const hvalue items = items_of(c_, value); items.is_defined())
            add_list(items.get(), place, depth + 1);
        else if (JS_IsString(value) || virtual_node::is_one(c_, value) || find_native<html::node>(native_in(value)))
            all.push_back({hvalue::hold(value), place});
        else
            all.push_back({hvalue(make_string(c_, to_wstring(c_, value))), place});
    }

    void add_list(JSValueConst list, uint32_t place, int depth) {
        check_nesting(depth);
        // Adding 1 keeps a list at place 0 from getting 0. The product wraps at 32 bits: for place
        // 1 it is 0x3C6EF362, and the first item gets 0xBC6EF362 once the top bit marks it as
        // standing in a list.
        const uint32_t count = length_of(c_, list), first = (place + 1) * 0x9E3779B1;  // far from those of other lists
        // An empty list leaves one empty item at its own place.
        if (!count) all.push_back({{}, place});
        for (uint32_t i = 0; i < count; ++i) add(item(c_, list, i).get(), (first + i) | 0x80000000, depth);
    }

    std::vector<content_item> all;

private:
    const xcontext& c_;
};

}  // namespace

std::vector<content_item> flat_children(const xcontext& c, JSValueConst children) {
    if (!JS_IsObject(children)) return {};
    hvalue list = hvalue::hold(children);
    // A list alone is the content itself.
    for (int depth = 0; length_of(c, list.get()) == 1; ++depth) {
        check_nesting(depth);
        hvalue inner = items_of(c, item(c, list.get(), 0).get());
        if (!inner.is_defined()) break;
        list = std::move(inner);
    }
    // With [[a, b]] the outer list is gone by now, and a and b get places 0 and 1. With [[a, b],
    // c] they get 0x9E3779B1 and 0x9E3779B2, and c gets 1.
    flattening flat(c);
    for (uint32_t i = 0, count = length_of(c, list.get()); i < count; ++i) flat.add(item(c, list.get(), i).get(), i);
    return std::move(flat.all);
}

std::vector<content_item> flat_list(const xcontext& c, JSValueConst list, uint32_t place) {
    flattening flat(c);
    if (JS_IsObject(list)) flat.add_list(list, place, 0);
    return std::move(flat.all);
}

hvalue new_list(JSContext* c, const std::vector<hvalue>& items) {
    static_assert(sizeof(hvalue) == sizeof(JSValue));
    return hvalue(
        script_new_array(c, int(items.size()), reinterpret_cast<JSValueConst*>(const_cast<hvalue*>(items.data()))));
}

hvalue copy_of(const xcontext& c, JSValueConst object) {
    hvalue copy(script_new_object(c));
    copy_properties(c, object, copy.get());
    return copy;
}

void copy_properties(const xcontext& c, JSValueConst from, JSValueConst to, JSAtom but_for) {
    if (!JS_IsObject(from)) return;
    const int names = script_is_written(from) ? SCRIPT_NAME_IS_WRITTEN : 0;
    for_each_property(c, from, [&](JSAtom name, const hvalue& value) {
        // Defining, unlike assigning, runs no setter of the target. The call takes over the value
        // it is given, so it gets a reference of its own.
        if (name != but_for) JS_DefinePropertyValue(c, to, name, hvalue(value).release(), JS_PROP_C_W_E | names);
    });
}

}  // namespace qjs
