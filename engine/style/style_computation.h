// The cascade of one element: its declarations in order, resolved into a style.
#pragma once

#include "dom/document.h"
#include "style/computed_style.h"

namespace html {

// Pooled, or the element's own where somebody has edited its declarations. Also tells the parent when the element takes
// box properties from it.
tool::handle<const style> compute_style(view&, document&, element&, bool with_document_rules = true);

// What some rule declares as important. Animations leave it alone.
tool::array<int> important_properties(view&, document&, element&);

}  // namespace html
