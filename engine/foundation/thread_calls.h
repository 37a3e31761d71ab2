// Calls to other threads, for whose end the caller waits. A thread that waits serves the calls that reach it meanwhile,
// and does nothing else: two threads that call each other both get their answer.
#pragma once

#include "foundation/resource.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace tool::async {

class thread_calls;

// It owns all that its work reads and writes: who has called may be gone when it runs.
class thread_call : public resource {
public:
    virtual void run() = 0;
    // On the called thread, when the work has run or never will: lets go of what belongs there.
    virtual void release_work() = 0;

private:
    friend class thread_calls;
    enum : int { waiting, running, done, dropped };

    std::atomic<int> state_{waiting};
    handle<thread_calls> caller_;
    const void* addressee_ = nullptr;
};

// The calls that have reached one thread.
class thread_calls final : public resource {
public:
    static thread_calls& current();

    // Each thread has a small number, by which others find its calls. Null when it has no loop that would serve them.
    static uint16_t own_number();
    static handle<thread_calls> of_thread(uint16_t number);
    // Meanwhile this thread has the number of one that has ended, to put away what that has left.
    class heir {
    public:
        explicit heir(uint16_t number);
        ~heir();
        heir(const heir&) = delete;

    private:
        const uint16_t own_;
    };
    // Ends the sleep of the thread's loop.
    void set_waker(std::function<void()>);

    // Between the two, the thread's loop serves calls. After the last `leave`, calls to the thread fail at once, as
    // nobody may ever serve them.
    void join();
    void leave();

    // From any thread. The addressee is one of several on the thread, and may leave before it. False when it has left.
    bool post(handle<thread_call>, const void* addressee);
    // On the thread that has posted it. False when the work was dropped, or isn't done in time. Then it still runs when
    // its thread comes to it; work that is `never_late` doesn't, and once it has begun, its end is awaited.
    static constexpr std::chrono::seconds longest_wait{20};
    static bool await(thread_call&, bool never_late = false, std::chrono::milliseconds patience = longest_wait);
    bool call(handle<thread_call> work, bool never_late = false);

    // On the called thread. A paused one serves only while it waits for a call of its own, or when it is told to.
    int pauses = 0;
    bool has_some();
    void serve();
    void serve_paused();
    void drop(const void* addressee);  // who has called it fails at once

private:
    void run(thread_call&);
    static void finish(thread_call&, int state);

    std::mutex lock_;
    std::condition_variable changed_;  // somebody calls, or a call of this thread is over
    std::deque<handle<thread_call>> queue_;
    std::function<void()> wake_;
    int workers_ = 0;
    bool is_left_ = false;
};

}  // namespace tool::async
