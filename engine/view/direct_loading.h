// For those who load an address themselves, as players of films do.
#pragma once

#include "foundation/text.h"

namespace html {

class element;
class view;

// Whether the element's page may have it, and no host refuses it or has it itself. Pages from the network may name only
// what lies there, too: their players know other addresses, such as the user's camera.
bool may_load_directly(view&, element&, const tool::string& address);

}  // namespace html
