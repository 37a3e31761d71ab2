// For those who load an address themselves, as players of films do.
#pragma once

#include "foundation/text.h"

namespace html {

class element;
class view;

// Whether the element's page may have it, and no host refuses it or has it itself. Those that nobody trusts may name
// only files and what lies in the network: their players know other addresses, such as the user's camera.
bool may_load_directly(view&, element&, const tool::string& address);

}  // namespace html
