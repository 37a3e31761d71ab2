// Script classes as tables. This is a whole one:
//
//     double length(point& p) { return std::hypot(p.x, p.y); }
//     float x(point& p) { return p.x; }
//     void set_x(point& p, float x) { p.x = x; }
//     point make_point(float x, float y) { return {x, y}; }
//     point add(point a, point b) { return a + b; }
//
//     constinit const auto point_members = members(
//         tag("Point"), accessor<x, set_x>("x"), method<length>("length", 0), operation<add>("+"));
//
//     constinit const script_class point_class{
//         .name = "Point", .published_on = "Graphics", .holds = holds<point>,
//         .constructor = made_by<make_point>, .members = point_members};
//
// `declare(context, point_class)` makes it known to a context. From then on each function that takes or returns a
// `point` understands and makes its objects.
//
// Parameters and results convert by their types: argument_types.h and result_types.h list them. The first parameter of
// a member is `this`; a parameter of type `call&` or `xcontext&` may stand anywhere and takes no argument. Functions
// throw om::type_error and its kin; whatever else they throw becomes a script error, too.
//
// Rows are constants that all threads share, and a context makes a method when somebody first reads it.
#pragma once

#include "script/binding/member_wrapper.h"

#include <array>
#include <span>

namespace tool {
class value;
}

namespace qjs {

using member = JSCFunctionListEntry;

struct operator_row {
    ScriptOperator which;
    int (*run)(JSContext*, JSValue* out, JSValueConst a, JSValueConst b);
};

// ---- Rows

inline constexpr uint8_t hidden = JS_PROP_CONFIGURABLE | JS_PROP_WRITABLE;
inline constexpr uint8_t listed = hidden | JS_PROP_ENUMERABLE;
inline constexpr char symbol_iterator[] = "[Symbol.iterator]", symbol_tag[] = "[Symbol.toStringTag]";

template <auto... Functions>
struct method_row {
    const char* name;
    uint8_t length, flags;
    int16_t number;
    template <class Rule>
    constexpr member made() const {
        member row{name, flags, JS_DEF_CFUNC, number, {}};
        row.u.func = {length, JS_CFUNC_generic_magic, {.generic_magic = wrapping::method<Rule, Functions...>}};
        return row;
    }
};

template <auto Get, auto Set>
struct accessor_row {
    const char* name;
    uint8_t flags;
    int16_t number;
    template <class Rule>
    constexpr member made() const {
        member row{name, flags, JS_DEF_CGETSET_MAGIC, number, {}};
        row.u.getset = {{.getter_magic = wrapping::getter<Rule, Get>}, {.setter_magic = nullptr}};
        if constexpr (!std::is_null_pointer_v<decltype(Set)>)
            row.u.getset.set.setter_magic = wrapping::setter<Rule, Set>;
        return row;
    }
};

struct plain_row {
    member row;
    template <class Rule>
    constexpr member made() const {
        return row;
    }
};

// The length is what scripts see; it doesn't limit what is read. Of several functions the first one is called that
// takes as many arguments as were passed, else the last one. A `number` tells the members of a family apart, see
// `call`.
template <auto... Functions>
constexpr method_row<Functions...> method(const char* name, uint8_t length, uint8_t flags = hidden,
                                          int16_t number = 0) {
    return {name, length, flags, number};
}
template <auto Get, auto Set = nullptr>
constexpr accessor_row<Get, Set> accessor(const char* name, uint8_t flags = JS_PROP_CONFIGURABLE, int16_t number = 0) {
    return {name, flags, number};
}
template <auto Get>
constexpr accessor_row<Get, nullptr> getter(const char* name, uint8_t flags = JS_PROP_CONFIGURABLE,
                                            int16_t number = 0) {
    return {name, flags, number};
}

constexpr plain_row constant(const char* name, int value, uint8_t flags = JS_PROP_CONFIGURABLE) {
    member row{name, flags, JS_DEF_PROP_INT32, 0, {}};
    row.u.i32 = value;
    return {row};
}
constexpr plain_row constant(const char* name, const char* text, uint8_t flags = JS_PROP_CONFIGURABLE) {
    member row{name, flags, JS_DEF_PROP_STRING, 0, {}};
    row.u.str = text;
    return {row};
}
// What Object.prototype.toString says in its brackets.
constexpr plain_row tag(const char* text) { return constant(symbol_tag, text); }
// The same function under another name; `of` stands above it.
constexpr plain_row alias(const char* name, const char* of) {
    member row{name, hidden, JS_DEF_ALIAS, 0, {}};
    row.u.alias = {of, -1};
    return {row};
}

// An operator between an object of the class and any other value, each on either side, or before such an object. Of the
// comparisons only "<" and "==" are asked for. A std::optional without a value leaves the operands to their ordinary
// way.
template <auto Function>
consteval operator_row operation(std::string_view sign) {
    constexpr std::string_view signs[] = {"+", "-", "*", "/", "<<", ">>", "|", "&", "<", "==", "+x", "-x", "++", "--"};
    for (int i = 0; i < int(std::size(signs)); ++i) {
        if (signs[i] == sign) return {ScriptOperator(i), wrapping::operation<Function>};
    }
    throw "no operator has this sign";
}

template <size_t Members, size_t Operators>
struct member_table {
    std::array<member, Members> members{};
    std::array<operator_row, Operators> operators{};
};

// Rule says what `this` is:
//     native_self                    what the object holds, as the first parameter wants it
//     self_or<"… was deleted">       the same, with this message for all other values
//     self_or_nothing<T>             the same; without a T nothing is converted, nothing happens, and null is answered
//     self_after_arguments<Rule>     looked at when the arguments have been converted
//     self_converted<to_rect>        what this function makes of it: to_rect(call&, JSValueConst)
//     no_self                        nothing: all parameters are arguments, as in functions and static members
template <class Rule = native_self, class... Rows>
constexpr auto members(const Rows&... rows) {
    constexpr size_t operators = (0 + ... + size_t(std::is_same_v<Rows, operator_row>));
    member_table<sizeof...(Rows) - operators, operators> table;
    size_t m = 0, o = 0;
    auto add = [&](const auto& row) {
        if constexpr (std::is_same_v<decltype(row), const operator_row&>)
            table.operators[o++] = row;
        else
            table.members[m++] = row.template made<Rule>();
    };
    (add(rows), ...);
    return table;
}
template <class... Rows>
constexpr auto functions(const Rows&... rows) {
    return members<no_self>(rows...);
}

// A view of a table.
struct member_rows {
    std::span<const member> members;
    std::span<const operator_row> operators;

    constexpr member_rows() = default;
    template <size_t M, size_t O>
    constexpr member_rows(const member_table<M, O>& table) : members(table.members), operators(table.operators) {}
};

// ---- Constructors

struct constructor_kind {
    JSCFunctionMagic* run;
    bool works_as_function = false;  // also without `new`
};

JSValue construct_nothing(JSContext*, JSValueConst, int, JSValueConst*, int class_id);
JSValue construct_unbound(JSContext*, JSValueConst new_target, int, JSValueConst*, int class_id);
// With the prototype of the class that `new` was called on; takes over what the object is to hold.
JSValue construct(JSContext*, JSValueConst new_target, int class_id, void* stored);

// `new` throws a TypeError.
inline constexpr constructor_kind refused{construct_nothing};
// `new` makes an object that holds nothing; its members fail.
inline constexpr constructor_kind unbound{construct_unbound};
// `new` makes an object that holds what the function returns. Of several functions the fitting one is called, as for
// methods.
template <auto... Functions>
JSValue construct_by(JSContext*, JSValueConst new_target, int count, JSValueConst* arguments, int class_id) noexcept;
template <auto... Functions>
inline constexpr constructor_kind made_by{construct_by<Functions...>};
template <auto... Functions>
inline constexpr constructor_kind made_by_or_called{construct_by<Functions...>, true};

// ---- The class

// Constant, one for the process.
struct script_class {
    const char* name;                   // of the constructor
    const char* engine_name = nullptr;  // in the engine's own messages, where it differs
    // Where the constructor is found: "" on the global object, else on the constructor of that name; null nowhere.
    const char* published_on = "";
    uint8_t published_flags = JS_PROP_CONFIGURABLE;
    const native_type* holds = nullptr;
    constructor_kind constructor = refused;
    uint8_t constructor_length = 2;
    const script_class* parent = nullptr;  // declared before it
    member_rows members = {};
    member_rows statics = {};
    // What native code gets that asks for a value; null: the script object itself.
    tool::value (*to_value)(JSContext*, JSValueConst) = nullptr;
    JSClassGCMark* mark = nullptr;          // for what holds script values
    JSClassFinalizer* finalizer = nullptr;  // only where letting go of what is held isn't enough
    const JSClassExoticMethods* exotic = nullptr;

    mutable std::atomic<JSClassID> id = 0;  // given when the process first declares it
};

// Makes the class known to the context, once.
void declare(JSContext*, const script_class&);
// Its constructor under this name, too: on the global object ("") or on the constructor of that name.
void publish(JSContext*, const script_class&, const char* place, const char* name);
// Functions and constants for an object that isn't of a class: the global object, or one that a module offers.
void install(JSContext*, JSValueConst object, member_rows);

// The class of an object; null when it isn't one of ours.
const script_class* class_of(JSValueConst);

// ---- Implementation

template <auto... Functions>
JSValue construct_by(JSContext* context, JSValueConst new_target, int count, JSValueConst* arguments,
                     int class_id) noexcept {
    return guarded(context, [&] {
        call c{context, new_target, count, arguments};
        return construct(context, new_target, class_id, wrapping::stored_by_fitting<Functions...>(c));
    });
}

}  // namespace qjs
