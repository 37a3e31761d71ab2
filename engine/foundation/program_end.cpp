#include "foundation/program_end.h"

#include <pthread.h>
#include <stdlib.h>
#include <unistd.h>
#include <atomic>
#include <chrono>
#include <thread>
#include <utility>

// What compilers call to have objects destroyed. Theirs are hidden: only this library's own objects come here.
extern "C" {

int __cxa_thread_atexit_impl(void (*end)(void*), void* object, void* library);

[[gnu::visibility("hidden")]] int __cxa_atexit(void (*)(void*), void*, void*) { return 0; }

[[gnu::visibility("hidden")]] int __cxa_thread_atexit(void (*end)(void*), void* object, void* library) {
    const bool ends_with_program = gettid() == getpid();
    return ends_with_program ? 0 : __cxa_thread_atexit_impl(end, object, library);
}
}

namespace tool {

void at_program_end(void (*end)(void*), void* of) {
    struct last_call {
        void (*end)(void*);
        void* of;
        pid_t program;
    };
    on_exit(
        [](int, void* data) {
            const last_call& call = *static_cast<last_call*>(data);
            if (call.program == getpid()) call.end(call.of);
        },
        new last_call{end, of, getpid()});
}

namespace {

std::atomic<bool> is_over;
std::atomic<int> busy_threads;  // of those that have a loop

struct loop_thread {
    ~loop_thread() { busy_threads -= is_busy; }
    bool is_busy = false, ends_program = false;
};
thread_local loop_thread own;

void let_threads_rest(int, void*) {
    using namespace std::chrono_literals;
    own.ends_program = is_over = true;
    const int of_this_thread = own.is_busy;
    // Nobody waits for a script that takes long, nor for a host that sleeps by itself.
    for (int i = 0; i < 200 && busy_threads > of_this_thread; ++i) std::this_thread::sleep_for(1ms);
}

// What is registered first is called last: after all that the program itself wants to have done.
[[gnu::constructor]] void watch_program_end() {
    pthread_atfork(nullptr, nullptr, [] { busy_threads = own.is_busy; });  // the child has no others
    threads_rest_from_here();
}

}  // namespace

#ifdef COUNTS_BRANCHES
// For setup/branches. What the compiler would call at the end isn't called either.
extern "C" int __llvm_profile_write_file();
[[gnu::constructor]] static void write_branches() {
    on_exit([](int, void*) { __llvm_profile_write_file(); }, nullptr);
}
#endif

void threads_rest_from_here() { on_exit(let_threads_rest, nullptr); }

bool is_program_over() { return is_over; }

thread_rest::thread_rest() {
    if (std::exchange(own.is_busy, false)) --busy_threads;
}

thread_rest::~thread_rest() {
    own.is_busy = true;
    ++busy_threads;
    if (!is_over || own.ends_program) return;
    --busy_threads;
    while (true) pause();
}

}  // namespace tool
