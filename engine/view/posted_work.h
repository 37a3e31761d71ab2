// What is left for a view's next update, by its own thread or by others.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/functor.h"
#include "foundation/thread_calls.h"
#include "view/events/event_records.h"

#include <deque>
#include <functional>
#include <mutex>
#include <unordered_set>

namespace html {

class document;
class request;

// Requests and other threads hold it longer than its view lives; a closed one takes nothing.
class posted_work final : public tool::resource {
public:
    explicit posted_work(tool::handle<tool::async::dispatch> dispatch) : dispatch_(std::move(dispatch)) {}

    // A unique event replaces its equal; of equal unique calls, the first stays. False when the call isn't queued.
    bool post(tool::handle<event_behavior>, bool unique);
    bool post(tool::handle<tool::functor>, bool unique);
    void post_arrived(tool::handle<request>);
    // From another thread: waits until the work has run, as foundation/thread_calls.h tells. False when it hasn't.
    bool call(tool::handle<tool::async::thread_call>, bool never_late = false);
    void wake();
    // What has nothing to do with the page, and goes on when it is replaced.
    void post_to_dispatch(std::function<void()>);
    // From now on somebody else's queue is told of the work, which the call does: its view has no steps of its own.
    void wake_through(tool::handle<posted_work> other, tool::handle<tool::functor> step);
    void clear();
    void close();

    template <class T>
    using queue = std::deque<tool::handle<T>>;
    template <class T>
    static tool::handle<T> take_first(queue<T>& work) {
        tool::handle<T> first = std::move(work.front());
        work.pop_front();
        return first;
    }
    struct batch {
        queue<request> arrived;
        queue<event_behavior> events;
        queue<tool::functor> calls;
        bool is_empty() const { return arrived.empty() && events.empty() && calls.empty(); }
    };
    // What is left of the round that runs, for the view's thread alone. A piece of work is taken out before it runs: a
    // loop within it, as that of a modal window, goes on with the next one.
    batch now;
    // What takes long, as the page of each frame, comes piece by piece: pictures and people come in between.
    queue<tool::functor> long_work;
    tool::array<tool::weak_handle<request>> loading;  // what pages still wait for

    // Of scripts that wait until the view has done its work. It does nothing else then (view/awaited_files.h).
    int waiting_scripts = 0;
    std::function<void(const document*)> finish_page;  // whose files have come; null for all that wait for some
    // A stranger's events may double each time: no more are taken from it while so many wait.
    static constexpr size_t most_for_strangers = 200;
    bool has_many_events() const;
    bool start_round();                                 // unless one runs; false when there is nothing to do
    queue<request> take_arrived(const document* page);  // what that has asked for
    queue<event_behavior> take_events(int code, const document& target);  // for elements of that page
    bool is_empty() const;

private:
    void wake_thread();
    bool may_have_equal(const event_behavior&);

    const tool::handle<tool::async::thread_calls> calls_ = &tool::async::thread_calls::current();
    mutable std::mutex lock_;
    tool::handle<tool::async::dispatch> dispatch_;  // null once closed
    tool::handle<posted_work> other_;
    tool::handle<tool::functor> step_;
    batch waiting_;
    std::unordered_set<size_t> marks_;  // of the events that wait, or have waited, once there are many
};

}  // namespace html
