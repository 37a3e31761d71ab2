// Trees open and close, and their check marks tell of what they hold.
#include "graphics/bitmap.h"
#include "tests/controls/list_page.h"
#include "view/input/timers.h"

#include <gtest/gtest.h>

namespace {

using html::element_state;
using tests::list_page;

// Opens, closes and checks the branches of three kinds of tree by keys and by mouse, and compares
// what can be seen and what is chosen. tree_of() makes a small tree with one closed branch,
// shown() tells which options are visible, and the page's options() lists them with their marks.
// In that list ">" stands before the option the cursor is on, "+" before a chosen one and "~"
// before a branch that is partly checked. Clicks on icons need the page drawn once beforehand, as
// the icons get their places then.
std::string tree_of(const char* type, const char* attributes = "") {
    return std::string("<widget id=list type=") + type + " " + attributes +
           ">"
           "<option id=node><caption>Fruits</caption><option>Apple</option><option>Pear</option></option>"
           "<option>Bread</option></widget>";
}

std::string shown(list_page& page) {
    std::string all;
    // One digit for each option in document order, inner ones included: "1001" is Fruits closed,
    // with Apple and Pear hidden and Bread in sight.
    for (const auto& e : page.view->root()->select_all(u"option")) all += e->is_visible_up_to(*page.view) ? '1' : '0';
    return all;
}

TEST(Trees, OpenAndCloseByKeys) {
    // Right opens a closed branch and, pressed again, goes to its first child. In a tree-view Left
    // goes from the child to its parent and closes on the next press, but in a tree it closes the
    // branch at once. With dir=rtl the two keys change places. Closing leaves the choice alone, so
    // a hidden Apple can still be chosen.
    const struct {
        const char *type, *attributes, *keys, *shown, *options;
    } cases[] = {
        {"tree-view", "", "Home", "1001", ">+Fruits Apple Pear Bread"},
        {"tree-view", "", "Home Right", "1111", ">+Fruits Apple Pear Bread"},
        {"tree-view", "", "Home Right Right", "1111", "Fruits >+Apple Pear Bread"},
        {"tree-view", "", "Home Right End Left", "1111", "Fruits Apple Pear >+Bread"},
        {"tree-view", "", "Home Right Right Left", "1111", ">Fruits +Apple Pear Bread"},
        {"tree-view", "dir=rtl", "Home Left", "1111", ">+Fruits Apple Pear Bread"},
        {"tree-view", "dir=rtl", "Home Left Left Right Right", "1001", ">Fruits +Apple Pear Bread"},
        {"tree", "", "Home Right Right", "1111", "Fruits >+Apple Pear Bread"},
        {"tree", "", "Home Right Right Left", "1001", "Fruits +Apple Pear Bread"},
    };
    for (const auto& c : cases) {
        list_page page(tree_of(c.type, c.attributes).c_str());
        page.view->set_focus(page.find(u"#list"));
        page.press(c.keys);
        EXPECT_EQ(shown(page), c.shown) << c.type << ": " << c.keys;
        EXPECT_EQ(page.options(), c.options) << c.type << ": " << c.keys;
    }
}

TEST(Trees, ArrowsGoOnFromTheIconThatWasClicked) {
    // The click on the icon opens Fruits, so Right goes on to Apple and Left closes it again. Home
    // starts from Bread instead, and two steps down from there reach Apple. In the last row the
    // mouse just passes over the icon, so Right starts from Bread, where the cursor was, and opens
    // nothing.
    const struct {
        const char *type, *attributes, *keys, *shown, *options;
        bool clicks = true;
    } cases[] = {
        {"tree-view", "", "Right", "11111", "Bread Fruits >+Apple Pear Milk"},
        {"tree-view", "", "Left", "11001", "Bread >Fruits Apple Pear Milk"},
        {"tree-view", "dir=rtl", "Right", "11001", "Bread >Fruits Apple Pear Milk"},
        {"tree-view", "", "Down", "11111", "Bread Fruits >+Apple Pear Milk"},
        {"tree", "", "Right", "11111", "Bread Fruits >+Apple Pear Milk"},
        {"tree", "", "Left", "11001", "Bread Fruits Apple Pear Milk"},
        {"tree-checkmarks", "", "Right", "11111", "Bread Fruits >Apple Pear Milk"},
        {"tree-checkmarks", "", "Home Down Down", "11111", "Bread Fruits >Apple Pear Milk"},
        {"tree-view", "", "Right", "11001", ">Bread Fruits Apple Pear Milk", false},
    };
    for (const auto& c : cases) {
        list_page page((std::string("<widget id=list type=") + c.type + " " + c.attributes +
                        "><option>Bread</option><option id=node><caption>Fruits</caption><option>Apple</option>"
                        "<option>Pear</option></option><option>Milk</option></widget>")
                           .c_str());
        const tool::handle<gool::bitmap> picture = new gool::bitmap({400, 300}, false);
        page.view->render_to_image(*picture);  // by then, the icons have their places
        html::element& node = *page.find(u"#node");
        // The icon lies 6 pixels outside the option: left of it, or right of its far edge in a
        // right-to-left tree. Any attribute counts as dir=rtl here, so a row with another one
        // would need a different test.
        const int beside = *c.attributes ? node.layout().width + 6 : -6;
        const gool::point icon = node.position_in_view(*page.view) + gool::point{beside, 8};
        // Has to come before the click: focusing puts the cursor on Bread, and the click must then
        // make Fruits the start for the arrows.
        page.view->set_focus(page.find(u"#list"));  // where the cursor is on the first one
        page.mouse(html::mouse_code::move, icon);
        if (c.clicks) page.click_at(icon);
        page.press(c.keys);
        EXPECT_EQ(shown(page), c.shown) << c.type << " " << c.attributes << ": " << c.keys;
        EXPECT_EQ(page.options(), c.options) << c.type << " " << c.attributes << ": " << c.keys;
    }
}

TEST(Trees, OpenByTheirIconsAndByDoubleClicks) {
    list_page page(tree_of("tree-view").c_str());
    const tool::handle<gool::bitmap> picture = new gool::bitmap({400, 300}, false);
    page.view->render_to_image(*picture);  // by then, the icons have their places
    const gool::point icon = page.find(u"#node")->position_in_view(*page.view) + gool::point{-6, 8};
    page.mouse(html::mouse_code::move, icon);
    page.click_at(icon);
    EXPECT_EQ(shown(page), "1111");
    // The second click on the icon closes the branch, so two of them in a row aren't taken for a
    // double click that opens it.
    page.click_at(icon);
    EXPECT_EQ(shown(page), "1001");
    EXPECT_EQ(page.options(), "Fruits Apple Pear Bread") << "an icon chooses nothing";
    page.click(u"caption");
    page.click(u"caption");
    // Runs the click timer by hand, so the test needn't wait for it after the two clicks.
    page.view->on_timer(html::input_timer::clicks);
    EXPECT_EQ(shown(page), "1111");
}

TEST(Trees, SumUpWhatTheirPageHasChecked) {
    list_page page(
        "<widget type=tree-checkmarks><option><caption>A</caption><option "
        "selected>a</option><option>b</option></option>"
        "<option expanded><caption>B</caption><option selected>c</option></option></widget>");
    // One of A's two options is selected, so A is partly checked. B's single one is, so B is
    // checked as a whole. The cursor begins on the first selected option, though its branch is
    // closed.
    EXPECT_EQ(page.options(), "~A >+a b +B +c");
}

TEST(Trees, SumUpTheirCheckMarks) {
    list_page page(tree_of("tree-checkmarks").c_str());
    page.view->set_focus(page.find(u"#list"));
    // The steps build on each other on one page. Apple alone makes Fruits "~", and Pear with it
    // makes it "+", but the value names the two fruits and not their branch. Space on the checked
    // branch then clears both.
    const struct {
        const char *keys, *options, *value, *heard;
    } steps[] = {
        {"Home Right Down Space", "~Fruits >+Apple Pear Bread", "[\"Apple\"]", "change1"},
        {"Down Space", "+Fruits +Apple >+Pear Bread", "[\"Apple\",\"Pear\"]", "change1"},
        {"Left Space", ">Fruits Apple Pear Bread", "[]", "change0"},
    };
    for (const auto& s : steps) {
        page.press(s.keys);
        EXPECT_EQ(page.options(), s.options) << s.keys;
        EXPECT_EQ(page.value(u"#list"), s.value) << s.keys;
        EXPECT_EQ(page.notices_heard(), s.heard) << s.keys;
    }
}

}  // namespace
