// Changes of style that take their time; the tests move the view's clock by hand.
#include "style/animation/animation.h"
#include "css/property_registry.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/animated_image.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_record.h"
#include "net/request.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace html {
namespace {

// Notes the names of animation and transition events in order of arrival. The sinking phase is
// skipped, or an event could be noted on its way down and again on its way up. Answering false
// leaves the event unhandled.
class recording_view final : public view {
public:
    bool handle_behavior_event(view&, element&, event_behavior& e) override {
        if (!e.is_sinking() && (e.code() == behavior_code::animation || e.code() == behavior_code::transition))
            events += std::string(tool::utf8::from_wchars(e.name()).view()) + " ";
        return false;
    }
    std::string events;
};

// One element on a page, at time 0.
class moving_page {
public:
    explicit moving_page(const std::string& style, const std::string& body = "<div id=it>text</div>") {
        // The clock is set before anything is loaded, so that animations of the first style start
        // at 0.
        v->set_frame_time(0);
        v->on_size({400, 300});
        std::string page = "<html><style>" + style + "</style><body>" + body;
        v->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "test:page");
        v->update();
        it = v->root()->find_by_id(u"it");
    }
    ~moving_page() { v->close(); }

    // Moves the clock, lets the view catch up, then reads the value in use as text. A change of
    // state or class is often followed by a call with the same time: its update starts the
    // transition there. The result is empty where the property has no value.
    std::string at(int64_t time, css_property_id property) {
        v->set_frame_time(time);
        v->update();
        return std::string(it->used_style(*v).get_property_value(int(property)).to_string_utf8().view());
    }
    void hover(bool on) {
        on ? it->set_state(v.get(), element_state::hover) : it->clear_state(v.get(), element_state::hover);
    }
    tool::handle<gool::bitmap> draw_all() {
        tool::handle<gool::bitmap> picture = new gool::bitmap({400, 300}, false);
        v->render(*v->application().create_graphics_for_image(*picture, gool::color(255, 255, 255)), {});
        return picture;
    }
    uint32_t draw() { return draw_all()->pixels()[0]; }  // answers the first pixel
    // The update comes first, so that notices still waiting are delivered. Reading also empties
    // the record: each call tells only what is new.
    std::string events() {
        v->update();
        return std::exchange(v->events, {});
    }

    tool::handle<recording_view> v = new recording_view;
    tool::handle<element> it;
};

using id = css_property_id;

TEST(Animation, HoverThatIsUndoneRunsBackwardsFromWhereItWas) {
    moving_page page(
        "#it { width: 100px; transition: width 1s linear, color 100ms linear; color: #000 }"
        "#it:hover { width: 300px; color: #FFF }");
    // The way out is 200px in 1000ms, or 0.2px per ms: 100 + 80 = 180px at 400.
    page.hover(true);
    EXPECT_EQ(page.at(0, id::width), "100px");
    EXPECT_EQ(page.at(400, id::width), "180px");
    EXPECT_EQ(page.at(400, id::color), "#FFFFFF");
    page.hover(false);
    // The way back starts from the value reached and keeps the pace: 300ms take 60px from 180px,
    // which leaves 120px at 700. A new transition of a full second would be much slower over these
    // 80px.
    EXPECT_EQ(page.at(400, id::width), "180px");
    EXPECT_EQ(page.at(700, id::width), "120px");
    page.hover(true);
    EXPECT_EQ(page.at(800, id::width), "140px");
    page.hover(false);
    EXPECT_EQ(page.at(950, id::width), "110px");
    EXPECT_EQ(page.at(950, id::color), "#7F7F7F");
    EXPECT_EQ(page.at(1100, id::width), "100px");
    EXPECT_FALSE(page.it->animations());
    // All the turning back and forth counts as one transition, with one start and one end.
    EXPECT_EQ(page.events(), "transitionstart transitionend ");
}

TEST(Animation, FindsTheWayBetweenTwoValues) {
    // Start is the value at time 0, half the one at 500 of 1000ms. Lengths of different kinds meet
    // in pixels: 50% of the 400px wide window is 200, so halfway from 100px is 150. An automatic
    // height counts as the 40px of the child: 20 halfway to 0, 60 halfway to 80px.
    const struct {
        const char *from, *to;
        id property;
        const char *start, *half;
    } rows[] = {
        {"opacity: 0.2", "", id::opacity, "0.2", "0.6"},
        {"width: 100px", "width: 50%", id::width, "100px", "150ppx"},
        {"width: 1fr", "width: 100px", id::width, "1*", "0.5*"},
        {"", "margin-left: 20px", id::margin_left, "0px", "10px"},
        {"height: 0", "height: auto", id::height, "0dip", "20ppx"},
        {"height: auto", "height: 0", id::height, "auto", "20ppx"},
        {"", "height: 80px", id::height, "auto", "60ppx"},
        {"max-height: 10px", "max-height: 30px", id::max_height, "10px", "20px"},
        {"background: transparent", "background: #00F", id::background_color, "transparent", "#0000FF7F"},
        {"border: 1px solid", "border: 3px solid #F00", id::border_top_color, "#000000", "#7F0000"},
        {"transform: none", "transform: translate(100px, 0)", id::transform, "[translate(0ppx,0ppx)]",
         "[translate(50ppx,0ppx)]"},
        {"z-index: 1", "z-index: 5", id::z_index, "1", "5"},
        {"visibility: hidden; opacity: 0", "opacity: 1", id::visibility, "hidden", "hidden"},
        {"letter-spacing: calc(1px + 1px)", "letter-spacing: 4px", id::letter_spacing, "calc(...)", "3ppx"},
    };
    for (const auto& row : rows) {
        std::string names = css_property::name_of_id(int(row.property)).c_str();
        // Opacity always moves along, as the row for visibility changes both. The body has no
        // margin, so that percentages refer to the whole window.
        moving_page page("body { margin: 0 } #it { transition: " + names + " 1s linear, opacity 1s linear }" +
                             "#it.from { " + row.from + " } #it.to { " + row.to + " }",
                         "<div id=it class=from><div style='height: 40px'></div></div>");
        page.it->set_attribute(attr::class_, u"to", page.v.get());
        EXPECT_EQ(page.at(0, row.property), row.start) << row.from << " to " << row.to;
        EXPECT_EQ(page.at(500, row.property), row.half) << row.from << " to " << row.to;
    }
}

TEST(Animation, PausedOnesFollowTheirWindow) {
    moving_page page(
        "body { margin: 0 } @keyframes k { from { width: 50% } to { width: 100px } }"
        "#it { animation: k 10s -5s linear paused }");
    // The delay of -5s puts a 10s animation at its middle, and pausing holds it there: halfway
    // between 200 (50% of 400) and 100.
    EXPECT_EQ(page.at(0, id::width), "150ppx");
    page.v->on_size({300, 300});
    // Time stands still, yet both ends are worked out anew: (150 + 100) / 2 = 125.
    EXPECT_EQ(page.at(0, id::width), "125ppx");
    page.v->on_resolution_changed({192, 192});
    // At twice the resolution 100px take 200 device pixels, while the window still has 300: (150 +
    // 200) / 2 = 175.
    EXPECT_EQ(page.at(0, id::width), "175ppx");
}

TEST(Animation, AllMeansWhateverCanMove) {
    moving_page page("#it { width: 0; height: 0; transition: all 1s linear } #it:hover { width: 100px; height: 10px }");
    page.hover(true);
    // Only the update in this call notices the hover and starts the transition at 0; without it,
    // 500 wouldn't be the middle.
    page.at(0, id::width);
    EXPECT_EQ(page.at(500, id::width), "50px");
    EXPECT_EQ(page.at(500, id::height), "5px");
    // The first names no property, which stands for all of them. The other two contain further
    // words that must not spoil the rest of the declaration.
    for (const char* transition : {"transition-duration: 1s; transition-timing-function: linear",
                                   "transition: width 1s linear allow-discrete", "transition: normal 1s linear"}) {
        moving_page other("#it { width: 0; " + std::string(transition) + " } #it:hover { width: 100px }");
        other.hover(true);
        other.at(0, id::width);
        EXPECT_EQ(other.at(500, id::width), "50px") << transition;
    }
}

TEST(Animation, KeyframesBeginAtTheSizeThatThereIs) {
    moving_page page("body { margin: 0 } @keyframes close { to { height: 0 } } #it.on { animation: close 1s linear }",
                     "<div id=it><div style='height: 40px'></div></div>");
    page.it->set_attribute(attr::class_, u"on", page.v.get());
    // There is no first keyframe, so the animation begins at the measured 40px. A quarter of the
    // way to 0 leaves 30.
    page.at(0, id::height);
    EXPECT_EQ(page.at(250, id::height), "30ppx");
    // Without a fill mode the value is gone as soon as the time is over.
    EXPECT_EQ(page.at(1000, id::height), "");
}

TEST(Animation, InheritedValuesMoveOnce) {
    moving_page page("div, b, i { transition: color 1s linear } #it { color: #000 } #it:hover { color: #FFF }",
                     "<div id=it>text <b>bold <i>slanted</i></b></div>");
    element& below = *page.v->root()->select_first(u"i");
    page.hover(true);
    for (int64_t time : {0, 200, 500, 1000}) {
        const std::string color = page.at(time, id::color);
        // The inner elements have a transition for colour as well. If they started their own
        // whenever the inherited colour moves, they would trail behind; they have to show the
        // outer colour at each moment.
        EXPECT_EQ(below.used_style(*page.v).color, page.it->used_style(*page.v).color) << color;
        EXPECT_FALSE(below.animations());
    }
}

TEST(Animation, LateSheetsMoveNothing) {
    moving_page page("#it { transition: width 1s linear }");
    tool::handle<request> sheet = new request("test:late.css", request::data_type::style);
    const std::string text = "#it { width: 300px }";
    sheet->append_data({reinterpret_cast<const tool::byte*>(text.data()), text.size()});
    // The sheet is filled and marked as successful by hand before the page gets it, in place of a
    // real download.
    sheet->succeeded();
    page.v->root()->data_arrived(*page.v, *sheet);
    // The width changes because a sheet arrived, not because the element did: it is there at once,
    // in spite of the transition.
    EXPECT_EQ(page.at(0, id::width), "300px");
}

TEST(Animation, KeyframesMakeSegments) {
    const std::string frames =
        "@keyframes go { 0% { left: 0 } 50% { left: 100px; opacity: 0.5 } 100% { left: 300px } } ";
    // The three keyframes make two stretches of 500ms with different speeds: 250 is halfway to
    // 100px, so 50px, and 750 is halfway from 100px to 300px, so 200px. Backwards, 250 stands for
    // 750. An empty text means that the animation sets nothing: before its delay is over, after
    // its end, or when its keyframes don't exist.
    const struct {
        const char* style;
        int64_t time;
        const char* left;
    } rows[] = {
        {"go 1s linear", 250, "50px"},
        {"go 1s linear", 500, "100px"},
        {"go 1s linear", 750, "200px"},
        {"go 1s linear", 1000, ""},
        {"go 1s linear 2s", 1999, ""},
        {"go 1s linear 2s", 2250, "50px"},
        {"go 1s linear -1s", 0, ""},
        {"go 1s linear 2", 1250, "50px"},
        {"go 1s linear infinite", 1'000'000'000'250, "50px"},
        {"go 0s infinite", 0, ""},
        {"go 1s linear reverse", 250, "200px"},
        {"go 1s linear alternate", 750, "200px"},
        {"go 1s linear 2 alternate", 1250, "200px"},  // the second time it runs backwards
        {"go 1s linear forwards", 5000, "300px"},
        {"go 1s linear 2s backwards", 0, "0px"},
        {"go 4s linear -1s paused", 9000, "50px"},
        {"go 1s linear infinite alternate-reverse", 250, "200px"},
        {"nowhere 1s", 0, ""},
    };
    for (const auto& row : rows) {
        // A new page for each row, whose clock jumps from 0 straight to the time asked for;
        // results must not depend on the frames between.
        moving_page page(frames + "#it { animation: " + row.style + " }");
        EXPECT_EQ(page.at(row.time, id::left), row.left) << row.style << " at " << row.time;
    }
}

TEST(Animation, KeyframesFollowTheStyle) {
    moving_page page(
        "@keyframes go { from { left: 0 } to { left: 100px } } @keyframes fade { from { opacity: 0 } to { opacity: 1 } "
        "}"
        "#it { animation: go 1s linear } #it.paused { animation-play-state: paused } #it.other { animation: fade 1s "
        "linear }"
        "#it.none { animation: none }");
    // Updates at once, so that the new class takes effect at the present time and not at that of
    // the next frame.
    auto set_class = [&](const char16_t* name) {
        page.it->set_attribute(attr::class_, name, page.v.get());
        page.v->update();
    };
    EXPECT_EQ(page.at(100, id::left), "10px");
    set_class(u"paused");
    EXPECT_EQ(page.at(200, id::left), "10px");
    set_class(u"");
    // The pause doesn't move the start: 300ms after it the value is 30px, as if there had been
    // none, not 20px.
    EXPECT_EQ(page.at(300, id::left), "30px");
    set_class(u"other");
    // The second animation began at 300, when the class changed, so 800 is its middle.
    EXPECT_EQ(page.at(800, id::opacity), "0.498039");  // 127 / 255
    EXPECT_EQ(page.at(800, id::left), "");
    EXPECT_EQ(page.events(), "animationstart animationend animationstart ");

    animation& fading = *page.it->animations();
    EXPECT_EQ(fading.start_time, 300);
    tool::value is_played;
    fom_asset_t* const asset = fading.as_asset();
    // Calls "play" by looking it up among the members that the animation shows as an asset, not
    // through a C++ method. The result is written into is_played.
    for (const tool::asset_member& row : tool::members_of(*asset->isa->get_passport(asset))->rows) {
        if (row.name == "play") row.call(asset, 0, nullptr, reinterpret_cast<fenlow_value*>(&is_played));
    }
    EXPECT_TRUE(is_played.get_bool());
    // Playing starts over at the present time, 800: 100ms later it is a tenth of the way, 25 /
    // 255.
    EXPECT_EQ(page.at(900, id::opacity), "0.098039");
    set_class(u"none");
    EXPECT_EQ(page.at(900, id::opacity), "");
    EXPECT_FALSE(page.it->animations());
}

// Answers what it is told to.
class paced_animation final : public animation {
public:
    explicit paced_animation(int pace) : pace(pace) {}
    // The first answer decides whether the animation runs at all.
    int start(view&, element&, const style&, const style&) override { return pace; }
    int step(view&, element&, int64_t) override { return ++steps, pace; }
    int pace, steps = 0;
};

TEST(Animation, EndsWithAnEventAndStartsOnlyWithAStep) {
    moving_page staying("@keyframes go { to { left: 9px } } #it { animation: go 1s forwards }");
    staying.at(1000, id::left);
    EXPECT_EQ(staying.events(), "animationstart animationend ") << "though its last values stay";

    moving_page page("");
    // An animation that is over at its start is never taken up, so there is an end without a
    // start.
    EXPECT_FALSE(page.v->start_animation(*page.it, new paced_animation(0)));
    EXPECT_EQ(page.events(), "animationend ");

    tool::handle<paced_animation> slow = new paced_animation(100), fast = new paced_animation(3);
    EXPECT_TRUE(page.v->start_animation(*page.it, slow) && page.v->start_animation(*page.it, fast));
    EXPECT_TRUE(page.it->has_state(element_state::animating));
    for (int64_t time = 8; time <= 88; time += 8) page.at(time, id::width);
    // Eleven frames from 8 to 88, one step in each: asking for 3ms doesn't give more steps than
    // there are frames.
    EXPECT_EQ(fast->steps, 11);
    EXPECT_EQ(slow->steps, 0);
    page.at(92, id::width);
    // A step may come a little early. At 88, 12ms short of the 100 asked for, it wasn't taken; at
    // 92, 8ms short, it is.
    EXPECT_EQ(slow->steps, 1);
    // Removing the element ends what still runs on it.
    page.it->remove(true, page.v.get());
    EXPECT_FALSE(page.it->animations());
    EXPECT_EQ(page.events(), "animationstart animationstart animationend ");  // two equal notices are one
}

TEST(Animation, PicturesPlayAtTheirOwnPace) {
    moving_page page(
        ".movie { background-image: url(movie.gif) } .second { background-image-frame: 2 }"
        "#it.hidden { display: none }");
    // Two rounds of 100 + 200 + 50 = 350ms each, so the picture comes to rest at 700.
    tool::handle<gool::animated_image> movie = new gool::animated_image({1, 1}, 2);
    for (int delay : {100, 200, 50}) movie->add_frame({new gool::bitmap({1, 1}, true), {}, delay});
    // Put where the page would keep the loaded picture, so that the style finds it without a file.
    page.v->root()->image_record("movie.gif").record().image = movie;
    auto set_class = [&](const char16_t* names) { page.it->set_attribute(attr::class_, names, page.v.get()); };
    set_class(u"movie");

    // The picture is drawn before the question, because showing it is part of playing it. The
    // frame is asked for by element, the one that shows the picture.
    auto frame_at = [&](int64_t time) {
        page.at(time, id::width);
        page.draw();
        return movie->current_frame_index(page.it.get());
    };
    const struct {
        int64_t time;
        int frame;
    } rows[] = {{0, 0}, {90, 0}, {100, 1}, {290, 1}, {300, 2}, {350, 0}, {450, 1}};
    // Frame 1 is due at 100, frame 2 at 300. At 350 the second round begins with frame 0, and at
    // 450 frame 1 is back.
    for (const auto& row : rows) EXPECT_EQ(frame_at(row.time), row.frame) << row.time;
    page.v->cancel_cancellable_animations();
    // A playing picture isn't among the animations that can be cancelled this way.
    EXPECT_TRUE(page.it->animations());
    frame_at(650);
    EXPECT_EQ(frame_at(700), 2);  // both rounds are over
    EXPECT_FALSE(page.it->animations());
    EXPECT_EQ(frame_at(2000), 2);

    set_class(u"movie second");
    // The style counts frames from 1 and the index from 0, so frame 2 has index 1.
    EXPECT_EQ(frame_at(2100), 1);
    set_class(u"movie hidden");
    frame_at(2200);
    set_class(u"movie second");
    // The chosen frame must still hold after the element was hidden and shown again.
    EXPECT_EQ(frame_at(2300), 1);
}

TEST(Animation, EffectsComposeTwoPictures) {
    moving_page page(
        "body { margin: 0 } #it { height: 20px; background: #F00; transition: blend-atop 1s linear }"
        "#it:hover { background: #00F } #it.green { background: #0F0 }");
    // The red picture has to be on show before the hover, as the effect leads from one picture to
    // another.
    page.at(0, id::width);
    page.hover(true);
    page.at(0, id::width);
    EXPECT_EQ(page.draw(), 0xFFFF0000);
    page.at(250, id::width);
    // A quarter of the way: red falls from 255 to 191 (BF), blue rises to 63 (3F).
    EXPECT_EQ(page.draw(), 0xFFBF003F);
    page.hover(false);
    page.at(250, id::width);
    page.at(350, id::width);
    // Turned back at 250, the effect has gone back 100ms of those 250: 15% of the blue remain, 38
    // or 26 in hexadecimal.
    EXPECT_EQ(page.draw(), 0xFFD80026);
    page.at(510, id::width);
    EXPECT_EQ(page.draw(), 0xFFFF0000);
    EXPECT_FALSE(page.it->animations());

    // Around a change that a script makes, with the effect of the style or at once.
    auto change = [](view& v, element& e) { return e.set_attribute(attr::class_, u"green", &v); };
    EXPECT_TRUE(page.it->start_effect_transition(*page.v, change));
    page.at(510 + 500, id::width);
    // Started at 510, so this is the middle between red and green.
    EXPECT_EQ(page.draw(), 0xFF7F7F00);
    page.at(2000, id::width);
    EXPECT_EQ(page.draw(), 0xFF00FF00);
    page.v->set_animations_enabled(false);
    // With animations off the answer is false, but the change is made all the same: the next
    // picture is red at once.
    EXPECT_FALSE(page.it->start_effect_transition(
        *page.v, [](view& v, element& e) { return e.remove_attribute(attr::class_, &v); }));
    EXPECT_EQ(page.draw(), 0xFFFF0000);
}

TEST(Animation, DamagesAllThatItChanges) {
    moving_page page(
        "@keyframes turn { from { transform: rotate(0deg) } to { transform: rotate(90deg) } }"
        "@keyframes tint { from { color: #F00 } to { color: #00F } }"
        "span { animation: tint 700ms infinite } i { display: inline-block; width: 40px; height: 40px; background: "
        "#FC0;"
        "animation: turn 600ms infinite }"
        "#it { transition: transform 400ms, padding 400ms, box-shadow 400ms; background: #EEE; width: 100px }"
        "#it:hover { transform: translate(100px, 50px) scale(2); padding: 20px; box-shadow: 0 0 20px 10px #00F }",
        "<p>Text in <span>two <b>colours</b></span></p><div id=it>moves</div><i></i> below");
    // Makes sure that there is a layout; pictures of an empty page would agree without proving
    // anything.
    EXPECT_GT(page.v->root()->select_first(u"p")->layout().height, 0);
    tool::handle<gool::bitmap> before = page.draw_all();
    for (int64_t time = 0; time < 2000; time += 96) {
        // The hover changes every fifth frame: on at 0, 960 and 1920, off at 480 and 1440. The
        // transitions take 400ms, so each can finish before the next.
        if (time % 480 == 0) page.hover(time % 960 == 0);
        page.at(time, id::width);
        // Read between update and drawing, while it still tells what the update has marked.
        const gool::rect dirty = page.v->dirty_area();
        tool::handle<gool::bitmap> now = page.draw_all();
        int missed = 0;
        // Each pixel that differs from the previous frame must lie in the marked area, or a window
        // that repaints only that area would keep an old one.
        for (int i = 0; i < 400 * 300; ++i)
            missed += before->pixels()[i] != now->pixels()[i] && !dirty.contains(gool::point{i % 400, i / 400});
        EXPECT_EQ(missed, 0) << "at " << time;
        before = now;
    }
}

// A window of 200px onto 2000px of content, which can thus be scrolled by 1800 at most.
class scroll_page : public moving_page {
public:
    explicit scroll_page(const std::string& style = "")
        : moving_page("#it { width: 200px; height: 200px; overflow: auto;" + style + "}",
                      "<div id=it><div style='height: 2000px'></div></div>") {}
    // How far each of the next frames moves the content.
    std::string steps(int count) {
        std::string all;
        while (count--) {
            int before = get_scroll_position(*it).y;
            // One frame of 16ms. The property asked for doesn't matter here; the call only moves
            // the clock.
            at(v->frame_time() + 16, id::width);
            all += std::to_string(get_scroll_position(*it).y - before) + " ";
        }
        return all;
    }
};

TEST(Scrolling, ComesNearerByAThirdOfTheWay) {
    scroll_page page;
    page.v->scroll_to(*page.it, {0, 300}, true);
    // A third of what is left, rounded down: 300 gives 100, 200 gives 66, 134 gives 44, 90 gives
    // 30.
    EXPECT_EQ(page.steps(4), "100 66 44 30 ");
    page.steps(20);
    // The target has to be met exactly, though a third of the last 2px rounds down to nothing.
    EXPECT_EQ(get_scroll_position(*page.it).y, 300);
    EXPECT_FALSE(page.it->animations());
    // A target beyond the end isn't waited for.
    page.v->scroll_to(*page.it, {0, 5000}, true);
    page.steps(40);
    EXPECT_EQ(get_scroll_position(*page.it).y, 1800);
    EXPECT_FALSE(page.it->animations());
}

TEST(Scrolling, SlowsDownAfterAFling) {
    constexpr int wheel = 1, finger = 2;
    scroll_page page;
    page.it->scroll_by_velocity(*page.v, 0, -150, wheel);
    // Negative speeds move towards the end of the content, with smaller steps from frame to frame.
    EXPECT_EQ(page.steps(3), "31 27 23 ");
    page.it->scroll_by_velocity(*page.v, 0, -1, finger);
    // The speed of a finger is about 1px per ms, so 16 in the first frame. The new fling takes the
    // place of the one still under way, whose steps aren't added.
    EXPECT_EQ(page.steps(3), "16 15 14 ");
    page.it->scroll_by_velocity(*page.v, 0, 100, finger);
    page.steps(1);
    EXPECT_LT(get_scroll_position(*page.it).y, 0);  // beyond the end, and back
    page.steps(200);
    EXPECT_EQ(get_scroll_position(*page.it).y, 0);
    EXPECT_FALSE(page.it->animations());

    scroll_page stiff("overscroll-behavior: none");
    stiff.it->scroll_by_velocity(*stiff.v, 0, 100, finger);
    // Already at the top and not allowed beyond it, the box has nowhere to go, so the animation
    // must end instead of running on without effect.
    EXPECT_EQ(stiff.steps(1), "0 ");
    EXPECT_FALSE(stiff.it->animations());
}

}  // namespace
}  // namespace html
