// What it costs to call a window from another thread, beside two threads that merely wake each other.
#include "api/fenlow.h"
#include "foundation/dispatch.h"

#include <benchmark/benchmark.h>

#include <semaphore>
#include <thread>

#include <sys/eventfd.h>
#include <unistd.h>

namespace {

// Both sleep in between, as threads with an event loop do; the semaphores of the standard library spin for a while.
void two_threads_wake_each_other(benchmark::State& state) {
    const int question = eventfd(0, 0), answer = eventfd(0, 0);
    constexpr uint64_t over = 2;
    std::thread other([&] {
        eventfd_t what = 0;
        while (eventfd_read(question, &what), what != over) eventfd_write(answer, 1);
    });
    eventfd_t count;
    for (auto _ : state) {
        eventfd_write(question, 1);
        eventfd_read(answer, &count);
    }
    eventfd_write(question, over);
    other.join();
    close(question);
    close(answer);
}
BENCHMARK(two_threads_wake_each_other)->UseRealTime();

void window_is_called_from_another_thread(benchmark::State& state) {
    int name;
    std::binary_semaphore ready{0};
    std::atomic<bool> is_over{false};
    std::thread owner([&] {
        const fenlow_view_create create{.code = FENLOW_VIEW_CREATE};
        const fenlow_view_heartbeat heartbeat{FENLOW_VIEW_HEARTBEAT};
        const fenlow_view_destroy destroy{FENLOW_VIEW_DESTROY};
        FenlowProcXImp(&name, &create);
        ready.release();
        while (!is_over) {
            tool::async::dispatch::current()->wait(100);
            FenlowProcXImp(&name, &heartbeat);
        }
        FenlowProcXImp(&name, &destroy);
    });
    ready.acquire();
    for (auto _ : state) benchmark::DoNotOptimize(FenlowUpdateWindowImp(&name));
    is_over = true;
    owner.join();
}
BENCHMARK(window_is_called_from_another_thread)->UseRealTime();

void window_is_called_from_its_own_thread(benchmark::State& state) {
    int name;
    const fenlow_view_create create{.code = FENLOW_VIEW_CREATE};
    const fenlow_view_destroy destroy{FENLOW_VIEW_DESTROY};
    FenlowProcXImp(&name, &create);
    for (auto _ : state) benchmark::DoNotOptimize(FenlowUpdateWindowImp(&name));
    FenlowProcXImp(&name, &destroy);
}
BENCHMARK(window_is_called_from_its_own_thread);

}  // namespace
