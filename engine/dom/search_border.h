// Searches by selectors and names stay on their side of a page that doesn't see the one around its frame, and so do
// variables: its sheets would read that page by them, and put elements in the place of those.
#pragma once

#include "dom/document.h"

namespace html {

inline bool is_search_border(const element& e) { return e.is_document() && !e.get_document()->sees_around; }

// Whose variables come down to the element.
inline element* variables_above(const element& e) { return is_search_border(e) ? nullptr : e.style_parent(); }

}  // namespace html
