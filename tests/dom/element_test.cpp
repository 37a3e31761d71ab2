#include "dom/document.h"
#include "dom/element_walker.h"
#include "foundation/json_reader.h"
#include "tests/dom/outline.h"

#include <gtest/gtest.h>

namespace {

using namespace html;
using tests::make_tree;
using tests::outline_of;
using tool::handle;

TEST(Vocabulary, NamesHaveTheirIds) {
    EXPECT_EQ(tag::id_of_name("SPAN"), 96);
    EXPECT_EQ(tag::name_of_id(96), "span");
    int fresh = tag::id_of_name("X-First");
    EXPECT_GE(fresh, 149);
    EXPECT_EQ(tag::id_of_name("x-first"), fresh);
    EXPECT_EQ(tag::name_of_id(fresh), "x-first");
    EXPECT_EQ(tag::id_of_name("x-nobody", false), -1);
    for (int id : {-1, -2, 1 << 24}) EXPECT_EQ(tag::name_of_id(id), "_unknown");

    EXPECT_EQ(attr::id_of_name("CLASS"), 1);
    EXPECT_EQ(attr::id_of_name("window-state"), 127);
    int own = attr::id_of_name("data-Foo");
    EXPECT_GE(own, 128);
    EXPECT_EQ(attr::id_of_name(u"DATA-FOO"), own);
    EXPECT_EQ(attr::name_of_id(own), "data-Foo");
    EXPECT_EQ(attr::name_of_id(1 << 24), "UNKNOWN");
}

TEST(Element, SaysWhoItIs) {
    handle<element> e = make_tree("div#a.b.c");
    EXPECT_EQ(e->debug_name(), "Element(div#a.b.c)");
    EXPECT_EQ(e->signature(), u"div#a.b c");
    EXPECT_EQ(e->node_type(), 1);
    EXPECT_EQ(make_tree("fragment")->node_type(), 11);
}

TEST(Attributes, AreKeptInOrderWithTheClassesSplit) {
    attribute_bag bag;
    EXPECT_TRUE(bag.set(attr::class_, u" one\t\n two "));
    EXPECT_FALSE(bag.set(attr::class_, u" one\t\n two "));
    EXPECT_EQ(bag.classes().size(), 2u);
    EXPECT_TRUE(bag.has_class(u"two"));
    bag.set(attr::id_of_name("@click"), u"");

    attribute_bag other = bag;
    bag.set(attr::class_, u"three");
    EXPECT_TRUE(other.has_class(u"one"));
    other.merge(bag);
    EXPECT_EQ(other, bag);
    EXPECT_TRUE(other.has_class(u"three"));
    EXPECT_FALSE(other.has_class(u"one"));
    bag.remove(attr::class_);
    bag.remove(attr::id_of_name("@click"));
    EXPECT_TRUE(bag.classes().is_empty() && bag.is_empty());

    const struct {
        const char16_t* value;
        bool is_true;
    } rows[] = {{u"", true}, {u"No", true}, {u"off", false}, {u"no", false}, {u"false", false}};
    for (const auto& row : rows) {
        bag.set(attr::checked, row.value);
        EXPECT_EQ(bag.get_bool(attr::checked), row.is_true);
    }
}

TEST(Attributes, ComeFromValues) {
    const struct {
        const char16_t *json, *name, *text;  // no name: refused
    } rows[] = {{u"\"open\"", u"open", u""},
                {u"[\"a\", 5]", u"a", u"5"},
                {u"{a: 1}", u"a", u"1"},
                {u"[1]", nullptr, u""},
                {u"7", nullptr, u""}};
    for (const auto& row : rows) {
        attribute_bag bag;
        EXPECT_EQ(set_attributes_from_value(tool::xjson::parse(row.json), bag), row.name != nullptr);
        if (row.name) EXPECT_EQ(bag.get(attr::id_of_name(row.name)), row.text);
        EXPECT_EQ(bag.is_empty(), !row.name);
    }
}

TEST(ElementState, PairsExcludeEachOther) {
    using s = element_state;
    const struct {
        uint64_t before, set, clear, after;
    } rows[] = {
        {s::collapsed, s::expanded, 0, s::expanded},
        {s::expanded, 0, s::expanded, s::collapsed},
        {s::expanded, 0, s::expanded | s::collapsed, 0},
        {s::mixed, s::checked, 0, s::checked},
        {s::checked | s::hover, s::mixed, 0, s::mixed | s::hover},
        {0, s::has_children | s::node | s::invalid, 0, s::invalid},
    };
    for (const auto& row : rows) {
        s state = row.before;
        if (row.set) state.set_bits(row.set);
        if (row.clear) state.clear_bits(row.clear);
        EXPECT_EQ(state.all(), row.after);
    }
    EXPECT_EQ(s::named("read-only"), s::named("readonly"));
    EXPECT_EQ(s::named("owns-focus") >> 32, 0x1000000u);
    EXPECT_EQ(s::named("nothing"), 0u);
}

TEST(ElementState, ComesFromAttributesChildrenAndAbove) {
    handle<element> root = make_tree("fieldset(input#in select(option#open(option#leaf)))");
    element &in = *root->find_by_id(u"in"), &open = *root->find_by_id(u"open"), &leaf = *root->find_by_id(u"leaf");
    in.set_attribute(attr::tabindex, u"");
    EXPECT_TRUE(in.has_state(element_state::focusable));
    root->set_state(nullptr, element_state::disabled);
    EXPECT_TRUE(leaf.is_disabled());
    EXPECT_FALSE(leaf.stored_state().has(element_state::disabled));
    EXPECT_FALSE(in.has_state(element_state::focusable));
    root->clear_state(nullptr, element_state::disabled);
    EXPECT_FALSE(leaf.is_disabled());

    EXPECT_TRUE(open.has_state(element_state::node));
    EXPECT_TRUE(open.has_state(element_state::collapsed));
    EXPECT_TRUE(open.has_state(element_state::has_child));
    EXPECT_FALSE(leaf.has_state(element_state::node | element_state::collapsed));

    // One bit that is set already leaves all of them as they are.
    open.set_state(nullptr, element_state::collapsed | element_state::hover);
    EXPECT_FALSE(open.has_state(element_state::hover));
}

TEST(ElementState, IsKeptByWhoComesBack) {
    handle<element> root = make_tree("div(p#a p#b)"), a = root->first_element(), b = root->last_element();
    a->set_state(nullptr, element_state::current);
    b->set_state(nullptr, element_state::current);
    a->remove(false);
    b->remove(true);
    root->append_child(a);
    root->append_child(b);
    EXPECT_TRUE(a->has_state(element_state::current));
    EXPECT_FALSE(b->has_state(element_state::current));
}

TEST(ElementSearch, GoesDownOrOutwards) {
    handle<element> root =
        make_tree("div#top(label#far form#form('\n' p#p(input#in b) ' ' p(label#near) 'end') label#last)");
    element &in = *root->find_by_id(u"in"), &form = *root->find_by_id(u"form");
    for (const char16_t* id : {u"far", u"near"}) root->find_by_id(id)->set_attribute(attr::for_, u"in");
    EXPECT_EQ(in.find_for(u"in"), root->find_by_id(u"near"));
    EXPECT_EQ(in.find_nearest_by_id(u"last", false), root->last_element());
    EXPECT_EQ(root->find_by_id(u"top"), nullptr);
    EXPECT_EQ(root->find_by_id(u"top", true), root.get());
    EXPECT_EQ(root->find_by_tag(tag::b), in.next_element());
    EXPECT_EQ(form.first_content_child(), form.first_element());
    EXPECT_EQ(outline_of(*form.last_content_child()), "'end'");
    EXPECT_EQ(form.element_at(1), form.last_element());
    EXPECT_EQ(form.element_at(2), nullptr);
    EXPECT_FALSE(text(u"\u00A0").is_space());
}

TEST(ElementSearch, WalksBothWaysAndPastContent) {
    handle<element> root = make_tree("div(a(b i) 'text' p(u(s)))");
    auto way = [&](bool forwards, int passed_by) {
        std::string names;
        element_walker walk(*root, forwards);
        while (element* e = walk.next()) {
            names += tag::name_of_id(e->tag).c_str();
            if (e->tag == passed_by) walk.skip_content();
        }
        return names;
    };
    EXPECT_EQ(way(true, tag::unknown), "abipus");
    EXPECT_EQ(way(true, tag::a), "apus");
    EXPECT_EQ(way(false, tag::unknown), "pusaib");
    EXPECT_EQ(way(false, tag::u), "puaib");
}

TEST(ElementSearch, EndsWithThePage) {
    handle<element> root = make_tree("div#a(iframe)");
    handle<document> page = new document("http://h/");
    handle<element> inner = make_tree("p#b");
    page->append_child(inner);
    root->first_element()->hold_page(page, nullptr);
    EXPECT_EQ(root->find_by_id(u"b"), nullptr);
    EXPECT_EQ(inner->closest(u"div"), nullptr);
    EXPECT_EQ(inner->closest(u"html"), page.get());
}

TEST(ElementSearch, LanguageComesFromAbove) {
    handle<element> root = make_tree("div(p(b))");
    root->set_attribute(attr::lang, u"EN-gb");
    EXPECT_EQ(root->find_by_tag(tag::b)->lang(), u"en-gb");
    EXPECT_EQ(make_tree("p")->lang(), u"");
}

}  // namespace
