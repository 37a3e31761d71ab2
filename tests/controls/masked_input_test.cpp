// Fields for text of a fixed form: what fits, where the typing goes on, and what they are worth.
#include "controls/text_input/edit_mask.h"
#include "platform/system_services.h"
#include "tests/controls/list_page.h"

#include <gtest/gtest.h>

namespace {

using html::behavior::edit_mask;
using tests::list_page;

// Writes the groups as people see them, the current one in [] and the others in (), with the fixed
// text between them as it is. "[ 9]:(05)" is a field whose typing goes on in the first group.
std::string shown(list_page& page) {
    std::string all;
    for (const auto& part : page.find(u"#m")->children()) {
        const html::element* group = part->as_element();
        if (group) all += group->stored_state().has(html::element_state::current) ? '[' : '(';
        all += tool::utf8::from_wchars(group ? group->get_text_content() : tool::ustring(part->chars())).c_str();
        if (group) all += group->stored_state().has(html::element_state::current) ? ']' : ')';
    }
    return all;
}

TEST(MaskedInput, TakesWhatFits) {
    // "#" fills up with spaces and "0" with zeros: 9 becomes " 9", a 5 typed into 00 becomes "05".
    // A full group passes the typing on, and the last one passes the focus to the button, which is
    // where stays is false. While one of two groups is empty, the field is worth "". Up and Down
    // step the current group, and 99 goes round to 0.
    const struct {
        const char *attributes, *keys, *shown, *value;
        bool stays;
    } cases[] = {
        {"mask='##:##' placeholder=_", "", "[  ]:(__)", "", true},
        {"mask='##:##'", "1 2 3 4", "(12):(34)", "12:34", false},
        {"mask='##:##' value='9:05'", "", "[ 9]:(05)", " 9:05", true},
        {"mask='00-##' value='12-34'", "5 Right", "(05)-[34]", "05-34", true},
        {"mask='##:##' value='12:34'", "Backspace Backspace", "[  ]:(34)", "", true},
        {"mask='##:##' value='12:34'", "Up Right Down Down", "(13):[32]", "13:32", true},
        {"mask='##' value=99", "Up", "[ 0]", " 0", true},
        {"mask='@@-_##'", "x y 1 2 3", "(xy)-(1)(23)", "xy-123", false},
        {"mask='@@'", "1", "[  ]", "  ", true},
    };
    for (const auto& c : cases) {
        list_page page(
            ("<input type=masked id=m " + std::string(c.attributes) + "><button id=next>Next</button>").c_str());
        page.view->set_focus(page.find(u"#m"));
        page.press(c.keys);
        EXPECT_EQ(shown(page), c.shown) << c.attributes << " " << c.keys;
        EXPECT_EQ(page.value(u"#m"), c.value) << c.attributes << " " << c.keys;
        EXPECT_EQ(page.view->focus_element() == page.find(u"#m"), c.stays) << c.keys;
    }
    // Focused in this way no group is current yet, so Up has to begin with the first, which goes
    // from 12 to 13.
    list_page pressed("<input type=masked id=m mask='##:##' value='12:34'>");
    pressed.view->set_focus(pressed.find(u"#m"), html::focus_cause::mouse);  // beside the groups
    pressed.press("Up");
    EXPECT_EQ(shown(pressed), "[13]:(34)");
}

TEST(MaskedInput, LosesTheFocusToWhoHearsOfItsGroups) {
    list_page page("<input type=masked id=m mask='##:##' value='12:34'><input id=next>");
    // The 5 makes the first group current, the page hears of it, and the focus is gone while the
    // key is still being handled.
    page.listen(u"currentstatechange").answer = [&](html::event&) {
        page.view->set_focus(page.find(u"#next"));
        return false;
    };
    page.view->set_focus(page.find(u"#m"), html::focus_cause::mouse);  // beside the groups
    page.press("5");
    EXPECT_EQ(page.view->focus_element(), page.find(u"#next"));
    // The digit must not arrive after that: 12 stays, and no group is left as the current one.
    EXPECT_EQ(shown(page), "(12):(34)");
}

// The same masks as data: a number of up to ten digits that begins at 1, a space, and a choice of
// two texts.
TEST(MaskedInput, TakesMasksFromScripts) {
    tool::value number = tool::value::make_map(), choice = tool::value::make_map(), all = tool::value::make_array();
    number.set_item("type", u"integer");
    number.set_item("width", 10);
    number.set_item("min", 1);
    choice.set_item("type", u"enum");
    choice.set_item("items", tool::value::make_array({{tool::value(u"AM"), tool::value(u"PM")}}));
    for (const tool::value& part : {number, tool::value(u" "), choice}) all.append(part);
    edit_mask mask(all);
    // The space between them is fixed text and no group. The indices below depend on these two.
    ASSERT_EQ(mask.groups.size(), 2);
    // Ten digits are more than 32 bits hold, so the value is compared as a double.
    for (char16_t c : std::u16string(u"9876543210")) mask.groups[0].type(c);
    EXPECT_EQ(mask.groups[0].get_value(), 9876543210.0);
    // A letter finds the text that begins with it, in either case. A space goes on to the next one
    // and from PM round to AM.
    mask.groups[1].type(u'p');
    EXPECT_EQ(mask.groups[1].text(), u"PM");
    mask.groups[1].type(u' ');
    EXPECT_EQ(mask.groups[1].text(), u"AM");
    EXPECT_TRUE(mask.is_valid());
    // A step of -2 goes to the lower end and not two down. From there -1 wraps to the largest
    // number that ten digits can write, as no maximum was given.
    EXPECT_TRUE(mask.groups[0].step(-2));
    EXPECT_EQ(mask.groups[0].text(), u"1");
    EXPECT_TRUE(mask.groups[0].step(-1));
    EXPECT_EQ(mask.groups[0].text(), u"9999999999");
}

}  // namespace
