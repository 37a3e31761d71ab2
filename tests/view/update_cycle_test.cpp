// What has changed in a view is gathered, and mended in one commit.
#include "dom/document.h"
#include "foundation/dispatch.h"
#include "graphics/bitmap.h"
#include "style/animation/animation.h"
#include "tests/graphics/canvas.h"
#include "tests/view/input/input_page.h"
#include "view/scrolling/scroll_context.h"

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

TEST(View, MendsABatchAtItsEnd) {
    tests::laid_out_page page("<div id=a style='height: 1px'>");
    element& div = *page.find(u"#a");
    auto set_height = [&](const char16_t* style) { div.set_attribute(attr::style, style, page.view.get()); };
    using commit = view_update_guard::commit;
    {
        view_update_guard whole(*page.view);
        EXPECT_EQ(view::current(), page.view.get());
        {
            view_update_guard part(*page.view);
            set_height(u"height: 2px");
        }
        EXPECT_EQ(div.layout().height, 1);
        {
            view_update_guard part(*page.view, commit::always);
            set_height(u"height: 3px");
        }
        EXPECT_EQ(div.layout().height, 3);
        set_height(u"height: 4px");
    }
    EXPECT_EQ(div.layout().height, 4);
    {
        view_update_guard whole(*page.view, commit::never);
        set_height(u"height: 5px");
    }
    EXPECT_EQ(div.layout().height, 4);
    page.view->update();
    EXPECT_EQ(div.layout().height, 5);
}

TEST(View, StaysWhereItIsWhenContentComes) {
    tests::laid_out_page page("<p style='height: 900px'></p><div id=a></div><p style='height: 900px'></p>");
    element& div = *page.find(u"#a");
    const std::string_view markup = "<b>new</b>";
    page.view->set_element_html(div, {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    page.view->update();
    EXPECT_TRUE(page.find(u"#a > b"));
    EXPECT_EQ(get_scroll_position(*page.view->root()), gool::point());
}

// Does something to the whole view when it is called at a certain place.
struct meddler final : tool::resource_x<meddler, ctl> {
    enum place { in_attached, in_layout, in_drawing, in_request, in_timer, place_count };

    meddler() : resource_x(~0u) {}
    tool::string name() const override { return "meddler"; }
    bool attached(view& v, element&) override { return meddle(v, in_attached), true; }
    void on_layout(view& v, element&, bool, int) override { meddle(v, in_layout); }
    bool draw_content(view& v, element&, gool::graphics&, gool::point) override { return meddle(v, in_drawing), false; }
    bool on_request(view& v, element&, request&) override { return meddle(v, in_request), false; }
    bool on_timer(view& v, element&, int) override { return meddle(v, in_timer), true; }

    static void meddle(view& v, int here) {
        if (here == place) std::exchange(action, nullptr)(v), place = place_count;
    }
    static inline int place;
    static inline std::function<void(view&)> action;
};
struct meddler_factory final : ctl_factory {
    meddler_factory() : ctl_factory("meddler") {}
    tool::handle<ctl> create(element&) override { return new meddler; }
};

TEST(View, KnowsWhatEachLayoutBringsUnderARestingMouse) {
    tests::input_page page(
        "<style>div, p { margin: 0; height: 20px }</style><p style='height:0'></p><div id=a>a</div><div id=b>b</div>"
        "<div id=c>c</div><div id=d>d</div>");
    page.mouse(mouse_code::move, {5, 65});
    EXPECT_EQ(page.view->hover_element(), page.find(u"#d"));
    const std::pair<const char16_t*, const char16_t*> rows[] = {
        {u"height:20px", u"#c"}, {u"height:40px", u"#b"}, {u"height:60px", u"#a"}};
    for (const auto& [height, below] : rows) {
        page.find(u"p")->set_attribute(attr::style, height, page.view.get());
        page.view->update();
        EXPECT_EQ(page.view->hover_element(), page.find(below));
    }
}

TEST(View, RestsWhereSomethingFleesFromTheMouse) {
    tests::input_page page(
        "<style>div { margin: 0; height: 20px } div:hover { margin-left: 90px; cursor: pointer }</style><div>a</div>");
    page.mouse(mouse_code::move, {5, 5});
    EXPECT_FALSE(page.view->update());
}

TEST(View, LetsBehaviorsReplaceAndCloseItInTheMiddleOfItsWork) {
    register_ctl_factory(new meddler_factory);
    tool::handle<gool::bitmap> picture = new gool::bitmap({50, 50}, false);
    auto show = [&](int place, std::function<void(view&)> action) {
        meddler::place = place;
        meddler::action = std::move(action);
        tests::laid_out_page page("<div style='behavior: meddler'><b>x</b><img src='data:,'></div><p>x");
        if (element* div = page.view->root() ? page.find(u"div") : nullptr) div->set_timer(1, 1);
        for (int i = 0; i < 4; ++i) {
            page.view->render_to_image(*picture);
            page.view->dispatch().wait(i);
            page.view->update();
        }
        return page.view->root() && page.find(u"#next") && page.find(u"#next")->layout().height > 0;
    };
    for (int place = 0; place < meddler::place_count; ++place) {
        EXPECT_TRUE(show(place, [](view& v) { v.load_url("data:text/html,<p id=next>next"); })) << place;
        EXPECT_FALSE(show(place, [](view& v) { v.close(); })) << place;
    }
}

TEST(View, ClosesOnceThoughItsPageMeasuresThen) {
    tests::input_page page("<p>x");
    int heard = 0;
    page.listen(u"beforeunload document-before-unload").answer = [&](event&) {
        ++heard;
        page.view->flush_updates();
        return false;
    };
    page.view->close();
    EXPECT_EQ(heard, 1);
}

TEST(View, MovesNothingWhileNobodySeesIt) {
    tests::laid_out_page page(
        "<style>@keyframes k { from { width: 1px } to { width: 9px } }</style>"
        "<p id=goes-on style='animation: k 1s infinite'></p><p id=ends style='transition: width 1s; width: 1px'></p>");
    element &goes_on = *page.find(u"#goes-on"), &ends = *page.find(u"#ends");
    ends.set_attribute(attr::style, u"transition: width 1s; width: 9px", page.view.get());
    page.view->update();
    EXPECT_TRUE(goes_on.animations() && ends.animations());
    page.view->set_window_state(iwindow::state::minimized);
    while (page.view->update()) {
    }
    EXPECT_TRUE(goes_on.animations() && !ends.animations());
    EXPECT_EQ(page.view->next_due_ms(), -1);
    page.view->set_window_state(iwindow::state::shown);
    EXPECT_GE(page.view->next_due_ms(), 0);
}

// Adds to what is being painted.
struct late_writer final : tool::resource_x<late_writer, ctl> {
    tool::string name() const override { return "late-writer"; }
    bool draw_content(view& v, element& e, gool::graphics&, gool::point) override {
        if (std::exchange(has_written, true)) return false;
        e.append_child(new element(tag::b), &v);
        kept_boxes = e.has_layout();
        return false;
    }
    bool has_written = false, kept_boxes = false;
};

TEST(View, KeepsItsBoxesWhileItPaintsThem) {
    tests::laid_out_page page("<p id=a>text</p>");
    tool::handle<late_writer> writer = new late_writer;
    page.find(u"#a")->attach_behavior(*page.view, writer);
    tests::canvas canvas({100, 100});
    page.view->render(*canvas.graphics, {});
    EXPECT_TRUE(writer->kept_boxes);
    EXPECT_EQ(page.view->next_due_ms(), 0);
    page.view->update();
    EXPECT_TRUE(page.view->root()->is_layout_valid());
}

struct timer_log final : tool::resource_x<timer_log, ctl> {
    tool::string name() const override { return "timers"; }
    bool on_timer(view&, element&, int id) override {
        ids.push_back(id);
        return ids.size() < 3;
    }
    std::vector<int> ids;
};

TEST(View, BringsTimersToBehaviorsUntilTheyHaveEnough) {
    tests::laid_out_page page("<p id=a>");
    tool::handle<timer_log> of_window = new timer_log, of_element = new timer_log;
    page.view->attach_window_behavior(of_window);
    page.find(u"#a")->attach_behavior(*page.view, of_element);
    page.view->root()->set_timer(1, 7);
    page.find(u"#a")->set_timer(1, 8);
    for (int due; (due = page.view->next_due_ms()) >= 0; page.view->update())
        tool::async::dispatch::current()->wait(due);
    EXPECT_EQ(of_window->ids, (std::vector{7, 7, 7}));
    EXPECT_EQ(of_element->ids, (std::vector{8, 8, 8}));
}

struct ticking_view final : view {
    bool on_timer(int id) override {
        ids.push_back(id);
        return ids.size() < 2;
    }
    std::vector<int> ids;
};

TEST(View, HasTimersOfItsOwn) {
    tool::handle<ticking_view> v = new ticking_view;
    v->start_timer(1, 7);
    v->start_timer(1, 8);
    v->stop_timer(8);
    for (int due; (due = v->next_due_ms()) >= 0; v->update()) tool::async::dispatch::current()->wait(due);
    EXPECT_EQ(v->ids, (std::vector{7, 7}));
    v->close();
}

TEST(View, GathersDamageInsideItsBox) {
    tool::handle<view> v = new view;
    v->on_size({100, 50});
    EXPECT_EQ(v->dirty_area(), (gool::rect{0, 0, 100, 50}));
    EXPECT_EQ(v->viewport_size(), (gool::size{100, 50}));
}

TEST(View, RepaintsAFieldAloneWhereSomebodyWrites) {
    tests::laid_out_page page("<input value=one id=field> beside it<p id=text>two");
    const tool::handle<gool::bitmap> window = new gool::bitmap({400, 300}, false);
    auto repainted_by = [&](element& e, tool::wchars text) {
        page.view->render_to_image(*window);
        e.children()[0]->set_text(text, page.view.get());
        page.view->update();
        return page.view->dirty_area();
    };
    element& field = *page.find(u"#field");
    constexpr int em = 13;  // letters may reach beyond their lines
    const gool::rect all = {0, 0, 400, 300}, box = field.get_border_box(*page.view, origin::view);
    EXPECT_EQ(repainted_by(field, u"one more"), box.inflated(em).intersect(all));
    EXPECT_EQ(repainted_by(*page.find(u"#text"), u"What moves others"), all);
    field.set_attribute(attr::size, u"40", page.view.get());
    page.view->update();
    EXPECT_EQ(page.view->dirty_area(), all) << "it has grown";
    page.view->render_to_image(*window);
    page.find(u"#text")->set_text(u"What moves others", page.view.get());
    page.view->update();
    EXPECT_TRUE(page.view->dirty_area().is_empty()) << "the same text";
}

TEST(View, PaintsNothingForWhatLiesDeepInAHiddenPanel) {
    tests::laid_out_page page("<section><div><p id=gauge>5</div></section>seen");
    element &panel = *page.find(u"section"), &gauge = *page.find(u"#gauge");
    const tool::handle<gool::bitmap> window = new gool::bitmap({400, 300}, false);
    for (const bool is_hidden : {true, false}) {
        panel.set_attribute(attr::style, is_hidden ? u"display: none" : u"", page.view.get());
        page.view->update();
        page.view->render_to_image(*window);
        page.view->refresh_element(gauge);
        EXPECT_EQ(page.view->dirty_area().is_empty(), is_hidden);
    }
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
        const tool::handle<document> before = v->root();
        ASSERT_TRUE(v->load_url("data:text/html,<p>x"));
        EXPECT_TRUE(!before || !before->view()) << "it isn't shown any more";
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

TEST(View, GoesOnWithItsWorkInALoopWithinIt) {
    const tool::handle<view> v = new view;
    std::string order;
    v->post([&] {
        order += "[";
        v->post([&] { order += "3"; });
        v->update();
        order += "]";
    });
    v->post([&] { order += "2"; });
    v->update();
    EXPECT_EQ(order, "[23]");
}

TEST(View, AppliesWindowAttributesTogether) {
    struct window final : tool::resource_x<window, view> {
        void apply_attributes() override { ++applied; }
        int applied = 0;
    };
    tool::handle<window> w = new window;
    EXPECT_FALSE(w->is_resizable());
    EXPECT_TRUE(w->set_frame_type(iwindow::standard));
    EXPECT_FALSE(w->set_frame_type(iwindow::standard));
    EXPECT_TRUE(w->is_resizable() && w->is_closable());
    w->set_kind(window_kind::dialog);
    EXPECT_TRUE(!w->is_resizable() && w->is_closable());
    w->set_kind(window_kind::frame);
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
