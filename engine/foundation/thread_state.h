// What each thread has one of.
#pragma once

#include <unistd.h>

#include <utility>

namespace tool {

// Made on first use, and deleted with its thread. That of the main thread stays: what ends after it may still ask.
template <class T>
T& state_of_thread() {
    static thread_local T* object = nullptr;
    struct ender {
        ~ender() {
            if (gettid() != getpid()) delete std::exchange(object, nullptr);
        }
    };
    if (!object) {
        object = new T;
        static thread_local ender with_thread;
        (void)with_thread;
    }
    return *object;
}

}  // namespace tool
