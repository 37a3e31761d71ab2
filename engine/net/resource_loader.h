// Where the data of requests comes from: files, data addresses, the built-in archive, the network.
#pragma once

#include "net/network_client.h"
#include "net/request.h"

#include <functional>

namespace html {

void set_network_client(tool::handle<network_client>);  // for the process; null for the one of the options

// Asked before all else, for programs that have their files somewhere of their own. No bytes: the engine loads the
// address itself. From any thread.
using resource_source = std::function<tool::array<tool::byte>(const tool::string& url)>;
void set_resource_source(resource_source);

// The file that an address names. "style.css?v=2" beside a local page may be one of that name; mostly it is one without
// the tail.
tool::string local_file_at(const tool::string& url);

// Completes the request from what is at hand, or gives it to the network.
void load_resource(request&);

}  // namespace html
