// Outlines out of text, for SVG and for pictures that fill a box.
#include "graphics/path_data.h"
#include "foundation/text_format.h"
#include "platform/application.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string outline_of(const gool::path& p) {
    std::string text;
    for (const gool::path::segment& s : p.segments()) {
        using kind = gool::path::segment_kind;
        // Both tables are indexed by segment_kind, so they follow its order: move, line,
        // quadratic, cubic, close. The second says how many points of a segment count.
        constexpr std::string_view letters = "MLQCZ";
        constexpr int counts[] = {1, 1, 2, 3, 0};
        if (!text.empty()) text += ' ';
        text += letters[size_t(s.kind)];
        for (int i = 0; i < counts[int(s.kind)]; ++i)
            text += tool::format("%s%g,%g", i ? " " : "", s.points[i].x, s.points[i].y).c_str();
        if (s.kind == kind::close) continue;
    }
    return text;
}

TEST(PathData, IsReadAsSvgHasIt) {
    // Further pairs after M are lines, and a pair after Z starts a new figure. S mirrors the last
    // control point: 5,10 about 10,10 gives 15,10. For t, 5,5 about 10,0 gives 15,-5. An arc that
    // ends where it starts is left out. Data that breaks off keeps the segments read up to there,
    // though the result is false.
    const struct {
        const char16_t* data;
        const char* expected;
        bool is_whole = true;
    } rows[] = {
        {u"M 10 10 20 20 30 10", "M10,10 L20,20 L30,10"},
        {u"m10-10l.5.5h1V0z", "M10,-10 L10.5,-9.5 L11.5,-9.5 L11.5,0 Z"},
        {u"M0 0 L10 0 Z 5 5 L6 6  ", "M0,0 L10,0 Z M5,5 L6,6"},
        {u"M0 0C0,5 5,10 10,10S20,5 20,0", "M0,0 C0,5 5,10 10,10 C15,10 20,5 20,0"},
        // Nothing to continue: the curve starts towards its own end.
        {u"M0 0H10S20,5 20,0T30 0", "M0,0 L10,0 C10,0 20,5 20,0 Q20,0 30,0"},
        {u"M0 0Q5 5 10 0t10 0", "M0,0 Q5,5 10,0 Q15,-5 20,0"},
        {u"M5 5A9 9 0 0 1 5 5L6 6", "M5,5 L6,6"},
        {u"M0 0L5 5 L7", "M0,0 L5,5", false},
        {u"10 10", "", false},
        {u"", ""},
    };
    for (const auto& row : rows) {
        tool::handle<gool::path> p = gool::application::instance().create_path();
        EXPECT_EQ(html::svg::parse_path_data(row.data, *p), row.is_whole);
        EXPECT_EQ(outline_of(*p), row.expected);
    }
    // The flags of an arc need no space between them.
    tool::handle<gool::path> arcs[] = {gool::application::instance().create_path(),
                                       gool::application::instance().create_path()};
    // Here 01.5.5 has to be split into the flags 0 and 1 and the numbers .5 and .5; read as
    // ordinary numbers it would begin with 1.5.
    EXPECT_TRUE(html::svg::parse_path_data(u"M0 0a1 1 0 01.5.5", *arcs[0]));
    EXPECT_TRUE(html::svg::parse_path_data(u"M0 0a1 1 0 0 1 .5 .5", *arcs[1]));
    EXPECT_EQ(outline_of(*arcs[0]), outline_of(*arcs[1]));
    EXPECT_EQ(arcs[0]->current_point(), (gool::pointf{.5f, .5f}));
}

TEST(PathData, MeasuresABox) {
    // The box is 100 wide and 50 high, with its corner at 10,20. So 0.5*y is 25 and lands at 35,
    // and 50%X is half the width even for a vertical place: 20 + 50 = 70. A negative place counts
    // from the far edge: 110 - 10 = 100. In the nested sum, 100 - (10 + 5) = 85 lands at 95.
    const struct {
        const char16_t* data;
        const char* expected;
        bool follows_box = true;
    } rows[] = {
        {u"M 0 0 L 100% 100%", "M10,20 L110,70"}, {u"M 0.5*y 50%X E", "M35,70"},
        {u"M -10 0 h 5", "M100,20 L105,20"},      {u"M10 10 (5 + 3) 0", "M20,30 L18,20"},
        {u"M (100% - (10% + 5)) 0", "M95,20"},    {u"M1 1 L 2 2", "M11,21 L12,22", false},
        {u"M 50% 0 L 5", "M60,20", false},
    };
    for (const auto& row : rows) {
        tool::handle<gool::path> p = gool::application::instance().create_path();
        // False has two meanings here: plain numbers that do not depend on the size of the box,
        // which are still read whole, and data that breaks off.
        EXPECT_EQ(gool::parse_path_for_box(row.data, {10, 20, 110, 70}, *p), row.follows_box);
        EXPECT_EQ(outline_of(*p), row.expected);
    }
    // Parentheses beyond any sense end the data instead of the program.
    const std::u16string deep = u"M " + std::u16string(1'000'000, u'(');
    tool::handle<gool::path> p = gool::application::instance().create_path();
    EXPECT_FALSE(gool::parse_path_for_box(deep, {0, 0, 1, 1}, *p));
}

}  // namespace
