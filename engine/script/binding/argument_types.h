// Arguments of script calls become parameters of C++ functions, by the types of those.
//
//     int, unsigned, int64_t, float, double    numbers as scripts convert them; 0 when not passed
//     bool                                     the value's truth
//     tool::wchars, tool::ustring, tool::string, any enumeration
//     T&, T*, tool::handle<T>                  what an object of a script class holds; the last two take null, too
//     a packed or copied value type            the same, by value; a default one when not passed
//     std::optional<X>                         none for undefined, and when not passed
//     tool::array<X>                           of a script's Array
//     rest<X>                                  all arguments from here on
//     tool::bytes                              those of an ArrayBuffer
//     gool::pointf, gool::sizef                a Point, a Size, one number for both, or an Array of two
//     gool::rectf                              a Rect, a Point, or an Array: left, top, right, bottom
//     loose<X>                                 one of these three, or its numbers as arguments of their own
//     tool::value                              whatever the engine makes of it
//     keyword_in<table>                        the code of a word
//     JSValueConst, hvalue                     the value itself, lent or held; JS_UNINITIALIZED when not passed
//
// Specialise `argument` for others. One is made for each parameter, in their order; this may run scripts. `get` is
// called when all are there, right before the function: it must not run any.
#pragma once

#include "foundation/array.h"
#include "foundation/keyword_table.h"
#include "graphics/geometry.h"
#include "script/binding/call.h"
#include "script/binding/native_objects.h"
#include "script/scalar_conversion.h"
#include "script/value_conversion.h"

#include <optional>
#include <vector>

namespace qjs {

template <class Parameter>
struct argument;

template <class Parameter>
std::remove_cvref_t<Parameter> from_script(call& c, JSValueConst value) {
    return argument<Parameter>(c, value).get();
}

inline bool is_missing(JSValueConst value) { return JS_VALUE_GET_TAG(value) == JS_TAG_UNINITIALIZED; }
inline bool is_undefined(JSValueConst value) { return is_missing(value) || JS_IsUndefined(value); }

// ---- Numbers and truth

template <class T>
    requires(std::is_arithmetic_v<T> || std::is_enum_v<T>)
struct argument<T> {
    T value;
    argument(call& c, JSValueConst v) : value(is_missing(v) ? T() : read(c.context, v)) {}
    T get() const { return value; }

private:
    static T read(JSContext* context, JSValueConst v) {
        if constexpr (std::is_same_v<T, bool>)
            return to_bool(context, v);
        else if constexpr (std::is_floating_point_v<T>)
            return T(to_double(context, v));
        else if constexpr (sizeof(T) > sizeof(int))
            return T(to_int64(context, v));
        else
            return T(to_int(context, v));
    }
};

// ---- Texts

template <>
struct argument<tool::wchars> {
    held_text text;
    argument(call& c, JSValueConst v) : text(c.context, v) {}
    tool::wchars get() const { return text.characters(); }
};

template <>
struct argument<tool::ustring> : argument<tool::wchars> {
    using argument<tool::wchars>::argument;
    tool::ustring get() const { return text.characters(); }
};

template <>
struct argument<tool::string> {
    tool::string text;
    argument(call& c, JSValueConst v) : text(to_string(c.context, v)) {}
    const tool::string& get() const { return text; }
};

// A word of the table, as its code. What isn't in it, is `is_unknown`.
template <const tool::keyword_table& Table>
struct keyword_in {
    int code = no_int;
    bool is_unknown() const { return code == no_int; }
};

template <const tool::keyword_table& Table>
struct argument<keyword_in<Table>> {
    keyword_in<Table> word;
    argument(call& c, JSValueConst v) {
        if (const tool::keyword* known = Table.find(held_text(c.context, v).characters())) word.code = known->code;
    }
    keyword_in<Table> get() const { return word; }
};

// ---- Values as they are

template <>
struct argument<JSValue> {
    JSValueConst value;
    argument(call&, JSValueConst v) : value(v) {}
    JSValueConst get() const { return value; }
};

template <>
struct argument<hvalue> {
    JSValueConst value;
    argument(call&, JSValueConst v) : value(v) {}
    hvalue get() const { return hvalue::hold(value); }
};

// ---- What script objects hold

template <class T>
struct argument<T&> {
    T* found;
    argument(call&, JSValueConst v) : found(&unwrap<T>(v)) {}
    T& get() const { return *found; }
};

template <class T>
struct argument<T*> {
    T* found;
    argument(call&, JSValueConst v) : found(JS_IsNull(v) ? nullptr : &unwrap<T>(v)) {}
    T* get() const { return found; }
};

template <class T>
struct argument<tool::handle<T>> : argument<T*> {
    using argument<T*>::argument;
    tool::handle<T> get() const { return this->found; }
};

template <class T>
    requires(std::is_class_v<T> && !counted<T>)
struct argument<T> {
    T value;
    argument(call&, JSValueConst v) : value(is_missing(v) ? T() : read(v)) {}
    const T& get() const { return value; }

private:
    static T read(JSValueConst v) {
        if constexpr (packed<T>)
            return unpack<T>(native_in(v));
        else
            return unwrap<T>(v);
    }
};

// ---- Values that can be written in several ways

// No value for what is none; getters of an Array may throw.
template <class Shape>
std::optional<Shape> read_shape(JSContext*, JSValueConst);
template <class Shape>
Shape to_shape(JSContext*, JSValueConst);  // "Cannot coerce the value to point", "… size", "… rect"
template <class Shape>
Shape shape_from_arguments(const call&, int first);  // zeros when there are none

template <class Shape>
struct shape_argument {
    Shape value;
    shape_argument(call& c, JSValueConst v) : value(is_missing(v) ? Shape() : to_shape<Shape>(c.context, v)) {}
    const Shape& get() const { return value; }
};
template <>
struct argument<gool::pointf> : shape_argument<gool::pointf> {
    using shape_argument::shape_argument;
};
template <>
struct argument<gool::sizef> : shape_argument<gool::sizef> {
    using shape_argument::shape_argument;
};
template <>
struct argument<gool::rectf> : shape_argument<gool::rectf> {
    using shape_argument::shape_argument;
};

// Takes all arguments from here on: moveTo(p) and moveTo(x, y).
template <class Shape>
struct loose : Shape {};
template <class Shape>
struct argument<loose<Shape>>;  // none: parameters are of the type itself, no references

template <>
struct argument<tool::value> {
    tool::value value;
    argument(call& c, JSValueConst v) : value(js_to_value(c.context, v)) {}
    const tool::value& get() const { return value; }
};

// ---- Optional, repeated, in a list

template <class T>
struct argument<std::optional<T>> {
    std::optional<argument<T>> given;
    argument(call& c, JSValueConst v) {
        if (!is_undefined(v)) given.emplace(c, v);
    }
    std::optional<T> get() const { return given ? std::optional<T>(given->get()) : std::nullopt; }
};

// Converted before the function runs. T must own what it refers to.
template <class T>
struct rest : std::vector<T> {};

// The "length" of an array; throws om::type_error for what is none, and om::range_error above 2^24 items.
int length_of_array(JSContext*, JSValueConst);
// Throws exec_exception when a getter of the array does.
hvalue item_of_array(JSContext*, JSValueConst array, int index);

template <class T>
struct argument<tool::array<T>> {
    tool::array<T> items;
    argument(call& c, JSValueConst v) {
        for (int i = 0, length = length_of_array(c.context, v); i < length; ++i)
            items.push(from_script<T>(c, item_of_array(c.context, v, i).get()));
    }
    const tool::array<T>& get() const { return items; }
};

// A property of an object with options, by its text or one of the fixed names; the fallback stands for undefined only.
template <class T, class Key>
T option(call& c, JSValueConst options, Key key, T fallback) {
    if (!JS_IsObject(options)) return fallback;
    const hvalue given = c.context.get(options, key);
    return given.is_defined() ? T(from_script<T>(c, given.get())) : fallback;
}

// ---- Bytes

// Those of an ArrayBuffer; throws om::js_error with the engine's own error for other values.
tool::slice<uint8_t> bytes_of(JSContext*, JSValueConst);

// Looked up last: other arguments may run a script that detaches the buffer.
template <>
struct argument<tool::slice<uint8_t>> {
    JSContext* context;
    JSValueConst buffer;
    argument(call& c, JSValueConst v) : context(c.context), buffer(v) {}
    tool::slice<uint8_t> get() const { return bytes_of(context, buffer); }
};

}  // namespace qjs
