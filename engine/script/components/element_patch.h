// Brings what stands in the page in line with virtual nodes. What fits stays, with all that belongs to it.
#pragma once

#include "script/components/component_places.h"

namespace qjs {

// Answers the element, or null when something was thrown: the nearest component that catches errors has heard of it, or
// it was reported. Of an array, only the children count.
html::element* patch(const xcontext&, html::element&, JSValueConst content, bool children_only = false);
// The element's component renders again, wherever it stands. Answers as above.
html::element* patch_again(const xcontext&, html::element&);

// Both throw what attributes and handlers throw. A component may come to another element, to several or to none.
void patch_element(const xcontext&, html::element&, const virtual_node& wanted);
shown_component patch_component(const xcontext&, html::element&, const virtual_node& wanted, html::element* parent,
                                render_frame&);

}  // namespace qjs
