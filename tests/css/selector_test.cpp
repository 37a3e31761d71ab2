/*
 * Parses selector lists and writes the resulting chains back as text, so that a table can compare
 * them. One function prints a single compound, calling itself for negations, and another follows
 * the chain from the subject leftwards with a sign for each link. The last loops feed in odd
 * arguments and endless input, where the parser has to return and, in the cases checked, refuse
 * the list.
 */
#include "css/css_parser.h"
#include "dom/element_state.h"
#include "dom/vocabulary.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"

#include <gtest/gtest.h>

namespace {

using html::style_def;

// A compound as text, with everything that a selector can ask for.
std::string describe_compound(const style_def& c) {
    std::string text;
    auto add = [&text](const char* format, const auto&... arguments) {
        text += tool::format(format, arguments...).view();
    };
    // A tag of zero means that none was named, and a negative one is the star.
    if (c.tag) add("%s", c.tag < 0 ? tool::string("*") : html::tag::name_of_id(c.tag));
    if (!c.id.is_empty()) add("#%S", c.id);
    for (const html::attribute_test& test : c.attribute_tests) {
        add("[%s", html::attr::name_of_id(test.attribute_id));
        if (test.op) add("%c%S", test.op, test.value);
        add("]");
    }
    // Prints the second word of the state bits first, in hex. "> li" shows as "li < :80000000/0":
    // the missing left side becomes a compound with just one state bit.
    if (c.state_masks[0] || c.state_masks[1]) add(":%x/%x", c.state_masks[1], c.state_masks[0]);
    if (c.nth_child.is_set()) add(":nth(%dn,%d)", c.nth_child.a, c.nth_child.b);
    if (c.nth_last_child.is_set()) add(":nth-last(%dn,%d)", c.nth_last_child.a, c.nth_last_child.b);
    if (c.has_children_of_type) add(":has(%s)", html::tag::name_of_id(c.has_children_of_type));
    // The four flags share one word, so a row can't tell them apart.
    if (c.only_child || c.first_of_type || c.last_of_type || c.only_of_type) text += ":place";
    if (!c.lang.is_empty()) add(":lang(%S)", c.lang);
    // The negation written last comes first in this list, as the row with :not(.a):not([b]:not(i))
    // shows.
    for (const style_def* n = c.negations.get(); n; n = n->next.get()) text += ":not(" + describe_compound(*n) + ")";
    return text;
}

// From the subject to the left, with what links each compound to the one before it.
std::string describe(const style_def& subject) {
    std::string text = describe_compound(subject);
    for (const style_def* c = subject.next.get(); c; c = c->next.get()) {
        bool sibling = c->before != style_def::sibling::none;
        // A sibling link is looked at before is_parent. "<" is a parent, "<<" any ancestor, so "a
        // > b+c ~ d e" reads "e << d ~ c + b < a".
        text += !sibling ? c->is_parent ? " < " : " << " : c->before == style_def::sibling::adjacent ? " + " : " ~ ";
        text += describe_compound(*c);
    }
    return text;
}

TEST(Selectors, BecomeChainsFromTheSubjectToTheLeft) {
    // An nth argument is kept as step and offset: odd is 2n,1 and a plain 3 is 0n,3. Zero comes
    // out as 0n,-1, which fits no child. An empty expectation means that the whole list was
    // refused.
    const struct {
        const char16_t* text;
        const char* expected;
    } rows[] = {
        {u"a, #b .c", "a / [class~c] << #b"},
        {u"a > b+c ~ d e", "e << d ~ c + b < a"},
        {u"> li", "li < :80000000/0"},
        {u"*[x][y='1 2' ] /* no */ [z|=en]", "[z|en] << *[x][y=1 2]"},
        {u"input|checkbox(ok), |text", "input[type=checkbox][name=ok] / [type=text]"},
        {u"a:link:checked:mixed:hover", "a[href]:0/80000002"},
        {u"p:not(.a):not([b]:not(i))", "p:not([b]:not(i)):not([class~a])"},
        {u"ul:has-children-of-type( li ):lang(en):only-child", "ul:has(li):place:lang(en)"},
        {u".\\41 b\\:c", "[class~Ab:c]"},
        {u":nth-child(odd):nth-last-child(3)", ":nth(2n,1):nth-last(0n,3)"},
        {u":nth-child( -n + 3 ), :nth-child(n+3)", ":nth(-1n,3) / :nth(1n,3)"},
        {u":nth-child(2n-1), :nth-child(0), :nth-child(3n)", ":nth(2n,-1) / :nth(0n,-1) / :nth(3n,0)"},
        // One that makes no sense spoils the list.
        {u"a, b:unknown", ""},
        {u"a >", ""},
        {u"a + > b", ""},
        {u"a,", ""},
        {u"p::before", ""},
        {u"[a=", ""},
        {u":not(a, b)", ""},
        {u":nth-child(2x)", ""},
        {u"", ""},
    };
    for (const auto& row : rows) {
        std::string found;
        for (const auto& selector : html::parse_selector_list(row.text))
            found += (found.empty() ? "" : " / ") + describe(*selector);
        EXPECT_EQ(found, row.expected) << tool::format("%S", row.text).c_str();
    }
    // Tries each name with each broken or unusual argument. Only :has must refuse them all; for
    // the others it is enough that parsing comes to an end.
    for (const char16_t* name : {u":has", u":not", u":is", u":where", u":nth-child", u":lang", u":dir", u"::part"}) {
        for (const char16_t* argument : {u"", u" ", u",", u"a,", u">", u"a >", u"(", u"::b", u":has()", u"2 of"}) {
            const auto found = html::parse_selector_list(name + std::u16string(u"(") + argument + u")");
            if (name == std::u16string_view(u":has"))
                EXPECT_TRUE(found.is_empty()) << tool::format("%S", argument).c_str();
        }
    }
    for (const char16_t* part : {u":not(", u"a ", u":not(a)", u"a+"}) {
        std::u16string endless;
        // Nested, 100,000 levels deep, or chained as long, each of these has to be refused, even
        // "a a a", which is well formed apart from its length.
        for (int i = 0; i < 100'000; ++i) endless += part;
        EXPECT_TRUE(html::parse_selector_list(endless + u"a").is_empty()) << tool::format("%S", part).c_str();
    }
}

}  // namespace
