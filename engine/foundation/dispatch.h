// The event loop of a thread: posted work, timers and connections. Views and documents chain theirs below it.
#pragma once

#include "foundation/array.h"
#include "foundation/weak_handle.h"

#include <functional>
#include <memory>

typedef struct uv_loop_s uv_loop_t;
struct uv_timer_s;

namespace tool::async {

class dispatch;

// Milliseconds since the first use of the clock in the process.
int64_t clock_ms();
int64_t work_of_thread_ms();  // without what it has waited for people, or for a busy machine

// A timer is known by its owner and three numbers; starting it again gives it its new period.
struct timer_def_t {
    weak_handle<weakable> owner;
    int id1 = 0, id2 = 0, id3 = 0;
    int64_t due = 0;
    int period = 0;
    bool dead = false;
    handle<resource> payload;
};

class timer_cb {
public:
    // Whether the timer keeps running.
    virtual bool on_timer(const timer_def_t&) = 0;

protected:
    ~timer_cb() = default;
};

// Something that lives on a dispatch while it works: a connection, a task. The dispatch holds it from its first call
// of `get_loop` until it is finished.
class entity : public resource_x<entity>, public weakable {
public:
    explicit entity(dispatch*);
    virtual void stop() = 0;
    virtual bool is_active() const = 0;
    virtual bool is_finished() const = 0;
    bool is_referenced() const { return ref_count() > 1; }
    // For starting work on it: the thread is woken, since libuv arms new watchers only while it runs.
    uv_loop_t* get_loop();

protected:
    friend class dispatch;
    dispatch* dispatch_;  // null once that is closed
};

// Calls a function once, some time after it was made.
class timer final : public resource_x<timer, entity> {
public:
    timer(dispatch*, std::function<void()>, int milliseconds = 5000);
    void stop() override;
    bool is_active() const override { return clock_; }
    bool is_finished() const override { return !clock_; }

private:
    std::function<void()> call_;
    uv_timer_s* clock_ = nullptr;  // freed when libuv has closed it
};

// Only `post` and `wake` may be called from any thread; the rest belongs to the thread that made the dispatch.
class dispatch final : public resource_x<dispatch> {
public:
    explicit dispatch(timer_cb* = nullptr, dispatch* parent = nullptr);
    ~dispatch() override;
    // The calling thread's own.
    static handle<dispatch> current();

    // Runs the function on the dispatch's thread, in the next pump. With `wait`, returns once it has run; on the
    // dispatch's own thread it then runs at once. False when the dispatch was closed and the function won't run.
    bool post(std::function<void()>, bool wait = false);
    bool is_own_thread() const;
    void wake();

    // Runs what is ready now, here and in the dispatches below; whether more is ready already.
    bool pump();
    bool has_ready_work() const;
    // Milliseconds until something may be ready without anybody's doing; −1 for never.
    int next_due_ms() const;
    // Sleeps until something is ready, somebody posts, or the time is up (−1: there is no limit).
    void wait(int milliseconds = -1);
    // Stops what is active. Work on other threads that can't be stopped is left to end by itself.
    void close();
    bool is_closed() const;

    timer_def_t* start_timer(int milliseconds, int id1, int id2, int id3, weakable* owner);
    bool stop_timer(int id1, int id2, int id3, const weakable* owner);
    void stop_timers_if(const std::function<bool(const timer_def_t&)>&, const weakable* owner);

    // The newest that works here and passes the test; null when there is none.
    entity* find_entity(const std::function<bool(entity&)>&) const;
    uv_loop_t* get_loop();  // made on first use

private:
    friend class entity;
    struct state;
    std::unique_ptr<state> state_;
};

}  // namespace tool::async
