// What assistive programs say of an element: its name, description, value and shortcut.
#pragma once

#include "dom/element.h"

#include <functional>

namespace html::accessibility {

// Each is empty where there is none.
tool::ustring name_of(view&, element&);
tool::ustring description_of(view&, element&);
tool::ustring value_of(view&, element&);
tool::ustring shortcut_of(const element&);  // as "f;<Alt>f;" for a letter, and ";;<Primary>n" for other keys

// What there is to read in the element, in one line; of its nodes, only those that count.
using node_test = std::function<bool(const node&)>;
tool::ustring text_in(view&, const element&, const node_test& counts = [](const node&) { return true; });

// A link, a control, a picture, or whatever else takes the focus.
bool has_own_use(view&, const element&);
// What can be used as a whole is called as it reads: buttons, links, items of lists and menus.
bool is_named_by_content(view&, element&);
// A paragraph that is only read: people hear it whole, and nothing in it can be used by itself.
bool is_static_text(view&, element&);

}  // namespace html::accessibility
