// Children come and go: what the list holds then, and what every node knows of its place.
#include "tests/dom/outline.h"

#include <gtest/gtest.h>

namespace {

using html::element;
using tests::make_tree;
using tests::outline_of;
using tool::handle;

// Whether every node below knows its parent, its index and its number among the elements.
void expect_sound(const element& parent) {
    // Two counters, because texts have an index but no number among the elements: in div('a' b)
    // the b has index 1 and element number 0.
    int index = 0, elements = 0;
    for (const auto& child : parent.children()) {
        EXPECT_EQ(child->parent(), &parent);
        EXPECT_EQ(child->index(), index++) << outline_of(parent);
        if (element* e = child->as_element()) {
            EXPECT_EQ(e->get_element_index(), elements++);
            // Going down from the root this way checks the places that a change has touched at any
            // level.
            expect_sound(*e);
        }
    }
    EXPECT_EQ(parent.element_count(), elements);
}

TEST(Tree, ChildrenMoveWhereTheyAreTold) {
    // A position refers to the list before the child leaves its old place: moving a to 3 in (a b
    // c) gives (b c a). Positions beyond the end mean the end. A replacement taken from the same
    // list shifts its target, so replacing c by a must give (b a), although c has moved from 2 to
    // 1 meanwhile.
    const struct {
        const char* what;
        void (*change)(element& list, element& other);
        const char *list, *other;
    } rows[] = {
        {"forward", [](element& l, element&) { l.insert_child(3, l.children()[0]); }, "ul(b c a)", "ol(x y)"},
        {"to its own place", [](element& l, element&) { l.insert_child(1, l.children()[1]); }, "ul(a b c)", "ol(x y)"},
        {"beyond the end", [](element& l, element& o) { l.insert_child(9, o.children()[0]); }, "ul(a b c x)", "ol(y)"},
        {"the whole list of another", [](element& l, element& o) { l.insert_children_at(1, o.children()); },
         "ul(a x y b c)", "ol"},
        {"its own list", [](element& l, element&) { l.insert_children_at(0, l.children().skip(1)); }, "ul(b c a)",
         "ol(x y)"},
        {"a fragment, which stays empty",
         [](element& l, element&) {
             // Appending a fragment moves its children and not the fragment, so the handle is kept
             // to see that it is left empty.
             handle<element> fragment = make_tree("fragment(p 'q' r)");
             l.append_child(fragment);
             EXPECT_FALSE(fragment->has_children());
         },
         "ul(a b c p 'q' r)", "ol(x y)"},
        {"a fragment into a fragment",
         [](element& l, element&) {
             handle<element> outer = make_tree("fragment(p)");
             // The inner fragment dissolves at once, so outer holds p and q side by side when it
             // is appended in turn.
             outer->append_child(make_tree("fragment(q)"));
             l.append_child(outer);
         },
         "ul(a b c p q)", "ol(x y)"},
        {"a range", [](element& l, element&) { l.remove_children(1, 9); }, "ul(a)", "ol(x y)"},
        {"no range", [](element& l, element&) { l.remove_children(3, 4); }, "ul(a b c)", "ol(x y)"},
        {"a replacement from before it",
         [](element& l, element&) { l.replace_child(*l.children()[2], true, l.children()[0], nullptr); }, "ul(b a)",
         "ol(x y)"},
        {"a replacement by the next",
         [](element& l, element&) { l.replace_child(*l.children()[0], true, l.children()[1], nullptr); }, "ul(b c)",
         "ol(x y)"},
        {"swapped with a neighbour",
         [](element& l, element&) {
             l.children()[0]->as_element()->swap_with(*l.children()[1]->as_element(), nullptr);
         },
         "ul(b a c)", "ol(x y)"},
        {"swapped across",
         [](element& l, element& o) {
             o.children()[1]->as_element()->swap_with(*l.children()[1]->as_element(), nullptr);
         },
         "ul(a y c)", "ol(x b)"},
        {"copies", [](element& l, element& o) { l.copy_children_from(nullptr, o); }, "ul(x y)", "ol(x y)"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.what);
        // A fresh tree for each row keeps the changes apart. list and other are plain references,
        // which root keeps valid.
        handle<element> root = make_tree("div(ul(a b c) ol(x y))");
        element &list = *root->first_element(), &other = *root->last_element();
        list.element_at(2);  // the numbers have been known before
        row.change(list, other);
        EXPECT_EQ(outline_of(list), row.list);
        EXPECT_EQ(outline_of(other), row.other);
        // Starting at the root covers both lists, the one that gave children as well as the one
        // that took them, and shows numbers left over from before the change.
        expect_sound(*root);
    }
}

TEST(Tree, NothingIsPutBelowItself) {
    handle<element> root = make_tree("div(p(b(i)) q)");
    // i lies within b within p, so each call below would close a circle. They are refused without
    // a failure, and the tree must stay as it was.
    element &p = *root->first_element(), &i = *p.first_element()->first_element();
    i.append_child(&p);
    i.append_child(&i);
    // This list holds p, which contains i, and also q, which doesn't. It is refused as a whole, so
    // q stays in its place too.
    i.insert_children_at(0, root->children());
    i.replace_child(i, true, &p, nullptr);
    EXPECT_FALSE(i.swap_with(p, nullptr));
    EXPECT_EQ(outline_of(*root), "div(p(b(i)) q)");
}

TEST(Tree, WhoLeavesKnowsIt) {
    handle<element> root = make_tree("div(a b(c) 'd')");
    // The handles keep both nodes alive once the tree lets go of them.
    handle<html::node> b(root->children()[1]), d(root->children()[2]);
    EXPECT_TRUE(b->remove());
    EXPECT_FALSE(b->remove());
    EXPECT_EQ(b->index(), -1);
    EXPECT_EQ(b->parent(), nullptr);
    // With b gone, d moves up from 2 to 1, and its previous sibling is now a.
    EXPECT_EQ(d->index(), 1);
    EXPECT_EQ(d->prev_sibling(), root->first_element());
    EXPECT_EQ(d->next_sibling(), nullptr);
    root->clear();
    EXPECT_FALSE(d->is_attached());

    handle<html::node> c(b->children()[0]);
    // b has left the tree, so this was the last handle and b dies here. c lives on through its own
    // handle, and its link to the parent must be cleared or it would point to freed memory.
    b.reset();
    EXPECT_EQ(c->parent(), nullptr) << "the parent has died";
}

// Passes call themselves for each level, and programs may nest as deep as they like.
TEST(Tree, GrowsOnlySoDeep) {
    handle<element> root = new element(html::tag::div), top = root;
    element* innermost = root.get();
    // Each round tries to add one level at the bottom and one at the top. An append that would go
    // too deep is refused and leaves the child unattached, so that end stays where it was.
    for (int i = 0; i < 12'000; ++i) {
        handle<element> fresh = new element(html::tag::div), above = new element(html::tag::div);
        innermost->append_child(fresh);
        if (fresh->is_attached()) innermost = fresh.get();
        above->append_child(top);
        // top has to follow, as this handle is what keeps the outermost element, and with it the
        // tree, alive.
        if (top->is_attached()) top = above;
    }
    // Growth at the top pushes down everything below, so append_child has to consider the height
    // of what it adds and not just the depth of the new parent.
    EXPECT_EQ(innermost->depth(), element::greatest_depth);
    // The limit concerns depth alone: a sibling at the greatest depth is still accepted.
    innermost->parent()->append_child(new element(html::tag::div));
    EXPECT_EQ(innermost->parent()->child_count(), 2);
}

TEST(Tree, TextsAndElementsAreSplitAndMerged) {
    handle<element> root = make_tree("div(p#id.a('one' b 'two'))"), p = root->first_element();
    // A split at either end would leave one half empty, so for three children 0 and 3 give null
    // and change nothing.
    EXPECT_EQ(p->split(0, false, nullptr), nullptr);
    EXPECT_EQ(p->split(3, false, nullptr), nullptr);
    // The second half takes over the class but not the id, which would otherwise occur twice.
    p->split(1, false, nullptr);
    EXPECT_EQ(outline_of(*root), "div(p#id.a('one') p.a(b 'two'))");
    const html::mark_set mark(1);
    p->children()[0]->set_marks(nullptr, 1, mark);
    p->children()[0]->split(1, false, nullptr);
    EXPECT_EQ(outline_of(*p), "p#id.a('o' 'ne')");
    // The result is where the two were joined: 1 for the one character of 'o', and below 1 for the
    // one child p had before the merge. With nothing left to merge it is -1.
    EXPECT_EQ(p->children()[0]->merge_next(nullptr), 1);
    EXPECT_EQ(p->children()[0]->get_marks(1), mark);
    EXPECT_EQ(p->merge_next(nullptr), 1);
    EXPECT_EQ(outline_of(*root), "div(p#id.a('one' b 'two'))");
    EXPECT_EQ(p->merge_next(nullptr), -1);
    expect_sound(*root);

    // What was made around loose text becomes a paragraph.
    handle<element> made = element::create_synthetic(html::tag::text);
    made->append_child(make_tree("i"));
    made->append_child(make_tree("b"));
    root->append_child(made);
    // split returns the new element, and it is this one whose tag is looked at.
    EXPECT_EQ(made->split(1, false, nullptr)->as_element()->tag, html::tag::p);
}

TEST(Tree, TextsBesideBlocksGetBlocksOfTheirOwn) {
    // Runs of texts and inline elements beside a block are put into a text element, and so is a
    // mixed run without a block. White space between blocks and a text standing alone stay as they
    // are.
    const struct {
        const char *before, *after;
    } rows[] = {
        {"div('a' b p 'c')", "div(text('a' b) p text('c'))"},
        {"div(p ' ' p)", "div(p ' ' p)"},
        {"div('a' b)", "div(text('a' b))"},
        {"div('a')", "div('a')"},
        {"div(div(p 'a') p)", "div(div(p text('a')) p)"},
        {"div(div('a' p))", "div(div(text('a') p))"},
        {"p('a' div 'b')", "p('a' div 'b')"},  // holds text alone
    };
    for (const auto& row : rows) {
        handle<element> e = make_tree(row.before);
        // The result tells whether something was changed. One side is made a string_view because
        // two char pointers would be compared by address.
        EXPECT_EQ(e->normalize_content(), std::string_view(row.before) != row.after) << row.before;
        EXPECT_EQ(outline_of(*e), row.after);
    }
}

TEST(Tree, ALineBreakHoldsItsCharacter) {
    handle<element> br = new element(html::tag::br);
    EXPECT_EQ(outline_of(*br), "br('\n')");
    // A new br comes with its line feed, so a clone that copied the children on top of that would
    // hold two.
    EXPECT_EQ(outline_of(*br->clone()), "br('\n')");
}

TEST(Tree, EqualTreesHaveEqualKeysAndChildren) {
    // Sets an attribute that an outline can't express.
    auto with = [](const char* outline, int attribute, const char16_t* value) {
        handle<element> e = make_tree(outline);
        e->set_attribute(attribute, value);
        return e;
    };
    using namespace html;
    EXPECT_TRUE(make_tree("p(b 'x')")->equals(*make_tree("p(b 'x')")));
    EXPECT_FALSE(make_tree("p(b 'x')")->equals(*make_tree("p(b 'y')")));
    EXPECT_FALSE(make_tree("p#a")->equals(*make_tree("p#b")));
    // The value attribute counts for a button but not for a paragraph, so which attributes matter
    // depends on the tag.
    EXPECT_TRUE(with("p", attr::value, u"1")->equals(*with("p", attr::value, u"2")));
    EXPECT_FALSE(with("button", attr::value, u"1")->equals(*with("button", attr::value, u"2")));
}

}  // namespace
