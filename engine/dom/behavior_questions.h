// What the tree and its styles ask an element's behaviors, without knowing any.
// view/events/behavior_questions.cpp passes it on to them.
#pragma once

#include "foundation/value.h"

namespace gool {
class image;
}

namespace html {

class element;
class view;

bool is_behavior_known(tool::chars name);  // to the engine, and not only to its host
bool has_atomic_behavior(const element&);

// False, or null, when none has an answer.
bool ask_for_value(view&, element&, tool::value&);
bool ask_for_value_text(view&, element&, tool::ustring&);        // as people read it
bool ask_for_variable(view&, element&, int name, tool::value&);  // of its style
tool::handle<gool::image> ask_for_image(view&, element&);        // in place of that of its style
bool call_behavior(view&, element&, const tool::ustring& name, tool::slice<tool::value> arguments, tool::value& result);

}  // namespace html
