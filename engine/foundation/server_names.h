// Names of servers, which addresses may spell in many ways.
#pragma once

#include "foundation/text.h"

namespace tool {

// The one by which all that belongs to a server is known, as its cookies: "ex%61mple.org" leads to the same as
// "example.org", and "127.1" to the same as "127.0.0.1". What can't be a name stays as it is.
string one_name_of_server(const string& spelled);

}  // namespace tool
