#include "script/dom/element_hooks.h"

#include "dom/event_demand.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

using html::element;

constexpr struct {
    name member;
    element::flag wanted;
} hooks[] = {
    {name::onsizechange, html::wants_size_change},
    {name::onSizeChange, html::wants_size_change},
    {name::onsizechanging, html::wants_size_changing},
    {name::onvisibilitychange, element::wants_visibility_change},
    {name::onVisibilityChange, element::wants_visibility_change},
    {name::paintBackground, html::paints_background},
    {name::paintContent, html::paints_content},
    {name::paintForeground, html::paints_foreground},
    {name::paintOutline, html::paints_outline},
};

void call_member(const xcontext& c, JSValueConst object, name member, std::initializer_list<hvalue> arguments) {
    reported(c, [&] {
        const hvalue function = c.get(object, member);
        if (JS_IsFunction(c, function.get())) c.call(function.get(), object, arguments);
    });
}

// By the names alone: whoever uses a member looks at its value then.
void find_hooks(const xcontext& c, element& e, JSValueConst object) {
    for (const auto& hook : hooks) {
        if (to_bool(c, c.get(object, hook.member).get())) e.set_flag(hook.wanted, true);
    }
}

}  // namespace

void note_hook(JSContext* c, const element& e, JSAtom name) {
    const runtime& names = runtime::of(c);
    for (const auto& hook : hooks) {
        if (names[hook.member] == name) e.set_flag(hook.wanted, true);
    }
}

void mount_element(const xcontext& c, element& e, bool by_class) {
    const tool::handle<element> keep = &e;
    const hvalue object(wrap_node(c, &e));
    reported(c, [&] { find_hooks(c, e, object.get()); });
    call_member(c, object.get(), name::componentDidMount, {hvalue(JS_NewBool(c, by_class))});
}

void unmount_element(const xcontext& c, element& e) { unmount_object(c, hvalue(wrap_node(c, &e))); }
void unmount_object(const xcontext& c, const hvalue& object) {
    call_member(c, object.get(), name::componentWillUnmount, {});
}

void call_size_changing(const xcontext& c, element& e, bool is_width, float dips) {
    const tool::handle<element> keep = &e;
    e.set_flag(html::wants_size_changing, false);
    const bool has_run = reported(c, [&] {
        const hvalue object(wrap_node(c, &e)), handler = c.get(object.get(), name::onsizechanging);
        if (JS_IsFunction(c, handler.get()))
            c.call(handler.get(), object.get(), {hvalue(JS_NewBool(c, is_width)), hvalue(JS_NewFloat64(c, dips))});
    });
    if (has_run) e.set_flag(html::wants_size_changing, true);
}

}  // namespace qjs
