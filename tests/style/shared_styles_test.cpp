// Elements share a style where the rules say the same of them, and only there.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "style/cascade_cache.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "style/style_computation.h"
#include "style/twin_styles.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <iterator>
#include <list>

namespace {

using html::element;
using tests::laid_out_page;

TEST(Cascade, EqualSiblingsShareOneStyle) {
    // Both items have the same class and no attribute w, and they differ in their place and in the
    // text that only the second one has. So a rule about place or emptiness must part them, while
    // a hover rule must not as long as neither is hovered.
    const struct {
        const char* rules;
        bool shared;
    } rows[] = {
        {"li { color: red }", true},        {"li:hover { color: red }", true}, {"li:first-child { color: red }", false},
        {"li:empty { color: red }", false}, {"li + li { color: red }", false}, {"li { width: attr(w) } ", true}};
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules + "</style><ul><li class=a><li class=a>text");
        element *first = page.find(u"li"), *second = first->next_element();
        EXPECT_EQ(first->used_style_handle() == second->used_style_handle(), row.shared) << row.rules;
        // The second one follows its states as the first does.
        EXPECT_EQ(first->state_dependency(), second->state_dependency()) << row.rules;
    }
}

// Without asking the rules again.
TEST(Cascade, TwinsHaveOneStyle) {
    // The two rows differ only in their place, the href of the link and the additional class c.
    // Each rule below decides whether such a difference matters to the style.
    const char* table =
        "<table><tr><td><a href=1></a></td><td class=b></td></tr><tr><td><a href=2></a></td><td class='b c'></td></tr>"
        "</table>";
    // "p + *" still allows a twin since no p stands before the cell, but "td + *" does not, even
    // though both cells with class b follow a td.
    const struct {
        const char* rules;
        const char16_t* element;
        bool has_twin;
    } rows[] = {{"a { color: red }", u"tr + tr a", true},
                {".b { color: red }", u"tr + tr .b", true},
                {"tr:first-child a { color: red }", u"tr + tr a", false},
                {"tr + tr a { color: red }", u"tr + tr a", false},
                {"td:has-child { color: red }", u".b", true},
                {"a[href='1'] { color: red }", u"tr + tr a", false},
                {".c { color: red }", u".c", false},
                {"p + * { color: red }", u"tr + tr .b", true},
                {"td + * { color: red }", u"tr + tr .b", false}};
    for (const auto& row : rows) {
        // Another element may have come to the place where a twin is looked for, but hardly in all three pages.
        std::list<laid_out_page> pages;
        bool has_twin = false;
        // The list keeps the earlier pages alive, so the elements of a further page cannot take
        // over their memory. A row that expects no twin goes through all three pages, and a twin
        // in any of them fails it.
        while (!has_twin && pages.size() < 3) {
            html::document& page =
                *pages.emplace_back(std::string("<style>") + row.rules + "</style>" + table).view->root();
            tool::handle<element> e = page.select_first(row.element);
            tool::handle<const html::style> resolved = e->used_style_handle();
            // The style is dropped so that the answer has to come from another element. The handle
            // taken before keeps the resolved style alive for the comparison.
            e->reset_style();
            tool::handle<const html::style> twins = html::style_of_twin(page, *e);
            if (twins) EXPECT_EQ(twins, resolved) << row.rules;
            has_twin = bool(twins);
        }
        EXPECT_EQ(has_twin, row.has_twin) << row.rules;
    }
}

// Whatever the rules are and the tree is, each element has the style that they give to it alone.
TEST(Cascade, SharesOnlyWhatIsTheSame) {
    unsigned seed = 1;
    // A fixed seed repeats the same draws, so a failure can be followed up. The unsigned product
    // wraps around, and bits 16 to 30 are used: the first draw is 16838, so next(3) gives 2. A
    // count of 0 would divide by zero.
    auto next = [&seed](size_t count) { return size_t((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    const char* const compounds[] = {"b",           "i",          ".x",           ".y",          "*",
                                     "b.x",         "[t]",        ":first-child", ":last-child", ":nth-child(2)",
                                     ":empty",      ":has-child", ":disabled",    ":not(.x)",    ":not(:first-child)",
                                     ":only-child", ":rtl",       "[title=a]",    "[class]"};
    const char* const combinators[] = {" ", " ", " > ", " + ", " ~ "};
    const char* const bodies[] = {"width: %dpx",     "letter-spacing: 0.%dem", "--v: %dpx",        "border: inherit",
                                  "width: var(--v)", "border: %dpx solid",     "font-size: 1.%dem"};
    const char* const tags[] = {"<b>",         "<b class=x>",  "<i>",         "<i class='x y'>",
                                "<b t=1>",     "<i disabled>", "<b dir=rtl>", "<b style='width:3px'>",
                                "<b title=a>", "<b title=b>",  "<b id=c>"};
    for (int round = 0; round < 100; ++round) {
        std::string page_text = "<style>b, i { display: block }";
        for (int rule = 0; rule < 6; ++rule) {
            // A rule gets one to three compounds. With three, parts is 2, 1 and 0 inside the loop,
            // and at 0 the opening brace takes the place of a combinator.
            for (size_t parts = next(3) + 1; parts--;)
                page_text += std::string(compounds[next(std::size(compounds))]) +
                             (parts ? combinators[next(std::size(combinators))] : " {");
            // The number is 1 to 9, and bodies without a placeholder leave it unused.
            page_text += std::string(tool::format(bodies[next(std::size(bodies))], int(next(9)) + 1).view()) + "}";
        }
        page_text += "</style>";
        auto add = [&](int depth, auto&& self) -> void {
            // The outermost level gets one to four elements and the deeper ones none to three, so
            // the page is never without an element to change. Depth counts down to 0, where the
            // nesting ends.
            for (size_t count = next(4) + (depth == 3); count--;) {
                const char* tag = tags[next(std::size(tags))];
                page_text += tag;
                if (depth) self(depth - 1, self);
                // The letter after the bracket picks the end tag, so each entry in tags has to be
                // a b or an i.
                page_text += tag[1] == 'b' ? "</b>" : "</i>";
            }
        };
        add(3, add);
        laid_out_page page(page_text);
        page.view->set_animations_enabled(false);
        html::document& root = *page.view->root();
        auto all = root.select_all(u"*");
        for (int change = 0; change < 4; ++change) {
            for (const auto& e : all) {
                // The comma matters: used_style() first brings the style up to date after the last
                // change, and only then is its handle taken.
                tool::handle<const html::style> shared = (e->used_style(*page.view), e->used_style_handle());
                // With the cached cascades gone, compute_style() has to work the style out for
                // this element alone instead of finding the shared one again.
                root.styles().cascades().clear();
                EXPECT_TRUE(shared->equals(*html::compute_style(*page.view, root, *e)))
                    << e->debug_name().view() << " after " << change << " changes in " << page_text;
            }
            // The elements were selected once before the loop. That is enough because the changes
            // below touch only attributes and states and leave the tree as it is.
            element& changed = *all[int(next(size_t(all.size())))];
            switch (next(4)) {
                case 0: changed.set_attribute(html::attr::class_, next(2) ? u"x" : u"y", page.view.get()); break;
                case 1: changed.set_attribute(html::attr::id_of_name("t"), u"1", page.view.get()); break;
                case 2: changed.remove_attribute(html::attr::dir, page.view.get()); break;
                case 3: changed.set_state(page.view.get(), html::element_state::disabled); break;
            }
            page.view->update();
        }
    }
}

// Elements with the same rules share a style that names variables, unless somebody answers for one of them.
TEST(Cascade, SharesStylesWithVariables) {
    struct wide final : html::ctl {
        tool::string name() const override { return "wide"; }
        bool get_variable(html::view&, element&, int name, tool::value& out) override {
            // False leaves other names to whoever else may answer, so only --size is affected.
            if (name != html::attr::id_of_name("size")) return false;
            out = tool::value::make_length(int(html::length_unit::px), 9);
            return true;
        }
    };
    laid_out_page page(
        "<style>b { width: var(--size, 5px) }</style>"
        "<div><b></b><i></i><b></b></div><div><b></b></div>");
    auto all = page.view->root()->select_all(u"b");
    EXPECT_EQ(all[0]->used_style_handle(), all[1]->used_style_handle());
    EXPECT_EQ(all[0]->used_style_handle(), all[2]->used_style_handle());
    // The behavior sits on the second div and answers for the b inside it. The first div has none,
    // so its elements keep the fallback of 5px.
    all[2]->parent()->attach_behavior(*page.view, new wide);
    // The styles were already resolved and shared before the behavior came, so they have to be
    // dropped for it to be asked at all.
    page.view->root()->reset_subtree_style();
    EXPECT_EQ(all[0]->used_style(*page.view).width, html::size_v::of(5, html::length_unit::px));
    EXPECT_EQ(all[2]->used_style(*page.view).width, html::size_v::of(9, html::length_unit::px));
}

// What generated pages write into each element costs them one style, until a script changes one of them.
TEST(Cascade, EqualStyleAttributesShareOneStyle) {
    laid_out_page page(
        "<p style='--w: 5px; width: 9px'></p><i></i><p style='--w: 5px; width: 9px'></p><i></i><p style='--w: 6px; "
        "width: 9px'></p>");
    auto all = page.view->root()->select_all(u"p");
    EXPECT_EQ(all[0]->used_style_handle(), all[1]->used_style_handle());
    // No rule or property here uses --w, yet another value for it is enough for a style of its
    // own, although the width is 9px in all three.
    EXPECT_NE(all[0]->used_style_handle(), all[2]->used_style_handle());
    // The first paragraph shares this style until now. The edit has to give the second one its
    // own, because writing into the shared one would make both 7 wide.
    all[1]->edit_runtime_style(page.view.get(), [](html::style_prop_map& own) {
        return own.add_declaration(int(html::css_property_id::width), tool::value(7));
    });
    EXPECT_EQ(all[1]->used_style(*page.view).width.number(), 7);
    // Resolving the first one anew shows that the edit did not get into what it draws its style
    // from: it is still 9.
    all[0]->restyle_now(*page.view);
    EXPECT_EQ(all[0]->used_style(*page.view).width.number(), 9);
}

}  // namespace
