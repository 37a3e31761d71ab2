// What a changed style asks for. All but the copy with animations is defined in view/style_changes.cpp.
#pragma once

#include "dom/element.h"
#include "style/change_needs.h"

namespace html {

// Paints again where the element has been, before its style says that it is elsewhere.
void refresh_as_painted(view&, element&);

// Asks the view for what the element's change from the old style needs.
void request_style_update(view&, element&, const style& fresh, const style& old, need);

// The computed style, or a copy of it that the element's animations have written on.
tool::handle<const style> style_with_animations(view&, element&, const tool::handle<const style>& computed);

// Rules may say something else of its marks, though it looks as before.
void refresh_marked_text(view&, element&);

}  // namespace html
