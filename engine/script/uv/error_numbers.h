// The system's errors as scripts know them: {message, errno}, by numbers that are the same on every system.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

// Both answer a code that they don't know as it is.
int documented_error(int code_of_libuv);
int error_of_libuv(int documented);

hvalue make_system_error(const xcontext&, int code_of_libuv);

// What native functions throw.
class system_error final : public om::error {
public:
    explicit system_error(int code_of_libuv);
    JSValue raise(JSContext*) const override;

private:
    int code_;
};
// Throws it for a code below 0; answers any other number.
int checked(int result_of_libuv);

// The constructor `Error`, with its constants.
hvalue make_error_constructor(const xcontext&);

}  // namespace qjs
