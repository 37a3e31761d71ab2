// Links, disclosures and lists that open: who follows, opens and closes them.
#include "tests/controls/control_page.h"

#include <gtest/gtest.h>

namespace {

using html::element_state, html::mouse_code;
using tests::control_page;
namespace key = html::key;

// A link is followed on release, and only if the mouse is over it then. The reason tells mouse and
// keys apart: "link0" for a click, "link1" for Enter or Space.
TEST(Links, AreFollowed) {
    control_page page("<a id=a href='x.htm'>There</a><p>Elsewhere</p><a name=place>Place</a>");
    // Both points are taken before anything is clicked and used for the drags below.
    const gool::point link = page.middle(u"#a"), away = page.middle(u"p");
    page.click(u"#a");
    EXPECT_EQ(page.notices_heard(), "link0");
    EXPECT_EQ(page.view->focus_element(), page.find(u"#a"));

    page.mouse(mouse_code::down, link, 1);
    page.mouse(mouse_code::move, away, 1);
    EXPECT_FALSE(page.find(u"#a")->has_state(element_state::active));
    page.mouse(mouse_code::up, away, 1);
    EXPECT_EQ(page.notices_heard(), "") << "released elsewhere";
    // Leaving and coming back with the button held still counts as a click.
    page.mouse(mouse_code::down, link, 1);
    page.mouse(mouse_code::move, away, 1);
    page.mouse(mouse_code::move, link, 1);
    page.mouse(mouse_code::up, link, 1);
    EXPECT_EQ(page.notices_heard(), "link0");

    page.type(key::enter);
    EXPECT_EQ(page.notices_heard(), "link1");
    constexpr unsigned num_lock = 0x8;
    page.type(key::space, num_lock);
    EXPECT_EQ(page.notices_heard(), "link1") << "a lock is no modifier";

    control_page picture("<a href='x.htm'><img width=20 height=20></a>");
    picture.click(u"img");
    EXPECT_EQ(picture.notices_heard(), "link0") << "of what is laid out by the paragraph around it";
    // Space with Ctrl held is something else than Space, so the link that has the focus is not
    // followed.
    page.type(key::space, 0x40);
    EXPECT_EQ(page.notices_heard(), "");
    EXPECT_FALSE(page.find(u"a[name]")->is_focusable(*page.view)) << "it leads nowhere";
}

// One disclosure sits within another, so a click on the inner summary passes through the outer
// element too and must not toggle it.
TEST(Disclosures, OpenByTheirSummaries) {
    control_page page(
        "<details id=out><summary id=s>Outer</summary><p>Text</p>"
        "<details id=in open><summary id=t>Inner</summary><p id=p>More</p></details></details>");
    html::element *outer = page.find(u"#out"), *inner = page.find(u"#in");
    auto is_open = [](html::element* e) { return e->has_state(element_state::expanded); };
    EXPECT_FALSE(is_open(outer));
    EXPECT_TRUE(is_open(inner));
    EXPECT_EQ(page.boxes(u"p", true), "");

    page.click(u"#s");
    page.view->update();
    EXPECT_TRUE(is_open(outer));
    page.click(u"#t");
    page.view->update();
    EXPECT_FALSE(is_open(inner));
    EXPECT_TRUE(is_open(outer)) << "a click on the inner summary";
    page.click(u"#out > p");
    page.view->update();
    EXPECT_TRUE(is_open(outer)) << "a click on its text";

    page.view->set_focus(page.find(u"#t"));
    page.type(key::space);
    page.view->update();
    EXPECT_TRUE(is_open(inner));
    // The value of the attribute counts, not just its presence: "no" closes what is open.
    inner->set_attribute(html::attr::id_of_name("open"), u"no", page.view.get());
    EXPECT_FALSE(is_open(inner));
}

// Two items are marked as default, but only the first of them opens, hence "010". The two kinds
// differ in one thing: a click on the caption of the open item closes it in a collapsible list and
// does nothing in an expandable one.
TEST(ExpandableLists, HaveOneItemOpen) {
    const std::string items =
        "<li><caption id=a>A</caption></li><li default><caption id=b>B</caption><p>text</p></li>"
        "<li default><caption id=c>C</caption></li></ul>";
    for (const char* kind : {"expandable-list", "collapsible-list"}) {
        control_page page(
            (std::string("<style>caption,li{display:block}</style><ul style='behavior:") + kind + "'>" + items)
                .c_str());
        // Updates the view before it looks, then gives one digit for each item in the order of the
        // page.
        auto open_items = [&] {
            page.view->update();
            std::string all;
            for (const auto& e : page.find(u"body")->select_all(u"li"))
                all += e->has_state(element_state::expanded) ? '1' : '0';
            return all;
        };
        EXPECT_EQ(open_items(), "010") << kind;
        // Only captions open and close; a click on the text of an item leaves it as it is.
        page.click(u"p");
        EXPECT_EQ(open_items(), "010") << kind;
        page.click(u"#a");
        EXPECT_EQ(open_items(), "100") << kind;
        page.view->set_focus(page.find(u"ul"));
        page.key(key::down);
        page.key(key::down);
        // The third press finds the last item open already and stays there, without going round to
        // the first.
        page.key(key::down);
        EXPECT_EQ(open_items(), "001") << kind;
        page.click(u"#c");
        // The first letter tells the collapsible kind from the other.
        EXPECT_EQ(open_items(), kind[0] == 'c' ? "000" : "001") << kind;
        page.click(u"#c");
        EXPECT_EQ(open_items(), "001") << kind;
    }
}

}  // namespace
