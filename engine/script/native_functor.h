// Native functions that scripts call: script objects of the class NativeFunctor.
#pragma once

#include "foundation/native_function.h"
#include "script/script_value.h"

namespace qjs {

// A new reference. The object holds the function.
JSValue new_native_functor(JSContext*, tool::native_functor_holder&);
void declare_native_functor(JSContext*);

}  // namespace qjs
