// Components that render anew, and hear of errors.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

namespace qjs {

inline constexpr int component_update = 242;  // a behavior event, posted to the element

// With the view's next update, once for all requests until then; outside of a page, once the element comes into one.
void request_component_update(const xcontext&, html::element&);
// What has been requested in the page, at once: for scripts that want to see or measure it. Nothing while a component
// renders, or a signal's function runs: that is to see the page as it was when it began.
void render_requested(const xcontext&);
// Assigns the value's properties to the object, and has the element rendered if one of them has changed. Any value that
// is no object does so in any case.
void update_component(const xcontext&, html::element&, JSValueConst object, JSValueConst value);
void render_again(const xcontext&, html::element&);

// What is pending was thrown while this element was built or changed: somebody up from it may take care of it.
void component_has_thrown(const xcontext&, html::element&);

}  // namespace qjs
