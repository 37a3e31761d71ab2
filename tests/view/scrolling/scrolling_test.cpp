// How far bars, wheel, keys and fingers move what is longer than its room, and how fast.
#include "tests/graphics/canvas.h"
#include "tests/view/input/input_page.h"
#include "view/input/gestures.h"
#include "view/input/key_codes.h"
#include "view/input/timers.h"
#include "view/script_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// A box in which 1,000 pixels are seen through a window of 200, at a time that stands.
class scrolled_page : public tests::input_page {
public:
    explicit scrolled_page(const std::string& style = "", const std::string& content = "")
        : input_page("<div id=box style='width:100px;height:200px;overflow:auto;" + style + "'>" +
                     (content.empty() ? "<p id=long style='height:1000px;margin:0'></p>" : content) + "</div>") {
        view->set_frame_time(0);
    }
    int at(const char16_t* selector = u"#box") { return get_scroll_position(*find(selector)).y; }
    void pass(int ms, int step = 16) {
        for (const int64_t end = view->frame_time() + ms; view->frame_time() < end;) {
            view->set_frame_time(std::min(end, view->frame_time() + step));
            view->update();
        }
    }
    int rest() { return pass(2000), at(); }
    void wheel(int y, gool::point where = {10, 10}) {
        mouse(mouse_code::move, where);
        mouse(mouse_code::wheel, where, uint16_t(y));
    }
};

TEST(Scrolling, GoesAsFarAsTheWheelAndTheKeysSay) {
    constexpr int notch = 120;
    scrolled_page page;
    page.wheel(-notch);
    EXPECT_EQ(page.rest(), 36) << "18% of the room";
    page.wheel(-notch), page.wheel(-notch), page.wheel(notch);
    EXPECT_EQ(page.rest(), 72);
    const struct {
        int key, times, expected;
    } rows[] = {
        {key::home, 1, 0}, {key::page_down, 3, 600}, {key::up, 2, 560}, {key::end, 1, 800}, {key::page_up, 1, 600}};
    page.view->set_focus(page.find(u"#box"));
    for (const auto& row : rows) {
        for (int i = 0; i < row.times; ++i) EXPECT_TRUE(page.key(row.key));
        EXPECT_EQ(page.rest(), row.expected) << row.key;
    }

    scrolled_page own("overflow: auto scroll-manner(wheel-step: 50px, step: 30px, animation: false)");
    own.wheel(-notch);
    EXPECT_EQ(own.at(), 50);
}

TEST(Scrolling, LeavesTheirKeysToFieldsAndLists) {
    const struct {
        std::string field;
        const char* keys;  // that scroll: down, end, page down
    } rows[] = {{"<input value=a>", "--p"},
                {"<input type=password>", "--p"},
                {"<htmlarea>a</htmlarea>", "---"},
                {"<input type=date>", "--p"},
                {"<select><option>a</select>", "---"},
                {"<select size=3><option>a</select>", "---"},
                {"<input value=a readonly>", "d-p"},
                {"<button>a</button>", "dep"}};
    for (const auto& row : rows) {
        scrolled_page page("", "<div id=field>" + row.field + "</div><p style='height:1000px'></p>");
        page.view->set_focus(page.find(u"#field > *"));
        page.rest();
        std::string scrolled;
        for (const auto& [key, sign] : {std::pair(key::down, 'd'), {key::end, 'e'}, {key::page_down, 'p'}}) {
            page.key(key);
            scrolled += page.rest() > 0 ? sign : '-';
            page.view->scroll_to(*page.find(u"#box"), {}, false);
        }
        EXPECT_EQ(scrolled, row.keys) << row.field;
    }
}

TEST(Scrolling, ReachesTheEndOfLongWords) {
    const std::string word = "<b id=word>Donaudampfschifffahrtsgesellschaft</b>";
    for (const std::string& content :
         {"<p style='width:50px'>" + word + "</p>", "<p dir=rtl style='width:50px;margin-left:500px'>" + word + "</p>",
          "<p style='float:left;width:50px;padding:5px'>" + word + "</p>",
          "<div style='display:grid;grid-template-columns:50px'><p>" + word + "</p></div>",
          "<div style='display:flex'><p style='width:50px'>a " + word + " b</p></div>"}) {
        scrolled_page page("", content);
        const int end = page.find(u"#word")->get_border_box(*page.view, origin::view).right;
        EXPECT_NEAR(get_scroll_info(*page.view, *page.find(u"#box")).content.right, end, 6) << content;
    }
    scrolled_page page("", "<p style='width:50px;overflow-wrap:anywhere'>" + word + "</p>");
    EXPECT_EQ(get_scroll_info(*page.view, *page.find(u"#box")).content.right, 100);
}

// What hangs out of a box, or is positioned, can be scrolled to like everything else; what is cut off, stays in sight
// or has begun before the beginning can't.
TEST(Scrolling, ReachesWhatHangsOutOfItsContent) {
    const std::string high = "<div id=high style='width:10px;height:300px'></div>";
    const struct {
        std::string content;
        const char* size;
    } rows[] = {
        {"<div style='height:20px'>" + high + "</div>", "300"},
        {"<span style='display:inline-block;height:20px;vertical-align:top'>" + high + "</span>", "300"},
        {"<div style='display:flex;height:50px'><div>" + high + "</div><div>b</div></div>", "300"},
        {"<div style='height:20px;overflow:hidden'>" + high + "</div>", "200"},
        {"<p>a</p><div style='position:absolute;left:0;top:290px;width:10px;height:10px'></div>", "300"},
        {"<p style='position:relative;margin:0'>a<i "
         "style='position:absolute;top:290px;height:10px;width:10px'></i></p>",
         "300"},
        {"<div style='position:absolute;top:-500px;width:10px;height:10px'></div>", "200"},
        {"<div style='position:fixed;top:500px;width:10px;height:10px'></div>", "200"},
        {"<div style='position:relative;top:290px;width:10px;height:10px'></div>", "300"},
        // A text in columns is as high as these.
        {"<div style='columns:2'><div style='height:150px'></div><div style='height:150px'></div>"
         "<div style='height:0'><div style='height:9px'></div></div></div>",
         "200"},
    };
    for (const auto& row : rows) {
        scrolled_page page("", row.content);
        const auto size = [&] {
            return std::to_string(get_scroll_info(*page.view, *page.find(u"#box")).content.bottom);
        };
        EXPECT_EQ(size(), row.size) << row.content;
        page.wheel(-1200);
        EXPECT_EQ(std::to_string(page.rest() + 200), row.size) << row.content;
        element* changed = page.find(u"#high");
        if (!changed) continue;
        // It grows and goes again; where the list has been scrolled to still exists until then.
        changed->set_attribute(attr::style, u"width:10px;height:400px", page.view.get());
        page.view->update();
        EXPECT_EQ(size(), row.size == std::string("200") ? "200" : "400") << row.content;
        changed->remove(true, page.view.get());
        page.view->update();
        EXPECT_EQ(size(), "200") << row.content;
        EXPECT_EQ(page.at(), 0) << row.content;
    }
    scrolled_page in_text("", "<p style='width:50px'>a <img style='width:900px;height:9px'></p>");
    EXPECT_EQ(get_scroll_info(*in_text.view, *in_text.find(u"#box")).content.right, 900);
}

TEST(Scrolling, HasTheSamePaceOnEveryScreen) {
    std::vector<int> places;
    for (int per_second : {30, 60, 120}) {
        scrolled_page page;
        page.wheel(-120);
        page.pass(100, 1000 / per_second);
        places.push_back(page.at());
        EXPECT_GT(page.at(), 20);
        page.pass(300, 1000 / per_second);
        EXPECT_EQ(page.at(), 36);
        EXPECT_FALSE(page.find(u"#box")->animations());
    }
    EXPECT_NEAR(places[0], places[1], 1);
    EXPECT_NEAR(places[1], places[2], 1);
}

TEST(Scrolling, LeavesTheWheelToWhoeverCanStillGo) {
    scrolled_page page("",
                       "<div id=inner style='height:100px;overflow:auto'><p style='height:150px;margin:0'></p></div>"
                       "<p style='height:900px'>");
    page.view->scroll_to(*page.find(u"#inner"), {0, 50}, false);
    page.wheel(-120);
    EXPECT_EQ(page.rest(), 36);
    // Keys find what scrolls around the focus, however deep that is.
    page.find(u"#inner")->set_attribute(attr::tabindex, u"0", page.view.get());
    page.view->set_focus(page.find(u"#inner"));
    EXPECT_TRUE(page.key(key::home));
    page.rest();
    EXPECT_EQ(page.at(u"#inner"), 0);
}

TEST(Scrollbar, IsPressedAndDragged) {
    scrolled_page page;
    constexpr unsigned main = 1;
    const gool::rect bar = page.find(u"#box")->layout().scroll->vertical->box();
    const int x = bar.left + 2;
    auto place_of = [&](scrollbar::part p) {
        const gool::rect box = page.find(u"#box")->layout().scroll->vertical->part_box(p);
        return gool::point{x, (box.top + box.bottom) / 2};
    };
    page.click(place_of(scrollbar::next));
    EXPECT_EQ(page.rest(), 20);
    page.click(place_of(scrollbar::next_page));
    EXPECT_EQ(page.rest(), 220);
    const gool::point slider = place_of(scrollbar::slider);
    page.mouse(mouse_code::down, slider, main);
    page.mouse(mouse_code::move, {300, 290}, main);
    EXPECT_EQ(page.at(), 800) << "at once, and outside of the bar, too";
    page.mouse(mouse_code::up, {300, 290}, main);

    // A held arrow goes on, but not while the mouse is off it.
    const gool::point arrow = place_of(scrollbar::prev);
    page.mouse(mouse_code::down, arrow, main);
    page.view->on_timer(input_timer::first_tick);
    page.view->on_timer(input_timer::next_tick);
    EXPECT_EQ(page.rest(), 740);
    page.mouse(mouse_code::move, {50, 50}, main);
    page.view->on_timer(input_timer::next_tick);
    EXPECT_EQ(page.rest(), 740);
    page.mouse(mouse_code::up, arrow, main);
    page.view->on_timer(input_timer::next_tick);
    EXPECT_EQ(page.rest(), 740);
}

TEST(Scrollbar, LeavesWhatIsDraggedAcrossItToThePage) {
    scrolled_page page;
    const gool::rect bar = page.find(u"#box")->layout().scroll->vertical->box();
    const gool::point on_bar{bar.left + 2, 100};
    for (const gool::point from : {gool::point{10, 10}, on_bar}) {
        page.mouse(mouse_code::down, from, 1);
        EXPECT_EQ(page.mouse(mouse_code::move, on_bar, 1), from == on_bar);
        EXPECT_EQ(page.mouse(mouse_code::up, on_bar, 1), from == on_bar);
    }
}

TEST(Scrolling, ShowsTheFocusWithTheLeastMoves) {
    tests::input_page page(
        "<p style='height:900px;margin:0'></p><div id=box style='height:100px;overflow:auto'>"
        "<p style='height:500px;margin:0'></p><p id=field tabindex=0 style='height:20px;margin:0'>x</p></div>");
    page.view->set_frame_time(0);
    page.view->set_focus(page.find(u"#field"), focus_cause::next_key);
    for (int time = 0; time < 2000; time += 16) page.view->set_frame_time(time), page.view->update();
    EXPECT_EQ(get_scroll_position(*page.find(u"#box")).y, 420);
    EXPECT_EQ(get_scroll_position(*page.view->root()).y, 700);
}

// What is brought into view lies neither below the borders nor below the bars.
TEST(Scrolling, ShowsThingsBesideBarsAndBorders) {
    tests::input_page page(
        "<div id=box dir=rtl style='box-sizing:border-box;border:5px solid;width:100px;height:100px;overflow:scroll'>"
        "<p style='position:relative;width:300px;height:300px;margin:0'>"
        "<b style='position:absolute;left:0;top:0;width:9px;height:9px'></b>"
        "<i style='position:absolute;right:0;bottom:0;width:9px;height:9px'></i></p></div>");
    element &box = *page.find(u"#box"), &first = *page.find(u"b"), &last = *page.find(u"i");
    const gool::rect bar = box.layout().scroll->vertical->box().translated(box.position_in_view(*page.view));
    for (int i = 0; i < 2; ++i) {
        bring_into_view(*page.view, last, false, false);
        bring_into_view(*page.view, first, false, false);
        EXPECT_EQ(first.get_border_box(*page.view, origin::view).left, bar.right);
        EXPECT_EQ(first.get_border_box(*page.view, origin::view).top, bar.top);
    }
}

TEST(Scrolling, ShowsThingsBesideHeadsThatStay) {
    std::string rows;
    for (int i = 0; i < 30; ++i) rows += "<tr><td>";
    tests::input_page page(
        "<style>th, td { height: 20px; padding: 0 }</style><div id=box style='height:100px;overflow:auto'>"
        "<table cellspacing=0><thead style='position:sticky;top:0'><tr><th></thead><tbody>" +
        rows + "</tbody><tfoot style='position:sticky;bottom:0'><tr><th></tfoot></table></div>");
    element& body = *page.find(u"tbody");
    auto place_of = [&](int row) {
        bring_into_view(*page.view, *body.element_at(row), false, false);
        return body.element_at(row)->get_border_box(*page.view, origin::view).top -
               page.find(u"#box")->get_border_box(*page.view, origin::view).top;
    };
    EXPECT_EQ(place_of(20), 60) << "above the foot";
    EXPECT_EQ(place_of(10), 20) << "below the head";
}

TEST(Scrolling, FollowsTheFingersBeyondTheEndAndComesBack) {
    scrolled_page page("height:400px");
    page.mouse(mouse_code::move, {10, 10});
    auto take = [&](gesture_sample s) { return page.view->gestures().take(s, gesture_input::from_window); };
    EXPECT_TRUE(take({.code = gesture_code::start}));
    for (int i = 0; i < 10; ++i) take({.code = gesture_code::pan, .pan = {0, 10}});
    EXPECT_EQ(page.at(), -25);
    take({.code = gesture_code::end});
    EXPECT_EQ(page.rest(), 0);
    EXPECT_FALSE(page.find(u"#box")->animations());
}

TEST(Scrollbar, HasRoomBesideTheContentThatABoxFits) {
    tests::input_page page("<b style='float:left;overflow:scroll'>a b c</b><b style='float:left'>a b c</b>");
    page.view->update();
    const element &box = *page.find(u"b"), &plain = *page.find(u"b + b");
    EXPECT_EQ(box.layout().width - box.layout().scrollbar_room().right, plain.layout().width);
    EXPECT_GT(box.layout().scrollbar_room().right, 0);
}

TEST(Scrollbar, FollowsTheThemeOfItsPage) {
    tests::laid_out_page page("<div style='width: 17px; height: 100px; overflow-y: scroll'>", {100, 100});
    auto color = [&] {
        page.view->update();
        const tests::canvas canvas({100, 100});
        page.view->render(*canvas.graphics, {});
        return canvas.at(16, 50);
    };
    const uint32_t light = color();
    page.view->root()->set_attribute(attr::theme, u"dark", page.view.get());
    EXPECT_NE(color(), light);
}

TEST(Scrollbar, MayBelongToAControlElsewhere) {
    scrolled_page page;
    element& box = *page.find(u"#box");
    tool::handle<scrollbar> other = new scrollbar(true, false);
    set_external_scrollbar(*page.view, box, true, other);
    page.view->update();
    EXPECT_FALSE(box.layout().scroll->vertical);
    page.wheel(-120);
    EXPECT_EQ(page.rest(), 36);
    EXPECT_EQ(other->position(), 36);
    EXPECT_TRUE(other->can_scroll());
}

// The body of a table that scrolls sideways has it where the table ends, not where its cells do.
TEST(Scrollbar, StaysInSightInAWideTable) {
    tests::input_page page(
        "<table style='width:100px;height:100px;overflow-x:auto'><tbody id=box style='height:60px;overflow-y:scroll'>"
        "<tr><td style='min-width:300px;height:400px'>x</table>");
    page.view->set_frame_time(0);
    element& body = *page.find(u"#box");
    for (const int moved : {0, 60}) {
        set_scroll_position(*page.view, *body.parent(), {moved, 0}, false);
        const gool::rect bar = body.layout().scroll->vertical->box().translated(body.position_in_view(*page.view));
        EXPECT_EQ(bar.right, 100);
        page.click({bar.right - 2, bar.bottom - 2});
        for (int i = 0; i < 100; ++i) page.view->set_frame_time(page.view->frame_time() + 16), page.view->update();
        EXPECT_EQ(get_scroll_position(body).y, moved ? 12 : 6);
    }
}

TEST(OverlayBar, UnfoldsUnderTheMouseAndFoldsAgain) {
    scrolled_page page("overflow:scroll-indicator");
    const tool::handle<scrollbar> bar = page.find(u"#box")->layout().scroll->vertical;
    auto unfolded_after = [&](int ms) {
        page.view->set_frame_time(page.view->frame_time() + ms);
        page.view->on_timer(input_timer::overlay_bars);
        return bar->unfolded;
    };
    page.mouse(mouse_code::move, {10, 10});
    const gool::point on_bar{bar->box().right - 2, 100};
    page.mouse(mouse_code::move, on_bar);
    EXPECT_EQ(unfolded_after(99), 0);
    EXPECT_EQ(unfolded_after(1), 1);
    EXPECT_EQ(unfolded_after(7 * 16), 8);
    EXPECT_EQ(unfolded_after(16), 9);
    page.mouse(mouse_code::move, {10, 10});
    EXPECT_EQ(unfolded_after(999), 9);
    EXPECT_EQ(unfolded_after(1 + 8 * 16), 0);
}

TEST(ScriptAnimator, TellsTheProgress) {
    scrolled_page page;
    std::string progress;
    tool::handle<script_animator> a = new script_animator([&](view&, element&, double now) {
        progress += tool::format("%.2f ", now).c_str();
        return true;
    });
    a->duration_ms = 64;
    page.view->start_animation(*page.find(u"#box"), a);
    page.pass(200);
    EXPECT_EQ(progress, "0.00 0.25 0.50 0.75 1.00 ");
}

}  // namespace
}  // namespace html
