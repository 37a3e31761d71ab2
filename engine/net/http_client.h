// The engine's own client. It works on the thread of each request's view, by the connections of its loop.
#pragma once

#include "net/network_client.h"

namespace html {

class http_client final : public tool::resource_x<http_client, network_client> {
public:
    void send(request&) override;
    void abort(request&) override;
};

}  // namespace html
