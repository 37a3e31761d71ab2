// Searches by selectors and names stay on their side of a stranger's frame: its scripts would read the program's page
// by them, and put elements in the place of those. Variables stay there, too.
#pragma once

#include "dom/document.h"
#include "view/page_rights.h"

namespace html {

inline bool is_search_border(const element& e) { return e.is_document() && frame_of_stranger(*e.get_document()); }

// Whose variables come down to the element.
inline element* variables_above(const element& e) { return is_search_border(e) ? nullptr : e.style_parent(); }

}  // namespace html
