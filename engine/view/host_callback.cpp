#include "view/host_callback.h"

#include <vector>

namespace html {

namespace {

struct entry {
    const view* of;
    tool::handle<host_callback> host;
};

// Of this thread's views. There are few: nothing is found faster than in a list.
thread_local std::vector<entry> hosts;

}  // namespace

void set_host(view& v, tool::handle<host_callback> host) {
    const auto known = std::find_if(hosts.begin(), hosts.end(), [&](const entry& e) { return e.of == &v; });
    tool::handle<host_callback> before;  // hears of its end when the list is whole again
    if (known == hosts.end()) {
        if (host) hosts.push_back({&v, std::move(host)});
        return;
    }
    known->host.swap(before);
    if (host)
        known->host = std::move(host);
    else
        hosts.erase(known);
}

tool::handle<host_callback> host_of(const view& v) {
    for (const entry& e : hosts) {
        if (e.of == &v) return e.host;
    }
    return nullptr;
}

}  // namespace html
