/*
 * Checks how colours are read from CSS text and how other colour spaces convert to screen colours.
 * The first test parses each text and writes it back, so one table covers both reading and
 * writing. The second compares conversions with known colours and sends some through hsv and hsl
 * and back.
 */
#include "css/css_parser.h"
#include "foundation/text_convert.h"
#include "style/color_value.h"

#include <gtest/gtest.h>

namespace html {
namespace {

TEST(ColorText, IsRead) {
    // Channels out of range are clamped and hues wrap: 300 becomes FF, and hue 400 counts as 40,
    // giving FFAA00. Names come back in lower case.
    const struct {
        const char *text, *written;  // empty where the text is no colour
    } rows[] = {
        {"#abc", "#AABBCC"},
        {"#AbCd", "#AABBCCDD"},
        {"#abcde", ""},
        {"#ggg", ""},
        {"ReD", "red"},
        {"WindowText", "windowtext"},
        {"rgb(50%,0,300)", "#8000FF"},
        {"rgba(0, 0, 0, 50%)", "#0000007F"},
        {"rgba(0,0,0,0.5)", "#0000007F"},
        {"rgb(1,2)", ""},
        {"hsl(120,100,50)", "#00FF00"},
        {"hsv(400,100,100)", "#FFAA00"},
        {"hsla(120 100% 50% / 50%)", "#00FF007F"},
        {"rgb(1 2 3)", "#010203"},
        {"morph(rgb(255, 0, 0), opacity: 0)", "transparent"},
        {"red blue", ""},
        {"var(--none)", ""},
        {"none", "transparent"},
        {"lightgoldenrodyellow", "lightgoldenrodyellow"},
        {"reddish", ""},
    };
    for (const auto& row : rows)
        EXPECT_EQ(parse_color_text(tool::widen_ascii(row.text)).to_string(), tool::widen_ascii(row.written))
            << row.text;
    EXPECT_TRUE(parse_color_text(u"inherit").is_inherit());
}

TEST(ColorSpaces, LeadToScreenColors) {
    using gool::color;
    EXPECT_EQ(gool::color_from_oklch(0.6279f, 0.2577f, 29.23f, 1), color(255, 0, 0));
    EXPECT_EQ(gool::color_from_lab(54.29f, 80.81f, 69.89f, 0.5f), color(255, 0, 0, 128));
    EXPECT_EQ(gool::color_from_lch(100, 0, 0, 1), color(255, 255, 255));
    for (color c : {color(255, 0, 0), color(12, 200, 99), color(90, 90, 91), color(255, 255, 255)}) {
        color back = gool::hsv(c).to_color(), too = gool::hsl(c).to_color();
        // Rounding on the way there and back may shift a channel, by up to 1 through hsv and 2
        // through hsl.
        for (auto channel : {&color::red, &color::green, &color::blue}) {
            EXPECT_NEAR((back.*channel)(), (c.*channel)(), 1);
            EXPECT_NEAR((too.*channel)(), (c.*channel)(), 2);
        }
    }
    // Halfway between 255 and 0 is 127.5, which is cut to 127.
    EXPECT_EQ(gool::mix(color(255, 255, 255), color(0, 0, 255), 0.5f), color(127, 127, 255));
}

}  // namespace
}  // namespace html
