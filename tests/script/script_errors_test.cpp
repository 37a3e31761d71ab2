/*
 * Checks that guarded() turns whatever native code throws into an exception that a script can
 * catch. A script calls the native function fail with the numbers 0 to 6, each of which picks one
 * thrower, and joins the texts of what it caught. That one string is then compared with the
 * expected texts in the same order.
 */
#include "script/script_errors.h"

#include "script/script_runtime.h"

#include <gtest/gtest.h>

namespace {

using namespace qjs;

TEST(ScriptErrors, NativeExceptionsBecomeErrorsOfTheScript) {
    // A new row needs its number in the script's array and its text in the expected string. The
    // table is static so that fail can use it without a capture, as a plain C function must. The
    // last row throws a script value, which arrives unwrapped as 7.
    static constexpr void (*throwers[])() = {
        [] { throw om::type_error("100% wrong"); },
        [] { throw om::range_error("far"); },
        [] { throw om::assertion_error("no"); },
        [] { throw std::bad_alloc(); },
        [] { throw std::runtime_error("plain"); },
        [] { throw 5; },
        [] { throw om::js_error(hvalue(JS_MKVAL(JS_TAG_INT, 7))); },
    };
    JSContext* context = JS_NewContext(runtime::current().engine());
    auto fail = [](JSContext* c, JSValueConst, int, JSValueConst* arguments) {
        return guarded(c, [&]() -> JSValue {
            throwers[JS_VALUE_GET_INT(arguments[0])]();
            return JS_UNDEFINED;
        });
    };
    JSValue global = JS_GetGlobalObject(context);
    JS_SetPropertyStr(context, global, "fail", JS_NewCFunction(context, fail, "fail", 1));
    const std::string text =
        "[0, 1, 2, 3, 4, 5, 6].map(n => { try { fail(n) } catch (e) { return String(e) } }).join('|')";
    JSValue result = script_eval(context, text.c_str(), text.size(), "test", JS_EVAL_TYPE_GLOBAL, 1);
    const char* said = JS_ToCString(context, result);
    EXPECT_STREQ(said,
                 "TypeError: 100% wrong|RangeError: far|Assertion failed: no|InternalError: out of memory|"
                 "InternalError: plain|InternalError: unknown error|7");
    // The string, the result and the global object belong to the context and have to be given back
    // before it is.
    JS_FreeCString(context, said);
    JS_FreeValue(context, result);
    JS_FreeValue(context, global);
    JS_FreeContext(context);
}

}  // namespace
