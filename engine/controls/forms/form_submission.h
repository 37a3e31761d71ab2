// The way of a form's values to the server.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// As the attributes of the form say. The answer is shown where the form's page is, or in the frame that "target" names.
// False for forms that lead to no server.
bool send_form(view&, element& form, element* submitter, const tool::value& values);

}  // namespace html::behavior
