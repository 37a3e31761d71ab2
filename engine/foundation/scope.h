// Guards that undo something at the end of a scope, and the process-wide lock.
#pragma once

#include <mutex>
#include <utility>

namespace tool {

// Gives a variable a new value and puts the old one back: for flags, and for handles that name the current object.
template <class T>
class auto_state {
public:
    template <class U>
    auto_state(T& variable, U&& value) : variable_(variable), saved_(std::exchange(variable, std::forward<U>(value))) {}
    ~auto_state() { variable_ = std::move(saved_); }
    auto_state(const auto_state&) = delete;
    auto_state& operator=(const auto_state&) = delete;

private:
    T& variable_;
    T saved_;
};

// Guards the registries that all threads share. Re-entrant: who holds it may register names.
std::recursive_mutex& global_lock();

}  // namespace tool
