#include "foundation/thread_calls.h"
#include "foundation/dispatch.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using namespace tool;
using namespace tool::async;

struct slow_call final : thread_call {
    void run() override {
        ++runs;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    void release_work() override { ++releases; }
    std::atomic<int> runs{0}, releases{0};
};

TEST(ThreadCalls, EndInTimeOrFail) {
    constexpr std::chrono::milliseconds patience(20);
    thread_calls& calls = thread_calls::current();
    handle<slow_call> late = new slow_call, dropped = new slow_call, begun = new slow_call;
    std::thread([&] {
        calls.post(late, nullptr);
        calls.post(dropped, nullptr);
        EXPECT_FALSE(thread_calls::await(*late, false, patience));
        EXPECT_FALSE(thread_calls::await(*dropped, true, patience));
    }).join();
    calls.serve();
    EXPECT_EQ(late->runs, 1) << "nobody waits for it any more";
    EXPECT_EQ(dropped->runs, 0);

    std::thread caller([&] {
        calls.post(begun, nullptr);
        while (!begun->runs) std::this_thread::yield();
        EXPECT_TRUE(thread_calls::await(*begun, true, patience)) << "it had begun";
    });
    while (!begun->runs) calls.serve();
    caller.join();
    for (const auto& call : {late, dropped, begun}) EXPECT_EQ(call->releases, 1);
}

TEST(ThreadCalls, FailAtOnceWhereNobodyWorksAnyMore) {
    thread_calls& calls = thread_calls::current();
    const auto call_from_elsewhere = [&calls] {
        handle<slow_call> call = new slow_call;
        std::thread([&] { EXPECT_FALSE(calls.call(call)); }).join();
        EXPECT_EQ(call->runs, 0);
    };
    calls.join();
    std::thread waiting(call_from_elsewhere);
    while (!calls.has_some()) std::this_thread::yield();
    calls.leave();
    waiting.join();
    call_from_elsewhere();
    calls.join();  // for the tests that follow
}

TEST(ThreadCalls, FindAThreadByItsNumberWhileItHasALoop) {
    std::atomic<uint16_t> number{0};
    std::atomic<bool> has_ended{false};
    std::thread called([&] {
        EXPECT_EQ(thread_calls::of_thread(thread_calls::own_number()), nullptr) << "no loop yet";
        const handle<dispatch> loop = dispatch::current();
        number = thread_calls::own_number();
        while (!has_ended) {
            loop->wait();  // until it is woken
            loop->pump();
        }
    });
    while (!number) std::this_thread::yield();
    EXPECT_NE(number, thread_calls::own_number());
    handle<slow_call> call = new slow_call;
    EXPECT_TRUE(thread_calls::of_thread(number)->call(call));
    EXPECT_EQ(call->runs, 1);
    has_ended = true;
    thread_calls::of_thread(number)->post(new slow_call, nullptr);  // wakes it
    called.join();
    EXPECT_EQ(thread_calls::of_thread(number), nullptr);
}

}  // namespace
