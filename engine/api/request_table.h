// The requests that hosts know of. A host may name one at any time, from any thread, also when it is long gone: nobody
// follows its pointer before it is found here.
#pragma once

#include "api/fenlow.h"
#include "net/network_client.h"
#include "net/request.h"

namespace api {

// What a host has put together for a request, until it completes it.
struct host_answer : html::server_answer {
    tool::string mime_type, encoding;
};

namespace request_table {

// While the host is told of a request, it knows it.
class shown {
public:
    explicit shown(html::request&);
    ~shown();
    shown(const shown&) = delete;
    fenlow_request* name() const { return reinterpret_cast<fenlow_request*>(request_); }

private:
    html::request* const request_;
};

// From here on the host is to complete it. With a reference, it also releases it.
void hand_over(html::request&, bool with_reference);

tool::handle<html::request> find(fenlow_request*);  // null for what isn't known
bool add_reference(fenlow_request*);
bool release_reference(fenlow_request*);  // false when the host has none

// Shows the answer that is being put together; false when the request is complete, or isn't known.
bool with_answer(fenlow_request*, const std::function<void(html::request&, host_answer&)>&);
// With that answer, unless it is complete already. False when it isn't known.
bool complete(fenlow_request*, int status, bool ok);

}  // namespace request_table
}  // namespace api
