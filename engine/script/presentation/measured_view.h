// The view of a script, for members that need one.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"
#include "script/script_errors.h"

namespace qjs {

inline html::view& view_of(const xcontext& c) {
    if (html::view* v = c.view()) return *v;
    throw om::type_error("Element was deleted");
}

// With the element laid out as the page is now.
inline html::view& measured_view(const xcontext& c, html::element& e) {
    e.ensure_geometry(view_of(c));
    return *c.view();
}

}  // namespace qjs
