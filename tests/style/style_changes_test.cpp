// Which rules and elements are asked after a change, and that the styles are those of a new page.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "source_folder.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

namespace {

using html::element;
using tests::laid_out_page;

std::string read_file(const std::string& path) {
    // A file that cannot be opened reads as an empty string and raises no error here. The tests
    // notice it only by what is then lacking on the page.
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string components_page() {
    return "<style>" + read_file(WEB_SHEETS "/dist/css/bootstrap.css") + "</style>" +
           read_file(SOURCE_FOLDER "/tests/style/components.html");
}

std::vector<tool::handle<const html::style>> styles_of(laid_out_page& page) {
    std::vector<tool::handle<const html::style>> styles;
    for (const auto& e : page.view->root()->select_all(u"*")) {
        // The call brings the style up to date, so the handle pushed next is the current one. The
        // handles keep the styles alive after the page has dropped them, which lets a caller
        // compare the styles before and after a reset.
        e->used_style(*page.view);
        styles.push_back(e->used_style_handle());
    }
    return styles;
}

TEST(Cascade, IsTheSameWithoutTheIndex) {
    laid_out_page page(components_page());
    html::document& root = *page.view->root();
    auto indexed = styles_of(page);
    // Guards against a page that is nearly empty, for instance because a file was not found, on
    // which the comparison would prove nothing.
    ASSERT_GT(indexed.size(), 100u);
    // Both the sheets of the page and the master sheet have an index, and both must be off for the
    // plain search to be the only one.
    root.styles().make_index(false);
    root.styles().master().make_index(false);
    // Without this the second call of styles_of() would hand back the styles found with the index.
    root.reset_subtree_style();
    auto plain = styles_of(page);
    // The master sheet gets its index back before the comparison, while the sheets of this page go
    // with the page.
    root.styles().master().make_index();
    // Both lists are in the order of select_all(), and the tree has not changed since, so one
    // index serves for both.
    int i = 0;
    for (const auto& e : root.select_all(u"*")) {
        EXPECT_TRUE(plain[i]->equals(*indexed[i])) << e->debug_name().view();
        ++i;
    }
}

// A change drops the styles that the rules say it can touch, and no others.
TEST(Cascade, AChangeReachesWhomTheRulesName) {
    // The second column lists, in document order, the ids whose style is gone once #a has the
    // class "on". A drop can reach further than the match: "> :hover" also takes #c, a grandchild
    // of #a.
    const struct {
        const char *rules, *touched;
    } rows[] = {
        {"i { color: red }", ""},
        {".on { color: red }", "#a "},
        {"p:not(.on) { color: red }", "#a "},
        {".on b { color: red }", "#b #c "},
        {".on > :hover { color: red }", "#b #i #c "},
        {".on + p { color: red }", "#d "},
        {".on ~ p > b { color: red }", "#e #g "},
        {".on + p + p { color: red }", "#d #f "},
        {"p:has(.on) + p > b { color: red }", "#b #c #e #g "},
        {"[class] { color: red }", "#a "},
        {"p::before { content: attr(class) }", "#a "},
        {"@set s { .on b { color: red } }  p { style-set: s }", "#b #c "},
    };
    for (const auto& row : rows) {
        laid_out_page page(std::string("<style>") + row.rules +
                           "</style><p id=a><b id=b></b><i id=i><b id=c></b></i></p>"
                           "<p id=d><b id=e></b></p><p id=f><b id=g></b></p>");
        page.find(u"#a")->set_attribute(html::attr::class_, u"on", page.view.get());
        std::string touched;
        for (const auto& e : page.view->root()->select_all(u"[id]")) {
            // This is asked before any update(), since used_style() or a new layout would fill the
            // dropped styles in again and hide which ones they were.
            if (!e->has_style())
                touched += "#" + std::string(tool::utf8::from_wchars(e->get_attribute(html::attr::id)).view()) + " ";
        }
        EXPECT_EQ(touched, row.touched) << row.rules;
    }
}

// What was found out about many siblings is for as long as they stay as they are.
TEST(Cascade, SeesWhatChangesInALongList) {
    std::string list = "<style>:checked ~ p { z-index: 1 } [title] ~ p { order: 1 } p:empty ~ p { zoom: 2 }</style>";
    for (int i = 0; i < 40; ++i) list += "<p>x</p>";
    laid_out_page page(list);
    element& first = *page.find(u"p");
    // The pair tells whether the rule for a checked sibling and the one for an empty sibling reach
    // the last paragraph. The update() comes first, so that the change just made is taken in.
    const auto last = [&] {
        page.view->update();
        const html::style& s = page.view->root()->select_all(u"p").back()->used_style(*page.view);
        return std::pair(s.z_index.is_set(), s.zoom.is_set());
    };
    EXPECT_EQ(last(), std::pair(false, false));
    first.set_state(page.view.get(), html::element_state::checked);
    EXPECT_EQ(last(), std::pair(true, false));
    first.clear_state(page.view.get(), html::element_state::checked);
    // The checked state was cleared just before, so only the emptied first paragraph can now have
    // an effect on the last one, 39 places further on.
    first.set_text(u"", page.view.get());
    EXPECT_EQ(last(), std::pair(false, true));
}

// Who asks for others that ask for others again finds their answers: this would take minutes otherwise.
TEST(Cascade, SearchesALongListOnce) {
    // The paragraph at index 1500 has 1500 others before it, which is the first count. The nested
    // form needs one more paragraph in between and so loses one, 1499. After the last one, at
    // index 1999, gets a title too, the counts are 1999 and 1998.
    const struct {
        const char* selector;
        int before, now;  // how many it is about: one in the middle has a title, and then also the last
    } rows[] = {{"p:has(~ [title])", 1500, 1999},         {"p:has(~ p:has(~ [title]))", 1499, 1998},
                {"p:has(~ [title] ~ p)", 1999, 1999},     {"p:has(~ :nth-child(3 of p:not([title])))", 2, 2},
                {"p:nth-last-child(2 of [title])", 0, 1}, {"body:has([title]:last-child) p", 0, 2000}};
    for (const auto& row : rows) {
        std::string list = std::string("<style>") + row.selector + " { z-index: 1 }</style><body>";
        for (int i = 0; i < 2000; ++i) list += i == 1500 ? "<p title=x></p>" : "<p></p>";
        laid_out_page page(list);
        // The array is taken once and stays good for both counts, because only an attribute
        // changes and no paragraph comes or goes.
        const auto all = page.view->root()->select_all(u"p");
        const auto count = [&] {
            page.view->update();
            return std::count_if(all.begin(), all.end(),
                                 [&](const auto& p) { return p->used_style(*page.view).z_index.is_set(); });
        };
        EXPECT_EQ(count(), row.before) << row.selector;
        all.back()->set_attribute(html::attr::title, u"x", page.view.get());
        EXPECT_EQ(count(), row.now) << row.selector;
        // A search from the root must find as many elements as the rule has styled, so selecting
        // and styling are held to the same answer.
        EXPECT_EQ(page.view->root()->select_all(tool::utf8::to_wide_string(row.selector)).size(), row.now);
    }
}

TEST(Cascade, SeesWhoMovesInALongList) {
    std::string list = "<style>i ~ p { z-index: 1 }</style><body><i>x</i>";
    for (int i = 0; i < 40; ++i) list += "<p>x</p>";
    laid_out_page page(list);
    element& body = *page.find(u"body");
    const tool::handle<element> one = page.view->root()->select_all(u"p")[10];
    EXPECT_TRUE(one->used_style(*page.view).z_index.is_set());
    // This copies the children, since the list has to be reversed without touching the body until
    // arrange_children() gets the new order.
    tool::array<tool::handle<html::node>> order(body.children());
    std::reverse(order.begin(), order.end());
    EXPECT_TRUE(body.arrange_children(order, page.view.get()));
    // The i now stands behind all paragraphs, so none follows it any more. The style is asked for
    // without an update() in between, so the move itself must have dropped the old one.
    EXPECT_FALSE(one->used_style(*page.view).z_index.is_set());
}

// Whatever classes come and go, and wherever elements move, the styles are those that the page would get anew.
TEST(Cascade, KeepsUpWithChanges) {
    laid_out_page page(components_page());
    page.view->set_animations_enabled(false);
    html::document& root = *page.view->root();
    auto all = root.select_all(u"body *");
    unsigned seed = 1;
    auto next = [&seed](int count) { return int((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    for (int round = 0; round < 20; ++round) {
        for (int change = 0; change < 3; ++change) {
            // The classes of one element go to another.
            tool::ustring classes = all[next(all.size())]->get_attribute(html::attr::class_);
            all[next(all.size())]->set_attribute(html::attr::class_, classes, page.view.get());
        }
        tool::handle<element> moved = all[next(all.size())];
        all[next(all.size())]->append_child(moved, page.view.get());
        page.view->update();
        // The order counts: kept holds what the changes have left or renewed, and only after the
        // reset does fresh hold what the rules give from scratch. A style that a change should
        // have dropped but did not shows up as a difference.
        auto kept = styles_of(page);
        root.reset_subtree_style();
        auto fresh = styles_of(page);
        int i = 0;
        for (const auto& e : root.select_all(u"*")) {
            EXPECT_TRUE(kept[i]->equals(*fresh[i])) << round << " " << e->debug_name().view();
            ++i;
        }
    }
}

// Rules with ":has()" are found by the names that stand in an element, once there are many of a kind.
TEST(Cascade, FindsRulesByWhatElementsContain) {
    std::string markup = "<style>";
    // Each pattern becomes 24 rules that differ in the class they look for and in the value they
    // set. For i = 3 the first one reads "p:has(.n3) { z-index: 4 }", so a wrong rule shows in the
    // number.
    for (const char* rule :
         {"p:has(.n%d) { z-index: %d }", ":has(> .n%d) { order: %d }", "div:has(.m1, .n%d) b { width: %dpx }",
          "p:has(> b.n%d) + p > b { height: %dpx }", ".c:has(b .n%d)::before { content: 'x'; width: %dpx }",
          "p:has(.n%d):not(:has(.m1)) { zoom: %d }", "div:has(p:has(.n%d)) > p { left: %dpx }"}) {
        for (int i = 0; i < 24; ++i) markup += tool::format(rule, i, i + 1).c_str();
    }
    markup += "</style>";
    const char* const tags[] = {"div", "p class=c", "b", "b class=m1"};
    unsigned seed = 1;
    auto next = [&seed](int count) { return int((seed = seed * 1103515245 + 12345) >> 16 & 0x7FFF) % count; };
    for (int i = 0; i < 40; ++i)
        markup += tool::format("<div><%s><b><b class=n%d></b></b></div>", tags[next(4)], next(40)).c_str();
    laid_out_page page(markup);
    html::document& root = *page.view->root();
    const auto all = root.select_all(u"body *");
    for (int round = 0; round < 4; ++round) {
        const auto found = styles_of(page);
        // The same page is styled once more without the index, and that result is the measure for
        // what the index found.
        root.styles().make_index(false);
        root.reset_subtree_style();
        const auto plain = styles_of(page);
        root.styles().make_index();
        int i = 0;
        for (const auto& e : root.select_all(u"*")) {
            EXPECT_TRUE(found[i]->equals(*plain[i])) << round << " " << e->debug_name().view();
            ++i;
        }
        // The styles from the plain search are dropped and made again with the index, so that the
        // changes below meet styles that came from it.
        root.reset_subtree_style();
        page.view->update();
        // The new class replaces the old ones and is always one that the rules ask for. Together
        // with the move, this changes what elements contain, so the next round compares both ways
        // on another tree.
        all[next(all.size())]->set_attribute(html::attr::class_, tool::wformat("n%d", next(24)), page.view.get());
        all[next(all.size())]->append_child(all[next(all.size())], page.view.get());
        page.view->update();
    }
}

}  // namespace
