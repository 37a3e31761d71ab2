// What a changed style asks for.
#pragma once

#include "css/property_registry.h"
#include "dom/element.h"

namespace html {

// At least what the properties that differ ask for.
change_level style_change_level(const style& fresh, const style& old);

// What the element's change from the old style asks of the view.
void request_style_update(view&, element&, const style& fresh, const style& old, change_level);

// The computed style, or a copy of it that the element's animations have written on.
tool::handle<const style> style_with_animations(view&, element&, const tool::handle<const style>& computed);

}  // namespace html
