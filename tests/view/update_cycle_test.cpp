// What has changed in a view is gathered, and mended in one commit.
#include "dom/document.h"
#include "view/view.h"

#include <gtest/gtest.h>

#include <thread>

namespace html {
namespace {

TEST(View, IsCurrentForAScope) {
    tool::handle<view> outer = new view, inner = new view;
    EXPECT_EQ(view::current(), nullptr);
    {
        current_view_scope first(*outer);
        {
            current_view_scope second(*inner);
            EXPECT_EQ(view::current(), inner.get());
        }
        EXPECT_EQ(view::current(), outer.get());
    }
    EXPECT_EQ(view::current(), nullptr);
}

TEST(View, GathersDamageInsideItsBox) {
    tool::handle<view> v = new view;
    v->on_size({100, 50});
    EXPECT_EQ(v->dirty_area(), (gool::rect{0, 0, 100, 50}));
    EXPECT_EQ(v->viewport_size(), (gool::size{100, 50}));
}

struct event_log final : tool::resource_x<event_log, ctl> {
    event_log() : resource_x(event_group::behavior) {}
    tool::string name() const override { return "log"; }
    bool handle_behavior_event(view&, element&, event_behavior& e) override {
        if (!e.is_sinking() && e.code() != behavior_code::document_complete) seen.emplace_back(e.code(), e.reason());
        return false;
    }
    int count(int code, int reason) const { return int(std::count(seen.begin(), seen.end(), std::pair(code, reason))); }
    std::vector<std::pair<int, int>> seen;
};

TEST(View, TellsOfDocumentsAndOfPostedEventsOnce) {
    tool::handle<view> v = new view;
    tool::handle<event_log> log = new event_log;
    for (int reason : {1, 3}) {
        ASSERT_TRUE(v->load_url("data:text/html,<p>x"));
        v->attach_window_behavior(log);
        v->update();
        EXPECT_GT(log->count(behavior_code::content_change, reason), 0) << reason;
        EXPECT_EQ(log->count(behavior_code::content_change, 4 - reason), 0) << reason;
        log->seen.clear();
        v->detach_window_behavior(*log);
    }
    v->attach_window_behavior(log);
    const event_behavior press(v->root(), v->root(), behavior_code::press, 7), click(v->root(), v->root(), 0, 7);
    for (int i = 0; i < 2; ++i) {
        v->post_event(press, true);
        v->post_event(click);
    }
    v->update();
    EXPECT_EQ(log->count(behavior_code::click, 7), 2 * log->count(behavior_code::press, 7));
}

struct message_log final : debug_output {
    void message(debug_subsystem, debug_severity, const tool::ustring& text) override { texts.push_back(text); }
    std::vector<tool::ustring> texts;
};

TEST(View, KeepsItsLastMessages) {
    tool::handle<view> v = new view;
    {
        current_view_scope scope(*v);
        for (int i = 0; i < 250; ++i) debug_printf(debug_subsystem::css, debug_severity::info, "%d", i);
    }
    message_log log;
    v->set_debug_output(&log);
    ASSERT_EQ(log.texts.size(), 200u);
    EXPECT_EQ(log.texts.front(), u"50");
    EXPECT_EQ(log.texts.back(), u"249");
    v->set_debug_output(nullptr);
}

TEST(View, RunsCallsOfOtherThreadsOrSaysThatItDoesNot) {
    tool::handle<view> v = new view;
    int calls = 0;
    bool answers[2] = {};
    for (bool& answer : answers) {
        std::atomic<bool> done{false};
        std::thread other([&] {
            answer = v->exec_on_window_thread([&] { ++calls; });
            done = true;
        });
        while (!done) {
            v->update();
            if (calls) v->close();
        }
        other.join();
    }
    EXPECT_TRUE(answers[0]);
    EXPECT_FALSE(answers[1]);
    EXPECT_EQ(calls, 1);
}

TEST(View, AppliesWindowAttributesTogether) {
    struct window final : tool::resource_x<window, view> {
        void apply_attributes() override { ++applied; }
        int applied = 0;
    };
    tool::handle<window> w = new window;
    EXPECT_FALSE(w->is_resizable());
    EXPECT_TRUE(w->set_frame_type(iwindow::solid));
    EXPECT_FALSE(w->set_frame_type(iwindow::solid));
    EXPECT_TRUE(w->is_resizable() && w->is_closable());
    w->set_resizable(false);
    EXPECT_EQ(w->applied, 0);
    w->update();
    EXPECT_EQ(w->applied, 1);
    {
        iwindow_attribute_batch batch(*w);
        EXPECT_TRUE(w->set_backdrop(1));
        w->set_corner(2);
    }
    EXPECT_EQ(w->applied, 2);
    EXPECT_EQ(w->get_backdrop(), 1 | iwindow::source_desktop);
    EXPECT_TRUE(w->is_transparent());
}

}  // namespace
}  // namespace html
