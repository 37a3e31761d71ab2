// For those who load an address themselves, as players of films and WebSockets do.
#pragma once

#include "net/request.h"

namespace html {

// Whether the element's page may have it, and no script or host refuses it or has it itself. Those that nobody trusts
// may name only files and what lies in the network: their players know other addresses, such as the user's camera.
bool may_load_directly(view&, element&, const tool::string& address, request::data_type);

}  // namespace html
