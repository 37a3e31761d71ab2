// Numbers, truth and texts between scripts and native code.
// Readers convert as scripts do; a value that the caller didn't pass (JS_UNINITIALIZED) counts as undefined, but is an
// empty text. What can't be converted throws om::type_error. None leaves an exception pending in the engine.
#pragma once

#include "foundation/text.h"
#include "script/script_value.h"

namespace qjs {

// What an integer reader answers for undefined.
inline constexpr int no_int = int(0x80000000);

int to_int(JSContext*, JSValueConst);               // "int expected"
int to_int_or_undefined(JSContext*, JSValueConst);  // no_int for undefined and for what is no number
int to_int_or_minus1(JSContext*, JSValueConst);     // also for null
int64_t to_int64(JSContext*, JSValueConst);         // "int64 expected"
double to_double(JSContext*, JSValueConst);         // "number expected"
float to_float_or_inf(JSContext*, JSValueConst);
bool to_bool(JSContext*, JSValueConst);

// "[object]" for what has no text.
tool::string to_string(JSContext*, JSValueConst);
tool::ustring to_wstring(JSContext*, JSValueConst);

// Integral numbers become script integers.
inline JSValue make_number(double number) {
    // To see whether a number is integral, JS_NewFloat64 makes an int of it, whatever its size.
    const bool fits = number >= INT32_MIN && number <= INT32_MAX;
    return fits ? JS_NewFloat64(nullptr, number) : __JS_NewFloat64(nullptr, number);
}
inline JSValue make_number(int64_t number) { return JS_NewInt64(nullptr, number); }
JSValue make_string(JSContext*, tool::wchars);
JSValue make_string_utf8(JSContext*, tool::chars);

// A script value without a text of its own converts to one once, and then its characters can be read in place.
class held_text {
public:
    held_text(JSContext*, JSValueConst);
    held_text(const held_text&) = delete;

    // Valid while this lives.
    tool::wchars characters() const { return characters_; }

private:
    static constexpr int usual_length = 64;

    hvalue string_;
    char16_t short_[usual_length];  // the engine keeps Latin texts in bytes
    tool::ustring long_;
    tool::wchars characters_;
};

}  // namespace qjs
