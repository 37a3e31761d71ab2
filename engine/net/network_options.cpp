#include "net/network_options.h"

#include <mutex>

namespace html {

namespace {

std::mutex lock;

network_options& options() {
    static network_options all;
    return all;
}

}  // namespace

network_options get_network_options() {
    std::lock_guard guard(lock);
    return options();
}

void change_network_options(const std::function<void(network_options&)>& change) {
    std::lock_guard guard(lock);
    change(options());
}

}  // namespace html
