// Where the data of requests comes from: files, data addresses, the built-in archive, the network.
#pragma once

#include "net/network_client.h"
#include "net/request.h"

namespace html {

void set_network_client(tool::handle<network_client>);  // for the process; null for the one of the options

// Completes the request from what is at hand, or gives it to the network.
void load_resource(request&);

}  // namespace html
