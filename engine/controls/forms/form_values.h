// What the named controls of a form hold, as one map by their names, and the way back into them.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// Several controls of one name have a list there, and of radio buttons the one that is checked counts. A named element
// that is no control has a map of what it holds.
tool::value collect_values(view&, element& form);
// What a form sends when this button, or the form itself, submits it: nothing of what is disabled.
tool::value collect_submitted_values(view&, element& form, const element& submitter);
void assign_values(view&, element& form, const tool::value& by_name);

// Maps of the engine's own, and plain objects of scripts.
bool is_map(const tool::value&);

}  // namespace html::behavior
