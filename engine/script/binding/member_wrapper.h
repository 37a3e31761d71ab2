// The functions that the engine calls: each converts `this` and the arguments, calls a plain C++ function, and converts
// its result. What that throws becomes a script error.
#pragma once

#include "script/binding/result_types.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace qjs {

// ---- What `this` is to the members of a class; class_table.h tells which there are.

template <size_t N>
struct fixed_text {
    // N counts the closing zero, so text serves as an ordinary C string.
    char text[N];
    consteval fixed_text(const char (&literal)[N]) { std::copy_n(literal, N, text); }
};

// The default rule. The others build on it and hide single members; no virtual functions are
// needed, because a rule is only used as a template argument.
struct native_self {
    static constexpr bool is_there = true, comes_last = false;
    static constexpr const char* message = nullptr;
    static constexpr bool has_nothing(const call&) { return false; }
};
template <fixed_text Message>
struct self_or : native_self {
    static constexpr const char* message = Message.text;
};
template <class Rule = native_self>
struct self_after_arguments : Rule {
    static constexpr bool comes_last = true;
};
template <auto Convert>
struct self_converted : native_self {
    static constexpr auto convert = Convert;
};
template <class T>
struct self_or_nothing : native_self {
    static bool has_nothing(const call& c) { return !find_native<T>(native_in(c.self)); }
};
struct no_self : native_self {
    static constexpr bool is_there = false;
};

template <class Rule>
concept converts_self = requires { Rule::convert; };

namespace wrapping {

// ---- `this` as the first parameter of a function

template <class Rule, class T>
T* find_self(call& c, bool is_read) {
    native_link link = native_in(c.self);
    if (T* found = find_native<T>(link)) return found;
    if constexpr (requires { native<T>::stand_in(c.context, c.self); }) {
        if (T* found = is_read ? native<T>::stand_in(c.context, c.self) : nullptr) return found;
    }
    if (Rule::message) throw om::type_error(Rule::message);
    refuse<T>(link);
}

// Usually `this` is looked up in the constructor, before the arguments are converted. With
// comes_last it waits for get(), which runs once all sources exist, so a bad argument is reported
// before a bad `this`.
template <class Rule, bool IsRead, class Parameter>
struct self_argument {
    using native_class = std::remove_cvref_t<Parameter>;
    call& c;
    native_class* found = nullptr;
    explicit self_argument(call& c) : c(c) {
        if constexpr (!Rule::comes_last) found = find_self<Rule, native_class>(c, IsRead);
    }
    native_class& get() {
        if constexpr (Rule::comes_last) found = find_self<Rule, native_class>(c, IsRead);
        return *found;
    }
};

// Null for whatever holds no T.
template <class Rule, bool IsRead, class T>
struct self_argument<Rule, IsRead, T*> {
    T* found;
    explicit self_argument(call& c) : found(find_native<std::remove_const_t<T>>(native_in(c.self))) {}
    T* get() { return found; }
};

// The function works on a copy, which goes back into the object if it may have changed.
template <class Rule, bool IsRead, class Parameter>
    requires(packed<std::remove_cvref_t<Parameter>> && !converts_self<Rule>)
struct self_argument<Rule, IsRead, Parameter> {
    using native_class = std::remove_cvref_t<Parameter>;
    call& c;
    native_class value;
    explicit self_argument(call& c) : c(c), value(unpack<native_class>(native_in(c.self))) {}
    // Only a non-const reference lets the function change the object, so for other parameters
    // nothing is written back. For set_x(point&, float) the point is unpacked, changed, and packed
    // again after the call. This also happens when the call throws.
    ~self_argument() {
        if constexpr (std::is_same_v<Parameter, native_class&>) JS_SetOpaque(c.self, pack(value));
    }
    native_class& get() { return value; }
};

template <class Rule, bool IsRead, class Parameter>
    requires converts_self<Rule>
struct self_argument<Rule, IsRead, Parameter> {
    decltype(Rule::convert(std::declval<call&>(), JS_UNDEFINED)) value;
    explicit self_argument(call& c) : value(Rule::convert(c, c.self)) {}
    auto& get() { return value; }
};

// ---- One object for each parameter, made in their order

enum : int { about_the_call = -2, is_self = -1 };

template <class Parameter>
constexpr bool is_about_the_call =
    std::is_same_v<std::remove_cvref_t<Parameter>, call> || std::is_same_v<std::remove_cvref_t<Parameter>, xcontext> ||
    std::is_same_v<Parameter, JSContext*>;

// A constant reference to a value takes what the value itself does.
template <class Parameter, class Value = std::remove_cvref_t<Parameter>>
using converted_by = argument<std::conditional_t<
    !std::is_reference_v<Parameter> || (std::is_same_v<Parameter, const Value&> && !counted<Value>), Value, Value&>>;

template <class Rule, bool IsRead, int Place, class Parameter>
struct source : converted_by<Parameter> {
    explicit source(call& c) : converted_by<Parameter>(c, c.argument(Place)) {}
};
template <class Rule, bool IsRead, class Parameter>
struct source<Rule, IsRead, is_self, Parameter> : self_argument<Rule, IsRead, Parameter> {
    using self_argument<Rule, IsRead, Parameter>::self_argument;
};
template <class Rule, bool IsRead, class Parameter>
struct source<Rule, IsRead, about_the_call, Parameter> {
    call& c;
    explicit source(call& c) : c(c) {}
    auto& get() {
        if constexpr (std::is_same_v<std::remove_cvref_t<Parameter>, call>)
            return c;
        else
            return c.context;
    }
};
// Takes the arguments from Place to the end: with Place 1 and four passed, items gets numbers 1, 2
// and 3. With none left it stays empty. The condition on Place keeps this form from competing with
// those for `this` and the call.
template <class Rule, bool IsRead, int Place, class T>
    requires(Place >= 0)
struct source<Rule, IsRead, Place, rest<T>> {
    rest<T> items;
    explicit source(call& c) {
        for (int i = Place; i < c.count; ++i) items.push_back(from_script<T>(c, c.arguments[i]));
    }
    rest<T>& get() { return items; }
};
template <class Rule, bool IsRead, int Place, class Shape>
    requires(Place >= 0)
struct source<Rule, IsRead, Place, loose<Shape>> {
    loose<Shape> shape;
    explicit source(call& c) : shape{shape_from_arguments<Shape>(c, Place)} {}
    const loose<Shape>& get() { return shape; }
};

// A class can't have the same direct base twice, and two parameters about the call may have equal
// sources. Index tells them apart and lets run name each one in its cast.
template <int Index, class Source>
struct numbered : Source {
    using Source::Source;
};
// Bases are constructed from left to right, while C++ leaves the order of function arguments open;
// this way conversions go in the order of the parameters. If one throws, the sources already made
// are destroyed.
template <class... Sources>
struct all_sources : Sources... {
    explicit all_sources(call& c) : Sources(c)... {}
};

// ---- A function

template <class Function>
struct signature;
template <class R, class... P>
struct signature<R (*)(P...)> {
    using returned = R;

    // What the parameter at this index is made of: `this`, the call, or the argument with this number.
    template <bool HasSelf>
    static constexpr int place(size_t index) {
        constexpr bool about[] = {is_about_the_call<P>..., false};
        if (about[index]) return about_the_call;
        // With `this`, (point&, call&, float, int) gives -1, -2, 0, 1: parameters about the call
        // don't count, and the first of the others is `this`. Without it the same list gives 0,
        // -2, 1, 2.
        int others = 0;
        for (size_t i = 0; i < index; ++i) others += !about[i];
        return others - HasSelf;
    }
    // For the same list this is 4 - 1 - 1 = 2 with `this`. A rest<> counts as one.
    template <bool HasSelf>
    static constexpr int argument_count = int(sizeof...(P)) - (0 + ... + int(is_about_the_call<P>)) - HasSelf;

    template <class Rule, bool IsRead, auto Function>
    static R run(call& c) {
        return [&]<size_t... I>(std::index_sequence<I...>) -> R {
            // The sources live until the function has returned, so references to converted values
            // stay valid throughout the call.
            all_sources<numbered<int(I), source<Rule, IsRead, place<Rule::is_there>(I), P>>...> sources(c);
            return Function(
                static_cast<numbered<int(I), source<Rule, IsRead, place<Rule::is_there>(I), P>>&>(sources).get()...);
        }(std::index_sequence_for<P...>());
    }
};
template <class R, class... P>
struct signature<R (*)(P...) noexcept> : signature<R (*)(P...)> {};

template <class Rule, bool IsRead, auto Function>
JSValue answer(call& c) {
    using called = signature<decltype(Function)>;
    if (Rule::has_nothing(c)) return JS_NULL;
    if constexpr (std::is_void_v<typename called::returned>) {
        called::template run<Rule, IsRead, Function>(c);
        return JS_UNDEFINED;
    } else {
        // Converted when run is over, so a changed packed `this` is already back in its object.
        return to_script(c, called::template run<Rule, IsRead, Function>(c));
    }
}

// The first function that takes as many arguments as were passed, else the last one.
template <class Rule, auto First, auto... Others>
JSValue answer_of_fitting(call& c) {
    if constexpr (sizeof...(Others) > 0) {
        // With functions taking 1 and 3 arguments, 0 or 1 passed picks the first, 2 or more the
        // second. They have to stand in growing order: one taking 3 placed first would get the
        // calls with 1 as well.
        if (c.count > signature<decltype(First)>::template argument_count<Rule::is_there>)
            return answer_of_fitting<Rule, Others...>(c);
    }
    return answer<Rule, false, First>(c);
}

// The same for constructors: what the new object is to hold.
template <auto First, auto... Others>
void* stored_by_fitting(call& c) {
    using called = signature<decltype(First)>;
    if constexpr (sizeof...(Others) > 0) {
        if (c.count > called::template argument_count<false>) return stored_by_fitting<Others...>(c);
    }
    // stored_form adds a reference, packs the value or makes a copy on the heap, and construct
    // takes that over. A null handle gives null, so the object is unbound.
    return stored_form(called::template run<no_self, false, First>(c));
}

// ---- What the engine calls

template <class Rule, auto... Functions>
JSValue method(JSContext* context, JSValueConst self, int count, JSValueConst* arguments, int number) noexcept {
    // What the function throws has to be caught at this level, because the callers are C frames of
    // the engine, which exceptions must not cross.
    return guarded(context, [&] {
        call c{context, self, count, arguments, number};
        return answer_of_fitting<Rule, Functions...>(c);
    });
}
template <class Rule, auto Function>
JSValue getter(JSContext* context, JSValueConst self, int number) noexcept {
    return guarded(context, [&] {
        call c{context, self, 0, nullptr, number};
        return answer<Rule, true, Function>(c);
    });
}
template <class Rule, auto Function>
JSValue setter(JSContext* context, JSValueConst self, JSValueConst value, int number) noexcept {
    return guarded(context, [&] {
        call c{context, self, 1, &value, number};
        answer<Rule, false, Function>(c);
        return JS_UNDEFINED;
    });
}

// No result leaves the operands to the engine's own way.
template <auto Function>
int operation(JSContext* context, JSValue* out, JSValueConst a, JSValueConst b) noexcept {
    // Both operands are arguments and there is no `this`, so Function sees them in written order
    // whichever side the object is on.
    JSValueConst operands[] = {a, b};
    call c{context, JS_UNDEFINED, 2, operands};
    *out = guarded(context, [&]() -> JSValue {
        auto value = signature<decltype(Function)>::template run<no_self, false, Function>(c);
        if constexpr (requires { value.has_value(); }) {
            if (!value) return JS_UNINITIALIZED;
            return to_script(c, std::move(*value));
        } else {
            return to_script(c, std::move(value));
        }
    });
    // -1 says that an error is pending, 0 that Function declined, 1 that out holds the result.
    return JS_IsException(*out) ? -1 : is_missing(*out) ? 0 : 1;
}

}  // namespace wrapping
}  // namespace qjs
