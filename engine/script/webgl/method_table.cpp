/*
 * Turns script values into what GL functions take, and results into script objects. Typed data
 * whose elements already fit is passed on where it lies; other typed data and plain arrays are
 * converted into a vector that the argument owns. The list handed to GL is a view of one or the
 * other, so it is valid only as long as that memory is.
 */
#include "script/webgl/method_table.h"

#include <cstring>

namespace qjs {

gl_bytes bytes_in(JSValueConst v) {
    ScriptBytes content;
    // Gives empty data an address, so that it can be told from a missing value, for which the
    // pointer is null.
    static uint8_t empty;
    if (is_missing(v) || !script_bytes_of(v, &content)) return {};
    return {content.data ? content.data : &empty, content.length};
}

namespace {

template <class Element, class Number>
void convert_elements(const ScriptBytes& from, std::vector<Number>& to) {
    // Bytes that don't fill a whole element are dropped: 10 bytes of 4-byte elements give 2
    // numbers.
    to.resize(from.length / sizeof(Element));
    for (size_t i = 0; i < to.size(); ++i) {
        Element e;
        // Copied bytewise, as the data needn't be aligned for the element.
        std::memcpy(&e, from.data + i * sizeof e, sizeof e);
        // Converting a floating number that the integer type can't hold is undefined in C++, so it
        // goes through 64 bits first: 3.9 becomes 3, and 4294967295.0 becomes −1 as a GLint. NaN
        // fails the comparison and, like infinity and numbers that are too large, becomes 0.
        if constexpr (std::is_floating_point_v<Element> && !std::is_floating_point_v<Number>)
            to[i] = std::abs(double(e)) < 0x1p62 ? Number(int64_t(e)) : Number();
        else
            to[i] = Number(e);
    }
}

template <class Number>
void convert(const ScriptBytes& from, std::vector<Number>& to) {
    if (from.is_floating) {
        if (from.element_size == 4) convert_elements<float>(from, to);
        if (from.element_size == 8) convert_elements<double>(from, to);
        return;
    }
    switch (from.element_size) {
        case 1: return from.is_signed ? convert_elements<int8_t>(from, to) : convert_elements<uint8_t>(from, to);
        case 2: return from.is_signed ? convert_elements<int16_t>(from, to) : convert_elements<uint16_t>(from, to);
        case 4: return from.is_signed ? convert_elements<int32_t>(from, to) : convert_elements<uint32_t>(from, to);
        case 8: return from.is_signed ? convert_elements<int64_t>(from, to) : convert_elements<uint64_t>(from, to);
    }
}

}  // namespace

template <class Number>
argument<gl_list<Number>>::argument(call& c, JSValueConst v) {
    ScriptBytes content;
    constexpr bool is_floating = std::is_floating_point_v<Number>;
    if (is_missing(v)) return;
    if (script_bytes_of(v, &content)) {
        // Signedness isn't compared: 32-bit integers of either kind are passed as they are, with
        // the same bits.
        const bool fits = content.element_size == int(sizeof(Number)) && bool(content.is_floating) == is_floating;
        if (fits) {
            list = {std::span(reinterpret_cast<const Number*>(content.data), content.length / sizeof(Number))};
            return;
        }
        convert(content, converted);
    } else if (JS_IsArray(c.context, v) > 0) {
        for (int i = 0, length = length_of_array(c.context, v); i < length; ++i) {
            const hvalue item = item_of_array(c.context, v, i);
            converted.push_back(is_floating ? Number(to_double(c.context, item.get()))
                                            : Number(to_int(c.context, item.get())));
        }
    }
    // Set last, since the vector may move its memory while it grows. A value that is neither typed
    // data nor an array gives an empty list.
    list = {std::span<const Number>(converted)};
}
// The constructor is defined in this file, so other files can use just the number types
// instantiated here.
template struct argument<gl_list<GLfloat>>;
template struct argument<gl_list<GLint>>;
template struct argument<gl_list<GLuint>>;

JSValue describe_active(const xcontext& c, GLint size, GLenum type, const char* name) {
    hvalue description(JS_NewObject(c));
    auto set = [&](const char* key, JSValue v) {
        // QuickJS takes over the value even when this fails, so there is nothing to free before
        // throwing; the unfinished object is freed by its hvalue.
        if (JS_DefinePropertyValueStr(c, description.get(), key, v, JS_PROP_C_W_E) < 0) throw exec_exception();
    };
    set("size", JS_NewInt32(c, size));
    set("type", JS_NewInt32(c, GLint(type)));
    set("name", make_string_utf8(c, tool::chars(name)));
    return description.release();
}

}  // namespace qjs
