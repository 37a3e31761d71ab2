#include "css/css_script.h"
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "style/length.h"
#include "style/style_bag.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using tool::value;

struct messages final : html::debug_output {
    messages() { html::set_thread_debug_output(this); }
    ~messages() { html::set_thread_debug_output(nullptr); }
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        all += tool::utf8::from_wchars(text).view();
    }
    std::string all;
};

// A 600 by 400 window, where a px is two pixels wide.
class window final : public tool::eval::environment {
    bool get_name(const tool::ustring& name, value& out) override {
        if (name == u"width") out = 600;
        if (name == u"screen") out = true;
        return out.is_defined();
    }
    bool get_variable(const tool::ustring& name, value& out) override {
        if (name == u"gap") out = value::make_length(int(html::length_unit::px), 5);
        return out.is_defined();
    }
    bool call(const tool::ustring& name, tool::slice<value> arguments, value& out) override {
        if (name == u"$text") return out = arguments[0].get_chars() == u"a2b", true;
        if (name != u"sum") return false;
        double sum = 0;
        for (const value& v : arguments) sum += v.get_double();
        return out = sum, true;
    }
    bool to_pixels(const value& v, double& out) override {
        bool is_physical = v.units() == uint32_t(html::length_unit::ppx);
        out = v.length_thousandths() / (is_physical ? 1000.0 : 500.0);
        return true;
    }
};

constexpr double nothing = -12345;

double number_of(const value& v) {
    if (v.is(value::kind::length)) return v.length_thousandths() / 1000.0;
    return v.is(value::kind::boolean) ? v.get_bool() : v.get_double(nothing);
}

TEST(Conditions, AreExpressions) {
    html::style_bag constants;
    constants.define_constant("narrow", 600, "");
    const struct {
        const char16_t* text;
        double expected;
    } rows[] = {
        {u"width < 600", false},
        {u"width <= @narrow and screen", true},
        {u"print, screen", true},
        {u"print && screen || !print", true},
        {u"10 / 2 * 5", 25},
        {u"2 ^ 3 ^ 2", 512},
        {u"-2 ^ 2", 4},
        {u"7 % 4 + .5", 3.5},
        {u"(1 + 2) * 3 /* ; */ // )", 9},
        {u"screen ? 1 # 2", 1},
        {u"print ? 1 # screen ? 2 # 3", 2},
        {u"6 | 1 & 3", 7},
        {u"\"abc\" like \"a*\"", true},
        {u"\"abc\".length", 3},
        {u"'a'", 97},
        {u"1500ms", 1.5},
        {u"var(--gap) * 2 + 1px", 11},
        {u"calc(100px - (2 * 10px)) + 0in", 160},
        {u"max(1, width, 3)", 600},
        {u"var(none, 7)", 7},
        {u"sum(1, 2, sum(3))", 6},
        {u"(x = 4, x * x)", 16},
        {u"(total = 0, 1..4 -> @(i) total = total + i, total)", 10},
        {u"$text(a<1 + 1>b)", true},
        {u"unknown()", nothing},
    };
    for (const auto& row : rows) {
        messages heard;
        auto program = html::compile_condition(row.text, &constants, "s", 1);
        std::string name(tool::utf8::from_wchars(row.text).view());
        ASSERT_TRUE(program) << name << ": " << heard.all;
        window environment;
        try {
            EXPECT_DOUBLE_EQ(number_of(tool::eval::run(*program, environment)), row.expected) << name;
        } catch (const tool::eval::error& e) {
            EXPECT_EQ(row.expected, nothing) << name << ": " << e.what();
        }
    }
}

TEST(Conditions, SayWhatMakesNoSense) {
    const struct {
        const char16_t* text;
        const char* heard;
    } rows[] = {
        {u"1 2", "unexpected token '2' at (s(3)\n"},
        {u"(1", "got '<eof>' but required ) at (s(3)\n"},
        {u"\n1 + @nobody", "unknown variable 'nobody' at (s(3)\n"},
        {u"1 ` 2", "unknown character with code 0x60 at (s(3)\n"},
        {u"1 = 2", "is not an l-value at (s(3)\n"},
        {u"", "unexpected token '<eof>' at (s(3)\n"},
    };
    for (const auto& row : rows) {
        messages heard;
        EXPECT_FALSE(html::compile_calc(row.text, nullptr, "s", 3));
        EXPECT_EQ(heard.all, row.heard);
    }
    EXPECT_FALSE(html::compile_condition(u"a /* b, /* c */ d", nullptr, "s", 3));
    std::u16string deep(100'000, u'(');
    EXPECT_FALSE(html::compile_calc(deep, nullptr, "s", 1));
}

TEST(Condition, ComparesTheViewsWidthWithLengths) {
    tests::laid_out_page page(
        "<style>p { margin:0; width:10px; height:10px } @media width > 300px { p { width:20px } }"
        "@media width < 2in { p { width:30px } } @media (min-width: calc(1px + 2px)), screen { p { height:5px } }"
        "</style><p>");
    EXPECT_EQ(page.boxes(u"p"), "0,0 20x5");
    page.view->on_size({250, 100});
    EXPECT_EQ(page.boxes(u"p"), "0,0 10x5");
    page.view->on_size({150, 100});
    EXPECT_EQ(page.boxes(u"p"), "0,0 30x5");
}

TEST(Condition, KnowsTheQueriesOfTheWeb) {
    const struct {
        const char* query;
        bool at_250, at_800;
    } rows[] = {
        {"(min-width: 600px)", false, true},
        {"(max-width: 599.98px)", true, false},
        {"screen and (min-width: 200px) and (max-width: 300px)", true, false},
        {"(min-width: calc(10em + 500px))", false, true},
        {"(width: 250px), (height: 7px)", true, false},
        {"only screen and (max-width: 20em)", true, false},
        {"not print", true, true},
        {"not screen and (min-width: 600px)", true, false},
        {"(hover: none)", false, false},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page(
            tool::format("<style>p { margin:0; height:1px } @media %s { p { height:2px } }</style><p>", row.query).c_str());
        for (auto [width, holds] : {std::pair(250, row.at_250), {800, row.at_800}}) {
            page.view->on_size({width, 100});
            page.view->update();
            EXPECT_EQ(page.find(u"p")->layout().height, 1 + holds) << row.query << " at " << width;
        }
    }
}

// Each of these is asked first by the one inside it.
TEST(Condition, KeepsItsAnswerWhileOthersAreAsked) {
    tests::laid_out_page page("<style>@media all { @media all { @media all { @media all { p { width:10px } } } } }</style><p>");
    html::document& root = *page.view->root();
    EXPECT_FALSE(root.styles().update_conditions(root));
}

}  // namespace
