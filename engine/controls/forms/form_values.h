// What the named controls of a form hold, as one map by their names, and the way back into them.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// What a form was given, and what its controls said when they had it. Where they still say so, the form answers what it
// was given: a control may have no way to show that, or say it in another way, as a date that was a text.
struct shown_record {
    tool::value given, told;

    shown_record item(const tool::value& name) const { return {given.get_item(name), told.get_item(name)}; }
};

// Several controls of one name have a list there, and of radio buttons the one that is checked counts. A named element
// that is no control has a map of what it holds. What people have typed by half is there as a text.
tool::value collect_values(view&, element& form, const shown_record&);
// What a form sends when this button, or the form itself, submits it: nothing of what is disabled.
tool::value collect_submitted_values(view&, element& form, const shown_record&, const element& submitter);
shown_record assign_values(view&, element& form, const tool::value& by_name);
// For people who take back all that they have filled in: also what they have typed by half, which programs leave alone.
void forget_half_typed(view&, const element& form);

// Maps of the engine's own, and plain objects of scripts.
bool is_map(const tool::value&);

}  // namespace html::behavior
