// The addresses of a host. A name server may take half a minute to answer, so it is asked on a thread of its own, for
// which nobody waits: neither the connection that is closed meanwhile, nor the program that ends.
#pragma once

#include "foundation/text.h"

#include <functional>
#include <memory>

struct addrinfo;
struct uv_loop_s;

namespace tool::async {

class name_lookup {
public:
    // Called once, on the loop's thread: 0 and the addresses, which are its to free, or the code of an error.
    using answer = std::function<void(int status, addrinfo*)>;

    // The service is the number of a port, or empty. `wanted` is what getaddrinfo() is to know.
    name_lookup(uv_loop_s*, const string& host, const string& service, const addrinfo& wanted, answer);
    ~name_lookup();  // no answer comes any more

private:
    struct question;
    std::shared_ptr<question> question_;
};

}  // namespace tool::async
