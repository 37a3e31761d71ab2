// The view that a member of an element works with.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"
#include "script/script_errors.h"

namespace qjs {

// An element is changed and measured in the view of its page: a framed one may have its own. One that stands in no page
// is in that of the script.
inline html::view* view_around(const xcontext& c, const html::element& e) { return e.view() ? e.view() : c.view(); }

inline html::view& view_of(const xcontext& c, const html::element& e) {
    if (html::view* v = view_around(c, e)) return *v;
    throw om::type_error("Element was deleted");
}

// With the element laid out as the page is now.
inline html::view& measured_view(const xcontext& c, html::element& e) {
    html::view& v = view_of(c, e);
    e.ensure_geometry(v);
    return v;
}

}  // namespace qjs
