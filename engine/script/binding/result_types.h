// Results of C++ functions become script values, by their types.
//
//     void                              undefined
//     bool, numbers                     integral numbers become script integers, whatever their type
//     texts                             tool::wchars, tool::ustring, tool::chars, tool::string, const char*
//     T*, tool::handle<T>               the object's script object; null for none
//     a value that a class holds        a new object of that class
//     std::optional<X>                  null for none
//     tool::array<X>, std::vector<X>    a new Array
//     tool::bytes, tool::array<byte>    a new ArrayBuffer with a copy
//     tool::value                       what scripts know it as
//     keyword_in<table>                 the word
//     JSValue, hvalue                   as it is; JS_UNINITIALIZED becomes undefined
//     same_object                       what the member was called on
//
// Specialise `result` for others.
#pragma once

#include "script/binding/argument_types.h"

namespace qjs {

struct same_object {};

template <class Value>
struct result;

template <class Value>
JSValue to_script(call& c, Value&& value) {
    return result<std::remove_cvref_t<Value>>::make(c, std::forward<Value>(value));
}

template <class T>
    requires(std::is_arithmetic_v<T> || std::is_enum_v<T>)
struct result<T> {
    static JSValue make(call&, T value) {
        if constexpr (std::is_same_v<T, bool>)
            return JS_MKVAL(JS_TAG_BOOL, value);
        else if constexpr (std::is_floating_point_v<T>)
            return make_number(double(value));
        else
            return make_number(int64_t(value));
    }
};

template <class T>
    requires std::convertible_to<const T&, tool::wchars>
struct result<T> {
    static JSValue make(call& c, tool::wchars text) { return make_string(c.context, text); }
};
template <class T>
    requires std::convertible_to<const T&, tool::chars>
struct result<T> {
    static JSValue make(call& c, tool::chars text) { return make_string_utf8(c.context, text); }
};

template <const tool::keyword_table& Table>
struct result<keyword_in<Table>> {
    static JSValue make(call& c, keyword_in<Table> word) { return make_string(c.context, Table.name_of(word.code)); }
};

template <>
struct result<JSValue> {
    static JSValue make(call&, JSValue value) { return is_missing(value) ? JS_UNDEFINED : value; }
};
template <>
struct result<hvalue> {
    static JSValue make(call& c, hvalue value) { return to_script(c, value.release()); }
};
template <>
struct result<same_object> {
    static JSValue make(call& c, same_object) { return JS_DupValue(c.context, c.self); }
};

template <class T>
struct result<tool::handle<T>> {
    static JSValue make(call& c, tool::handle<T> object) { return wrap(c.context, std::move(object)); }
};
template <counted T>
struct result<T*> {
    static JSValue make(call& c, T* object) { return wrap(c.context, tool::handle<T>(object)); }
};
template <class T>
    requires(std::is_class_v<T> && !counted<T> && !std::convertible_to<const T&, tool::wchars> &&
             !std::convertible_to<const T&, tool::chars>)
struct result<T> {
    static JSValue make(call& c, T value) { return wrap(c.context, std::move(value)); }
};

template <class T>
struct result<std::optional<T>> {
    static JSValue make(call& c, std::optional<T> value) { return value ? to_script(c, std::move(*value)) : JS_NULL; }
};

JSValue new_array(JSContext*);                                      // throws when there is no memory
void add_item(JSContext*, JSValueConst array, int index, JSValue);  // the same; takes the item

// An element gets its behaviors with its script object, and they may end others of the list: it holds them.
template <class List>
struct list_result {
    static_assert(!counted<std::remove_pointer_t<std::remove_cvref_t<decltype(*std::declval<List>().begin())>>>);
    static JSValue make(call& c, const List& items) {
        hvalue array(new_array(c.context));
        int index = 0;
        for (const auto& item : items) add_item(c.context, array.get(), index++, to_script(c, item));
        return array.release();
    }
};
template <class T>
struct result<tool::array<T>> : list_result<tool::array<T>> {};
template <class T>
struct result<std::vector<T>> : list_result<std::vector<T>> {};

template <>
struct result<tool::bytes> {
    static JSValue make(call& c, tool::bytes content) {
        return JS_NewArrayBufferCopy(c.context, content.data(), content.size());
    }
};
template <>
struct result<tool::array<tool::byte>> : result<tool::bytes> {};

template <>
struct result<tool::value> {
    static JSValue make(call& c, const tool::value& value) { return value_to_js(c.context, value); }
};

}  // namespace qjs
