// Drop-downs: what they show, when their list opens and closes, and that the page hears of each change once.
#include "foundation/encodings.h"
#include "layout/used_sizes.h"
#include "tests/controls/list_page.h"
#include "tests/script/script_page.h"
#include "view/popups/popups.h"

#include <gtest/gtest.h>

namespace {

using tests::list_page;

// Closes the select itself, so the markup put before it must leave its element open. Beet is
// disabled and has to be skipped by the keys, and Cherry has no value of its own, so its text
// serves as one.
constexpr const char* fruits =
    "<option value=1>Apple</option><option value=2 selected>Banana</option><option disabled>Beet</option>"
    "<option>Cherry</option></select><p id=p>Elsewhere</p>";

class drop_down_page : public list_page {
public:
    // The base builds the page before d is looked up in it. The pointer owns nothing and is good
    // as long as the element is in the page.
    explicit drop_down_page(const char* start = "<select id=d>")
        : list_page((std::string(start) + fruits).c_str()), d(find(u"#d")) {}
    std::string caption() { return tool::utf8::from_wchars(find(u"caption")->get_text_content()).c_str(); }
    bool is_open() { return !view->popups().shown().is_empty(); }
    // Leaves out presses and clicks and joins the rest without spaces, so two changes read
    // "change1change1".
    std::string changes() {
        std::istringstream all(notices_heard());
        std::string changes;
        for (std::string one; all >> one;) changes += one.starts_with("change") ? one : "";
        return changes;
    }
    // Moves the frame time on instead of waiting, so that the next click is not taken together
    // with the one before.
    void wait_for_next_click() { view->set_frame_time(view->frame_time() + 500); }

    html::element* const d;
};

// While the list is closed, a key changes the value at once: Down leads from Banana past the
// disabled Beet to Cherry. While it is open, the caption follows the keys, but the page hears
// nothing until Enter. Escape brings Banana back, and so does coming back to it by hand, which is
// no change even with Enter.
TEST(DropDowns, FollowTheKeys) {
    const struct {
        const char *keys, *caption, *changes;
        bool is_open;
    } cases[] = {
        {"", "Banana", "", false},
        {"Down", "Cherry", "change1", false},
        {"a", "Apple", "change1", false},
        {"PageUp PageUp", "Apple", "change1", false},
        {"Alt+Down Down", "Cherry", "", true},
        {"Space Down Enter", "Cherry", "change1", false},
        {"Alt+Down Up Enter", "Apple", "change1", false},
        {"Alt+Down c Enter", "Cherry", "change1", false},
        {"Alt+Down Down Up Enter", "Banana", "", false},
        {"Alt+Down Down Escape", "Banana", "", false},
        {"Alt+Down Down Escape Down", "Cherry", "change1", false},
    };
    for (const auto& c : cases) {
        drop_down_page page;
        page.view->set_focus(page.d);
        page.press(c.keys);
        EXPECT_EQ(page.changes(), c.changes) << c.keys;
        EXPECT_EQ(page.caption(), c.caption) << c.keys;
        EXPECT_EQ(page.is_open(), c.is_open) << c.keys;
        // An open list has the focus itself; closing it has to give the focus back to the
        // drop-down.
        EXPECT_EQ(page.view->focus_element() == page.d, !c.is_open) << c.keys;
    }
}

// Whoever only looks has chosen nothing, though the arrows need a line to begin with.
TEST(DropDowns, StayWithoutAChoice) {
    // The last case looks around, leaves, and opens the list again. It has to begin anew at Apple,
    // so that one Down and Enter choose Banana with the value 2, as if nobody had looked before.
    const struct {
        const char *keys, *value, *changes;
    } cases[] = {
        {"Alt+Down", "", ""},
        {"Alt+Down Escape", "", ""},
        {"Alt+Down Down Down Escape", "", ""},
        {"Alt+Down Down Down Escape Alt+Down Down Enter", "2", "change1"},
    };
    for (const char* start : {"<select id=d>", "<select id=d placeholder=Choose>"}) {
        for (const auto& c : cases) {
            drop_down_page page(start);
            // Takes away the choice of Banana that the markup brings.
            page.d->set_value(page.view.get(), {});
            page.view->set_focus(page.d);
            page.press(c.keys);
            // A click elsewhere closes a list that is still open, which must not choose the
            // current line either.
            page.click(u"#p");
            EXPECT_EQ(page.value(u"#d"), c.value) << start << c.keys;
            EXPECT_EQ(page.changes(), c.changes) << start << c.keys;
        }
    }
    // Other options may still bring one.
    list_page page("<select id=d placeholder=Choose><option>A</select>");
    page.view->set_focus(page.find(u"#d"));
    page.press("Alt+Down Down Escape");
    constexpr std::string_view others = "<option>B<option selected>C";
    // Replaces the options in the popup after it was left without a choice. The one marked as
    // selected becomes the value, although a look had been undone before.
    page.view->set_element_html(*page.find(u"popup"), tool::bytes_of(others), {});
    page.view->update();
    EXPECT_EQ(page.value(u"#d"), "C");
}

TEST(DropDowns, FollowTheMouse) {
    drop_down_page page;
    page.click(u"#d");
    page.view->update();
    ASSERT_TRUE(page.is_open());
    // The popup may be wider than the field, but not narrower.
    EXPECT_GE(page.find(u"popup")->layout().border_box().width(), page.d->layout().border_box().width());
    page.click(u"option:last-child");
    // The mouse gives the reason 0, where the keys give 1.
    EXPECT_EQ(page.changes(), "change0");
    EXPECT_EQ(page.value(u"#d"), "Cherry");
    EXPECT_FALSE(page.is_open());
    EXPECT_EQ(page.view->focus_element(), page.d);

    // Who has chosen may open it at once. The press that closes the list doesn't open it again.
    page.click(u"#d");
    page.view->update();
    ASSERT_TRUE(page.is_open());
    // The press closes the list as it falls outside of it, and the same click then reaches the
    // field, which must not open it again.
    page.click(u"#d");
    page.view->update();
    EXPECT_FALSE(page.is_open());
    page.wait_for_next_click();
    page.click(u"#d");
    page.view->update();
    EXPECT_TRUE(page.is_open());
    page.click(u"#p");
    EXPECT_FALSE(page.is_open());
    EXPECT_EQ(page.changes(), "");
}

// Caption, button and popup are made as needed. A page may bring one of them, and the field must
// then use it in place and not add a second.
TEST(DropDowns, MakeOnlyThePartsThatAreMissing) {
    const char* starts[] = {
        "<select id=d>",
        "<select id=d><caption id=own></caption>",
        "<select id=d><button role=dropdown id=own></button>",
        "<widget type=dropdown-select id=d>",
    };
    for (const char* start : starts) {
        drop_down_page page(start);
        EXPECT_EQ(page.caption(), "Banana") << start;
        // Three in all, whoever made them.
        EXPECT_EQ(page.view->root()->select_all(u"#d > caption, #d > [role=dropdown], #d > popup").size(), 3) << start;
        // Null for the cases in which the page brings no part.
        const html::element* own = page.find(u"#own");
        EXPECT_TRUE(!own || own->parent() == page.d) << start;
        page.view->set_focus(page.d);
        page.press("Down");
        EXPECT_EQ(page.value(u"#d"), "Cherry") << start;
    }
}

// The popup that a drop-down makes is matched by popup.list under a select, but a bare .list must
// not reach it: neither scripts that search for the class nor the rule for max-width find it,
// while the rule that names the popup sets its colour.
TEST(DropDowns, LeaveThePagesOwnNamesToIt) {
    tests::script_page p(
        "<style>.list { max-width: 30px } select > popup.list { color: #f00 }</style><p class=list><select><option>a</select>");
    p.eval("document.$('select').value = 'a'");
    p.expect({{"document.$$('.list').map(e => e.tag).join()", "p"},
              {"document.$('option').closest('.list').tag", "p"},
              {"const list = document.$('popup.list').style; [list.maxWidth != '30px', list.color].join()", "true,#FF0000"}});
}

TEST(DropDowns, ShowWhatTheyAreGiven) {
    drop_down_page page;
    // A number finds the option whose value is written as "1".
    page.d->set_value(page.view.get(), 1);
    EXPECT_EQ(page.caption(), "Apple");
    page.find(u"[value='1']")->remove(true, page.view.get());
    page.view->update();
    EXPECT_EQ(page.caption(), "Banana") << "the first one that is left";
    EXPECT_EQ(page.changes(), "");
    // Two options are marked as selected here, and the first one counts. It may be shown although
    // it is disabled and can't be chosen by people.
    drop_down_page invited("<select id=d><option selected disabled>Choose</option>");
    EXPECT_EQ(invited.caption(), "Choose");
    drop_down_page empty("<select id=d placeholder=Choose>");
    // With a placeholder, losing the chosen option leads back to the placeholder, and not to the
    // first option that is left.
    empty.find(u"[selected]")->remove(true, empty.view.get());
    empty.view->update();
    EXPECT_EQ(empty.caption(), "Choose");
    // Showing the placeholder must not ask for another update each time, or the view would never
    // come to rest.
    EXPECT_FALSE(empty.view->update()) << "and that is all there is to do";
    EXPECT_TRUE(empty.d->is_empty());
}

TEST(DropDowns, FollowTheTextsOfTheirOptions) {
    drop_down_page page;
    page.view->update();
    const int width = page.d->layout().border_box().width();
    page.find(u"[selected]")->set_text(u"Plum", page.view.get());
    page.view->update();
    EXPECT_EQ(page.caption(), "Plum");
    page.find(u"[value='1']")->set_text(u"Apples from the orchard", page.view.get());
    page.view->update();
    // The field is as wide as its longest option needs, not just the chosen one, so it keeps its
    // width when the choice changes.
    EXPECT_GT(page.d->layout().border_box().width(), width) << "there is room for each of them";
    // A caption written by the page is kept by the update and not overwritten with the text of the
    // option.
    page.find(u"caption")->set_text(u"Our own words", page.view.get());
    page.view->update();
    EXPECT_EQ(page.caption(), "Our own words");
    EXPECT_EQ(page.changes(), "");
    // Takes out the parts together with the options; the update after it has to get along with
    // neither.
    page.d->clear(page.view.get());  // with its caption
    page.view->update();
    // Plum and Banana are both selected: the caption names the first and the count tells of one
    // more.
    drop_down_page several("<widget type=dropdown-multi-select id=d><option selected>Plum</option>");
    EXPECT_EQ(several.find(u"var")->get_text_content(), u"+1");
    several.find(u"[value='2']")->remove(true, several.view.get());
    several.view->update();
    // With nothing more to count a space is left, not an empty text.
    EXPECT_EQ(several.find(u"var")->get_text_content(), u" ");
}

TEST(DropDowns, TakeNewMarkup) {
    drop_down_page page("<div style='flow: horizontal'><select id=d>");
    auto put = [&](const char16_t* where, std::string_view markup) {
        page.view->set_element_html(*page.find(where),
                                    {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, {});
    };
    put(u"div", "<select id=d></select>");
    // Asking for the style is enough to have the parts made, so the markup that follows replaces
    // them along with the options.
    page.find(u"#d")->used_style(*page.view);  // makes its parts
    put(u"#d", "<option>Cherry<option>Damson");
    // Measures the parent before any update, when the new options are there but the parts may have
    // to be made during the measuring itself.
    html::layout::get_max_content_width(*page.view, *page.find(u"div"));
    page.view->update();
    EXPECT_EQ(page.caption(), "Cherry");
}

TEST(DropDowns, TellOfAListElsewhere) {
    // The list is a popup of the page's own, found by its id, and not a child of the drop-down.
    list_page page(
        "<select id=d popup=list></select><popup id=list type=select><option value=x>ex<option value=y>why</popup>");
    page.view->update();
    page.view->set_focus(page.find(u"#d"));
    // Drops what setting up has told, so that the checks below begin with silence.
    page.notices_heard();
    page.press("Alt+Down Down Enter");
    EXPECT_EQ(page.notices_heard(), "change1");
    EXPECT_EQ(page.value(u"#d"), "y");
    page.press("Up");
    EXPECT_EQ(page.notices_heard(), "change1") << "while it is closed";
    EXPECT_EQ(page.value(u"#d"), "x");
    // The script sets the value on the list, not on the field. The field takes it over, silently,
    // when the list is opened and closed.
    page.find(u"#list")->set_value(page.view.get(), u"y");
    page.press("Alt+Down Escape");
    EXPECT_EQ(page.notices_heard(), "") << "a script's choice is no change of the user's";
    EXPECT_EQ(page.value(u"#d"), "y");
}

// Only a choice takes the place of what is typed.
TEST(DropDowns, SuggestWhatCanBeTyped) {
    // With an edit as caption the text is the value, whether or not an option has it. Opening the
    // list and pressing Enter without moving keeps "xyz"; End goes to Cherry, and Enter takes it.
    // Choosing Cherry once more is no second change.
    const struct {
        const char *keys, *value, *changes;
    } cases[] = {
        {"", "xyz", ""},
        {"Alt+Down Enter", "xyz", ""},
        {"Alt+Down Down Escape", "xyz", ""},
        {"Alt+Down End Enter", "Cherry", "change1"},
        {"Alt+Down End Enter Alt+Down Enter", "Cherry", "change1"},
    };
    for (const auto& c : cases) {
        drop_down_page page("<select id=d><caption style='behavior: edit'></caption>");
        EXPECT_EQ(page.value(u"#d"), "Banana");
        page.view->set_focus(page.find(u"caption"));
        // Selects the whole text, so that x replaces "Banana" and yz then follows it.
        page.write(u"{Ctrl+KeyA}x");
        EXPECT_EQ(page.changes().substr(0, 6), "change");
        page.write(u"yz");
        // Typing has told changes of its own, which are dropped before the keys of the case.
        page.changes();
        page.press(c.keys);
        EXPECT_EQ(page.value(u"#d"), c.value) << c.keys;
        EXPECT_EQ(page.changes(), c.changes) << c.keys;
    }
}

TEST(DropDowns, GiveTheirOptionsBack) {
    drop_down_page page;
    page.d->set_value(page.view.get(), 1);
    // With a size the select is a list that stands in the page, so the options have to come out of
    // the popup and be its children again, with the choice kept.
    page.d->set_attribute(html::attr::size, u"4", page.view.get());
    page.view->update();
    page.view->update();
    EXPECT_EQ(page.view->root()->select_all(u"#d > option").size(), 4);
    EXPECT_EQ(page.value(u"#d"), "1");
}

// Down goes from Banana to Cherry, Space checks it, and Home and Space check Apple. With Banana
// that makes three: the caption shows Apple, the first in the list, and the count says "+2".
TEST(DropDowns, CountWhatElseIsChecked) {
    drop_down_page page("<widget type=dropdown-multi-select id=d>");
    page.view->set_focus(page.d);
    page.press("Alt+Down Down Space Home Space");
    EXPECT_EQ(page.changes(), "change1change1");
    EXPECT_EQ(page.find(u"#d > var")->get_text_content(), u"+2");
    EXPECT_EQ(page.caption(), "Apple");
    page.press("Enter");
    // Each check was told when it was made, so closing the list has nothing to add.
    EXPECT_EQ(page.changes(), "");
    // Values that are numbers stay numbers; Cherry has just its text and comes in quotes.
    EXPECT_EQ(page.value(u"#d"), "[1,2,\"Cherry\"]");
    // A click on the text checks as well, and the list waits for the next one.
    page.wait_for_next_click();
    page.click(u"#d");
    page.view->update();
    page.click(u"option[value='1']");
    // Both clicks take a check away and leave Cherry. Unlike in a list with one choice, a click
    // doesn't close it.
    page.click(u"option[value='2']");
    EXPECT_EQ(page.value(u"#d"), "[\"Cherry\"]");
    EXPECT_TRUE(page.is_open());
}

}  // namespace
