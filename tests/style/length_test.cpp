/*
 * Checks lengths on their way from text or values to pixels. Both are read into a size_v, a number
 * with a unit and optional bounds, which is then compared, mixed with another one or resolved
 * against a view and an element. Measured units are held in thousandths, so 5000 in px is 5px,
 * while size steps and keywords hold a plain number.
 */
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/system_services.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace html {
namespace {

using tool::value;
using unit = length_unit;

TEST(Length, IsReadFromText) {
    const struct {
        const char* text;
        bare_number kind;
        unit in;
        int64_t thousandths;
    } rows[] = {
        {"", bare_number::pixels, unit::undefined, 0},
        {"*", bare_number::plain, unit::flex, 1000},
        {"3fr", bare_number::plain, unit::flex, 3000},
        {"50%%", bare_number::plain, unit::flex, 500},
        {"12", bare_number::pixels, unit::ppx, 12000},
        {"1.5", bare_number::fraction, unit::percent, 150000},
        {"10qq", bare_number::plain, unit::px, 10000},
        {"10EM", bare_number::plain, unit::em, 10000},
        {"2.5#", bare_number::plain, unit::number, 2000},
        {"2.5", bare_number::plain, unit::number, 2500},
        {"-1.25em", bare_number::plain, unit::em, -1250},
        {"5pct", bare_number::plain, unit::percent, 5000},
        {"larger", bare_number::plain, unit::size_step, 1},
        {"9999999em", bare_number::plain, unit::em, INT32_MAX},
        {"9999999px", bare_number::plain, unit::px, 9'999'999'000},
        {"infinite", bare_number::plain, unit::undefined, 0},
        {"window-caption-height", bare_number::plain, unit::keyword, 25},
    };
    // The kind decides only about bare numbers: 1.5 as a fraction is 150 percent, held as 150000.
    // 50%% is half a flex, the unknown unit qq falls back to px, and # cuts 2.5 to 2. An em too
    // large stops at INT32_MAX, while px goes beyond 32 bits.
    for (const auto& row : rows) {
        size_v length = parse_length(tool::widen_ascii(row.text), row.kind);
        EXPECT_EQ(length.unit(), row.in) << row.text;
        EXPECT_EQ(length.value(), row.thousandths) << row.text;
    }
}

TEST(Length, IsReadFromValues) {
    auto px = [](double n) { return value::make_length(int(unit::px), n); };
    auto percent = [](double n) { return value::make_length(int(unit::percent), n); };
    // Makes an xwing call whose bound is given by name instead of by place. "max" leaves the lower
    // bound empty, and an unknown name makes the whole value no length.
    auto named = [](const char* name, value item) {
        auto* call = new tool::function_value(u"xwing");
        call->add_param(value(2));
        call->add_param(value::make_symbol(name), std::move(item));
        return value::make_function(call);
    };
    const struct {
        value from;
        const char* text;  // null where the value is no length
    } rows[] = {
        {value(12), "12dip"},
        {value(1.5), "2dip"},
        {value(u"center"), "50%"},
        {value(u"10px"), nullptr},
        {value(96, 2), nullptr},  // 96dpi
        {value(12000, 11), "12pt"},
        {value::make_null(value::automatic), "auto"},
        {value::make_null(value::none), ""},
        {value::make_null(value::unset), nullptr},
        {value::make_function(u"clamp", {px(10), percent(50), px(200)}), "clamp(10px,50%,200px)"},
        {value::make_function(u"clamp", {px(10), percent(50)}), nullptr},
        {value::make_function(u"width", {percent(50)}), "width(50%)"},
        {value::make_function(u"width", {px(50)}), nullptr},
        {value::make_function(u"xwing", {value(2), px(10), px(30)}), "clamp(10px,2*,30px)"},
        {named("max", px(30)), "clamp(,2*,30px)"},
        {named("most", px(30)), nullptr},
    };
    for (const auto& row : rows) {
        // The odd start value shows that a refused value leaves the length as it was, still
        // 0.077px. A none is accepted and clears it, but an unset is refused.
        size_v length(unit::px, 77);
        bool is_length = length.set_from_value(row.from, bare_number::dips);
        EXPECT_EQ(is_length, row.text != nullptr) << &row - rows;
        EXPECT_EQ(length.to_string(), tool::widen_ascii(row.text ? row.text : "0.077px")) << &row - rows;
    }
    size_v half;
    // Row 11 is width(50%), so a row put in before it shifts this index.
    half.set_from_value(rows[11].from, bare_number::dips);
    EXPECT_EQ(half.to_value(), rows[11].from);
}

TEST(Length, UnsetEqualsOnlyUnset) {
    EXPECT_NE(size_v(unit::px, 0), size_v());
    EXPECT_EQ(size_v(unit::px, 0), size_v(unit::em, 0));
    size_v a(unit::px, 5000), b = a, c = a;
    // Bounds count in a comparison, and the assignment below takes them along in place of those
    // that c had.
    a.set_bounds({unit::px, 1000}, {}), b.set_bounds({unit::px, 1000}, {}), c.set_bounds({unit::px, 2000}, {});
    EXPECT_EQ(a, b);
    EXPECT_NE(a, c);
    c = b;
    EXPECT_EQ(c.min_bound(), size_v(unit::px, 1000));
}

class ResolvedLength : public testing::Test {
protected:
    ResolvedLength() {
        platform::set_system(&services);
        v = new view;
        // The font test needs this width: 1vw is 8 of the 800 pixels.
        v->on_size({800, 600});
        child = new element(tag::div);
    }
    ~ResolvedLength() override { platform::set_system(nullptr); }

    platform::fixed_services services;
    tool::handle<view> v;
    tool::handle<element> child;
};

TEST_F(ResolvedLength, KeepsWithinItsBounds) {
    // 5 percent of 1000 is 50, which the upper bound cuts to 20. Where the lower bound exceeds the
    // upper one, the lower wins. A percentage with no base given is 0.
    size_v length(unit::percent, 5000);
    length.set_bounds({unit::px, 10000}, {unit::px, 20000});
    EXPECT_EQ(pixels(*v, *child, length, 1000, 1000).get_px_x(), 20);
    length.set_bounds({unit::px, 30000}, {unit::px, 20000});
    EXPECT_EQ(pixels(*v, *child, length, 1000, 1000).get_px_x(), 30);
    EXPECT_EQ(pixels(*v, *child, {unit::percent, 50000}).get_px_x(), 0);
}

TEST_F(ResolvedLength, MeetsAnotherHalfway) {
    size_v ten(unit::px, 10000);
    // Against a percentage the pixels count as 0, so the middle is (0 + 50) / 2 = 25%. An inch is
    // 96 pixels, which gives (10 + 96) / 2 = 53.
    EXPECT_EQ(interpolate(ten, {unit::percent, 50000}, 0.5, *v, *child).to_string(), u"25%");
    EXPECT_EQ(interpolate(ten, {unit::in, 1000}, 0.5, *v, *child).to_string(), u"53ppx");
}

TEST_F(ResolvedLength, OfAFontCountsFromTheParent) {
    // Results are thousandths of a point: 16px is 16 * 72 / 96 = 12pt, and 1vw is 8px or 6pt.
    auto resolved = [&](size_v font, int parent) {
        return resolve_font_size(font, *v, *child, {unit::pt, parent}).value();
    };
    EXPECT_EQ(resolved({unit::size_step, 1}, 13000), 18000);
    EXPECT_EQ(resolved({unit::size_step, -1}, 40000), 36000);
    EXPECT_EQ(resolved({unit::em, 1500}, 10000), 15000);
    EXPECT_EQ(resolved({unit::px, 16000}, 10000), 12000);
    EXPECT_EQ(resolved({unit::vw, 1000}, 10000), 6000);
}

TEST_F(ResolvedLength, WithoutAnElementRoundsAwayFromZero) {
    EXPECT_EQ(to_desktop_pixels({unit::px, 1200}), 2);
    EXPECT_EQ(to_desktop_pixels({unit::px, -1200}), -2);
    EXPECT_EQ(to_desktop_pixels(length_keyword::thick), 3);
    EXPECT_EQ(to_desktop_pixels({unit::percent, 50000}), 0);
    // An em needs a font size, given here as 12pt: 2em is 24pt, or 32 pixels.
    EXPECT_EQ(to_pixels({unit::em, 2000}, {{unit::pt, 12000}}), 32);
}

}  // namespace
}  // namespace html
