/*
 * Converts script values to native numbers, truth and text, and back. The number readers pass
 * through converts, which swaps a value that wasn't passed for undefined and drops the engine's
 * exception when a conversion throws; each reader then picks its own answer for failure, an error
 * or a fixed number. Texts are either copied as UTF-8 or read through held_text, which avoids a
 * copy where it can.
 */
#include "script/scalar_conversion.h"

#include "script/script_errors.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace qjs {

namespace {

JSValueConst or_undefined(JSValueConst value) {
    return JS_VALUE_GET_TAG(value) == JS_TAG_UNINITIALIZED ? JS_UNDEFINED : value;
}

// JS_GetException clears the pending exception and hands over a reference to it, which has to be
// freed.
void forget_exception(JSContext* context) { JS_FreeValue(context, JS_GetException(context)); }

// Runs one of the engine's conversions; false when it threw.
template <class T, class Convert>
bool converts(JSContext* context, Convert convert, T& out, JSValueConst value) {
    if (convert(context, &out, or_undefined(value)) == 0) return true;
    forget_exception(context);
    return false;
}

bool is_nothing(JSValueConst value) { return JS_IsUndefined(or_undefined(value)); }

// The value as one of the engine's strings; empty when it can't be one.
hvalue string_of(JSContext* context, JSValueConst value) {
    // A string is only held once more, so its characters can be read where they are.
    if (JS_IsString(value)) return hvalue::hold(value);
    hvalue string(JS_ToString(context, value));
    if (!JS_IsException(string.get())) return string;
    forget_exception(context);
    return {};
}

}  // namespace

int to_int(JSContext* context, JSValueConst value) {
    if (JS_VALUE_GET_TAG(value) == JS_TAG_INT) return JS_VALUE_GET_INT(value);
    int number = 0;
    // Converting follows the rules of scripts, so few values fail: undefined gives 0, and
    // 4294967297 wraps round to 1.
    if (!converts(context, JS_ToInt32, number, value)) throw om::type_error("int expected");
    return number;
}

int to_int_or_undefined(JSContext* context, JSValueConst value) {
    int number = 0;
    // Undefined has to be caught beforehand, as the engine would make 0 of it. No number here
    // means that converting threw, as for a symbol; the text "abc" and null give 0.
    return !is_nothing(value) && converts(context, JS_ToInt32, number, value) ? number : no_int;
}

int to_int_or_minus1(JSContext* context, JSValueConst value) {
    int number = 0;
    return !is_nothing(value) && !JS_IsNull(value) && converts(context, JS_ToInt32, number, value) ? number : -1;
}

int64_t to_int64(JSContext* context, JSValueConst value) {
    int64_t number = 0;
    // JS_ToBigInt64 refuses plain numbers, so these take the other way. It also refuses undefined
    // and null, which end as the error.
    if (!converts(context, JS_IsNumber(value) ? JS_ToInt64 : JS_ToBigInt64, number, value))
        throw om::type_error("int64 expected");
    return number;
}

double to_double(JSContext* context, JSValueConst value) {
    if (JS_VALUE_GET_TAG(value) == JS_TAG_FLOAT64) return JS_VALUE_GET_FLOAT64(value);
    double number = 0;
    if (!converts(context, JS_ToFloat64, number, value)) throw om::type_error("number expected");
    return number;
}

float to_float_or_inf(JSContext* context, JSValueConst value) {
    double number = 0;
    // NaN is tested apart because it comes without an exception, from undefined for one. Null
    // converts to 0 and so isn't infinite.
    return converts(context, JS_ToFloat64, number, value) && !std::isnan(number)
               ? float(number)
               : std::numeric_limits<float>::infinity();
}

// The engine answers -1 for a failure, which this turns into false.
bool to_bool(JSContext* context, JSValueConst value) { return JS_ToBool(context, or_undefined(value)) > 0; }

tool::string to_string(JSContext* context, JSValueConst value) {
    if (JS_VALUE_GET_TAG(value) == JS_TAG_UNINITIALIZED) return {};
    size_t length = 0;
    const char* text = JS_ToCStringLen(context, &length, value);
    if (!text) {
        forget_exception(context);
        return "[object]";
    }
    tool::string copy(text, length);
    JS_FreeCString(context, text);
    return copy;
}

tool::ustring to_wstring(JSContext* context, JSValueConst value) { return held_text(context, value).characters(); }

JSValue make_string(JSContext* context, tool::wchars text) {
    return script_new_text(context, reinterpret_cast<const uint16_t*>(text.data()), int(text.length()));
}

JSValue make_string_utf8(JSContext* context, tool::chars text) {
    return JS_NewStringLen(context, text.data(), text.length());
}

held_text::held_text(JSContext* context, JSValueConst value) {
    // The characters stay empty, where undefined would have become a text.
    if (JS_VALUE_GET_TAG(value) == JS_TAG_UNINITIALIZED) return;
    string_ = string_of(context, value);
    // No string at all, as the conversion threw; a string without characters goes on below.
    if (string_.is_empty()) {
        characters_ = u"[object]";
        return;
    }
    // The units belong to the engine's string, so string_ has to be held as long as characters_
    // may point into it.
    ScriptText text = script_text_of(string_.get());
    if (text.is_wide) {
        characters_ = {static_cast<const char16_t*>(text.units), size_t(text.length)};
        return;
    }
    char16_t* widened = short_;
    // Up to 64 characters fit in the object itself, and 65 need long_. As characters_ may point
    // into short_, a copied object would point into the old one; hence there is no copying.
    if (text.length > usual_length) {
        long_.set_length(text.length, false);
        widened = long_.mutable_chars();
    }
    // A byte of a Latin-1 text has the same number as its UTF-16 unit, so 0xE9 becomes 0x00E9 and
    // widening is enough.
    std::copy_n(static_cast<const uint8_t*>(text.units), text.length, widened);
    characters_ = {widened, size_t(text.length)};
}

}  // namespace qjs
