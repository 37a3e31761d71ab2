/*
 * Style declarations are read from text and written out again in a short notation, so that each
 * row of a table can compare an input with the shape of what came of it. read() parses a
 * declaration list into three collections, and describe() turns each value into text, calling
 * itself for the items of lists and the parameters of calls. One more input nests 100,000 calls
 * and must yield nothing.
 */
#include "css/css_parser.h"
#include "css/css_script.h"
#include "dom/vocabulary.h"
#include "foundation/text_convert.h"

#include <gtest/gtest.h>

namespace {

using tool::value;

// Lists with their separators: (a b), (a, b), (a/b); calls as f{a | name=b}; plain strings in quotes.
std::string describe(const value& v) {
    if (v.is_undefined()) return "-";
    if (v.is(value::kind::array)) {
        // Units other than comma and slash count as a space. Lists nest, so that a b, c is a comma
        // list of two space lists and comes out as ((a b), (c)).
        std::string separator = v.units() == value::comma_list ? ", " : v.units() == value::slash_list ? "/" : " ";
        std::string text;
        for (const value& item : v.style_items()) text += (text.empty() ? "" : separator) + describe(item);
        return "(" + text + ")";
    }
    // Asked before the object test below, so that calls show their name and parameters, and
    // "program" is left for other objects such as those of calc().
    if (const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr) {
        std::string text;
        for (const auto& parameter : call->params) {
            text += text.empty() ? "" : " | ";
            if (parameter.key.is_defined()) text += describe(parameter.key) + "=";
            text += describe(parameter.value);
        }
        return std::string(tool::utf8::from_wchars(call->name).view()) + "{" + text + "}";
    }
    if (v.is(value::kind::object)) return "program";
    std::string text(v.to_string_utf8().view());
    // Quotes are for strings with plain units, which tells 'a' from the bare word foo in the rows
    // below.
    return v.is_string() && v.units() == value::plain ? "'" + text + "'" : text;
}

std::string read(const char16_t* declaration) {
    html::style_prop_list list;
    html::parse_style_declarations(list, nullptr, "http://h/", declaration);
    std::string text;
    // The three collections follow one another without a separator, whatever the order in the
    // source. Where no declaration can be read, the text stays empty.
    for (const html::declaration& d : list.declarations) text += describe(d.value);
    for (const auto& item : list.variables.items()) text += describe(item.value);
    for (const auto& item : list.custom_properties.items())
        text += std::string(html::attr::name_of_id(item.name).view()) + "=" + describe(item.value);
    return text;
}

TEST(CssValues, AreReadByTheirTokens) {
    const struct {
        const char16_t* text;
        const char* expected;
    } rows[] = {
        {u"x: foo", "foo"},
        {u"x: 10px -.5em 3 1.5 1e3", "(10px -0.5em 3 1.5 1000.0)"},
        {u"x: 250ms 2s", "(250ms 2s)"},
        {u"x: 'a' \"\\1F600\" \\41", "('a' '\U0001F600' A)"},
        {u"x: url( a.png ) url('b c') path(M0 0(1))", "(url(http://h/a.png) url(http://h/b c) path(M0 0(1)))"},
        {u"x: url(data:image/png;base64,A=)", "url(data:image/png;base64,A=)"},
        {u"x: calc(100% - (1px * 2))", "program"},
        {u"x: currentColor", "currentcolor{}"},
        {u"x: [first second] third", "(first second third)"},
        // Commas and slashes make groups; among commas a slash stays where it is.
        {u"x: a b, c", "((a b), (c))"},
        {u"x: 1px 2px / 3px", "((1px 2px)/(3px))"},
        {u"x: 12px/1.5 Arial, serif", "((12px / 1.5 Arial), (serif))"},
        {u"x: f(a b / c, n: 5, g(d)) h", "(f{((a b)/c) | n=5 | g{d}} h)"},
        {u"x: rgba(0,0,0,.5)", "rgba{0 | 0 | 0 | 0.5}"},
        // What makes no sense takes nobody else with it.
        {u"x: #12; x: ; x: a = b; x: f(; x: a)", ""},
        {u"--v: 13, 110, 253", "((13), (110), (253))"},
        {u"--v: a 45deg", "(a 45deg)"},
        {u"--v: calc(var(--x) * .5)", "program"},
        {u"--v:;", "()"},
        {u"-my-name: a b; attr(Other): 1", "-my-name=(a b)Other=1"},
    };
    for (const auto& row : rows) EXPECT_EQ(read(row.text), row.expected) << tool::utf8::from_wchars(row.text).c_str();

    // None of these calls is closed either. The parser has to give up on them without running out
    // of stack, and leave no value behind.
    std::u16string deep = u"x: ";
    for (int i = 0; i < 100'000; ++i) deep += u"f(";
    EXPECT_EQ(read(deep.c_str()), "");
}

}  // namespace
