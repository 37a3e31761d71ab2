/*
 * Checks selectors against trees built from outlines. The first test sets up one tree, runs a
 * table of selectors through found, which lists the ids of the matches, and then tries closest and
 * select_first from inner elements. The second builds a deep tree of like elements, where trying
 * each possible chain would take far too long, so it passes by finishing as well as by its
 * results.
 */
#include "css/css_parser.h"
#include "tests/dom/outline.h"

#include <gtest/gtest.h>

namespace {

using html::element;
using tests::make_tree;
using tool::handle;

// The ids of what is found, in document order.
std::string found(const element& root, const char16_t* selectors) {
    std::string ids;
    for (const auto& e : root.select_all(selectors)) {
        ids += ids.empty() ? "" : " ";
        // The cast drops the upper byte, which is enough for the plain ASCII ids used here.
        for (char16_t c : e->get_attribute(html::attr::id)) ids += char(c);
    }
    return ids;
}

TEST(SelectorMatch, FindsWhatTheSelectorSays) {
    // The children decide several rows: l2 holds a text and l4 two elements, so li:empty leaves
    // l1, l3 and l5. deep is the one child of inner, while s1 has a div beside it, so :only-child
    // finds deep and :only-of-type both.
    handle<element> root = make_tree(
        "div#top.a("
        "h2#head p#p1.note p#p2.note.last ul#list(li#l1 li#l2('x') li#l3.b li#l4(b#bold i#it) li#l5) "
        "div#box.a(div#inner.b(span#deep.c) span#s1.c) input#in)");
    // The outline can express ids and classes alone, so other attributes are set afterwards.
    // input:checked has to find the element in spite of the mixed case.
    root->find_by_id(u"in")->set_attribute(html::attr::type, u"CheckBox");
    root->find_by_id(u"in")->set_attribute(html::attr::checked, u"");
    root->find_by_id(u"head")->set_attribute(html::attr::lang, u"en-GB");
    // ~= compares whole words between spaces, so 'two-three' matches and two doesn't. |= would
    // need "one" alone or "one-" at the start, so in its row ^= makes the match.
    root->find_by_id(u"s1")->set_attribute(html::attr::title, u"one two-three");
    const struct {
        const char16_t* selectors;
        const char* expected;
    } rows[] = {
        {u"li:nth-child(odd)", "l1 l3 l5"},
        {u"li:nth-child(-n+2), li:last-child", "l1 l2 l5"},
        {u"li:nth-last-child(2)", "l4"},
        {u"p:first-of-type", "p1"},
        {u"p:last-of-type", "p2"},
        {u"span:only-child", "deep"},
        {u"span:only-of-type", "deep s1"},
        {u"h2 + p", "p1"},
        {u"h2 + p ~ ul", "list"},
        {u"h2 ~ p + ul li + .b", "l3"},
        {u".a .b .c", "deep"},
        {u".a > .b > .c", "deep"},
        {u".a > .c", "s1"},
        {u"p:not(.last)", "p1"},
        {u"ul *:not(li)", "bold it"},
        {u"li:has(b)", "l4"},
        {u"li:empty", "l1 l3 l5"},
        {u"input:checked", "in"},
        {u"[type=checkbox], [type='CheckBox']", "in"},
        {u"[title|=one], [title^=one]", "s1"},
        {u"[title~='two-three']", "s1"},
        {u"[title~=two]", ""},
        {u"[title$=three][title*='o-t'] ", "s1"},
        {u":lang(en)", "head"},
        {u":root > h2", "head"},
        {u"#box .c", "deep s1"},
        {u"#nobody", ""},
    };
    for (const auto& row : rows)
        EXPECT_EQ(found(*root, row.selectors), row.expected)
            << std::string(row.selectors, row.selectors + std::char_traits<char16_t>::length(row.selectors));

    const element& deep = *root->find_by_id(u"deep");
    // closest begins with the element itself, so "span" gives deep again. The second argument is a
    // limit that isn't tested itself: box has the class a, yet the result is null.
    EXPECT_EQ(deep.closest(u".b"), root->find_by_id(u"inner"));
    EXPECT_EQ(deep.closest(u"span"), &deep);
    EXPECT_EQ(deep.closest(u".a", root->find_by_id(u"box")), nullptr);
    EXPECT_EQ(root->find_by_id(u"inner")->select_first(u"< .c"), &deep);
    // h2 isn't below inner but below its parent's parent, so the two leading '<' have to take the
    // search out of inner and out of box.
    EXPECT_EQ(root->find_by_id(u"inner")->select_first(u"< < h2"), root->find_by_id(u"head"));
}

// A chain that can't match is given up as soon as that is plain, not after every way to begin it.
TEST(SelectorMatch, LongChainsAreGivenUpEarly) {
    handle<element> root = new element(html::tag::div);
    element* e = root.get();
    // Every level gets three divs and the last one carries on, so each element on the path has two
    // siblings before it for the '~' chains.
    for (int depth = 0; depth < 200; ++depth) {
        for (int i = 0; i < 3; ++i) e->append_child(new element(html::tag::div));
        e = e->last_element();
    }
    // No p exists yet, and it stands at the far left of both chains. The divs to its right could
    // be chosen from 200 nested levels in astronomically many ways, all of them in vain.
    std::u16string above = u"p", beside = u"p";
    for (int i = 0; i < 20; ++i) above += u" div", beside += u" ~ div div";
    EXPECT_EQ(root->select_first(above), nullptr);
    EXPECT_EQ(root->select_first(beside), nullptr);
    EXPECT_EQ(root->select_first(u"p > div div div div div div div div"), nullptr);
    EXPECT_EQ(root->select_first(u":has(:has(:has(:has(:has(p)))))"), nullptr);
    // With a p in the innermost div, the inner :has fits e, the middle one its parent and the
    // outer one the parent above that, so exactly one element matches.
    e->append_child(new element(html::tag::p));
    EXPECT_EQ(root->select_first(u":has(> :has(> :has(> p)))"), e->parent()->parent());
}

}  // namespace
