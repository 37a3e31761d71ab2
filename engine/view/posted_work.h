// What is left for a view's next update, by its own thread or by others.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/functor.h"
#include "foundation/thread_calls.h"
#include "view/events/event_records.h"

#include <mutex>

namespace html {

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
    void clear() { take(); }
    void close();

    struct batch {
        tool::array<tool::handle<request>> arrived;
        tool::array<tool::handle<event_behavior>> events;
        tool::array<tool::handle<tool::functor>> calls;
        bool is_empty() const { return arrived.is_empty() && events.is_empty() && calls.is_empty(); }
    };
    batch take();
    tool::array<tool::handle<request>> take_arrived();
    bool is_empty() const;

private:
    void wake_thread();

    const tool::handle<tool::async::thread_calls> calls_ = &tool::async::thread_calls::current();
    mutable std::mutex lock_;
    tool::handle<tool::async::dispatch> dispatch_;  // null once closed
    tool::handle<posted_work> other_;
    tool::handle<tool::functor> step_;
    batch waiting_;
};

}  // namespace html
