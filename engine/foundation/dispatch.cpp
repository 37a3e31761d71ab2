#include "foundation/dispatch.h"

#include "foundation/program_end.h"
#include "foundation/thread_calls.h"
#include "foundation/wake_source.h"

#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <unistd.h>
#include <uv.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <mutex>
#include <thread>
#include <vector>

namespace tool::async {
namespace {

// A loop whose dispatch is closed, while other threads still work for it. It goes when their last answer is back.
class closing_loops {
public:
    ~closing_loops() { finish(); }
    void finish() {
        if (process_ != getpid()) return;  // a child has none of the threads that work for its loops
        for (uv_loop_t* loop : std::exchange(loops_, {})) {
            while (uv_loop_close(loop) == UV_EBUSY) uv_run(loop, UV_RUN_ONCE);
            delete loop;
        }
    }
    void add(uv_loop_t* loop) {
        process_ = getpid();
        loops_.push_back(loop);
    }
    void pump() {
        // Taken out: what ends may close further dispatches, and pump.
        for (uv_loop_t* loop : std::exchange(loops_, {})) {
            uv_run(loop, UV_RUN_NOWAIT);
            if (uv_loop_close(loop) == UV_EBUSY)
                loops_.push_back(loop);
            else
                delete loop;
        }
    }
    const std::vector<uv_loop_t*>& all() const { return loops_; }

private:
    std::vector<uv_loop_t*> loops_;
    pid_t process_ = 0;
};

thread_local closing_loops closing;

// What scripts have begun to write is written, also when a view closes as late as in a destructor of its host.
[[gnu::destructor]] void finish_loops() { closing.finish(); }

thread_local dispatch* of_thread;
thread_local std::vector<wake_source*> sources;  // that of_thread sleeps for

// Ends the sleep of a thread. All dispatches of the thread share it, so that others reach it without looking at them.
class wake_event {
public:
    wake_event() : descriptor(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}
    ~wake_event() { ::close(descriptor); }
    void set() {
        if (is_set_.exchange(true)) return;  // who changes much at once wakes the thread once
        uint64_t one = 1;
        [[maybe_unused]] ssize_t written = write(descriptor, &one, sizeof one);
    }
    // Before the thread looks at what there is to do: whoever comes later sets it anew.
    void clear() {
        uint64_t count;
        [[maybe_unused]] ssize_t emptied = read(descriptor, &count, sizeof count);
        is_set_ = false;
    }
    const int descriptor;

private:
    std::atomic<bool> is_set_ = false;
};

// One descriptor for all that a thread would poll, and for its due times.
class combined_descriptor {
public:
    combined_descriptor()
        : all(epoll_create1(EPOLL_CLOEXEC)), clock_(timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC)) {}
    ~combined_descriptor() {
        ::close(clock_);
        ::close(all);
    }
    void update(std::vector<pollfd> waited, int due_ms) {
        waited.push_back({clock_, POLLIN, 0});
        for (const pollfd& p : polled_) epoll_ctl(all, EPOLL_CTL_DEL, p.fd, nullptr);  // fails when it was closed
        for (const pollfd& p : waited) {
            epoll_event event{uint32_t(p.events), {}};
            epoll_ctl(all, EPOLL_CTL_ADD, p.fd, &event);
        }
        polled_ = std::move(waited);
        itimerspec due{};
        due.it_value.tv_sec = std::max(due_ms, 0) / 1000;
        due.it_value.tv_nsec = due_ms < 0 ? 0 : due_ms % 1000 * 1'000'000 + 1;
        timerfd_settime(clock_, 0, &due, nullptr);
    }
    const int all;

private:
    const int clock_;
    std::vector<pollfd> polled_;
};

thread_local std::unique_ptr<combined_descriptor> combined;  // once somebody has asked for it

}  // namespace

int64_t work_of_thread_ms() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1'000'000;
}

int64_t clock_ms() {
    using namespace std::chrono;
    static const auto start = steady_clock::now();
    return duration_cast<milliseconds>(steady_clock::now() - start).count();
}

struct dispatch::state {
    // Every loop and every due time of this dispatch and those below.
    template <class Visit>
    void each(Visit&& visit) const {
        visit(*this);
        for (dispatch* child : children) child->state_->each(visit);
    }

    std::vector<pollfd> descriptors() const;
    void run_posted();
    void run_timers();
    void run_loop();
    void retire_loop();
    void purge_entities() {
        auto is_finished = [](const handle<entity>& e) { return e->is_finished(); };
        if (std::none_of(entities.begin(), entities.end(), is_finished)) return;
        // What is finished is destroyed after the list is whole again.
        std::vector<handle<entity>> all = std::exchange(entities, {});
        for (handle<entity>& e : all) {
            if (!is_finished(e)) entities.push_back(std::move(e));
        }
    }

    timer_cb* const timers_callback;
    dispatch* parent;
    const std::thread::id thread = std::this_thread::get_id();
    std::vector<dispatch*> children;
    const std::shared_ptr<wake_event> event;

    std::mutex lock;  // of the queue
    std::vector<std::function<void()>> queue;
    bool closed = false;
    const handle<thread_calls> calls = &thread_calls::current();

    std::vector<std::unique_ptr<timer_def_t>> timers;
    int timer_passes = 0;  // under way
    std::vector<handle<entity>> entities;
    uv_loop_t* loop = nullptr;
    bool is_loop_running = false;
};

dispatch::dispatch(timer_cb* callback, dispatch* parent)
    : state_(new state{callback,
                       parent,
                       std::this_thread::get_id(),
                       {},
                       parent ? parent->state_->event : std::make_shared<wake_event>()}) {
    if (parent) parent->state_->children.push_back(this);
}

dispatch::~dispatch() {
    close();
    if (state_->parent) std::erase(state_->parent->state_->children, this);
    for (dispatch* child : state_->children) child->state_->parent = nullptr;
    if (of_thread != this) return;
    of_thread = nullptr;
    state_->calls->set_waker(nullptr);
}

handle<dispatch> dispatch::current() {
    if (!of_thread) {
        of_thread = new dispatch;
        of_thread->state_->calls->set_waker([event = of_thread->state_->event] { event->set(); });
    }
    return of_thread;
}

bool dispatch::is_own_thread() const { return state_->thread == std::this_thread::get_id(); }

void dispatch::wake() { state_->event->set(); }

namespace {

class function_call final : public thread_call {
public:
    explicit function_call(std::function<void()> function) : function_(std::move(function)) {}
    void run() override { function_(); }
    void release_work() override { function_ = nullptr; }

private:
    std::function<void()> function_;
};

}  // namespace

bool dispatch::post(std::function<void()> function, bool wait) {
    if (wait) {
        if (is_own_thread()) return function(), true;
        handle<thread_call> call = new function_call(std::move(function));
        {
            std::lock_guard guard(state_->lock);
            if (state_->closed) return false;
            state_->calls->post(call, this);
        }
        return thread_calls::await(*call);
    }
    {
        std::lock_guard guard(state_->lock);
        if (state_->closed) return false;
        state_->queue.push_back(std::move(function));
    }
    wake();
    return true;
}

void dispatch::state::run_posted() {
    std::vector<std::function<void()>> taken;
    {
        std::lock_guard guard(lock);
        taken.swap(queue);
    }
    for (std::function<void()>& posted : taken) std::exchange(posted, nullptr)();
}

// Timers that are started meanwhile wait for the next pass. A callback may close the dispatch, or pump it again: the
// list stays as it is until the outermost pass ends.
void dispatch::state::run_timers() {
    int64_t now = clock_ms();
    ++timer_passes;
    for (size_t i = 0, count = timers.size(); i < count; ++i) {
        timer_def_t& timer = *timers[i];
        if (timer.dead || timer.due > now) continue;
        timer.dead = true;
        bool ownerless = !timer.owner.is_assigned();
        if (timers_callback && (ownerless || timer.owner.get()) && timers_callback->on_timer(timer) && !closed) {
            timer.due = now + timer.period;
            timer.dead = false;
        }
    }
    if (!--timer_passes) std::erase_if(timers, [](const auto& timer) { return timer->dead; });
}

// Not when something that it calls pumps or closes the dispatch: libuv can't run a loop within itself.
void dispatch::state::run_loop() {
    if (!loop || std::exchange(is_loop_running, true)) return;
    uv_run(loop, UV_RUN_NOWAIT);
    is_loop_running = false;
    if (closed) retire_loop();
}

void dispatch::state::retire_loop() {
    uv_loop_t* old = std::exchange(loop, nullptr);
    uv_walk(
        old,
        [](uv_handle_t* h, void*) {
            if (!uv_is_closing(h)) uv_close(h, nullptr);
        },
        nullptr);
    closing.add(old);
    closing.pump();
}

bool dispatch::pump() {
    handle<dispatch> keep(this);
    if (!state_->parent) {
        state_->event->clear();
        closing.pump();
        state_->calls->serve();
    }
    state_->run_posted();
    state_->run_loop();
    state_->purge_entities();
    state_->run_timers();
    for (size_t i = 0; i < state_->children.size(); ++i) handle<dispatch>(state_->children[i])->pump();
    if (combined && this == of_thread) wait(0);
    return has_ready_work();
}

bool dispatch::has_ready_work() const { return next_due_ms() == 0; }

int dispatch::next_due_ms() const {
    if (!state_->parent && state_->calls->has_some()) return 0;
    int64_t now = clock_ms(), soonest = INT32_MAX;
    state_->each([&](const state& s) {
        {
            std::lock_guard guard(const_cast<state&>(s).lock);
            if (!s.queue.empty()) soonest = 0;
        }
        for (const auto& timer : s.timers) {
            if (!timer->dead) soonest = std::min(soonest, std::max<int64_t>(0, timer->due - now));
        }
        if (!s.loop || !uv_loop_alive(s.loop)) return;
        uv_update_time(s.loop);  // it stands since the loop's last run
        if (int timeout = uv_backend_timeout(s.loop); timeout >= 0) soonest = std::min<int64_t>(soonest, timeout);
    });
    for (wake_source* source : this == of_thread ? sources : std::vector<wake_source*>()) {
        if (int due = source->next_due_ms(); due >= 0) soonest = std::min<int64_t>(soonest, due);
    }
    return soonest == INT32_MAX ? -1 : int(soonest);
}

void dispatch::wait(int milliseconds) {
    int due = next_due_ms();
    if (due >= 0 && (milliseconds < 0 || due < milliseconds)) milliseconds = due;
    std::vector<pollfd> waited = state_->descriptors();
    if (this == of_thread) {
        for (wake_source* source : sources) source->add_descriptors(waited);
        if (combined) combined->update(waited, due);
    }
    const thread_rest asleep;
    poll(waited.data(), waited.size(), milliseconds);
}

void add_wake_source(wake_source& source) { sources.push_back(&source); }
void remove_wake_source(wake_source& source) { std::erase(sources, &source); }

int get_poll_descriptor() {
    if (!combined) combined = std::make_unique<combined_descriptor>();
    dispatch::current()->wait(0);  // which puts into it all that there is
    return combined->all;
}

std::vector<pollfd> dispatch::state::descriptors() const {
    std::vector<pollfd> all{{event->descriptor, POLLIN, 0}};
    each([&all](const state& s) {
        if (s.loop) all.push_back({uv_backend_fd(s.loop), POLLIN, 0});
    });
    for (uv_loop_t* loop : closing.all()) all.push_back({uv_backend_fd(loop), POLLIN, 0});
    return all;
}

void dispatch::close() {
    {
        std::lock_guard guard(state_->lock);
        if (state_->closed) return;
    }
    state_->run_posted();
    std::vector<std::function<void()>> dropped;
    {
        std::lock_guard guard(state_->lock);
        state_->closed = true;
        dropped.swap(state_->queue);
    }
    dropped.clear();
    state_->calls->drop(this);
    for (size_t i = 0; i < state_->entities.size(); ++i) {
        handle<entity> e = state_->entities[i];
        if (e->is_active()) e->stop();
    }
    for (const auto& timer : state_->timers) timer->dead = true;
    if (!state_->timer_passes) state_->timers.clear();
    state_->run_loop();
    state_->purge_entities();
    // Some are still busy on other threads, and end without it.
    for (const handle<entity>& e : state_->entities) e->dispatch_ = nullptr;
    state_->entities.clear();
}

bool dispatch::is_closed() const {
    std::lock_guard guard(state_->lock);
    return state_->closed;
}

timer_def_t* dispatch::start_timer(int milliseconds, int id1, int id2, int id3, weakable* owner) {
    timer_def_t* timer = nullptr;
    for (const auto& t : state_->timers) {
        if (t->id1 == id1 && t->id2 == id2 && t->id3 == id3 && t->owner == owner && t->owner.is_assigned() == !!owner)
            timer = t.get();
    }
    if (!timer) {
        timer = state_->timers.emplace_back(new timer_def_t).get();
        timer->owner = weak_handle<weakable>(owner);
        timer->id1 = id1, timer->id2 = id2, timer->id3 = id3;
    }
    timer->period = milliseconds;
    timer->due = clock_ms() + milliseconds;
    timer->dead = false;
    if (combined) wake();
    return timer;
}

bool dispatch::stop_timer(int id1, int id2, int id3, const weakable* owner) {
    bool found = false;
    stop_timers_if(
        [&](const timer_def_t& t) {
            bool same = !t.dead && t.id1 == id1 && t.id2 == id2 && t.id3 == id3;
            found |= same;
            return same;
        },
        owner);
    return found;
}

void dispatch::stop_timers_if(const std::function<bool(const timer_def_t&)>& test, const weakable* owner) {
    for (const auto& timer : state_->timers) {
        if ((!owner || timer->owner == owner) && test(*timer)) timer->dead = true;
    }
}

entity* dispatch::find_entity(const std::function<bool(entity&)>& test) const {
    const std::vector<handle<entity>>& all = state_->entities;
    auto found = std::find_if(all.rbegin(), all.rend(), [&test](const handle<entity>& e) { return test(*e); });
    return found == all.rend() ? nullptr : found->get();
}

uv_loop_t* dispatch::get_loop() {
    if (!state_->loop) {
        // A peer that hangs up while we write is an error of that write, not the end of the program.
        static const auto ignored = std::signal(SIGPIPE, SIG_IGN);
        (void)ignored;
        state_->loop = new uv_loop_t;
        uv_loop_init(state_->loop);
        state_->loop->data = this;
    }
    return state_->loop;
}

entity::entity(dispatch* d) : dispatch_(d) {}

uv_loop_t* entity::get_loop() {
    std::vector<handle<entity>>& held = dispatch_->state_->entities;
    if (std::find(held.begin(), held.end(), this) == held.end()) held.emplace_back(this);
    dispatch_->wake();
    return dispatch_->get_loop();
}

timer::timer(dispatch* d, std::function<void()> call, int milliseconds) : resource_x(d), call_(std::move(call)) {
    if (d->is_closed()) return;
    uv_loop_t* loop = get_loop();
    clock_ = new uv_timer_t;
    uv_timer_init(loop, clock_);
    clock_->data = this;
    uv_update_time(loop);  // else the time since its last run would count
    uv_timer_start(
        clock_,
        [](uv_timer_t* clock) {
            handle<timer> t(static_cast<timer*>(clock->data));
            t->stop();
            t->call_();
        },
        uint64_t(milliseconds), 0);
}

void timer::stop() {
    if (!clock_) return;
    uv_close(reinterpret_cast<uv_handle_t*>(std::exchange(clock_, nullptr)),
             [](uv_handle_t* closed) { delete reinterpret_cast<uv_timer_t*>(closed); });
}

}  // namespace tool::async
