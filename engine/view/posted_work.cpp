/*
 * Collects events, calls and arrived requests for the thread of a view and hands them over in
 * rounds. Posting appends to waiting_ under the lock and wakes the thread; start_round() moves the
 * whole batch to now, so what is posted during a round waits for a later one. After close() there
 * is no dispatch, and whatever is posted is refused. Work that is replaced or dropped is moved to
 * locals declared before the lock, so that its destructors run once the lock is free.
 */
#include "view/posted_work.h"

#include "net/request.h"
#include "view/page_rights.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

static size_t mark_of(const event_behavior& e) {
    // Equal events must give equal marks, or a duplicate would be missed. Different events may
    // share one; that costs only a search.
    return std::hash<const void*>()(e.target.get()) * 31 + size_t(e.code_word);
}

// Thousands of animations may end at once, each with an event of its own.
bool posted_work::may_have_equal(const event_behavior& e) {
    constexpr size_t few = 64;
    // Short queues are simply searched, so they need no marks. When the queue reaches 64, the
    // marks are made from all that wait.
    if (waiting_.events.size() < few) return marks_.clear(), true;
    if (marks_.empty()) {
        for (const tool::handle<event_behavior>& waiting : waiting_.events) marks_.insert(mark_of(*waiting));
    }
    // The mark is entered in any case; if it was there already, the queue has to be searched. A
    // thousand events with different targets thus hardly ever lead to a search.
    return !marks_.insert(mark_of(e)).second;
}

bool posted_work::post(tool::handle<event_behavior> e, bool unique) {
    batch replaced;  // destroyed after the lock
    std::lock_guard guard(lock_);
    if (!dispatch_) return false;
    // The call has to stand before "unique": an event that may repeat must leave its mark as well,
    // or a later unique one wouldn't find it.
    const bool is_searched = may_have_equal(*e) && unique;
    for (auto i = waiting_.events.begin(); is_searched && i != waiting_.events.end(); ++i) {
        if (!(*i)->equals(*e)) continue;
        // The new event goes to the end and doesn't inherit the place of the one it replaces.
        replaced.events.push_back(std::move(*i));
        waiting_.events.erase(i);
        break;
    }
    waiting_.events.push_back(std::move(e));
    wake_thread();
    return true;
}

bool posted_work::post(tool::handle<tool::functor> call, bool unique) {
    std::lock_guard guard(lock_);
    if (!dispatch_) return false;
    const auto is_equal = [&](const auto& waiting) { return waiting == call || waiting->equals(*call); };
    // The other way round than with events: here the waiting call stays and the new one is refused
    // with false.
    if (unique && std::ranges::any_of(waiting_.calls, is_equal)) return false;
    waiting_.calls.push_back(std::move(call));
    wake_thread();
    return true;
}

void posted_work::post_arrived(tool::handle<request> r) {
    std::lock_guard guard(lock_);
    if (!dispatch_) return;
    waiting_.arrived.push_back(std::move(r));
    wake_thread();
}

bool posted_work::call(tool::handle<tool::async::thread_call> work, bool never_late) {
    {
        std::lock_guard guard(lock_);
        if (!dispatch_) return false;
        calls_->post(work, this);
    }
    // Waits after the lock is released. Under it, the thread that has to do the work would block
    // as soon as it touched this queue.
    return tool::async::thread_calls::await(*work, never_late);
}

void posted_work::post_to_dispatch(std::function<void()> call) {
    std::lock_guard guard(lock_);
    if (!dispatch_) return;
    dispatch_->post(std::move(call));
    wake_thread();
}

// Under the lock.
void posted_work::wake_thread() {
    if (other_)
        other_->post(step_, true);
    else
        dispatch_->wake();
}

void posted_work::wake_through(tool::handle<posted_work> other, tool::handle<tool::functor> step) {
    std::lock_guard guard(lock_);
    other_ = std::move(other);
    step_ = std::move(step);
}

void posted_work::wake() {
    std::lock_guard guard(lock_);
    if (dispatch_) wake_thread();
}

void posted_work::clear() {
    batch dropped;  // destroyed after the lock
    std::lock_guard guard(lock_);
    std::swap(dropped, waiting_);
}

bool posted_work::has_many_events() const {
    std::lock_guard guard(lock_);
    // Counts the current round as well, or the limit would start afresh with each round.
    return now.events.size() + waiting_.events.size() > most_for_strangers;
}

bool posted_work::start_round() {
    std::lock_guard guard(lock_);
    // A round that isn't finished goes on before new work is taken. When the batches are swapped
    // nothing waits any longer, so the marks are void.
    if (now.is_empty()) std::swap(now, waiting_), marks_.clear();
    return !now.is_empty();
}

posted_work::queue<request> posted_work::take_arrived(const document* page) {
    queue<request> taken;
    const auto take = [&](tool::handle<request>& r) {
        if (r->page != page) return false;
        taken.push_back(std::move(r));
        return true;
    };
    // The current round comes first, which keeps the requests in the order of their arrival. It is
    // touched without the lock, so this is for the thread that works through the rounds.
    std::erase_if(now.arrived, take);
    std::lock_guard guard(lock_);
    std::erase_if(waiting_.arrived, take);
    return taken;
}

posted_work::queue<event_behavior> posted_work::take_events(int code, const document& target) {
    queue<event_behavior> taken;
    const auto take = [&](tool::handle<event_behavior>& e) {
        // Events whose target is gone or lies in another document stay in the queue.
        if (e->code() != code || !e->target || e->target->get_document() != &target) return false;
        taken.push_back(std::move(e));
        return true;
    };
    std::lock_guard guard(lock_);
    std::erase_if(now.events, take);
    std::erase_if(waiting_.events, take);
    return taken;
}

bool posted_work::is_empty() const {
    std::lock_guard guard(lock_);
    return now.is_empty() && waiting_.is_empty() && long_work.empty();
}

void posted_work::close() {
    tool::handle<tool::async::dispatch> dispatch;
    // All these locals are destroyed when the function ends, after the lock is released.
    batch dropped, left = std::exchange(now, {});
    queue<tool::functor> long_work_left = std::exchange(long_work, {});
    tool::handle<posted_work> other;
    tool::handle<tool::functor> step;
    {
        std::lock_guard guard(lock_);
        dispatch_.swap(dispatch);
        other_.swap(other);
        step_.swap(step);
        std::swap(dropped, waiting_);
    }
    // Comes after the dispatch is taken away: call() checks that under the same lock, so no new
    // call can slip in behind this.
    calls_->drop(this);
}

void view::post_event(const event_behavior& e, bool unique) {
    const bool is_strangers = is_strangers_doing();
    // Beyond the limit, events that strangers cause are dropped without a word; those of others
    // are always taken.
    if (is_strangers && parts_->posted->has_many_events()) return;
    tool::handle<event> copy = e.clone();
    // The mark is set on the copy only, and one that the event already has is kept.
    copy->is_made |= is_strangers;
    parts_->posted->post(tool::handle<event_behavior>(static_cast<event_behavior*>(copy.get())), unique);
}

bool view::post_function(tool::handle<tool::functor> call, bool unique) {
    return parts_->posted->post(std::move(call), unique);
}

// Goes straight to the dispatch and takes no part in the rounds.
bool view::exec_on_window_thread(std::function<void()> call) { return parts_->dispatch->post(std::move(call), true); }

// The wrapping happens now, at the time of posting, and not when the call runs.
void view::post(std::function<void()> call) { post_function(new tool::function_functor(in_his_name(std::move(call)))); }
posted_work& view::posted() const { return *parts_->posted; }
void view::wake() { parts_->posted->wake(); }

}  // namespace html
