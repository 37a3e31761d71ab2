// Addresses of sockets: {family: 2, ip: "127.0.0.1", port: 80} in scripts.
#pragma once

#include "script/binding/class_table.h"

#include <sys/socket.h>

namespace qjs {

struct socket_address {
    sockaddr_storage storage{};
    operator const sockaddr*() const { return reinterpret_cast<const sockaddr*>(&storage); }
    operator sockaddr*() { return reinterpret_cast<sockaddr*>(&storage); }
};

// The same numbers on every system: 2 for IPv4, 23 for IPv6, 0 for any.
int system_family(int documented);
int documented_family(int of_system);

// Undefined for addresses that aren't of the internet.
hvalue address_to_object(const xcontext&, const sockaddr*);

// The family follows from the text of the address. Throws system_error when that is a name, or anything else.
template <>
struct argument<socket_address> {
    socket_address address;
    argument(call&, JSValueConst);
    const socket_address& get() const { return address; }
};
template <>
struct result<socket_address> {
    static JSValue make(call& c, const socket_address& a) { return address_to_object(c.context, a).release(); }
};

}  // namespace qjs
