#include "foundation/dispatch.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using namespace tool;
using namespace tool::async;

struct owner : weakable {};

struct counting_timers : timer_cb {
    bool on_timer(const timer_def_t& t) override {
        fired.push_back(t.id1);
        return keep;
    }
    std::vector<int> fired;
    bool keep = false;
};

TEST(Dispatch, RunsPostedWorkOnItsThread) {
    handle<dispatch> d = new dispatch;
    std::thread::id ran_on;
    bool answered = false;
    std::thread poster([&] { answered = d->post([&] { ran_on = std::this_thread::get_id(); }, true); });
    while (ran_on == std::thread::id()) {
        d->wait(1000);
        d->pump();
    }
    poster.join();
    EXPECT_EQ(ran_on, std::this_thread::get_id());
    EXPECT_TRUE(answered);

    int order = 0;
    d->post([&] {
        d->post([&] { order = order * 10 + 2; });
        order = order * 10 + 1;
    });
    EXPECT_TRUE(d->pump());
    EXPECT_EQ(order, 1) << "what is posted meanwhile waits for the next pump";
    d->pump();
    EXPECT_EQ(order, 12);
}

// Its timers pump or close the dispatch that runs them.
struct meddling_timers final : timer_cb {
    bool on_timer(const timer_def_t& t) override {
        fired.push_back(t.id1);
        closes ? d->close() : void(d->pump());
        return true;
    }
    bool closes = false;
    dispatch* d = nullptr;
    std::vector<int> fired;
};

TEST(Dispatch, LetsTimersPumpAndClose) {
    meddling_timers timers;
    handle<dispatch> d = new dispatch(&timers);
    timers.d = d.get();
    for (int id : {1, 2, 3}) d->start_timer(0, id, 0, 0, nullptr);
    d->stop_timer(3, 0, 0, nullptr);
    timers.closes = true;
    d->pump();
    EXPECT_EQ(timers.fired, std::vector{1});
    EXPECT_EQ(d->next_due_ms(), -1);

    handle<dispatch> other = new dispatch(&timers);
    timers.d = other.get();
    timers.closes = false;
    for (int id : {1, 2}) other->start_timer(1000, id, 0, 0, nullptr)->due = 0;
    other->pump();
    EXPECT_EQ(timers.fired, (std::vector{1, 1, 2}));
}

TEST(Dispatch, AnswersPostersWhenItCloses) {
    handle<dispatch> d = new dispatch;
    std::atomic<bool> started = false;
    bool ran = true;
    std::thread poster([&] {
        started = true;
        // Dropped, refused or run by the closing itself; it returns in any case.
        ran = d->post([] {}, true);
    });
    while (!started) std::this_thread::yield();
    d->close();
    poster.join();
    EXPECT_FALSE(d->post([] {}));
}

TEST(Dispatch, TimersFireOnceTheirTimeHasCome) {
    counting_timers timers;
    handle<dispatch> parent = new dispatch, d = new dispatch(&timers, parent.get());
    owner somebody;
    {
        owner gone;
        d->start_timer(0, 9, 0, 0, &gone);
    }
    d->start_timer(100000, 1, 0, 0, &somebody);
    d->start_timer(0, 2, 0, 0, &somebody);
    d->start_timer(0, 3, 0, 0, &somebody);
    EXPECT_TRUE(d->stop_timer(3, 0, 0, &somebody));
    parent->pump();
    EXPECT_EQ(timers.fired, std::vector<int>{2});
    EXPECT_GT(parent->next_due_ms(), 90000);
    d->start_timer(0, 1, 0, 0, &somebody);
    parent->pump();
    EXPECT_EQ(timers.fired, (std::vector<int>{2, 1})) << "a second start takes the new time";
    EXPECT_EQ(parent->next_due_ms(), -1);
}

TEST(Dispatch, AnswersPostersWhoseCallThrows) {
    handle<dispatch> d = new dispatch;
    bool ran = true;
    std::thread poster([&] { ran = d->post([] { throw 1; }, true); });
    while (d->next_due_ms()) std::this_thread::yield();
    EXPECT_THROW(d->pump(), int);
    poster.join();
    EXPECT_FALSE(ran);
}

TEST(Dispatch, ClosesFromWithinItsLoop) {
    handle<dispatch> d = new dispatch;
    int calls = 0;
    auto close = [&] {
        ++calls;
        d->pump();
        d->close();
    };
    for (int i = 0; i < 2; ++i) new timer(d.get(), close, 0);
    d->pump();
    EXPECT_EQ(calls, 1);
}

TEST(Dispatch, CallsLater) {
    handle<dispatch> d = new dispatch;
    int calls = 0;
    handle<timer> stopped = new timer(
        d.get(), [&] { calls += 100; }, 0);
    new timer(
        d.get(), [&] { ++calls; }, 20);
    stopped->stop();
    auto is_waiting = [](entity& e) { return e.is_active(); };
    EXPECT_TRUE(d->find_entity(is_waiting));
    for (int64_t start = clock_ms(); calls == 0 && clock_ms() < start + 5000; d->pump()) d->wait(1000);
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(d->find_entity(is_waiting));
    EXPECT_EQ(d->next_due_ms(), -1);
}

}  // namespace
