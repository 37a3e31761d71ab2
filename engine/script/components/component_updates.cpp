#include "script/components/component_updates.h"

#include "dom/element_extras.h"
#include "script/components/component_rendering.h"
#include "script/components/element_patch.h"
#include "script/context_parts.h"
#include "script/dom/element_hooks.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "script/script_view.h"
#include "view/view.h"

#include <algorithm>

namespace qjs {

namespace {

using html::element;

void call_member(const xcontext& c, const hvalue& object, name member) {
    reported(c, [&] {
        const hvalue function = c.get(object.get(), member);
        if (JS_IsFunction(c, function.get())) c.call(function.get(), object.get(), {});
    });
}

// Each own property; answers whether one of them is another one now. Equal texts are the same.
bool assign(const xcontext& c, JSValueConst object, JSValueConst from) {
    bool has_changed = false;
    for_each_property(c, from, [&](JSAtom name, const hvalue& value) {
        const hvalue before = c.get(object, name);
        if (script_is_same(c, before.get(), value.get())) return;
        has_changed = true;
        if (JS_SetProperty(c, object, name, hvalue(value).release()) < 0) throw exec_exception();
    });
    return has_changed;
}

}  // namespace

void request_component_update(element& e) {
    if (html::view* v = e.view()) v->post_event({&e, &e, component_update}, true);
}

void update_component(const xcontext& c, element& e, JSValueConst object, JSValueConst value) {
    if (!JS_IsObject(value) || assign(c, object, value)) request_component_update(e);
}

void render_again(const xcontext& c, element& e) {
    const tool::handle<element> keep(&e);
    reported(c, [&] {
        const hvalue object(wrap_node(c, &e));
        virtual_node node = component_of(c, e);
        if (!node) {
            // An element whose script class has a `render`.
            const hvalue render = c.get(object.get(), name::render);
            if (!JS_IsFunction(c, render.get())) return;
            const hvalue result = c.call(render.get(), object.get(), {});
            if (!virtual_node::is_one(c, result.get())) return;
            node = virtual_node(c, result.get());
        }
        if (patch(c, e, node.object.get())) call_member(c, object, name::componentDidUpdate);
    });
}

void component_has_thrown(const xcontext& c, element& source) {
    const hvalue thrown(JS_GetException(c));
    const hvalue told(JS_NewObject(c));
    reported(c, [&] {
        for (const name part : {name::message, name::stack})
            JS_SetProperty(c, told.get(), c.runtime()[part], c.get(thrown.get(), part).release());
    });
    bool is_handled = false;
    for (tool::handle<element> e = &source; e && !is_handled; e = e->parent()) {
        if (!keeper_of(c).object_of(*e)) continue;
        reported(c, [&] {
            const hvalue object(wrap_node(c, e.get())), handler = c.get(object.get(), name::componentDidCatch);
            if (!JS_IsFunction(c, handler.get())) return;
            const hvalue answer = c.call(handler.get(), object.get(), {told, hvalue(wrap_node(c, &source))});
            is_handled = !JS_IsBool(answer.get()) || JS_VALUE_GET_BOOL(answer.get());
        });
    }
    if (!is_handled) c.report_exception(thrown.get());
}

// ---- Mounts

namespace {

// Inner ones, too: those of classes whose components other classes have rendered.
template <class Each>
void for_each_object(const xcontext& c, hvalue object, Each&& each) {
    for (; JS_IsObject(object.get()); object = hvalue(script_own_value(c, object.get(), c.runtime()[symbol::inner])))
        each(object);
}

// What a component's element has with it, and tells its objects when it leaves its page.
class component_life final : public tool::resource_x<component_life> {
public:
    component_life(const xcontext& c, element& e) : page_(&c.page()), element_(e) {}

    void detach(void* v) override {
        void* known = keeper_of(*page_).object_of(element_);
        if (!v || !known || page_->is_closed()) return;
        static_cast<html::view*>(v)->post([page = page_, left = hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known))] {
            if (page->is_closed()) return;
            for_each_object(*page, left, [&](const hvalue& object) { unmount_object(*page, object); });
        });
    }

private:
    const tool::handle<context> page_;
    element& element_;
};

// Each object hears of it once.
void mount(const xcontext& c, element& e) {
    auto& resources = e.extras().resources;
    auto is_life = [](const auto& r) { return bool(tool::as<component_life>(r.get())); };
    if (std::none_of(resources.begin(), resources.end(), is_life)) resources.push(new component_life(c, e));
    const hvalue own(wrap_node(c, &e));
    const JSAtom mark = c.runtime()[symbol::mounted];
    for_each_object(c, own, [&](const hvalue& object) {
        const hvalue is_mounted(script_own_value(c, object.get(), mark));
        if (JS_IsBool(is_mounted.get()) && JS_VALUE_GET_BOOL(is_mounted.get())) return;
        JS_DefinePropertyValue(c, object.get(), mark, JS_TRUE, JS_PROP_C_W_E);
        if (JS_VALUE_GET_PTR(object.get()) == JS_VALUE_GET_PTR(own.get()))
            mount_element(c, e, false);
        else
            call_member(c, object, name::componentDidMount);
    });
}

// When the outermost script has ended; again after the next one, as long as a component waits.
void mount_all(const tool::handle<context>& page) {
    if (page->is_closed()) return;
    const std::vector<hvalue> held = std::exchange(page->parts().reactive.held, {});
    for (const tool::weak_handle<element>& waiting : std::exchange(page->parts().reactive.unmounted, {})) {
        const tool::handle<element> e = waiting.lock();
        if (!e) continue;
        if (!e->is_connected()) {
            mount_soon(*page, *e);
            continue;
        }
        mount(*page, *e);
    }
}

void come_back(const xcontext& c) {
    const reactive_state& state = c.page().parts().reactive;
    auto* v = tool::as<xview>(c.view());
    if (v && state.held.empty() && state.unmounted.empty())
        v->defer(new tool::function_functor([page = tool::handle<context>(&c.page())] { mount_all(page); }));
}

}  // namespace

hvalue hold_object(const xcontext& c, element& e) {
    hvalue object(wrap_node(c, &e));
    if (e.is_connected()) return object;
    come_back(c);
    c.page().parts().reactive.held.push_back(object);
    return object;
}

void mount_soon(const xcontext& c, element& e) {
    come_back(c);
    std::vector<tool::weak_handle<element>>& unmounted = c.page().parts().reactive.unmounted;
    if (unmounted.empty() || !(unmounted.back() == tool::weak_handle<element>(&e))) unmounted.emplace_back(&e);
}

}  // namespace qjs
