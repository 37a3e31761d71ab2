/*
 * Carries C++ exceptions over into the engine: raise_current rethrows the one in flight to learn
 * its type, and an om::error picks its kind of script error through the virtual raise.
 */
#include "script/script_errors.h"

#include <new>

namespace qjs {

// Call it only while an exception is being handled: with none in flight, the bare throw ends the
// process. Special types are caught before std::exception, which would otherwise take a bad_alloc.
JSValue raise_current(JSContext* context) noexcept {
    try {
        throw;
    } catch (const exec_exception&) {
        return JS_EXCEPTION;
    } catch (const om::error& e) {
        return e.raise(context);
    } catch (const std::bad_alloc&) {
        return JS_ThrowOutOfMemory(context);
    } catch (const std::exception& e) {
        return script_throw(context, SCRIPT_INTERNAL_ERROR, e.what());
    } catch (...) {
        return script_throw(context, SCRIPT_INTERNAL_ERROR, "unknown error");
    }
}

namespace om {

JSValue error::raise(JSContext* context) const { return script_throw(context, SCRIPT_INTERNAL_ERROR, what()); }
JSValue type_error::raise(JSContext* context) const { return script_throw(context, SCRIPT_TYPE_ERROR, what()); }
JSValue range_error::raise(JSContext* context) const { return script_throw(context, SCRIPT_RANGE_ERROR, what()); }
JSValue assertion_error::raise(JSContext* context) const {
    return script_throw(context, SCRIPT_ASSERTION_ERROR, what());
}

JSValue syntax_error::raise(JSContext* context) const { return script_throw(context, SCRIPT_SYNTAX_ERROR, what()); }

JSValue js_error::raise(JSContext* context) const {
    // JS_Throw consumes the copy, so this error keeps its own reference.
    return JS_IsException(thrown_.get()) ? JS_EXCEPTION : JS_Throw(context, hvalue(thrown_).release());
}

}  // namespace om
}  // namespace qjs
