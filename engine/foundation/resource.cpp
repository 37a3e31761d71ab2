#include "foundation/resource.h"

#include "foundation/outside_holds.h"
#include "foundation/thread_calls.h"

namespace tool {

#ifndef NDEBUG
uint16_t resource::this_thread() noexcept { return async::thread_calls::own_number(); }
#endif

bool resource::query_interface(std::string_view name, void** out) {
    if (name != class_name()) return false;
    if (out) *out = this;
    return true;
}

bool resource::get_property(const value&, value&) { return false; }

void resource::detach(void*) {}

void resource::final_release() {
    constexpr int pinned = 1 << 30;
    count_.store(1, std::memory_order_relaxed);
    if (outside_holds::take_over(*this)) return;
    count_.store(pinned, std::memory_order_relaxed);
    finalize();
    // Who hears of the end may hold the object from then on, as in a notice about it: it lives for as long.
    if (count_.fetch_sub(pinned, std::memory_order_acq_rel) > pinned) return;
    count_.store(pinned, std::memory_order_relaxed);
    delete this;
}

}  // namespace tool
