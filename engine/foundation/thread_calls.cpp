/*
 * Hands work from one thread to another through a queue for each thread, and lets the caller wait
 * for its end. post puts a call into the queue of the called thread and wakes it; there
 * serve_paused takes it out and run carries it out; finish then stores the outcome and wakes the
 * caller, which sleeps in await on the lock and condition of its own queue. A registry with a lock
 * of its own finds the queue of a thread by number.
 */
#include "foundation/thread_calls.h"

#include "foundation/program_end.h"

#include <unordered_map>
#include <vector>

namespace tool::async {
namespace {

struct numbered_threads {
    std::mutex lock;
    std::unordered_map<uint16_t, thread_calls*> calls;
    uint16_t last = 0;
};
numbered_threads& threads() {
    static auto* all = new numbered_threads;  // for threads that outlive main()
    return *all;
}

// Numbers of ended threads come again as late as can be.
uint16_t number_thread(thread_calls& calls) {
    numbered_threads& all = threads();
    std::lock_guard guard(all.lock);
    // Zero is passed over, since present_number has it for "not asked yet".
    do ++all.last;
    while (!all.last || all.calls.contains(all.last));
    all.calls[all.last] = &calls;
    return all.last;
}

struct thread_entry {
    // Runs before the members go: the number is out of the registry before the handle is let go,
    // so of_thread can't find a dead object.
    ~thread_entry() {
        std::lock_guard guard(threads().lock);
        threads().calls.erase(number);
    }
    const handle<thread_calls> calls = new thread_calls;
    const uint16_t number = number_thread(*calls);
};

const thread_entry& own_entry() {
    thread_local const thread_entry entry;
    return entry;
}

}  // namespace

thread_calls& thread_calls::current() { return *own_entry().calls; }

static thread_local uint16_t present_number;

uint16_t thread_calls::own_number() {
    if (!present_number) present_number = own_entry().number;
    return present_number;
}

// own_number() is asked before present_number changes, so that the thread's own number is known
// for the way back.
thread_calls::heir::heir(uint16_t number) : own_(own_number()) { present_number = number; }
thread_calls::heir::~heir() { present_number = own_; }

handle<thread_calls> thread_calls::of_thread(uint16_t number) {
    std::lock_guard guard(threads().lock);
    const auto found = threads().calls.find(number);
    if (found == threads().calls.end()) return {};
    std::lock_guard calls_guard(found->second->lock_);
    return found->second->wake_ ? found->second : nullptr;
}

void thread_calls::set_waker(std::function<void()> wake) {
    std::lock_guard guard(lock_);
    // The old function is destroyed with the parameter, when the lock is already released.
    wake_.swap(wake);
}

void thread_calls::join() {
    std::lock_guard guard(lock_);
    ++workers_;
    is_left_ = false;
}

void thread_calls::leave() {
    {
        std::lock_guard guard(lock_);
        if (--workers_) return;
        is_left_ = true;
    }
    // is_left_ is set by now, so no call to this object can slip in behind the sweep; the lock is
    // released, as drop takes it again.
    drop(this);
}

bool thread_calls::call(handle<thread_call> work, bool never_late) {
    return post(work, this) && await(*work, never_late);
}

bool thread_calls::post(handle<thread_call> call, const void* addressee) {
    call->caller_ = &current();
    call->addressee_ = addressee;
    std::lock_guard guard(lock_);
    if ((addressee == this && is_left_) || is_program_over()) return false;
    queue_.push_back(std::move(call));
    changed_.notify_one();
    // Runs with lock_ held, so the waker must not call a method that takes it.
    if (wake_) wake_();
    return true;
}

bool thread_calls::await(thread_call& call, bool never_late, std::chrono::milliseconds patience) {
    using clock = std::chrono::steady_clock;
    clock::time_point deadline = clock::now() + patience;
    thread_calls& own = current();
    std::unique_lock guard(own.lock_);
    while (true) {
        // finish stores the state under this same lock, so the end can't pass unnoticed between
        // this look and the wait.
        const int state = call.state_.load(std::memory_order_acquire);
        if (state == thread_call::done || state == thread_call::dropped) return state == thread_call::done;
        if (!own.queue_.empty()) {
            guard.unlock();
            own.serve_paused();
            guard.lock();
        } else if (own.changed_.wait_until(guard, deadline) == std::cv_status::timeout) {
            if (!never_late) return false;
            // Work that still waits is taken back, and run will then only finish it as dropped. If
            // the exchange fails, it has begun or is over, and the loop goes on without a
            // deadline.
            int expected = thread_call::waiting;
            if (call.state_.compare_exchange_strong(expected, thread_call::dropped)) return false;
            deadline = clock::time_point::max();
        }
    }
}

void thread_calls::finish(thread_call& call, int state) {
    // Comes before the state is stored, since the caller may go on as soon as it sees that.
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
    return !pauses && !queue_.empty();
}

void thread_calls::serve() {
    if (!pauses) serve_paused();
}

// Those that come meanwhile wait for the next time, so that the thread gets on with its own work.
void thread_calls::serve_paused() {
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
    // finish takes the lock of the caller, which may be this very object, so it has to wait until
    // the lock above is released.
    for (const handle<thread_call>& call : dropped) finish(*call, thread_call::dropped);
}

}  // namespace tool::async
