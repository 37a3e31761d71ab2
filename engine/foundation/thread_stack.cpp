/*
 * Measures how far the current frame is from the lowest address of the thread's stack, towards
 * which the stack grows, and compares that with what pages need.
 */
#include "foundation/thread_stack.h"

#include "foundation/debug_output.h"

#include <pthread.h>

namespace tool {

size_t stack_left() {
    // Looked up on the first call of each thread and kept; later calls only subtract.
    static thread_local const char* const end = [] {
        pthread_attr_t attributes;
        void* lowest = nullptr;
        size_t size = 0;
        pthread_getattr_np(pthread_self(), &attributes);
        pthread_attr_getstack(&attributes, &lowest, &size);
        pthread_attr_destroy(&attributes);
        return static_cast<const char*>(lowest);
    }();
    return size_t(static_cast<const char*>(__builtin_frame_address(0)) - end);
}

bool has_stack_for_pages() {
    constexpr size_t least = 400 << 10;  // of 512 KB: the host and the data of threads take some
    if (stack_left() >= least) return true;
    html::debug_printf(html::debug_subsystem::markup, html::debug_severity::rejected,
                       "The stack of this thread is too small for pages: it has %d KB left\n", stack_left() >> 10);
    return false;
}

}  // namespace tool
