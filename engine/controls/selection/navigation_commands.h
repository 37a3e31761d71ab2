// The ways of a caret through a text: the keys that lead it, and where each command leads.
#pragma once

#include "controls/selection/editing_ctx.h"
#include "view/events/event_records.h"

namespace html::behavior {

// "navigate:word-end" for Ctrl+Right; null for keys that lead nowhere.
const char16_t* find_navigation_command(const event_key&);

bool is_navigation_command(const tool::ustring&);
// From the caret of the context, towards the goal for moves by lines. With `extend`, a selection isn't given up first.
// False, with the place invalid, when there is no way.
bool follow_navigation_command(view&, editing_ctx&, const tool::ustring& command, bool extend, gool::point goal,
                               bookmark& to);
bool keeps_column(const tool::ustring& command);  // it moves by lines

}  // namespace html::behavior
