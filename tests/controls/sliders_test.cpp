// Sliders and progress bars: their values, and where they show them.
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

using html::mouse_code;
using tests::control_page;
namespace key = html::key;

// Reads the value as text, so that whole numbers and fractions can be told apart: "5" is not
// "5.0". The selector has to match, as the result is dereferenced.
std::string value_of(control_page& page, const char16_t* selector = u"input") {
    tool::value value;
    page.find(selector)->get_value(page.view.get(), value);
    return value.to_string_utf8().c_str();
}

TEST(Sliders, KeepToTheirSteps) {
    // Steps count from zero and not from the minimum: 1.0 is 3.3 steps of 0.3, which gives 3 * 0.3
    // = 0.9. Halfway goes up, as 35 to 40. An empty range gets a maximum 100 above its minimum, so
    // 200 ends at 105. The value 20000001 is odd and above 2^24, where a float of 32 bits would
    // lose it.
    const struct {
        const char* attributes;
        tool::value set;
        const char* value;
    } cases[] = {
        {"min=0 max=100 step=10", 37, "40"},
        {"min=0 max=100 step=10", 35, "40"},
        {"min=0.5 max=1.5 step=0.3", 1.0, "0.9"},
        {"min=0 max=1 step=5", 1, "1"},
        {"min=10 max=0", 7, "7"},
        {"min=10", 500, "100"},
        {"min=5 max=5", 200, "105"},
        {"min=0 max=40000000", 20'000'001, "20000001"},
        {"min=2147483647", 3e9, "2147483747.0"},
    };
    for (const auto& c : cases) {
        control_page page((std::string("<input type=range ") + c.attributes + ">").c_str());
        page.find(u"input")->set_value(page.view.get(), c.set);
        EXPECT_EQ(value_of(page), c.value) << c.attributes;
    }
    // Without a value the slider stands in the middle: (10 + 30) / 2 = 20.
    control_page unset("<input type=range min=10 max=30>");
    EXPECT_EQ(value_of(unset), "20");
}

TEST(Sliders, TellTheirBuddyFromTheBeginning) {
    // The slider's value wins over the 3 that the field has in its own markup. The second pair
    // goes beyond 32 bits with a sign, and must show as plain digits.
    control_page page(
        "<input type=range max=50 value=7 buddy='#n'><input type=number id=n value=3>"
        "<input type=range max=4000000000 value=3000000000 buddy=b><b></b>");
    EXPECT_EQ(value_of(page, u"#n"), "7");
    EXPECT_EQ(page.find(u"b")->get_text_content(), u"3000000000");

    // The two sliders are each other's buddies, so a value that is passed on must not come back
    // without end. The slider below even names itself.
    control_page pair("<input type=range id=a buddy='#b' value=20><input type=range id=b buddy='#a' value=30>");
    pair.find(u"#b")->set_value(pair.view.get(), 40);
    EXPECT_EQ(value_of(pair, u"#a"), "40");
    control_page own("<input type=range buddy=input value=20>");
    EXPECT_EQ(value_of(own), "20");
}

// The track is 100 pixels long, and begins at 10.
TEST(Sliders, FollowMouseAndKeys) {
    const std::string style =
        "<style>input{padding:0!important;margin:10px;width:100px;height:20px}button{width:10px;height:10px}</style>";
    // The range is 100 wide on a track of 100 pixels, so a pixel is one unit and the value is x -
    // 20: at 10 it is -10, at 60 it is 40.
    control_page page((style + "<input type=range min=-10 max=90 value=20 buddy='#b'><b id=b></b>").c_str());
    EXPECT_EQ(page.find(u"#b")->get_text_content(), u"20");
    page.mouse(mouse_code::down, {10, 20}, 1);
    EXPECT_EQ(value_of(page), "-10");
    // The pointer is far below the slider here. While the button is down, only its x counts.
    page.mouse(mouse_code::move, {60, 200}, 1);
    EXPECT_EQ(value_of(page), "40");
    page.mouse(mouse_code::up, {60, 200}, 1);
    page.mouse(mouse_code::move, {90, 20});
    EXPECT_EQ(value_of(page), "40") << "the button is up";
    EXPECT_EQ(page.notices_heard(), "change0 change0 click0");
    EXPECT_EQ(page.find(u"#b")->get_text_content(), u"40");

    // A question opens, and the button is released there.
    page.mouse(mouse_code::down, {50, 20}, 1);
    // Disabling the view ends the drag, though no release is ever sent. The value stays at 50 - 20
    // = 30, where a move to 90 would have made it 70.
    page.view->set_enabled(false);
    page.view->set_enabled(true);
    page.mouse(mouse_code::move, {90, 20});
    EXPECT_EQ(value_of(page), "30") << "it follows no more";
    // The keys below start from 40, and each row goes on from the value of the one before it.
    page.find(u"input")->set_value(page.view.get(), 40);

    const struct {
        int key;
        const char* value;
    } keys[] = {{key::right, "41"},   {key::left, "40"},  {key::up, "40"},
                {key::page_up, "23"}, {key::home, "-10"}, {key::end, "90"}};
    for (const auto& k : keys) {
        page.key(k.key);
        EXPECT_EQ(value_of(page), k.value) << k.key;
    }
    page.key(key::left, 0x40);
    EXPECT_EQ(value_of(page), "90") << "Ctrl and an arrow is something else";

    // What moves nothing is no change.
    page.key(key::home);
    // Drops the notice of the move from 90 to -10, so that the next check hears only what follows.
    page.notices_heard();
    page.key(key::home);
    // The start of the track stands for -10, which the slider already has, so the press brings no
    // change and the release just a click.
    page.mouse(mouse_code::down, {10, 20}, 1);
    page.mouse(mouse_code::up, {10, 20}, 1);
    EXPECT_EQ(page.notices_heard(), "click0");

    control_page upright((style + "<input type=vslider value=50>").c_str());
    upright.view->set_focus(upright.find(u"input"));
    upright.key(key::up);
    EXPECT_EQ(value_of(upright), "51");
    // In an upright slider the top is the maximum, so "home" leads to 100 and not to the minimum
    // as in a level one.
    upright.key(key::home);
    EXPECT_EQ(value_of(upright), "100");
}

TEST(Sliders, PutTheirKnobsWhereTheValueIs) {
    const std::string style =
        "<style>input > button{left:var(slider-position)!important;width:10px!important}"
        "button{margin:9px!important}</style>";  // what is said of all buttons doesn't reach them
    control_page page((style + "<input type=range value=25 style='width:200px;padding:0'>").c_str());
    // The boxes begin with the left edge. A quarter of 200 pixels is 50; the comma is compared
    // too, so that a longer number doesn't pass.
    EXPECT_EQ(page.boxes(u"button").substr(0, 3), "50,");
    page.find(u"input")->set_value(page.view.get(), 50);
    EXPECT_EQ(page.boxes(u"button").substr(0, 4), "100,");
    // The value is still 50, but the track is wider: the knob has to move to 150 by the new layout
    // alone.
    page.find(u"input")->set_attribute(html::attr::style, u"width:300px;padding:0", page.view.get());
    EXPECT_EQ(page.boxes(u"button").substr(0, 4), "150,");
}

TEST(ProgressBars, ShowHowFarItIs) {
    // Without a value the bar is busy and reads as 0. The maximum is 1 unless it is given, so 7 is
    // cut to 1.0.
    const struct {
        const char *attributes, *value;
        bool busy;
    } cases[] = {{"", "0.0", true}, {"max=10 value=5", "5.0", false}, {"value=7", "1.0", false}};
    for (const auto& c : cases) {
        control_page page((std::string("<progress ") + c.attributes + "></progress>").c_str());
        EXPECT_EQ(value_of(page, u"progress"), c.value) << c.attributes;
        EXPECT_EQ(page.find(u"progress")->has_state(html::element_state::busy), c.busy) << c.attributes;
    }
}

}  // namespace
