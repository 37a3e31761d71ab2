// Does an element match one of the selectors in a text? Unlike the rules of sheets, this leaves no notes of what
// decided.
#pragma once

#include "dom/element.h"

namespace html {

bool matches_selectors(const element&, tool::wchars selectors, const element* scope = nullptr);
// Whether it stands in the text of an HTMLAREA, asked for from around that, and the selectors speak of nothing else.
bool means_only_edited_text(const element&, tool::wchars selectors, const element& asking);
// For styles, which leave notes. The engine's own sheet also knows the frame around a page.
bool matches_rule(const element&, const class style_def&, const element* scope, bool is_built_in);
// Whether there is a selector to match: "p:visible" has none.
bool makes_sense(tool::wchars selectors);

}  // namespace html
