// For members that measure an element.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"
#include "script/script_errors.h"

namespace qjs {

// The view of the script, with the element laid out as the page is now.
inline html::view& measured_view(const xcontext& c, html::element& e) {
    html::view* v = c.view();
    if (!v) throw om::type_error("Element was deleted");
    e.ensure_geometry(*v);
    return *v;
}

}  // namespace qjs
