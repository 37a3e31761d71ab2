/*
 * Makes the global object Reactor, whose functions take virtual nodes apart, copy them, join class
 * names, pass data down to nested components and make signals. Functions on nodes go through
 * node_in, which throws for anything else. Those for context data need a frame, so they work only
 * while a component renders. Signals and effects go through the "own" makers, which find them
 * again for a function component, while computed makes a new one at each call.
 */
#include "script/components/reactor_namespace.h"

#include "script/binding/class_table.h"
#include "script/components/render_frame.h"
#include "script/components/signals.h"
#include "script/components/virtual_nodes.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

virtual_node node_in(const xcontext& c, JSValueConst value) {
    if (!virtual_node::is_one(c, value)) throw om::type_error("not VNode");
    return {c, value};
}
// Scripts get null, not undefined, from kidsOf and propsOf when the node has none.
hvalue or_null(hvalue value) { return value.is_defined() ? std::move(value) : hvalue(JS_NULL); }

bool is_node(JSContext* c, JSValueConst value) { return virtual_node::is_one(c, value); }
hvalue tag_of(const xcontext& c, JSValueConst node) { return node_in(c, node).tag; }
hvalue kids_of(const xcontext& c, JSValueConst node) { return or_null(node_in(c, node).children); }
hvalue props_of(const xcontext& c, JSValueConst node) { return or_null(node_in(c, node).attributes); }

// It keeps the key of the node that it copies.
hvalue clone_of(const xcontext& c, JSValueConst value, JSValueConst attributes, JSValueConst children) {
    const virtual_node node = node_in(c, value);
    hvalue merged = node.attributes;
    if (JS_IsObject(attributes)) {
        // The merge goes into a copy, so the node that is cloned keeps its attributes. A key among
        // the new attributes is skipped.
        merged = copy_of(c, node.attributes.get());
        copy_properties(c, attributes, merged.get(), c.runtime()[name::key]);
    }
    // An array replaces all the children, even an empty one; anything else leaves those of the
    // node.
    return virtual_node::make(c, node.tag, merged, JS_IsArray(c, children) > 0 ? hvalue::hold(children) : node.children)
        .object;
}

// classes("a", {b: true, c: 0}, null) gives "a b": a text is added as it is, an object gives the
// names whose values are true, and other parts are passed over.
tool::ustring classes(const xcontext& c, rest<hvalue> parts) {
    tool::ustring all;
    auto add = [&](const tool::ustring& name) { all += all.is_empty() ? name : u" " + name; };
    for (const hvalue& part : parts) {
        if (JS_IsString(part.get())) {
            add(to_wstring(c, part.get()));
            continue;
        }
        if (JS_IsObject(part.get()))
            for_each_property(c, part.get(), [&](JSAtom name, const hvalue& is_on) {
                if (JS_ToBool(c, is_on.get()) > 0) add(to_wstring(c, hvalue(JS_AtomToString(c, name)).get()));
            });
    }
    return all;
}

// ---- While a component renders

render_frame& frame_of(const xcontext& c) {
    // The function of a signal runs with the frame of its page set aside, so a call from within an
    // effect ends in the error too, even during a rendering.
    if (render_frame* now = render_frame::current(c)) return *now;
    throw om::syntax_error("reactor: this function must be called in render()");
}
hatom key_in(const xcontext& c, JSValueConst key) { return hatom(c, JS_ValueToAtom(c, key)); }

void set_context_data(const xcontext& c, JSValueConst key, JSValueConst value) {
    frame_of(c).set_data(key_in(c, key), value);
}
hvalue get_context_data(const xcontext& c, JSValueConst key, hvalue otherwise) {
    hvalue found = frame_of(c).get_data(key_in(c, key));
    // Data set to undefined count as not set, and give the fallback.
    return found.is_defined() ? found : otherwise;
}

// ---- Signals

tool::handle<signal> new_signal(const xcontext& c, hvalue initial) { return make_own_signal(c, std::move(initial)); }
tool::handle<signal> computed(const xcontext& c, JSValueConst function) { return make_computed(c, function); }
tool::handle<signal> effect(const xcontext& c, JSValueConst function) { return make_own_effect(c, function); }

constinit const auto reactor_members =
    functions(method<is_node>("isNode", 1), method<tag_of>("tagOf", 1), method<kids_of>("kidsOf", 1),
              method<props_of>("propsOf", 1), method<clone_of>("cloneOf", 3), method<classes>("classes", 1),
              method<set_context_data>("setContextData", 2), method<get_context_data>("getContextData", 2),
              method<new_signal>("signal", 1), method<computed>("computed", 1), method<effect>("effect", 1));

}  // namespace

void declare_reactor(JSContext* c) {
    declare_signal_class(c);
    hvalue reactor(JS_NewObject(c));
    install(c, reactor.get(), reactor_members);
    // Configurable but neither writable nor enumerable: a script can redefine or delete Reactor,
    // but not assign to it. The call takes over the reference, hence release().
    JS_DefinePropertyValueStr(c, hvalue(JS_GetGlobalObject(c)).get(), "Reactor", reactor.release(),
                              JS_PROP_CONFIGURABLE);
}

}  // namespace qjs
