#include "script/components/virtual_nodes.h"

#include "script/scalar_conversion.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

hvalue item(JSContext* c, JSValueConst array, uint32_t index) { return hvalue(JS_GetPropertyUint32(c, array, index)); }

uint32_t length_of(JSContext* c, JSValueConst array) {
    const hvalue length(JS_GetProperty(c, array, runtime::of(c)[name::length]));
    return JS_VALUE_GET_TAG(length.get()) == JS_TAG_INT ? uint32_t(JS_VALUE_GET_INT(length.get())) : 0;
}

hvalue object_or_undefined(hvalue value) { return JS_IsObject(value.get()) ? value : hvalue(JS_UNDEFINED); }

}  // namespace

JSValue make_virtual_node(JSContext* c, JSValueConst, int count, JSValueConst* parts) {
    const JSValue node = script_new_array(c, count, parts);
    if (!JS_IsException(node)) JS_DefinePropertyValue(c, node, runtime::of(c)[symbol::node], JS_TRUE, 0);
    return node;
}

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

void check_nesting(int depth) {
    if (depth > 256) throw om::range_error("lists of children are nested too deeply");
}

static void add_flat(const xcontext& c, JSValueConst value, std::vector<hvalue>& out, int depth = 0) {
    check_nesting(depth);
    if (JS_IsNull(value) || is_undefined(value) || (JS_IsBool(value) && !JS_VALUE_GET_BOOL(value))) return;
    if (virtual_node::is_one(c, value)) {
        const virtual_node node(c, value);
        if (node.is_fragment(c))
            add_flat(c, node.children.get(), out, depth + 1);
        else
            out.push_back(hvalue::hold(value));
    } else if (JS_IsArray(c, value) > 0) {
        for (uint32_t i = 0; i < length_of(c, value); ++i) add_flat(c, item(c, value, i).get(), out, depth + 1);
    } else {
        out.push_back(JS_IsString(value) ? hvalue::hold(value) : hvalue(make_string(c, to_wstring(c, value))));
    }
}

std::vector<hvalue> flat_children(const xcontext& c, JSValueConst children) {
    std::vector<hvalue> all;
    add_flat(c, children, all);
    return all;
}

hvalue new_list(JSContext* c, const std::vector<hvalue>& items) {
    static_assert(sizeof(hvalue) == sizeof(JSValue));
    return hvalue(
        script_new_array(c, int(items.size()), reinterpret_cast<JSValueConst*>(const_cast<hvalue*>(items.data()))));
}

hvalue copy_of(const xcontext& c, JSValueConst object) {
    hvalue copy(JS_NewObject(c));
    if (!JS_IsObject(object)) return copy;
    for_each_property(c, object, [&](JSAtom name, const hvalue& value) {
        JS_DefinePropertyValue(c, copy.get(), name, hvalue(value).release(), JS_PROP_C_W_E);
    });
    return copy;
}

}  // namespace qjs
