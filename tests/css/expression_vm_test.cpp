#include "css/expression_vm.h"

#include "css/css_script.h"
#include "foundation/text_convert.h"
#include "style/color_value.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

// An element that is hovered and has a title; an em is 16 pixels wide, a px one.
class element final : public eval::environment {
    bool has_element() const override { return true; }
    bool get_attribute(const ustring& name, value& out) override { return name == u"title" && (out = u"T", true); }
    bool get_state(const ustring& name, value& out) override { return name == u"hover" && (out = true, true); }
    bool to_pixels(const value& v, double& out) override {
        // One em arrives as 1000 thousandths, and 1000 * 0.016 gives 16. The result is written
        // even for units 3, so a caller must heed the returned false and not the number.
        out = v.length_thousandths() * (v.units() == 1 ? 0.016 : 0.001);
        return v.units() != 3;
    }
};

// The value, or what went wrong.
std::string result_of(const char16_t* text, eval::environment&& environment = element()) {
    auto program = html::compile_calc(text, nullptr, "sheet.css", 1);
    if (!program) return "not compiled";
    try {
        value v = eval::run(*program, environment);
        // The returned string copies the characters before the temporary that owns them goes away.
        return v.is_undefined() ? "undefined" : v.to_string_utf8().c_str();
    } catch (const eval::error& e) {
        // The compile call passes 1, yet the rows expect 2 for an error on the first line of the
        // text and 3 after one newline.
        return std::string(e.source.view()) + ":" + std::to_string(e.line) + ": " + e.what();
    }
}

TEST(ExpressionMachine, Calculates) {
    // Mixed units meet in pixels: 1em + 0.5 - 0.1px is 16 + 0.5 - 0.1, so 16.4. Whole numbers stay
    // within 32 bits, so 9 ^ 99 stops at 2147483647 and the lowest number divided by -1 stays as
    // it is.
    const struct {
        const char16_t* text;
        const char* expected;
    } rows[] = {
        {u"1 + \"a\"", "1a"},
        {u"1 + 2.5", "3.5"},
        {u"10px + 5", "15ppx"},
        {u"1em + 0.5 - 0.1px", "16.4ppx"},
        {u"1em > 10px", "true"},
        {u"100px / 8 + 1.5px", "14px"},
        {u"7 / 0", "undefined"},
        {u"7 % 2", "1"},
        {u"2 ^ 10", "1024"},
        {u"9 ^ 99", "2147483647"},
        {u"(0 - 2147483647 - 1) / -1", "-2147483648"},
        {u"(0 - 2147483647 - 1) % -1", "0"},
        {u"2s * 1.5", "3s"},
        {u"1 / 4 * 2", "0.5"},
        {u"clamp(1px, 1em, 10px)", "10px"},
        {u"nobody < 1", "undefined"},
        {u"!\"\" && !0px", "true"},
        {u"limit(5, 8, 6)", "8"},
        {u"min(3, 1.5, 2)", "1.5"},
        {u"int(1em)", "16.0"},
        {u"pixels(50%)", "0"},
        {u"rgb(255, 0, 300)", "#FF00FF"},
        {u"\"abc\".toUpper()", "ABC"},
        {u"\"abcdef\".substr(2, 3)", "cde"},
        {u"\"a\".compare(\"B\")", "-1"},
        {u"\"a\".compare(\"A\", true)", "0"},
        {u"\"a b\".toUrl()", "url(a%20b)"},
        {u"self.title + self:hover", "Ttrue"},
    };
    for (const auto& row : rows) EXPECT_EQ(result_of(row.text), row.expected) << utf8::from_wchars(row.text).c_str();

    auto program = html::compile_calc(u"rgba(0, 0, 0, 0.5)", nullptr, "", 1);
    element e;
    html::color_v color;
    ASSERT_TRUE(color.from_value(eval::run(*program, e)));
    // The half alpha is expected as 128 in the top byte, and black leaves the three bytes below at
    // zero.
    EXPECT_EQ(color.to_color().packed_rgb(), 128u << 24);
}

TEST(ExpressionMachine, SaysWhatWentWrongAndWhere) {
    // The last three rows would recurse without end, count to two billion and double a text 99
    // times. Each has to end in an error of its own.
    const struct {
        const char16_t* text;
        const char* expected;
    } rows[] = {
        {u"1 +\n(true ? null # 1).size", "sheet.css:3: attempt to get/set attribute 'size' on null"},
        {u"null:hover", "sheet.css:2: attempt to get/set state 'hover' on null"},
        {u"self:lost", "sheet.css:2: state flag 'lost' not found"},
        {u"5 -> @(i) i", "sheet.css:2: left side is not enumerable"},
        {u"1..2 -> nobody", "sheet.css:2: is not a function"},
        {u"nothing(1)", "sheet.css:2: function 'nothing' not found"},
        {u"rgb(1, 2)", "sheet.css:2: wrong number of arguments"},
        {u"10% + 1px", "sheet.css:2: bad length unit value"},
        {u"null - null", "sheet.css:2: is not a number"},
        {u"(f = 0, f = @(x) f.run(x), f.run(1))", "sheet.css:2: too many nested calls"},
        {u"1..2000000000 -> @(i) i", "sheet.css:2: runs too long"},
        {u"(s = \"a\", 1..99 -> @(i) (s = s + s))", "sheet.css:2: text is too long"},
    };
    for (const auto& row : rows) EXPECT_EQ(result_of(row.text), row.expected) << utf8::from_wchars(row.text).c_str();
    // It overrides nothing, so the defaults of the environment answer, and self has to count as
    // false.
    class window final : public eval::environment {};
    EXPECT_EQ(result_of(u"self ? 1 # 2", window()), "2");
}

TEST(ExpressionMachine, FunctionsKeepTheirVariables) {
    // A loop ends when its function gives cancel.
    EXPECT_EQ(result_of(u"(n = 0, 1..10 -> @(i) (n = n + i, i == 3 ? cancel), n)"), "6");
    // The inner function still sees what the outer one was called with.
    EXPECT_EQ(result_of(u"(add = @(a) (@(b) a + b), five = add.call(5), five.call(2))"), "7");
    // One that lies in a variable of its own frame is freed all the same; the leak checker would tell.
    EXPECT_EQ(result_of(u"(1..3 -> @(i) (g = @(x) g, 1), 1)"), "1");
}

}  // namespace
