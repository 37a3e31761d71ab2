// Errors between native code and scripts. A native function throws one of these, and the script that called it sees an
// error of the matching kind. A script that native code has called and that throws arrives as qjs::exec_exception.
#pragma once

#include "foundation/error.h"
#include "script/script_value.h"

namespace qjs {

// What the script has thrown is pending in its engine context; whoever catches this reports it or passes it on.
struct exec_exception {};

// Ends every native function that scripts call, in its catch (...): no C++ exception may unwind through the engine's
// own frames. Makes a script error of the exception in flight, and answers JS_EXCEPTION.
JSValue raise_current(JSContext*) noexcept;

template <class Body>
JSValue guarded(JSContext* context, Body&& body) noexcept {
    try {
        return body();
    } catch (...) {
        return raise_current(context);
    }
}

namespace om {

class error : public tool::error {
public:
    using tool::error::error;
    // Throws it in the engine context, and answers JS_EXCEPTION.
    virtual JSValue raise(JSContext*) const;
};

class type_error : public error {
public:
    using error::error;
    JSValue raise(JSContext*) const override;
};

class range_error : public error {
public:
    using error::error;
    JSValue raise(JSContext*) const override;
};

class assertion_error : public error {
public:
    using error::error;
    JSValue raise(JSContext*) const override;
};

class syntax_error : public error {
public:
    using error::error;
    JSValue raise(JSContext*) const override;
};

// Any value that a script is to catch.
class js_error : public error {
public:
    explicit js_error(hvalue thrown) : error(tool::string()), thrown_(std::move(thrown)) {}
    JSValue raise(JSContext*) const override;

private:
    hvalue thrown_;  // JS_EXCEPTION for what is pending already
};

}  // namespace om
}  // namespace qjs
