// Does an element match one of the selectors in a text? Unlike the rules of sheets, this leaves no notes of what
// decided.
#pragma once

#include "dom/element.h"

namespace html {

bool matches_selectors(const element&, tool::wchars selectors, const element* scope = nullptr);
// For whoever asks around it: what stands in the text of an HTMLAREA, or in the menu of a field, is only meant by
// selectors that name that, too.
bool speaks_of(const element&, tool::wchars selectors, const element& asking, const element* scope = nullptr);
// For styles, which leave notes. The engine's own sheet also knows the frame around a page.
bool matches_rule(const element&, const class style_def&, const element* scope, bool is_built_in);

}  // namespace html
