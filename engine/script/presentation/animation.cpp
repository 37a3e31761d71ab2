// Scripts move elements: by a function that is called on every frame, or by an effect between two looks.
#include "script/components/element_patch.h"
#include "script/document_context.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_proxy.h"
#include "script/presentation/measured_view.h"
#include "style/transition.h"
#include "view/script_animator.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::animated_effect, html::animation, html::element;

// A function of the page that its animations call.
class held_function {
public:
    // The proxy lets go of the function when the page closes, even if animations still hold copies
    // of this object. Those copies share one proxy.
    held_function(const xcontext& c, JSValueConst function)
        : page_(&c.page()), function_(new object_proxy(c, function)) {}

    // The truth of its answer. None when the page has closed, and when it throws, which is reported.
    std::optional<bool> call(element* self, std::initializer_list<hvalue> arguments = {}) const {
        if (page_->is_closed()) return {};
        const hvalue function(object_proxy::object_of(*page_, *function_));
        // Callbacks for the end have no element and get undefined as `this`.
        const hvalue as(self ? wrap_node(*page_, self) : JS_UNDEFINED);
        hvalue answer;
        if (!reported(*page_, [&] { answer = page_->call(function.get(), as.get(), arguments); })) return {};
        // False is an answer and differs from none: steps stop on both, but `change` takes only
        // none as a failure.
        return to_bool(*page_, answer.get());
    }

    // Has the element changed by it, or by the virtual node that was given in its place.
    bool change(element& e) const {
        if (page_->is_closed()) return false;
        const hvalue given(object_proxy::object_of(*page_, *function_));
        // A function counts as having changed the element whatever it returns, even false. Only a
        // throw or a closed page says otherwise.
        return virtual_node::is_one(*page_, given.get()) ? patch(*page_, e, given.get(), true) != nullptr
                                                         : call(&e).has_value();
    }

private:
    tool::handle<context> page_;
    tool::handle<object_proxy> function_;
};

hvalue truth(bool value) { return hvalue(JS_MKVAL(JS_TAG_BOOL, value)); }

// Who has no function for the end gets a promise. Both learn whether anything has moved.
JSValue promise_end(call& c, animation* moving, bool has_moved, JSValueConst on_end = JS_UNDEFINED) {
    // Undefined from the start, so that the two holders below are valid when a function was given
    // and no promise is made.
    JSValue functions[2] = {JS_UNDEFINED, JS_UNDEFINED};
    const bool is_called = JS_IsFunction(c.context, on_end);
    hvalue promise(is_called ? JS_UNDEFINED : JS_NewPromiseCapability(c.context, functions));
    const hvalue resolve(functions[0]), reject(functions[1]);
    if (JS_IsException(promise.get())) return promise.release();
    // From here the given function and the promise's resolve go the same way. In the first case
    // the script gets undefined back, in the second the promise.
    const held_function end(c.context, is_called ? on_end : resolve.get());
    if (moving)
        moving->finish_callbacks.push([end](html::view&, element&, animation&) { end.call(nullptr, {truth(true)}); });
    else
        end.call(nullptr, {truth(has_moved)});
    return promise.release();
}

// ---- By a function

JSValue run_steps(call& c, element& e, JSValueConst step, JSValueConst options, const char* usual_pace,
                  std::optional<int> duration, JSValueConst on_end = JS_UNDEFINED) {
    const held_function function(c.context, step);
    tool::handle<html::script_animator> steps =
        new html::script_animator([function](html::view&, element& of, double at) {
            // The step says by its answer whether to go on. A throw or a closed page counts as
            // false and ends the animation.
            return function.call(&of, {hvalue(make_number(at))}).value_or(false);
        });
    steps->duration_ms = duration;
    steps->pace = html::easing::from_name(option(c, options, "ease", tool::string(usual_pace)));
    // 60 gives 1000 / 60 = 16 ms. Above 1000 the division gives 0, which becomes 1 ms. Without a
    // positive rate the animator keeps its own interval.
    if (const int rate = option(c, options, "FPS", 0); rate > 0) steps->interval_ms = std::max(1, 1000 / rate);
    const bool goes_on = view_of(c.context, e).start_animation(e, steps);
    // If it didn't go on, the end is told at once, with true all the same.
    return promise_end(c, goes_on ? steps.get() : nullptr, true, on_end);
}

// ---- By an effect

tool::handle<const animated_effect> read_effect(call& c, JSValueConst options, const char16_t* usual) {
    if (!JS_IsObject(options)) return nullptr;
    html::transition_item how;
    how.timing = html::easing::from_name(option(c, options, "ease", tool::string("linear")));
    how.duration = option(c, options, "duration", 200);
    const auto kind = animated_effect::kind_of(option(c, options, "effect", tool::ustring(usual)));
    // An unknown effect or easing or a duration of 0 gives no effect, just as options that aren't
    // an object do. The callers decide what that means.
    if (kind == animated_effect::kind::none || !how.timing.is_given() || how.duration <= 0) return nullptr;
    return animated_effect::intern(kind, how);
}

JSValue change_by_effect(call& c, element& e, JSValueConst change, JSValueConst options,
                         tool::handle<const animated_effect> effect, JSValueConst on_end = JS_UNDEFINED) {
    // Only the end of the word counts, and without a direction it goes forward.
    const bool is_backward = option(c, options, "direction", tool::string()).to_slice().ends_with("backward");
    const held_function function(c.context, change);
    const tool::handle<animation> moving = e.start_effect_transition(
        view_of(c.context, e), [function](html::view&, element& of) { return function.change(of); }, effect.get(),
        is_backward);
    // Without an animation the end hears false at once.
    return promise_end(c, moving.get(), false, on_end);
}

// ---- Members

JSValue animate(call& c, element& e, JSValueConst function, JSValueConst options, JSValueConst on_end) {
    // Ignored silently, while morphContent throws for the same mistake.
    if (!JS_IsFunction(c.context, function)) return JS_UNDEFINED;
    // {effect: "blend"} goes this way, {duration: 300} goes by steps. A bare animate(f) comes here
    // too, with a null effect.
    if (!JS_IsObject(options) || !option(c, options, "effect", tool::string()).is_empty())
        return change_by_effect(c, e, function, options, read_effect(c, options, u""), on_end);
    const int duration = option(c, options, "duration", -1);
    // Without a duration, or with a negative one, none is set, and the answers of the step decide
    // how long it runs.
    return run_steps(c, e, function, options, "linear", duration < 0 ? std::nullopt : std::optional(duration), on_end);
}

JSValue replace_content(call& c, element& e, JSValueConst change, JSValueConst options) {
    if (!JS_IsFunction(c.context, change) && !virtual_node::is_one(c.context, change))
        throw om::type_error("JSX/VDOM or function expected");
    // An empty options object is enough for an effect: blend, linear, 200 ms. The script then gets
    // a promise.
    if (const tool::handle<const animated_effect> effect = read_effect(c, options, u"blend"))
        return change_by_effect(c, e, change, options, effect);
    // Without an effect the change is made at once, and the answer is true whatever came of it.
    held_function(c.context, change).change(e);
    return to_script(c, true);
}

JSValue morph_content(call& c, element& e, JSValueConst step, JSValueConst options) {
    if (!JS_IsFunction(c.context, step)) throw om::type_error("step function expected");
    // The pace is "ease" without options, but "linear" when options are given that don't name one.
    return run_steps(c, e, step, options, JS_IsObject(options) ? "linear" : "ease",
                     option(c, options, "duration", 200));
}

constinit const auto rows = members(method<animate>("animate", 3), method<replace_content>("replaceContent", 2),
                                    method<morph_content>("morphContent", 2));

}  // namespace

constinit const member_rows animation_members = rows;

}  // namespace qjs
