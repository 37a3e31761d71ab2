// What loads from servers, and what these answer.
#pragma once

#include "foundation/resource.h"
#include "net/headers.h"

namespace html {

class request;

struct server_answer {
    int status = 0;
    header_list headers;
    tool::array<tool::byte> data;
    tool::string url;  // that gave it, after redirects
    int redirect_count = 0;
    bool has_come_openly = true;  // who asks may read what has led there, too
    int64_t expected_length = -1;
};

// Completes each request later, or at once. Until then, the request belongs to its view: a client that works on
// another thread collects the answer, and hands it over as a whole.
class network_client : public tool::resource {
public:
    virtual void send(request&) = 0;
    virtual void abort(request&) {}  // from any thread; nobody waits for the answer any more
};

}  // namespace html
