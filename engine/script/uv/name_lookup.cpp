#include "script/uv/name_lookup.h"

#include "foundation/name_lookup.h"
#include "foundation/server_names.h"
#include "script/uv/native_handles.h"
#include "script/uv/socket_addresses.h"

#include <netdb.h>

namespace qjs {

namespace {

// As scripts know them, and as the system does.
constexpr struct {
    const char* name;
    int documented, of_system;
} flags[] = {
    {"AI_PASSIVE", 1, AI_PASSIVE},         {"AI_CANONNAME", 2, AI_CANONNAME}, {"AI_NUMERICHOST", 4, AI_NUMERICHOST},
    {"AI_NUMERICSERV", 8, AI_NUMERICSERV}, {"AI_ALL", 256, AI_ALL},           {"AI_ADDRCONFIG", 1024, AI_ADDRCONFIG},
    {"AI_V4MAPPED", 2048, AI_V4MAPPED}};

int system_flags(int documented) {
    int all = 0;
    for (const auto& flag : flags) all |= documented & flag.documented ? flag.of_system : 0;
    return all;
}

class question final : public tool::resource_x<question, tool::async::entity> {
public:
    using resource_x::resource_x;

    pending_promise done;
    std::unique_ptr<tool::async::name_lookup> lookup;  // until it has answered

    void stop() override { lookup = nullptr; }
    bool is_active() const override { return bool(lookup); }
    bool is_finished() const override { return !lookup; }
};

hvalue answer_object(const xcontext& c, const addrinfo& one) {
    hvalue made(JS_NewObject(c));
    const auto set = [&](const char* key, JSValue value) {
        JS_DefinePropertyValueStr(c, made.get(), key, value, JS_PROP_C_W_E);
    };
    set("addr", address_to_object(c, one.ai_addr).release());
    set("socktype", JS_NewInt32(c, one.ai_socktype));
    set("protocol", JS_NewInt32(c, one.ai_protocol));
    set("canonname", one.ai_canonname ? make_string_utf8(c, one.ai_canonname) : JS_UNDEFINED);
    return made;
}

void answered(const tool::handle<question>& asked, int status, addrinfo* found) {
    asked->lookup = nullptr;
    const std::shared_ptr<addrinfo> all(found, uv_freeaddrinfo);
    if (status < 0) return asked->done.reject([status](const xcontext& c) { return make_system_error(c, status); });
    asked->done.resolve([all](const xcontext& c) {
        hvalue list(new_array(c));
        int index = 0;
        for (const addrinfo* one = all.get(); one; one = one->ai_next) {
            if (one->ai_addrlen) add_item(c, list.get(), index++, answer_object(c, *one).release());
        }
        return list;
    });
}

hvalue get_addresses(call& c, tool::string node, JSValueConst hints) {
    addrinfo wanted{};
    const auto number = [&](const char* key) { return option(c, hints, key, 0); };
    wanted.ai_family = system_family(number("family"));
    wanted.ai_socktype = number("socktype");
    wanted.ai_protocol = number("protocol");
    wanted.ai_flags = system_flags(number("flags"));
    const tool::string service = option(c, hints, "service", tool::string());

    const tool::handle<question> asked = new question(loop_for_handles(c.context));
    hvalue promise = asked->done.start(c.context);
    asked->lookup = std::make_unique<tool::async::name_lookup>(
        asked->get_loop(), tool::one_name_of_server(node), service, wanted,
        [to = asked.get()](int status, addrinfo* found) { answered(to, status, found); });
    return promise;
}

constinit const auto functions_of_dns = functions(method<get_addresses>("getaddrinfo", 2));

}  // namespace

hvalue make_name_lookup(const xcontext& c) {
    hvalue made(JS_NewObject(c));
    install(c, made.get(), functions_of_dns);
    for (const auto& flag : flags)
        JS_DefinePropertyValueStr(c, made.get(), flag.name, JS_NewInt32(c, flag.documented), 0);
    return made;
}

}  // namespace qjs
