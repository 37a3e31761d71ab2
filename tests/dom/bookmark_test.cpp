// Positions in the tree: their order, and the way from one to another.
#include "dom/document.h"
#include "dom/range_walker.h"
#include "foundation/text_convert.h"
#include "tests/dom/outline.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace html {
namespace {

std::string name_of(const bookmark& at) {
    const element* e = at.node->as_element();
    std::string name = e ? std::string(tag::name_of_id(e->tag).view())
                         : "'" + std::string(tool::utf8::from_wchars(at.node->chars()).view()) + "'";
    return name + std::to_string(at.pos) + (at.after ? "+" : "");
}

std::vector<bookmark> walk(const bookmark& from, const bookmark& to, bool forwards = true) {
    std::vector<bookmark> way;
    range_walker walker(from, to, forwards);
    for (bookmark at; walker.next(at);) way.push_back(at);
    return way;
}

std::string names_of(const std::vector<bookmark>& way) {
    std::string names;
    for (const bookmark& at : way) names += (names.empty() ? "" : " ") + name_of(at);
    return names;
}

tool::handle<element> make_page(std::string_view outline) {
    tool::handle<element> page = new document("");
    page->append_child(tests::make_tree(outline));
    return page;
}

TEST(Bookmark, IsPassedOnTheWay) {
    tool::handle<element> holder = make_page("fragment(p('abcd') b('xy' i) u)");
    const element &p = *holder->element_at(0), &b = *holder->element_at(1), &u = *holder->element_at(2);
    const node& abcd = *p.children()[0];
    EXPECT_EQ(names_of(walk({&abcd, 0}, {&abcd, 3})), "'abcd'0 'abcd'0+ 'abcd'1 'abcd'1+ 'abcd'2 'abcd'2+");
    EXPECT_EQ(names_of(walk({&abcd, 3}, {&abcd, 0}, false)), "'abcd'2+ 'abcd'2 'abcd'1+ 'abcd'1 'abcd'0+ 'abcd'0");
    EXPECT_EQ(names_of(walk({&b, 0}, {&u, 0, true})),
              "b0 'xy'0 'xy'0+ 'xy'1 'xy'1+ b0+ b1 i0 i0+ b1+ html1+ html2 u0 u0+");
}

// A walk and the order of positions agree everywhere, and each position is found again by its path.
TEST(Bookmark, HasItsPlaceInTheOrder) {
    tool::handle<element> holder = make_page("fragment(ul(li('a') li('' b('xyz')) li) p(br 'q' i(u)))");
    const element &ul = *holder->element_at(0), &p = *holder->element_at(1);
    const std::vector<bookmark> way = walk(ul.start_position(), p.end_position());
    ASSERT_GT(way.size(), 20u);
    for (size_t i = 0; i < way.size(); ++i) {
        EXPECT_EQ(bookmark::from_path(way[i].path(holder.get()), *holder), way[i]) << name_of(way[i]);
        for (size_t k = 0; k < way.size(); ++k) {
            EXPECT_EQ(bookmark::compare(way[i], way[k]), (i > k) - (i < k))
                << name_of(way[i]) << ' ' << name_of(way[k]);
            EXPECT_EQ(way[k].is_between(way[i], way.back()), k >= i && k + 1 < way.size());
        }
    }
}

TEST(Bookmark, NamesAPlaceByWhatFollowsIt) {
    tool::handle<element> p = new element(tag::p);
    p->append_child(new text(u"a\U0001F600b"));
    const tool::handle<node> t = p->children()[0];
    EXPECT_EQ(bookmark(t.get(), 0, true).normalized(), bookmark(t.get(), 1));
    EXPECT_EQ(bookmark(t.get(), 1, true).normalized(), bookmark(t.get(), 3));
    EXPECT_EQ(bookmark(t.get(), 99, true).normalized(), bookmark(t.get(), 4));
    EXPECT_FALSE(bookmark(t.get(), gool::unset_int).is_valid());
    p->remove_children(0, 1);
    EXPECT_FALSE(bookmark(t.get(), 0).is_valid());
}

}  // namespace
}  // namespace html
