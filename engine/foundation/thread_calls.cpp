#include "foundation/thread_calls.h"

#include <vector>

namespace tool::async {

thread_calls& thread_calls::current() {
    thread_local const handle<thread_calls> of_thread = new thread_calls;
    return *of_thread;
}

void thread_calls::post(handle<thread_call> call, const void* addressee) {
    call->caller_ = &current();
    call->addressee_ = addressee;
    std::lock_guard guard(lock_);
    queue_.push_back(std::move(call));
    changed_.notify_one();
}

bool thread_calls::await(thread_call& call, bool never_late, std::chrono::milliseconds patience) {
    using clock = std::chrono::steady_clock;
    clock::time_point deadline = clock::now() + patience;
    thread_calls& own = current();
    std::unique_lock guard(own.lock_);
    while (true) {
        const int state = call.state_.load(std::memory_order_acquire);
        if (state == thread_call::done || state == thread_call::dropped) return state == thread_call::done;
        if (!own.queue_.empty()) {
            guard.unlock();
            own.serve();
            guard.lock();
        } else if (own.changed_.wait_until(guard, deadline) == std::cv_status::timeout) {
            if (!never_late) return false;
            int expected = thread_call::waiting;
            if (call.state_.compare_exchange_strong(expected, thread_call::dropped)) return false;
            deadline = clock::time_point::max();
        }
    }
}

void thread_calls::finish(thread_call& call, int state) {
    call.release_work();
    const handle<thread_calls> caller = std::move(call.caller_);
    std::lock_guard guard(caller->lock_);
    call.state_.store(state, std::memory_order_release);
    caller->changed_.notify_one();
}

void thread_calls::run(thread_call& call) {
    int expected = thread_call::waiting;
    if (!call.state_.compare_exchange_strong(expected, thread_call::running)) return finish(call, thread_call::dropped);
    // Work that throws into the loop of its thread hasn't been done.
    struct ending {
        ~ending() { finish(call, state); }
        thread_call& call;
        int state = thread_call::dropped;
    } end{call};
    call.run();
    end.state = thread_call::done;
}

bool thread_calls::has_some() {
    std::lock_guard guard(lock_);
    return !queue_.empty();
}

// Those that come meanwhile wait for the next time, so that the thread gets on with its own work.
void thread_calls::serve() {
    size_t left;
    {
        std::lock_guard guard(lock_);
        left = queue_.size();
    }
    for (; left; --left) {
        handle<thread_call> next;
        {
            std::lock_guard guard(lock_);
            if (queue_.empty()) return;  // served within another call
            next = std::move(queue_.front());
            queue_.pop_front();
        }
        run(*next);
    }
}

void thread_calls::drop(const void* addressee) {
    std::vector<handle<thread_call>> dropped;
    {
        std::lock_guard guard(lock_);
        std::erase_if(queue_, [&](handle<thread_call>& call) {
            if (call->addressee_ != addressee) return false;
            dropped.push_back(std::move(call));
            return true;
        });
    }
    for (const handle<thread_call>& call : dropped) finish(*call, thread_call::dropped);
}

}  // namespace tool::async
