// Where the data of requests comes from: files, data addresses, the built-in archive, the network.
#pragma once

#include "net/request.h"

namespace html {

// Loads what lies elsewhere. It completes each request later, or at once.
class network_client : public tool::resource {
public:
    virtual void send(request&) = 0;
};
void set_network_client(tool::handle<network_client>);  // for the process; null while there is none

// Completes the request from what is at hand, or gives it to the network.
void load_resource(request&);

}  // namespace html
