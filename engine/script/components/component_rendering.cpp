/*
 * Calls a component, and whatever component that gives, until something else comes out: one
 * virtual node, or a list. All levels of such a chain share one element, which is made when the
 * first of them needs it, and the attributes of each call are handed on to the node that it has
 * given. Afterwards set_component() keeps the call with the element, and component_of() can make
 * the same virtual node from it for another rendering. Errors end in render(), which reports them
 * and answers with has_thrown.
 */
#include "script/components/component_rendering.h"

#include "foundation/scope.h"
#include "script/components/outer_calls.h"
#include "script/context_parts.h"
#include "script/dom/element_stay.h"
#include "script/dom/element_upgrade.h"
#include "script/dom/kept_values.h"
#include "script/dom/new_nodes.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

using html::element;

bool is_instance(const xcontext& c, JSValueConst object, const virtual_node& node) {
    if (!JS_IsObject(object)) return false;
    const int answer = JS_IsInstanceOf(c, object, node.tag.get());
    // The check can run a script's own code and throw, which is then passed on as any other
    // exception of a script.
    if (answer < 0) throw exec_exception();
    return answer;
}

hvalue new_instance(const xcontext& c, const virtual_node& node) {
    JSValueConst arguments[] = {node.attributes.get(), node.children.get()};
    hvalue made(JS_CallConstructor(c, node.tag.get(), 2, arguments));
    if (JS_IsException(made.get())) throw exec_exception();
    return made;
}

// One way through the components of a node.
class renderer {
public:
    renderer(const xcontext& c, element* existing, element* parent)
        : c_(c), element_(existing), parent_(wrap_node(c, parent)), calls_(c, again(existing)) {}

    rendering run(virtual_node node) {
        constexpr int most_levels = 1000;
        // If A gives <B/> and B gives <p>, levels 0 and 1 are called and the loop ends with p. A
        // component that gives itself is stopped after a thousand calls.
        for (int level = 0; node && node.is_component(); ++level) {
            if (level == most_levels) throw om::range_error("a component renders itself without end");
            // One that was called for it may have closed the page: nobody sees the rest.
            if (c_.page().is_closed()) return {{}, {}, std::move(element_), true};
            // A copy, since the node is replaced below while the attributes of this call are still
            // needed.
            const virtual_node called = node;
            if (!JS_IsFunction(c_, called.tag.get()))
                throw om::type_error(
                    "a function or a class expected: for a component of a module, write const {Name} = module, and "
                    "<Name/>");
            hvalue result = is_class(called) ? render_class(called) : render_function(called, level);
            if (virtual_node::is_one(c_, result.get())) {
                node = with_attributes_of_call(c_, virtual_node(c_, result.get()), called.attributes.get());
            } else {
                drop_class();
                calls_.keep(*element_);
                return {{}, list_of(std::move(result)), std::move(element_)};
            }
        }
        drop_class();
        if (element_) calls_.keep(*element_);
        // The last class has come to plain markup this time. If it rendered another class before,
        // those instances have to be unmounted.
        if (!outer_.is_empty() && JS_IsObject(noted(c_, outer_.get(), symbol::inner).get())) drop_inner();
        if (!node.is_fragment(c_)) return {std::move(node), {}, std::move(element_)};
        if (!outer_.is_empty()) throw om::type_error("render() must not return fragment");
        return {{}, JS_IsObject(node.children.get()) ? node.children : new_list(c_, {}), std::move(element_)};
    }

    // Also of a component that has thrown.
    tool::handle<element> take_element() { return std::move(element_); }

private:
    // Of what a function gives that is no virtual node.
    hvalue list_of(hvalue result) const {
        if (shows_nothing(result.get())) return {};
        return JS_IsArray(c_, result.get()) > 0 ? result : new_list(c_, {result});
    }

    bool is_class(const virtual_node& node) const {
        // Arrow functions have no prototype, and a usual function's has no render(), so both are
        // called as functions.
        const hvalue prototype = c_.get(node.tag.get(), name::prototype);
        return JS_IsObject(prototype.get()) && JS_IsFunction(c_, c_.get(prototype.get(), name::render).get());
    }

    element& own_element() {
        if (!element_) element_ = new_element(html::tag::object);
        return *element_;
    }

    // Null while somebody around it renders, too.
    element* again(element* existing) const {
        // The mark is used up by the first renderer that looks, so components rendered within this
        // one don't take it for theirs.
        element* const one = std::exchange(c_.page().parts().reactive.renders_again, nullptr);
        return one == existing ? one : nullptr;
    }

    hvalue render_function(const virtual_node& node, int level) {
        // Each earlier level must have added its call, or the count falls behind the level, and
        // nothing from there on is reused or kept.
        const bool are_all_known = calls_.count() == level;  // no class, and nobody who gives data to those within
        if (hvalue known = are_all_known ? calls_.next_known() : hvalue(); !known.is_empty()) return known;
        const hvalue self = object_to_keep(c_, own_element());
        render_frame& frame = *render_frame::current(c_);
        frame.depth = level;
        frame.made.clear();
        const size_t read_before = frame.signals.size();
        const tool::auto_state runs(frame.running, element_.get());
        hvalue given = c_.call(node.tag.get(), self.get(), {node.attributes, node.children, parent_});
        const bool is_outer = virtual_node::is_one(c_, given.get()) && virtual_node(c_, given.get()).is_component();
        // Only a call that gave another component is kept, with just the signals that it has read
        // itself: if two were read before it, the rest begins at the third. The innermost function
        // is called each time.
        if (is_outer && are_all_known && !frame.has_own_data())
            calls_.add(given, std::span(frame.signals).subspan(read_before));
        return given;
    }

    hvalue render_class(const virtual_node& node) {
        // The first class in the chain gets the element's own script object; any further one gets
        // an object of its own.
        const hvalue instance = outer_.is_empty() ? own_instance(node) : inner_instance(node);
        const std::initializer_list<hvalue> arguments = {node.attributes, node.children, parent_};
        const hatom hook(c_, JS_NewAtom(c_, "this"));
        // A method named "this" is called before each render(), with the same arguments.
        const hvalue prepare = c_.get(c_.get(node.tag.get(), name::prototype).get(), hook);
        if (JS_IsFunction(c_, prepare.get())) c_.call(prepare.get(), instance.get(), arguments);
        hvalue result = c_.call(c_.get(instance.get(), name::render).get(), instance.get(), arguments);
        if (!virtual_node::is_one(c_, result.get())) throw om::type_error("render() must return vnode");
        // Set after the call, so that the next class in the chain is taken as rendered by this
        // one.
        outer_ = instance;
        return result;
    }

    // The element's script object itself.
    hvalue own_instance(const virtual_node& node) {
        if (element_) {
            hvalue now(wrap_node(c_, element_.get()));
            // The same class again goes on with its object and state. Otherwise the old class has
            // to end before the element is given the new one.
            if (is_instance(c_, now.get(), node)) return now;
            end_class(c_, *element_);
        }
        hvalue object = object_to_keep(c_, own_element());
        const hvalue arguments[] = {node.attributes, node.children};
        give_class(c_, *element_, node.tag.get(), arguments);
        mount_soon(c_, *element_, object.get());
        // Noted for drop_class(), which a later rendering without any class relies on.
        if (element_stay* stay = keeper_of(c_).stay_of(*element_)) stay->has_rendered_class = true;
        return object;
    }

    // A function may return a component of a class once, and the next time something else.
    void drop_class() {
        element_stay* stay = element_ && outer_.is_empty() ? keeper_of(c_).stay_of(*element_) : nullptr;
        // The mark is cleared as it is read, so a class is ended once and not at each rendering
        // that follows.
        if (!stay || !std::exchange(stay->has_rendered_class, false)) return;
        end_class(c_, *element_);
        take_class(c_, *element_);
    }

    // Of a class whose component another class has rendered: it stands for the same element.
    hvalue inner_instance(const virtual_node& node) {
        hvalue now = noted(c_, outer_.get(), symbol::inner);
        if (is_instance(c_, now.get(), node)) return now;
        drop_inner();
        hvalue made = new_instance(c_, node);
        keeper_of(c_).add_object(*element_, made.get());
        // Each instance holds the one that it has rendered, which makes a chain from the outermost
        // inwards. drop_inner() follows it.
        note(c_, outer_.get(), symbol::inner, made);
        mount_soon(c_, *element_, made.get());
        return made;
    }
    // The class that was looked at last has rendered another one before.
    void drop_inner() {
        // Unmounting goes from the outside in, and the chain is cut at its first link only after
        // that.
        for (hvalue left = noted(c_, outer_.get(), symbol::inner); JS_IsObject(left.get());
             left = noted(c_, left.get(), symbol::inner))
            unmount(c_, left);
        note(c_, outer_.get(), symbol::inner, hvalue(JS_UNDEFINED));
    }

    const xcontext& c_;
    tool::handle<element> element_;
    const hvalue parent_;
    outer_calls calls_;
    hvalue outer_;  // the instance whose component is being looked at; empty outside of classes
};

}  // namespace

rendering render(const xcontext& c, const virtual_node& node, element* existing, element* parent) {
    if (!node.is_component()) return {node, {}, existing};
    script_call_scope scope(c.view());
    renderer components(c, existing, parent);
    try {
        return components.run(node);
    } catch (const exec_exception&) {
        c.report_exception();
    } catch (const om::js_error& thrown) {
        thrown.raise(c);
        c.report_exception();
    }
    // The element may have been made before something threw, and the caller gets it even so.
    return {{}, {}, components.take_element(), true};
}

hvalue factory_of(const xcontext& c, const element& e) {
    hvalue factory = kept_with(c, e, symbol::factory);
    return JS_IsObject(factory.get()) ? factory : hvalue();
}

virtual_node component_of(const xcontext& c, element& e) {
    hvalue factory = factory_of(c, e);
    if (factory.is_empty()) return {};
    return virtual_node::make(c, std::move(factory), kept_with(c, e, symbol::props), kept_with(c, e, symbol::kids));
}

void set_component(const xcontext& c, element& e, const virtual_node& as_called, const render_frame& frame) {
    keep_with(c, e, symbol::factory, as_called.tag);
    keep_with(c, e, symbol::props, as_called.attributes);
    keep_with(c, e, symbol::kids, as_called.children);
    // With no inherited context, one that was kept earlier stays.
    if (!frame.inherited.is_empty()) keep_with(c, e, symbol::context, frame.inherited);
    // A later change of any signal that was read can thus reach this element.
    for (const tool::handle<signal>& read : frame.signals) read->add_observer(e);
}

virtual_node with_attributes_of_call(const xcontext& c, const virtual_node& node, JSValueConst of_call) {
    if (!JS_IsObject(of_call)) return node;
    hvalue merged;
    auto take = [&](name key, const hvalue& value) {
        // Copied when the first attribute is taken over, so the object that the component has
        // returned isn't changed. If the call gives none of these, the node goes back as it is.
        if (merged.is_empty()) merged = copy_of(c, node.attributes.get());
        JS_DefinePropertyValue(c, merged.get(), c.runtime()[key], hvalue(value).release(),
                               JS_PROP_C_W_E | SCRIPT_NAME_IS_WRITTEN);
    };
    for (const name key : {name::id, name::name, name::type, name::key, name::var}) {
        if (const hvalue given = c.get(of_call, key); given.is_defined()) take(key, given);
    }
    if (const hvalue given = c.get(of_call, name::class_); given.is_defined()) {
        const hvalue own = JS_IsObject(node.attributes.get()) ? c.get(node.attributes.get(), name::class_) : hvalue();
        const tool::ustring before = own.is_defined() ? to_wstring(c, own.get()) : tool::ustring();
        // A class is added, where the names above replace: "a" on the node and "b" on the call
        // give "a b".
        take(name::class_,
             before.is_empty() ? given : hvalue(make_string(c, before + u" " + to_wstring(c, given.get()))));
    }
    return merged.is_empty() ? node : virtual_node::make(c, node.tag, merged, node.children);
}

}  // namespace qjs
