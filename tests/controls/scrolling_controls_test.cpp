// Controls that scroll: bars by themselves, content that is dragged, and content that runs by itself.
#include "controls/basic/element_highlighter.h"
#include "graphics/bitmap.h"
#include "tests/controls/control_page.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

using html::mouse_code, html::scroll_code;
using tests::control_page;

// The content is 1000 pixels high in a box of 100, without margins that would add to it, so the
// box can scroll by up to 900 pixels down and not at all to the side.
constexpr const char* long_box =
    "<div id=box style='width:100px;height:100px;overflow:auto'><p style='height:1000px;margin:0'>x</p></div>";

TEST(ScrollBarControls, HaveAPositionOfTheirOwn) {
    control_page page("<input type=vscrollbar id=bar>");
    html::element& bar = *page.find(u"#bar");
    // Each step starts where the one before it left the bar, so the rows can't be reordered. From
    // 75, for instance, step_minus leads to 65.
    const struct {
        int code, position;
        const char* heard;
    } steps[] = {
        {scroll_code::page_plus, 25, "change4"}, {scroll_code::page_plus, 50, "change4"},
        {scroll_code::page_plus, 75, "change4"}, {scroll_code::page_plus, 75, "change4"},
        {scroll_code::page_plus, 75, ""},        {scroll_code::step_minus, 65, "change3"},
        {scroll_code::home, 0, "change0"},
    };
    for (const auto& s : steps) {
        html::event_scroll scroll(&bar, s.code, true, 0, 0, 0);
        page.view->send_event(scroll);
        tool::value position;
        bar.get_value(page.view.get(), position);
        EXPECT_EQ(position, s.position);
        // Reading the notices also empties them, which is why each row names only what its own
        // step caused.
        EXPECT_EQ(page.notices_heard(), s.heard) << s.position;
    }
}

TEST(ScrollBarControls, ScrollWhatTheyAreFor) {
    control_page page((std::string(long_box) + "<input type=vscrollbar id=bar for='#box'>").c_str());
    html::element &box = *page.find(u"#box"), &bar = *page.find(u"#bar");
    EXPECT_FALSE(box.layout().scroll->vertical) << "one bar is enough";
    // 30 pixels below the middle of the bar is beneath its slider while the box is at the top, so
    // a click there asks for the next page.
    const gool::point below = page.middle(u"#bar") + gool::point{0, 30};
    page.mouse(mouse_code::move, below);
    page.click_at(below);
    // The scrolling may run as an animation. A second on the clock and one update bring it to its
    // end: one page is the height of the box, from 0 to 100.
    page.view->set_frame_time(page.view->frame_time() + 1000);
    page.view->update();
    EXPECT_EQ(html::get_scroll_position(box).y, 100);
    // Now the other way round: the box is scrolled by the program, and the bar must tell the same
    // position in pixels.
    page.view->scroll_to(box, {0, 450}, false);
    tool::value position;
    bar.get_value(page.view.get(), position);
    EXPECT_EQ(position, 450);
}

// Each bar names the other one. An event that was handed on from one to the other and back would
// not come to an end, so the call has to return, and to say that nobody handled it.
TEST(ScrollBarControls, MayBeForEachOther) {
    control_page page("<input type=vscrollbar id=a for='#b'><input type=vscrollbar id=b for='#a'>");
    html::element& bar = *page.find(u"#a");
    html::event_scroll scroll(&bar, scroll_code::page_plus, true, 0, 0, 0);
    EXPECT_FALSE(page.view->send_event(scroll)) << "neither scrolls anything";
}

TEST(Swipe, DragsWhatScrollsAndTellsOfOtherStrokes) {
    control_page page(long_box);
    html::element& box = *page.find(u"#box");
    box.attach_behavior_by_name(*page.view, "swipe");
    int64_t now = 0;
    // Presses at (50, 50) and moves five times, 10 milliseconds apart. The button stays down, so
    // the caller has to release it where the pointer has arrived: with steps of (0, -8) that is
    // (50, 10).
    auto drag = [&](gool::point by) {
        gool::point at{50, 50};
        page.view->set_frame_time(now += 10);
        page.mouse(mouse_code::down, at, 1);
        for (int i = 0; i < 5; ++i) {
            page.view->set_frame_time(now += 10);
            page.mouse(mouse_code::move, at = at + by, 1);
        }
    };
    // Listens at the root and keeps the reason of the last such event. It returns false, so that
    // the event isn't used up here.
    struct : html::ctl {
        tool::string name() const override { return "strokes"; }
        bool handle_behavior_event(html::view&, html::element&, html::event_behavior& e) override {
            if (e.code_word == 176) last = e.reason();
            return false;
        }
        int last = 0;
    } strokes;
    // The object lives on the stack. The extra reference keeps the count above zero when the view
    // lets go of it, so that nobody tries to delete it.
    strokes.add_ref();
    page.view->root()->attach_behavior(*page.view, &strokes);

    drag({0, -8});
    // Five moves of 8 pixels upwards scroll the box down by 40.
    EXPECT_EQ(html::get_scroll_position(box).y, 40);
    page.mouse(mouse_code::up, {50, 10}, 1);
    // 100 frames of 16 milliseconds give the glide 1.6 seconds after the release.
    for (int i = 0; i < 100; ++i) page.view->set_frame_time(now += 16), page.view->update();
    EXPECT_GT(html::get_scroll_position(box).y, 60) << "it glides on";
    EXPECT_EQ(strokes.last, 0);

    const int before = html::get_scroll_position(box).y;
    // The box has nothing to scroll sideways, so the same gesture to the left is told as a stroke
    // and leaves the position as it was.
    drag({-8, 0});
    page.mouse(mouse_code::up, {10, 50}, 1);
    page.view->update();
    EXPECT_EQ(strokes.last, 4) << "to the left";
    EXPECT_EQ(html::get_scroll_position(box).y, before);
    // The local behavior is destroyed before the page, being declared after it. The view has to be
    // closed while the behavior still exists.
    page.view->close();
}

TEST(Marquees, RunAndAreSteered) {
    control_page page(
        "<div id=m marquee=vertical marquee-play-count=1 style='behavior:marquee;width:100px;height:20px'>"
        "<p style='height:40px;margin:0'>x</p></div>");
    html::element& m = *page.find(u"#m");
    const tool::handle<gool::image> picture = new gool::bitmap({400, 300}, false);
    page.view->set_frame_time(0);
    page.view->render_to_image(*picture);  // it starts when it is seen
    page.view->update();
    // The lambda keeps its own clock between calls, so each run goes on from the time at which the
    // last one stopped. Ten steps are 320 milliseconds.
    auto run = [&, now = int64_t(0)](int steps) mutable {
        for (int i = 0; i < steps; ++i) page.view->set_frame_time(now += 32), page.view->update();
        return html::get_scroll_position(m).y;
    };
    const int after_ten = run(10);
    EXPECT_NEAR(after_ten, 10, 1);
    // The box is 20 pixels high, so this point lies in it, and the marquee waits as long as the
    // pointer is there.
    page.mouse(mouse_code::move, {50, 10});
    EXPECT_EQ(run(10), after_ten) << "in the middle it stands";
    // With the pointer outside it goes on. 100 steps would be enough to run much further than 40,
    // the height of the content, where the single round ends.
    page.mouse(mouse_code::move, {50, 200});
    EXPECT_EQ(run(100), 40) << "once, and no more";
}

TEST(Highlighter, MarksOneElementOfItsView) {
    using html::behavior::highlight_element, html::behavior::get_highlighted_element;
    control_page page("<p id=a>A</p><p id=b>B</p>"), other("<p>C</p>");
    html::view& v = *page.view;
    EXPECT_EQ(get_highlighted_element(v), nullptr);
    EXPECT_TRUE(highlight_element(v, page.find(u"#a")));
    EXPECT_TRUE(highlight_element(v, page.find(u"#b")));
    EXPECT_EQ(get_highlighted_element(v), page.find(u"#b"));
    // The mark is a behavior on the element, so marking another one must take it away from the
    // first.
    EXPECT_FALSE(page.find(u"#a")->behaviors());
    // An element of another view is refused, and the refusal also clears the mark that was there.
    EXPECT_FALSE(highlight_element(v, other.find(u"p")));
    EXPECT_EQ(get_highlighted_element(v), nullptr);
    EXPECT_FALSE(page.find(u"#b")->behaviors());
}

}  // namespace
