// What the host decides about the network, for the whole process.
#pragma once

#include "foundation/text.h"

#include <functional>

namespace html {

class request;

// What to do when nobody knows the authority that vouches for a server.
enum class unknown_authority { refuse, ask, accept };

struct network_options {
    bool uses_own_client = false;  // in the place of the system's

    // Of the system's client.
    int connect_timeout = 10'000;  // milliseconds
    int size_limit = 128;          // of an answer, in megabytes
    unknown_authority authorities = unknown_authority::ask;
    // Asks the user on the thread of the request's view; without it, or when nobody can wait, the answer is no.
    std::function<bool(request&)> accepts_authority;

    // Of both.
    tool::string trusted_authorities;  // certificates, as PEM text; empty for those of the system
    int silence_timeout = 5 * 60'000;  // milliseconds; some servers answer only when they have news
};

// From any thread. Requests keep the options that they began with.
network_options get_network_options();
void change_network_options(const std::function<void(network_options&)>&);

}  // namespace html
