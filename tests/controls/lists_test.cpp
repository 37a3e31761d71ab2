// Lists: what the mouse, the keys and typed letters choose, and what the page hears of it.
#include "tests/controls/list_page.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

namespace {

using html::mouse_code;
using tests::list_page;

// Banana alone begins as chosen, and Beet is disabled, so keys and letters have to pass over it.
// Three names begin with b in either case. Apple and Banana are worth their numbers, blackberry
// and Cherry their own texts, which is why a list of several gives [2,"blackberry"].
constexpr const char* fruits =
    "<option value=1>Apple</option><option value=2 selected>Banana</option><option disabled>Beet</option>"
    "<option>blackberry</option><option>Cherry</option>";

std::string list_of(const char* type) {
    return std::string("<widget id=list type=") + type + ">" + fruits + "</widget>";
}

// Each row gets a page of its own, where Banana is chosen. The first row presses nothing: the
// focus alone marks Banana as current and tells nobody of a change.
TEST(Lists, FollowTheKeys) {
    // Letters typed soon after each other make one beginning: "b a" goes to blackberry and then,
    // as "ba", back to Banana, whereas after a pause "a" stands alone and finds Apple. "b b" steps
    // on among the lines with b and wraps round. In "c h x" nothing begins with "chx", so Cherry
    // stays and one change is heard. In "End Down" the second key finds no further line and is
    // silent too. Switches and checkmarks only move the current line with Down; Space then chooses
    // it.
    const struct {
        const char *type, *keys, *options, *heard, *value;
    } cases[] = {
        {"select", "", "Apple >+Banana Beet blackberry Cherry", "", "2"},
        {"select", "Down", "Apple Banana Beet >+blackberry Cherry", "change1", "blackberry"},
        {"select", "End Down", "Apple Banana Beet blackberry >+Cherry", "change1", "Cherry"},
        {"select", "Right", "Apple Banana Beet blackberry >+Cherry", "change1", "Cherry"},
        {"select", "Home", ">+Apple Banana Beet blackberry Cherry", "change1", "1"},
        {"select", "b", "Apple Banana Beet >+blackberry Cherry", "change1", "blackberry"},
        {"select", "b b", "Apple >+Banana Beet blackberry Cherry", "change1 change1", "2"},
        {"select", "b a", "Apple >+Banana Beet blackberry Cherry", "change1 change1", "2"},
        {"select", "b Pause a", ">+Apple Banana Beet blackberry Cherry", "change1 change1", "1"},
        {"select", "c h x", "Apple Banana Beet blackberry >+Cherry", "change1", "Cherry"},
        {"select-switch", "Down", "Apple +Banana Beet >blackberry Cherry", "", "2"},
        {"select-switch", "Down Space", "Apple Banana Beet >+blackberry Cherry", "change1", "blackberry"},
        {"select-multiple", "Shift+Down", "Apple +Banana Beet >+blackberry Cherry", "change1", "[2,\"blackberry\"]"},
        {"select-checkmarks", "Down", "Apple +Banana Beet >blackberry Cherry", "", "[2]"},
        {"select-checkmarks", "Down Space", "Apple +Banana Beet >+blackberry Cherry", "change1", "[2,\"blackberry\"]"},
        {"select-checkmarks", "Ctrl+A", "+Apple >+Banana Beet +blackberry +Cherry", "change1",
         "[1,2,\"blackberry\",\"Cherry\"]"},
    };
    for (const auto& c : cases) {
        list_page page(list_of(c.type).c_str());
        // The focus has to be there before the keys, as they are given to the view and not to the
        // list.
        page.view->set_focus(page.find(u"#list"));
        page.press(c.keys);
        EXPECT_EQ(page.options(), c.options) << c.type << ": " << c.keys;
        EXPECT_EQ(page.notices_heard(), c.heard) << c.type << ": " << c.keys;
        EXPECT_EQ(page.value(u"#list"), c.value) << c.type << ": " << c.keys;
    }
}

// Down and Up have to go by where the options lie, not by their order. The expected way is that of
// four options to a row: nothing chosen, then 0, right to 1, down by four to 5, left to 4 and up
// by four to 0. Flex and grid must agree on it.
TEST(Lists, LeadFromRowToRow) {
    for (const char* style : {"flex; flex-wrap: wrap; align-content: start", "grid; grid-template-columns: repeat(4, 1fr)"}) {
        std::string markup = "<style>option { width: 80px }</style><select id=list size=9 style='width: 400px; display: ";
        markup += style + std::string("'>");
        // Each option ends where the next begins, and its text is its index, so the value tells
        // the position directly. Fourteen make three full rows and one of two.
        for (int i = 0; i < 14; ++i) markup += "<option>" + std::to_string(i);
        list_page page(markup.c_str());
        page.view->set_focus(page.find(u"#list"));
        std::string ways;
        // The value is taken after each key, so that a wrong step shows where it happened and not
        // just where the way ended.
        for (const char* key : {"Down", "Right", "Down", "Left", "Up"}) page.press(key), ways += page.value(u"#list") + " ";
        EXPECT_EQ(ways, "0 1 5 4 0 ") << style;
    }
}

// Nothing is chosen at first, and case doesn't matter. What has been typed is first looked for as
// a beginning: "1 1" finds 11, though 10 would be the next line with a 1. Only when no line begins
// so does a repeated letter step on: "1 1 1" goes from 11 to 12, "c c" from Cyd to Cynthia, and a
// third c wraps back to Cyd.
TEST(Lists, FindTheLineThatIsTyped) {
    const struct {
        const char *keys, *value;
    } cases[] = {
        {"C y n", "Cynthia"}, {"c y", "Cyd"}, {"c c", "Cynthia"}, {"c c c", "Cyd"},
        {"1", "1"},           {"1 1", "11"},  {"1 1 1", "12"},
    };
    for (const char* type : {"select", "tree", "dropdown-select"}) {
        for (const auto& c : cases) {
            const std::string start = std::string("<widget id=list type=") + type;
            list_page page((start + "><option>Ann<option>Cyd<option>Nora<option>Cynthia<option>1<option>10<option>11"
                                    "<option>12</widget>")
                               .c_str());
            page.view->set_focus(page.find(u"#list"));
            page.press(c.keys);
            EXPECT_EQ(page.value(u"#list"), c.value) << type << ": " << c.keys;
        }
    }
}

// A list without a choice still has a current line, the first, but doesn't check it. The first
// Down or Up of a select therefore takes A instead of passing it, and Shift+Down needs three
// presses to reach C. A switch moves on to B at once, since its keys move without choosing. A
// dropdown shows A from the beginning and goes to B, unless a placeholder stands there instead.
TEST(Lists, BeginWithTheFirstLineWhileNothingIsChosen) {
    const struct {
        const char *type, *keys, *options;
    } cases[] = {
        {"select", "", ">A B C"},
        {"select", "Down", ">+A B C"},
        {"select", "Down Down", "A >+B C"},
        {"select", "Up", ">+A B C"},
        {"select-switch", "Down", "A >B C"},
        {"select-multiple", "Down", ">+A B C"},
        {"select-multiple", "Shift+Down Shift+Down Shift+Down", "+A +B >+C"},
        {"tree-view", "Down", ">+A B C"},
        {"dropdown-select", "Down", "A >+B C"},  // as it shows the first one
        {"dropdown-select placeholder=Which?", "Down", ">+A B C"},
        {"dropdown-select placeholder=Which?", "Alt+Down Down", ">+A B C"},
    };
    for (const auto& c : cases) {
        // The type is not quoted, so a row can add an attribute after it, as those with a
        // placeholder do.
        const std::string start = std::string("<widget id=list type=") + c.type;
        list_page page((start + "><option>A</option><option>B</option><option>C</option></widget>").c_str());
        page.view->set_focus(page.find(u"#list"));
        page.press(c.keys);
        EXPECT_EQ(page.options(), c.options) << c.type << ": " << c.keys;
    }
}

// To know their height there, they ask for that of their content, which in turn asks whether it needs a bar.
TEST(Lists, GrowInPopups) {
    tests::script_page page(
        "<select size=3 multiple><option>1</select><script>const list = document.$('select')</script>");
    // With the one from the markup this makes 301 options, and the <div> gives the list a child of
    // another height. The option that is added later brings the children to the 303 that are
    // expected.
    page.eval("list.append('<option>2'.repeat(300)); list.append(\"<div style='height: 30px'></div>\")");
    page.settle();
    page.eval("list.popupAt()");
    page.settle();
    // The list has to be open as a popup by now, so that it is measured anew there. That the
    // script still answers afterwards shows that the measuring came to an end.
    page.eval("list.append('<option>3')");
    page.settle();
    page.expect({{"list.children.length", "303"}});
}

TEST(Lists, FollowTheMouse) {
    list_page page(("<select id=list size=5>" + std::string(fruits) + "</select>").c_str());
    // What the mouse chooses is heard as "change0", what the keys choose as "change1".
    page.click(u"option:first-child");
    EXPECT_EQ(page.options(), ">+Apple Banana Beet blackberry Cherry");
    EXPECT_EQ(page.notices_heard(), "change0");
    // Both clicks are judged together. Had the disabled Beet taken the choice, the click on Apple
    // would have to take it back, and a change would be heard.
    page.click(u"[disabled]");
    page.click(u"option:first-child");
    EXPECT_EQ(page.notices_heard(), "") << "nothing has changed";

    // With the button held, only the last one counts.
    page.mouse(mouse_code::down, page.middle(u"option:first-child"), 1);
    page.mouse(mouse_code::move, page.middle(u"option:nth-child(2)"), 1);
    page.mouse(mouse_code::move, page.middle(u"option:last-child"), 1);
    // Moving with the button held tells nobody yet. The notice comes when the button goes up, once
    // for the whole way from Apple to Cherry.
    EXPECT_EQ(page.notices_heard(), "");
    page.mouse(mouse_code::up, page.middle(u"option:last-child"), 1);
    EXPECT_EQ(page.notices_heard(), "change0");
    EXPECT_EQ(page.value(u"#list"), "Cherry");
}

// A plain click leaves Apple alone and begins the range there. Shift checks all from Apple to
// Cherry except the disabled Beet. Ctrl then turns just Banana over, from checked to unchecked,
// and makes it current while the others stay. Each of the three clicks is one change.
TEST(Lists, CheckRangesAndSingleOptions) {
    list_page page(("<select id=list multiple>" + std::string(fruits) + "</select>").c_str());
    page.click(u"option:first-child");
    auto click = [&](const char16_t* option, unsigned modifiers) {
        for (int code : {mouse_code::down, mouse_code::up})
            page.view->on_mouse(code, 1, modifiers, page.middle(option));
    };
    // Only the bits that press() holds for these keys are passed on: 1 for Shift and 0x40 for
    // Ctrl.
    click(u"option:last-child", html::key_modifier::shift & 1);
    EXPECT_EQ(page.options(), "+Apple +Banana Beet +blackberry >+Cherry");
    click(u"option:nth-child(2)", html::key_modifier::ctrl & 0x40);
    EXPECT_EQ(page.options(), "+Apple >Banana Beet +blackberry +Cherry");
    EXPECT_EQ(page.notices_heard(), "change0 change0 change0");
    page.press("Home Ctrl+Down Ctrl+Space Ctrl+Down");
    EXPECT_EQ(page.options(), "+Apple Banana Beet >+blackberry Cherry");
    // The current line stays where it was: blackberry keeps its ">" while the other enabled lines
    // are checked around it.
    page.press("Ctrl+A");
    EXPECT_EQ(page.options(), "+Apple +Banana Beet >+blackberry +Cherry");
}

// A filter hides it, or people have moved it to another list: the range would go on to the end of this one.
TEST(Lists, BeginRangesAtWhatHasGone) {
    // B is clicked first and then goes, and Shift+click on D has to do without it. Where B is
    // still in the list, hidden or disabled, the range begins at the next line, C. Where it has
    // moved to the second list, D is chosen alone, and B comes last in the texts because options()
    // looks through the whole page.
    const struct {
        const char* deed;
        void (*act)(html::view&, html::element&);
        const char* options;
    } rows[] = {
        {"hide", [](html::view& v, html::element& e) { e.set_attribute(html::attr::hidden, {}, &v); },
         "A B +C >+D E F"},
        {"disable", [](html::view& v, html::element& e) { e.set_attribute(html::attr::disabled, {}, &v); },
         "A B +C >+D E F"},
        {"move", [](html::view& v, html::element& e) { e.parent()->next_element()->append_child(&e, &v); },
         "A C >+D E F B"},
    };
    for (const auto& row : rows) {
        list_page page(
            "<select multiple size=6><option>A<option>B<option>C<option>D<option>E<option>F</select><select "
            "multiple></select>");
        page.click(u"option:nth-child(2)");
        // D is looked up before B goes: after the move the fourth child would be E.
        const tool::handle<html::element> target = page.find(u"option:nth-child(4)");
        row.act(*page.view, *page.find(u"option:nth-child(2)"));
        // Hiding or moving B shifts the lines below it, so the layout has to be up to date before
        // the position of D is asked for.
        page.view->update();
        const gool::point at = target->position_in_view(*page.view) + gool::point{3, 3};
        for (const int code : {mouse_code::down, mouse_code::up}) page.view->on_mouse(code, 1, 1, at);
        EXPECT_EQ(page.options(), row.options) << row.deed;
    }
}

// A value set from code replaces the choice in silence. One that no option has, such as Plum,
// leaves nothing chosen, not even the Banana of the markup. Numbers find the value 1, texts the
// options that have no value of their own.
TEST(Lists, TakeValuesWithoutTellingAnybody) {
    const struct {
        const char* type;
        tool::value set;
        const char *options, *value;
    } cases[] = {
        {"select", 1, ">+Apple Banana Beet blackberry Cherry", "1"},
        {"select", u"Cherry", "Apple Banana Beet blackberry >+Cherry", "Cherry"},
        {"select", u"Plum", "Apple Banana Beet blackberry Cherry", ""},
        {"select-multiple", tool::value::make_array({{tool::value(1), tool::value(u"Cherry")}}),
         "+Apple Banana Beet blackberry +Cherry", "[1,\"Cherry\"]"},
    };
    for (const auto& c : cases) {
        list_page page(list_of(c.type).c_str());
        page.find(u"#list")->set_value(page.view.get(), c.set);
        EXPECT_EQ(page.options(), c.options) << c.type;
        EXPECT_EQ(page.value(u"#list"), c.value) << c.type;
        EXPECT_EQ(page.notices_heard(), "") << c.type;
    }
}

// The array mixes a number with a text and has to come back the same, without the Banana that was
// chosen before.
TEST(Lists, TakeArraysOfScripts) {
    for (const char* type : {"select-multiple", "select-checkmarks", "tree-checkmarks", "dropdown-multi-select"}) {
        tests::script_page page("<body>" + list_of(type));
        EXPECT_EQ(page.eval("const list = document.$('#list'); list.value = [1, 'Cherry']; list.value.join()"),
                  "1,Cherry")
            << type;
    }
}

// As Date.now() makes them, and as calculations do: neither a BigInt nor "20.0".
TEST(Lists, KnowLargeAndComputedNumbers) {
    for (const char* type : {"select", "select size=3", "select multiple"}) {
        const std::string markup = std::string("<form><") + type +
                                   " name=a><option value=20>20<option "
                                   "value=1735500000002>Bob</select>";
        for (const char* number : {"1735500000002", "19.5 + 0.5"}) {
            tests::script_page page(markup);
            // A list of several takes and gives an array, so the number is put into brackets for
            // it.
            const bool takes_several = std::string(type).ends_with("multiple");
            const std::string given = takes_several ? "[" + std::string(number) + "]" : number;
            // The number goes in as script source, so that 19.5 + 0.5 is really calculated. Both
            // sides are compared as JSON within the script: a text would show its quotes there,
            // and a BigInt would make JSON.stringify throw. The large one also needs more than 32
            // bits.
            EXPECT_EQ(page.eval(("const form = document.$('form'); form.value = {a: " + given +
                                 "}; String(JSON.stringify(form.value) == JSON.stringify({a: " + given + "}))")
                                    .c_str()),
                      "true")
                << type << ": " << number;
        }
    }
}

TEST(Lists, ForgetWhatHasLeftThem) {
    list_page page(list_of("select").c_str());
    // This handle lets the option be asked about its state after it has left the list.
    const tool::handle<html::element> chosen = page.find(u"[selected]");
    chosen->remove(false, page.view.get());
    page.view->update();
    EXPECT_EQ(page.value(u"#list"), "");
    EXPECT_FALSE(chosen->stored_state().has(html::element_state::checked));
    page.view->set_focus(page.find(u"#list"));
    // Down begins at the first line again, as nothing is chosen any more, and not where Banana
    // used to be.
    page.press("Down");
    EXPECT_EQ(page.options(), ">+Apple Beet blackberry Cherry");
}

}  // namespace
