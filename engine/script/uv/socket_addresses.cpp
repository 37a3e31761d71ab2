/*
 * Translates between the system's socket addresses and the plain objects that scripts pass and
 * receive. An address from a script is read by argument<socket_address>, which finds the family by
 * parsing the text; one from the system goes out through address_to_object(). Inside an address
 * the port is in the network's byte order, and scripts see it in the host's.
 */
#include "script/uv/socket_addresses.h"

#include "script/uv/error_numbers.h"

#include <netinet/in.h>
#include <uv.h>

namespace qjs {

namespace {

constexpr int documented_ipv4 = 2, documented_ipv6 = 23;

}  // namespace

// Only IPv6 needs translating: 23 becomes AF_INET6, while 2 and 0 pass unchanged.
int system_family(int documented) { return documented == documented_ipv6 ? AF_INET6 : documented; }
int documented_family(int of_system) { return of_system == AF_INET6 ? documented_ipv6 : of_system; }

argument<socket_address>::argument(call& c, JSValueConst given) {
    if (!JS_IsObject(given)) throw om::type_error("address expected");
    const tool::string ip = to_string(c.context, c.context.get(given, "ip").get());
    const int port = to_int(c.context, c.context.get(given, "port").get());
    if (port < 0 || port > 0xFFFF) throw system_error(UV_EINVAL);
    // Both parsers answer 0 on success, so IPv6 is tried only after IPv4 failed: "::1" fails the
    // first and passes the second.
    if (uv_ip4_addr(ip.c_str(), port, reinterpret_cast<sockaddr_in*>(&address.storage)) &&
        uv_ip6_addr(ip.c_str(), port, reinterpret_cast<sockaddr_in6*>(&address.storage)))
        throw system_error(UV_EAFNOSUPPORT);
}

hvalue address_to_object(const xcontext& c, const sockaddr* a) {
    if (a->sa_family != AF_INET && a->sa_family != AF_INET6) return hvalue(JS_UNDEFINED);
    hvalue made(JS_NewObject(c));
    const auto set = [&](const char* key, JSValue value) {
        JS_DefinePropertyValueStr(c, made.get(), key, value, JS_PROP_C_W_E);
    };
    char text[INET6_ADDRSTRLEN] = "";
    uv_ip_name(a, text, sizeof text);
    const bool is_ipv4 = a->sa_family == AF_INET;
    const auto* six = reinterpret_cast<const sockaddr_in6*>(a);
    set("family", JS_NewInt32(c, is_ipv4 ? documented_ipv4 : documented_ipv6));
    set("ip", make_string_utf8(c, text));
    set("port", JS_NewInt32(c, ntohs(is_ipv4 ? reinterpret_cast<const sockaddr_in*>(a)->sin_port : six->sin6_port)));
    if (is_ipv4) return made;
    set("flowinfo", make_number(int64_t(ntohl(six->sin6_flowinfo))));
    set("scopeId", make_number(int64_t(six->sin6_scope_id)));
    return made;
}

}  // namespace qjs
