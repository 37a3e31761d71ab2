// What the class of an element can say about its life in the page: componentDidMount, onsizechanging, paintContent and
// their kin.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

namespace qjs {

// A script has given the element's object a member of this name.
void note_hook(JSContext*, html::element&, JSAtom name);

// All that the object has, since the element has a class or shows a component.
void find_hooks(const xcontext&, html::element&, JSValueConst object);

// While it lives, the element's value is what its behaviors have, whatever its class makes of it.
class native_value_scope {
public:
    explicit native_value_scope(const html::element&);
    ~native_value_scope();
    native_value_scope(const native_value_scope&) = delete;

private:
    const html::element& element_;
    const bool had_own_;
};

// A handler that has thrown isn't called again.
void call_size_changing(const xcontext&, html::element&, bool is_width, float dips);

}  // namespace qjs
