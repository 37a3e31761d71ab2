// The user asks for the menu of what lies under the mouse, or of what has the focus.
#pragma once

#include "foundation/slice.h"
#include "graphics/geometry.h"

#include <optional>

namespace html {

class element;
class event_behavior;
class view;

// By the keyboard, without a point. False when the page has no menu there.
bool open_context_menu(view&, std::optional<gool::point> at);
// Names the menu that the style of an element gives it, in the event "contextmenu". Whether there is nothing more to
// ask.
bool offer_menu_of_style(view&, element&, event_behavior&);
// The one that an attribute or a style of the element names.
element* find_menu(const element& by, tool::wchars selector, int attribute);
// Before a menu opens: the target knows which of its commands make sense now, and which are ticked.
void check_commands(view&, element& target, element& menu);
void check_command(view&, element& target, element& item);

}  // namespace html
