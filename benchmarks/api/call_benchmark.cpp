// What it costs to call a window from another thread, beside two threads that merely wake each other.
#include "api/fenlow.h"
#include "foundation/dispatch.h"

#include <benchmark/benchmark.h>

#include <semaphore>
#include <thread>

namespace {

void two_threads_wake_each_other(benchmark::State& state) {
    std::binary_semaphore question{0}, answer{0};
    bool is_over = false;
    std::thread other([&] {
        while (question.acquire(), !is_over) answer.release();
    });
    for (auto _ : state) {
        question.release();
        answer.acquire();
    }
    is_over = true;
    question.release();
    other.join();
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
