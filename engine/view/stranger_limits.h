// How far what strangers show may reach beyond their frame: people would take it for a part of the program.
#pragma once

#include "foundation/resource.h"
#include "graphics/cursor.h"

#include <optional>

namespace html {

class element;
class popup;
class view;

// Where such a popup may show, in the view's coordinates, as the screen is given: the part of the frame that can be
// seen, or room for a few lines of a menu where that is smaller. None for popups of the program. The window shows the
// tooltips of its frames: they have no more room than these.
std::optional<gool::rect> find_popup_limits(view&, element& popup, element* owner, const gool::rect& screen);

// Whether the frame has room for it: then it is painted with the page there. A menu above all that the program shows
// could ask for passwords in its name.
bool shows_in_frame(view&, const popup&);
// Of one that has no room there: whether something else shows by now where it was opened.
bool is_covered(view&, const popup&);

// Whether people read there what the engine says: in its own menu, which no script has changed, nor covers.
bool shows_as_built(const element& menu_item);

// Large pictures don't follow the mouse out of the frame, or near its edge: there, it shows the arrow.
tool::handle<gool::cursor> fitting_cursor(view&, element& under_mouse, tool::handle<gool::cursor>);

// What people press is for a page of others that a stranger has framed: nothing of his own hears it.
bool are_keys_for_others(const view&);

}  // namespace html
