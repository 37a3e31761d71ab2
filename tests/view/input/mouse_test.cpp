// Who hears of what the mouse does.
#include "view/input/mouse.h"
#include "tests/view/input/input_page.h"
#include "view/input/keyboard.h"
#include "view/input/timers.h"

#include <gtest/gtest.h>

#include <thread>

namespace html {
namespace {

// Moves, presses and turns the mouse over small pages and reads from a journal which elements hear
// of it, and in what order. Most tests share this page: #out holds #a at 0 to 50 and #b at 50 to
// 100, and #b holds the text #in. Timers are fired by hand through on_timer, so how clicks are
// counted and when ticks come does not hang on the speed of the test. Hover, capture, focus and
// the click count stay in the view from one call to the next.
constexpr const char* two_boxes =
    "<style>#out, #a, #b { display: block } #a, #b { height: 50px }</style>"
    "<div id=out><div id=a>a</div><div id=b><span id=in>b</span></div></div>";
// The second point lies on the text of #in, so events there start at #in and rise through #b to
// #out.
constexpr gool::point in_a{5, 5}, in_b{5, 55};

TEST(Mouse, ComesToElementsAndLeavesThem) {
    tests::input_page page(two_boxes);
    for (const char16_t* id : {u"#out", u"#a", u"#b", u"#in"}) page.listen(u"mouseenter mouseleave", id);
    auto is_hovered = [&](const char16_t* id) { return page.find(id)->has_state(element_state::hover); };
    page.mouse(mouse_code::move, in_a);
    EXPECT_EQ(page.heard(), "mouseenter#a mouseenter#out");
    page.mouse(mouse_code::move, in_b);
    // #out holds both the old and the new place, so it hears neither a leave nor an enter. The
    // innermost element hears of the mouse first.
    EXPECT_EQ(page.heard(), "mouseleave#a mouseenter#in mouseenter#b");
    EXPECT_TRUE(is_hovered(u"#out") && is_hovered(u"#in") && !is_hovered(u"#a"));

    // What held an element that has gone hears of the mouse leaving all the same.
    page.find(u"#b")->remove(true, page.view.get());
    page.mouse(mouse_code::leave, {});
    // #b and #in are gone from the page and hear nothing, but #out still gets its leave and loses
    // its hover state.
    EXPECT_EQ(page.heard(), "mouseleave#out");
    EXPECT_FALSE(is_hovered(u"#out"));
    EXPECT_FALSE(page.view->hover_element());
}

TEST(Mouse, ClicksWhatHoldsPressAndRelease) {
    tests::input_page page(two_boxes);
    page.listen(u"click mousedragrequest", u"#out");
    page.listen(u"click", u"#a");
    page.click(in_a);
    EXPECT_EQ(page.heard(), "click#a click#out");
    page.mouse(mouse_code::down, in_a, 1);
    page.mouse(mouse_code::up, in_b, 1);
    // Press and release fell on different boxes, so the click goes to the nearest element that
    // holds both.
    EXPECT_EQ(page.heard(), "click#out");
    page.click(in_a, 2);
    EXPECT_EQ(page.heard(), "");

    page.mouse(mouse_code::down, in_a, 1);
    page.mouse(mouse_code::move, in_a + gool::point{3, 0}, 1);
    EXPECT_EQ(page.heard(), "");
    // Three pixels from the press are still a click that shakes; at four the page is asked for a
    // drag. The move to nine asks no second time.
    page.mouse(mouse_code::move, in_a + gool::point{4, 0}, 1);
    page.mouse(mouse_code::move, in_a + gool::point{9, 0}, 1);
    EXPECT_EQ(page.heard(), "mousedragrequest#out") << "once for each press";
}

// Moves are for who scrolls, as all else runs away below them.
TEST(Mouse, PressesWhatIsSeenWhileItScrolls) {
    tests::input_page page(
        "<div id=list style='height: 100px; overflow: auto'><p id=a>a<p id=b style='height: 900px'>b</div>");
    html::view& v = *page.view;
    // The clock is set by hand, so that each glide is caught 20 ms after its start and not at its
    // end.
    v.set_frame_time(1000);
    const auto glide = [&] {
        v.scroll_to(*page.find(u"#list"), {0, 500}, true);
        v.set_frame_time(v.frame_time() + 20);
        v.update();
        v.update();
    };
    const auto targets = [&](int code) {
        std::string id;
        page.listen(u"mousemove mousedown mouseup click").answer = [&](event& e) {
            id = tool::utf8::from_wchars(e.target->get_attribute(attr::id)).c_str();
            return false;
        };
        page.mouse(code, in_a, 1);
        return id;
    };
    glide();
    EXPECT_EQ(targets(mouse_code::move), "list");
    // A press goes to the paragraph seen at this point, while a move at the same point went to the
    // list that scrolls.
    EXPECT_EQ(targets(mouse_code::down), "b");
    glide();  // by who was pressed
    EXPECT_EQ(targets(mouse_code::up), "b");
}

TEST(Mouse, CountsClicks) {
    struct press {
        gool::point at;
        bool is_timed_out = false;  // before it
    };
    // A single click is told only once the timer runs out, as a second may follow; that is why
    // "two" has no singleclick. Four pixels apart still count together, another element starts
    // anew, and a fourth click in a row adds nothing.
    const struct {
        const char* name;
        std::vector<press> presses;
        const char* heard;
    } rows[] = {
        {"one", {{in_a}}, "singleclick#a"},
        {"two", {{in_a}, {in_a + gool::point{4, 0}}}, "dblclick#a"},
        {"three", {{in_a}, {in_a}, {in_a}}, "dblclick#a tripleclick#a"},
        {"four", {{in_a}, {in_a}, {in_a}, {in_a}}, "dblclick#a tripleclick#a"},
        {"apart", {{in_a}, {in_b}}, "singleclick#a singleclick#b"},
        {"slow", {{in_a}, {in_a, true}}, "singleclick#a singleclick#a"},
    };
    for (const auto& row : rows) {
        tests::input_page page(two_boxes);
        for (const char16_t* id : {u"#a", u"#b"}) page.listen(u"singleclick dblclick tripleclick", id);
        for (const press& p : row.presses) {
            // Fired before the click, this ends the count, so the click after it is a first one
            // again.
            if (p.is_timed_out) page.view->on_timer(input_timer::clicks);
            page.click(p.at);
        }
        page.view->on_timer(input_timer::clicks);
        EXPECT_EQ(page.heard(), row.heard) << row.name;
    }

    // It comes with the second release, however soon or late that is, and a double-click is no press.
    tests::input_page page(two_boxes);
    page.listen(u"dblclick", u"#a");
    page.click(in_a);
    page.click(in_a);
    // The event is given out by the update, without waiting for the timer.
    page.view->update();
    EXPECT_EQ(page.heard(), "dblclick#a");
    page.view->on_timer(input_timer::clicks);
    page.click(in_a);
    page.mouse(mouse_code::down, in_a, 1);
    // Fired while the second press is held, the timer neither gives out the event nor spoils it:
    // the release below still makes a double-click.
    page.view->on_timer(input_timer::clicks);
    EXPECT_EQ(page.heard(), "");
    page.mouse(mouse_code::up, in_a, 1);
    page.view->update();
    EXPECT_EQ(page.heard(), "dblclick#a");
    EXPECT_FALSE(page.find(u"#a")->has_state(element_state::active | element_state::pressed));

    // What the first click does may take longer than people do.
    page.click(in_a);
    // A real wait, since firing the timer by hand lets no time pass. The timer fired after it does
    // not keep the next click from being the second.
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    page.view->on_timer(input_timer::clicks);
    page.click(in_a);
    page.view->on_timer(input_timer::clicks);
    EXPECT_EQ(page.heard(), "dblclick#a");

    // Keys come after it, however soon.
    page.listen(u"keydown");
    page.click(in_a);
    page.click(in_a);
    page.key('A');
    // No update and no timer came between the clicks and the key, so the key itself has to bring
    // out the waiting dblclick before its own keydown.
    EXPECT_EQ(page.heard(), "dblclick#a keydown#");

    // An input method keeps the keys to itself. Who has written, and clicks there again, chooses no word.
    page.click(in_a);
    page.view->keyboard().compose(event_key::composition_start);
    page.click(in_a);
    page.view->on_timer(input_timer::clicks);
    EXPECT_EQ(page.heard(), "");
}

TEST(Mouse, TicksWhileAButtonIsHeld) {
    tests::input_page page(two_boxes);
    page.listen(u"mousetick", u"#a");
    page.mouse(mouse_code::down, in_a, 1);
    page.view->on_timer(input_timer::first_tick);
    EXPECT_TRUE(page.view->on_timer(input_timer::next_tick));
    EXPECT_EQ(page.heard(), "mousetick#a mousetick#a");
    page.mouse(mouse_code::up, in_a, 1);
    // True means that the button is still held; after the release the timer gets false and no tick
    // is sent.
    EXPECT_FALSE(page.view->on_timer(input_timer::next_tick));
    EXPECT_EQ(page.heard(), "");
}

TEST(Mouse, TurnsTheWheelByNotches) {
    tests::input_page page(two_boxes);
    std::string notches;
    page.listen(u"wheel", u"#a").answer = [&](event& e) {
        const gool::point by = static_cast<event_mouse&>(e).wheel_deltas();
        notches += tool::format("%d,%d ", by.x, by.y).c_str();
        return true;
    };
    page.mouse(mouse_code::move, in_a);
    // The high half holds x and the low half y. Without the cast to 16 bits a negative y would
    // fill the half of x with ones.
    auto turn = [&](int x, int y) { page.mouse(mouse_code::wheel, in_a, unsigned(x) << 16 | uint16_t(y)); };
    // Four parts of 30 make one notch of 120, and a single 240 is told as two notches.
    for (int part : {30, 30, 30, 30, 240}) turn(0, part);
    EXPECT_EQ(std::exchange(notches, {}), "0,120 0,120 0,120 ");
    // Turning back drops what was gathered: the 60 is forgotten, and the two turns of -60 make one
    // notch of their own. A turn in both directions becomes two events, x before y.
    turn(0, 60), turn(0, -60), turn(0, -60), turn(120, -120);
    EXPECT_EQ(notches, "0,-120 120,0 0,-120 ");
}

TEST(Mouse, GivesTheFocusToAListThatRendersItsRowsAnew) {
    tests::input_page page("<div id=list tabindex=0><p id=row style='height:50px;margin:0'></p></div>");
    element& list = *page.find(u"#list");
    // The pressed row is gone before the focus is given, so the focus has to go to the list that
    // held it. The false leaves the press untaken.
    page.listen(u"mousedown", u"#row").answer = [&](event&) { return list.clear(page.view.get()), false; };
    page.mouse(mouse_code::down, in_a, 1);
    EXPECT_EQ(page.view->focus_element(), &list);
}

TEST(Mouse, IsHeldByWhoCapturesIt) {
    tests::input_page page(two_boxes);
    element &a = *page.find(u"#a"), &b = *page.find(u"#b");
    for (const char16_t* id : {u"#out", u"#a", u"#b", u"#in"}) page.listen(u"mousemove", id);
    page.mouse(mouse_code::down, in_a, 1);
    // Held loosely, #b still lets its own children be hit; only a mouse outside it is sent to #b
    // itself. With true, as further down, #b gets the event even over #in.
    page.view->set_capture(&b);
    page.mouse(mouse_code::move, in_b, 1);
    EXPECT_EQ(page.heard(), "mousemove#in mousemove#b mousemove#out");
    page.mouse(mouse_code::move, in_a, 1);
    EXPECT_EQ(page.heard(), "mousemove#b mousemove#out");
    page.view->set_capture(&b, true);
    page.mouse(mouse_code::move, in_b, 1);
    EXPECT_EQ(page.heard(), "mousemove#b mousemove#out");
    page.mouse(mouse_code::up, in_a, 1);
    EXPECT_FALSE(page.view->capture_element());
    // The release ends the capture, and the hover goes at once to what really lies under the
    // mouse.
    EXPECT_EQ(page.view->hover_element(), &a);

    constexpr gool::point outside{-50, -50};
    page.listen(u"mouseup");
    page.mouse(mouse_code::down, in_a, 1);
    page.mouse(mouse_code::leave, outside);
    page.mouse(mouse_code::up, outside, 1);
    EXPECT_EQ(page.heard(), "mouseup#") << "what was begun in the page ends there";

    page.view->set_modal_root(&b);
    page.mouse(mouse_code::move, in_a);
    // Outside the modal root a move goes to that root, though the mouse is over #a.
    EXPECT_EQ(page.heard(), "mousemove#b mousemove#out");
    page.view->set_enabled(false);
    page.mouse(mouse_code::move, in_b);
    EXPECT_EQ(page.heard(), "");
    EXPECT_FALSE(page.view->hover_element());
}

TEST(Mouse, ShowsTheCursorOfWhatItIsOver) {
    tests::input_page page("<div id=a style='height:50px;cursor:pointer'></div><div id=b style='height:50px'></div>");
    constexpr int arrow = 0, wait = 2, hand = 13;
    auto cursor_at = [&](gool::point at) {
        page.mouse(mouse_code::move, at);
        return page.view->cursor()->kind;
    };
    EXPECT_EQ(cursor_at(in_a), hand);
    EXPECT_EQ(cursor_at(in_b), arrow);
    // The page changes below a mouse that stands still.
    page.find(u"#b")->set_attribute(attr::style, u"height:50px;cursor:url(none.cur),wait", page.view.get());
    page.view->update();
    EXPECT_EQ(page.view->cursor()->kind, wait);
}

TEST(Mouse, HitsSmallIconsFromNearby) {
    tests::input_page page(R"(<style> div {
        height: 50px; font-size: 20px; foreground-image-cursor: pointer;
        foreground: url("data:image/svg+xml,<svg width='4' height='4'/>") no-repeat 20px 20px;
    } </style><div></div>)");
    // The image is not looked at; this is for the page to have been painted before the mouse
    // comes.
    page.view->render_to_image(*tool::handle<gool::bitmap>(new gool::bitmap({100, 100}, false)));
    constexpr int arrow = 0, hand = 13;
    // The icon covers 20 to 24 both ways. The point {12, 32} is 8 away on each axis and still
    // hits, while {8, 22} and {22, 36} are 12 away on one axis and miss.
    const struct {
        gool::point at;
        int cursor;
    } rows[] = {{{22, 22}, hand}, {{12, 32}, hand}, {{8, 22}, arrow}, {{22, 36}, arrow}};
    for (const auto& row : rows) {
        page.mouse(mouse_code::move, row.at);
        EXPECT_EQ(page.view->cursor()->kind, row.cursor) << row.at.x << "," << row.at.y;
    }
}

}  // namespace
}  // namespace html
