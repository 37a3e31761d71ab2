// Values of the engine and values of scripts, both ways.
#pragma once

#include "foundation/value.h"
#include "script/script_calls.h"

namespace qjs {

// Lists and maps become lists and objects of their own; script objects become themselves again. An error text (a
// string with the units `error`) is thrown as a TypeError, and JS_EXCEPTION is the answer.
JSValue value_to_js(JSContext*, const tool::value&);

// Objects, lists and functions are not copied: the value holds them by an object_proxy, which any thread may use. Only
// lists with a `tag` become function calls, as in style sheets: rgb(1, 2, 3). JS_EXCEPTION takes the pending exception
// and becomes an error text.
tool::value js_to_value(JSContext*, JSValueConst);

// What stands in a message for a value of the wrong kind: "integer", "symbol", or the name of an object's class.
tool::string kind_name(JSContext*, JSValueConst);

// What a class does whose objects stand for a kind of value, as Length does for lengths: it says so once for the
// process. Until it has, such values reach scripts as text. The way back is script_class::to_value.
using object_maker = JSValue(JSContext*, const tool::value&);
void set_object_maker(tool::value::kind, object_maker*);

}  // namespace qjs
