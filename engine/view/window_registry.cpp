#include "view/window_registry.h"

#include "foundation/dispatch.h"
#include "net/request.h"
#include "view/posted_work.h"

#include <mutex>
#include <unordered_map>
#include <vector>

namespace html::window_registry {

namespace {

struct registry {
    std::mutex lock;
    std::unordered_map<void*, tool::handle<view>> views;
    std::vector<void*> order;  // as they were registered
};

// Never destroyed: its views could need what is gone by then.
registry& all() {
    static registry& the_one = *new registry;
    return the_one;
}

}  // namespace

void register_window(view& v, void* handle) {
    tool::handle<view> entry(&v);  // with the one before in it, it dies after the lock
    std::lock_guard guard(all().lock);
    std::swap(all().views[handle], entry);
    if (!entry) all().order.push_back(handle);
}

void unregister_window(void* handle) {
    tool::handle<view> removed;
    std::lock_guard guard(all().lock);
    auto found = all().views.find(handle);
    if (found == all().views.end()) return;
    std::swap(removed, found->second);
    all().views.erase(found);
    std::erase(all().order, handle);
}

tool::handle<view> find_window(void* handle) {
    std::lock_guard guard(all().lock);
    auto found = all().views.find(handle);
    return found == all().views.end() ? nullptr : found->second;
}

window_place locate_window(void* handle) {
    std::lock_guard guard(all().lock);
    auto found = all().views.find(handle);
    if (found == all().views.end()) return {};
    view& v = *found->second;
    return v.dispatch().is_own_thread() ? window_place{&v, nullptr} : window_place{nullptr, &v.posted()};
}

std::vector<tool::handle<view>> views_of_this_thread() {
    std::vector<tool::handle<view>> list;
    std::lock_guard guard(all().lock);
    for (void* handle : all().order) {
        view& v = *all().views[handle];
        if (v.dispatch().is_own_thread()) list.emplace_back(&v);
    }
    return list;
}

std::vector<void*> handles() {
    std::lock_guard guard(all().lock);
    return all().order;
}

}  // namespace html::window_registry
