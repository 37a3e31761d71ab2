// Buttons, check boxes, radio buttons and labels, under the mouse, the keys and scripts.
#include "tests/controls/control_page.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

namespace {

using html::element_state, html::mouse_code;
using tests::control_page;
namespace key = html::key;

// Reading the notices empties them, so each check sees just what came since the last one. The
// digit tells the cause: 0 for the mouse, 1 for the keys, 2 for the access key.
TEST(Buttons, ArePressedAndReleased) {
    control_page page("<button id=b>Save</button><p>Elsewhere</p>");
    page.click(u"#b");
    EXPECT_EQ(page.notices_heard(), "press0 click0");
    page.mouse(mouse_code::down, page.middle(u"#b"), 1);
    // The pointer leaves the pressed button and returns before the release. The press was given up
    // on leaving, and coming back does not renew it, so no click follows.
    page.mouse(mouse_code::move, page.middle(u"p"), 1);
    page.mouse(mouse_code::move, page.middle(u"#b"), 1);
    page.mouse(mouse_code::up, page.middle(u"#b"), 1);
    EXPECT_EQ(page.notices_heard(), "press0") << "it has been left in between";

    page.find(u"#b")->view()->set_focus(page.find(u"#b"));
    page.type(key::space);
    page.type(key::enter);
    EXPECT_EQ(page.notices_heard(), "press1 click1 press1 click1");
    // Space goes down but Enter comes up. A click needs the release of the key that pressed the
    // button, so only the press is heard.
    page.key(key::space);
    page.view->on_key(html::event_key::up, key::enter, 0);
    EXPECT_EQ(page.notices_heard(), "press1") << "another key was released";

    // An access key clicks without pressing first, hence click2 with no press2 before it.
    html::event_behavior request(page.find(u"#b"), page.find(u"#b"), html::behavior_code::access_key);
    EXPECT_TRUE(page.view->send_event(request));
    EXPECT_EQ(page.notices_heard(), "click2");
}

TEST(Buttons, HaveTheirKeysInEveryField) {
    for (const char* field :
         {"<textarea id=f>a</textarea>", "<input id=f>", "<input id=f type=date>", "<button id=f>b</button>",
          "<htmlarea id=f>c</htmlarea>", "<plaintext id=f>d</plaintext>"}) {
        // Two buttons compete for Enter: the default one and the one whose access key is
        // Ctrl+Enter. Only the latter may answer, even if the field with the focus is a button or
        // an editor that uses Enter itself.
        const std::string markup = std::string("<form>") + field +
                                   "<button role=default-button>Send</button>"
                                   "<button id=save type=button accesskey='^Enter'>Save</button></form>";
        control_page page(markup.c_str());
        std::string pressed;
        // Notes the text of the button that was clicked. The comma makes the result false, so the
        // listener does not claim the event.
        page.listen(u"click").answer = [&](html::event& e) {
            return pressed += tool::utf8::from_wchars(e.target->get_text_content()).c_str(), false;
        };
        page.view->set_focus(page.find(u"#f"));
        // The key must not also reach the field, say as a new line in the textarea, so its text is
        // compared before and after.
        const tool::ustring before = page.find(u"#f")->get_text_content();
        page.write(u"{Ctrl+Enter}");
        page.view->update();
        EXPECT_EQ(pressed, "Save") << field;
        EXPECT_EQ(page.find(u"#f")->get_text_content(), before) << field;
    }
}

TEST(Buttons, TakeNoClicksFromWhatTheyHold) {
    control_page page("<button id=out><button id=in style='behavior:clickable'>x</button></button>");
    html::element* outer = page.find(u"#out");
    html::element* inner = page.find(u"#in");
    // Markup cannot nest buttons, as an HTML parser closes the open one when the next begins; the
    // inner one is therefore moved in by hand. A click on it must then act once, for the outer
    // button, and not give the inner one the focus.
    outer->append_child(inner, page.view.get());
    page.view->update();
    page.click(u"#in");
    EXPECT_EQ(page.notices_heard(), "press0 click0");
    EXPECT_NE(page.view->focus_element(), inner);
}

TEST(Buttons, AreLeftByArrows) {
    control_page page("<button id=a>a</button><button disabled>b</button><input type=checkbox id=c><p>d</p>");
    page.view->set_focus(page.find(u"#a"));
    page.key(key::right);
    EXPECT_EQ(page.view->focus_element(), page.find(u"#c"));
    // The arrows go round: from c, the last stop, right leads back to a, and from a, left leads to
    // c again.
    page.key(key::right);
    EXPECT_EQ(page.view->focus_element(), page.find(u"#a"));
    page.key(key::left);
    EXPECT_EQ(page.view->focus_element(), page.find(u"#c"));
}

TEST(CheckBoxes, TurnAndHaveValues) {
    const struct {
        // One character for each moment: 0 is unchecked, 1 checked, m mixed. With mixed the clicks
        // go round from m to 1 to 0 and to m again, so "m10m" ends mixed, with null as its value,
        // and "10m1" ends checked.
        const char *markup, *states;  // before, and after each of three clicks
        tool::value value;            // at the end
    } cases[] = {
        {"<input type=checkbox>", "0101", true},
        {"<input type=checkbox checked value=7>", "1010", {}},
        {"<input type=checkbox value=7>", "0101", u"7"},
        {"<input type=checkbox mixed checked=null>", "m10m", tool::value::make_null()},
        {"<input type=checkbox mixed checked>", "10m1", true},
        {"<input type=checkbox disabled>", "0000", false},
        {"<button type=switch>x</button>", "0101", true},
    };
    for (const auto& c : cases) {
        control_page page(c.markup);
        std::string states = page.states(u"input,button");
        for (int i = 0; i < 3; ++i) page.click(u"input,button"), states += page.states(u"input,button");
        EXPECT_EQ(states, c.states) << c.markup;
        tool::value value;
        EXPECT_TRUE(page.find(u"input,button")->get_value(page.view.get(), value));
        EXPECT_EQ(value, c.value) << c.markup;
    }
    control_page page("<input type=checkbox value=7>");
    html::element* box = page.find(u"input");
    page.click(u"input");
    EXPECT_EQ(page.notices_heard(), "press0 click0 change0") << "the page may refuse the click";
    // Setting a value compares it with the attribute: "8" is not 7 and clears the box, "7" checks
    // it.
    box->set_value(page.view.get(), u"8");
    EXPECT_EQ(page.states(u"input"), "0");
    box->set_value(page.view.get(), u"7");
    EXPECT_EQ(page.states(u"input"), "1");
}

TEST(RadioButtons, AreCheckedOneAtATime) {
    control_page page(
        "<form><input type=radio name=a checked value=x><input type=radio name=b checked><input type=radio name=a id=i>"
        "</form><form><input type=radio name=a checked></form>"
        "<p><input type=radio checked><input type=radio id=j></p><input type=radio name=a id=k>");
    // Seven inputs follow in the states below. The click on i, the third, clears the first, which
    // has the same name in the same form, and leaves b, the other form and the nameless ones as
    // they were: 0111100.
    page.click(u"#i");
    EXPECT_EQ(page.notices_heard(), "press0 click0 change0 change0") << "the last one is that of the form";
    page.click(u"#i");
    EXPECT_EQ(page.notices_heard(), "press0 click0") << "it stays checked";
    EXPECT_EQ(page.states(u"input"), "0111100");
    // The two without a name stand in one paragraph and form a group, so checking j by code clears
    // its neighbour, just as a click would.
    page.find(u"#j")->set_state(page.view.get(), element_state::checked);
    EXPECT_EQ(page.states(u"input"), "0111010");
    page.click(u"#k");
    EXPECT_EQ(page.states(u"input"), "0111011") << "forms have their own groups";
}

TEST(RadioButtons, AreAllValidOnceOneIsChosen) {
    // Invalid inputs get opacity 0, so shown() writes one digit for each input, 1 meaning valid.
    // It updates the window first, so that the styles are those after the click.
    tests::script_page page(
        "<style>:invalid { opacity: 0 }</style><input type=radio name=r required><input type=radio name=r required>"
        "<fieldset><input type=radio name=r required></fieldset><input type=checkbox required><script>const shown = () "
        "=> { Window.this.update(); return "
        "document.$$('input').map(e => getComputedStyle(e).opacity).join('') }</script>");
    // The first click makes both radio buttons beside each other valid, but not the one in the
    // fieldset: despite its equal name it needs a choice of its own.
    page.expect({{"shown()", "0000"},
                 {"document.$('input').click(), shown()", "1100"},
                 {"document.$('[type=checkbox]').click(), shown()", "1101"},
                 {"document.$('fieldset input').click(), shown()", "1111"}});
}

TEST(RadioButtons, AreOneStopForTheTabKey) {
    control_page page(
        "<input id=a><label><input type=radio name=r id=b></label><label><input type=radio name=r id=c checked></label>"
        "<input id=d><input type=radio name=r id=e disabled><input type=radio name=r id=f>");
    auto press = [&](std::initializer_list<int> keys) {
        std::string way;
        for (const int k : keys) {
            page.type(k);
            page.view->update();
            way += tool::utf8::from_wchars(page.view->focus_element()->get_attribute(html::attr::id)).c_str();
        }
        return way;
    };
    page.view->set_focus(page.find(u"#a"));
    // Tab enters the group at c, the checked one, then goes to d and back to a: b and f are no
    // stops of their own.
    EXPECT_EQ(press({key::tab, key::tab, key::tab}), "cda");
    // From c, down passes over d, which is no radio button, and e, which is disabled, to f. Right
    // goes round to b, up back to f and left to c, hence "cfbfc".
    EXPECT_EQ(press({key::tab, key::down, key::right, key::up, key::left}), "cfbfc") << "not the disabled one";
    // Down chooses f, so the stop of the group moves there, behind d. Tab then goes from f round
    // to a, and from a straight to d.
    EXPECT_EQ(press({key::down, key::tab, key::tab}), "fad") << "where the chosen one stands";
    EXPECT_EQ(page.states(u"input"), "000001");
}

// Those of a field in a label are its own, whatever box the label has.
TEST(Labels, LeaveClicksToWhatTheyHold) {
    for (const char* start : {"<label>", "<label style='display:block'>", "<p>Name <label style='display:flex'>"}) {
        // Two fields in one label: if the label passed clicks on to its first control, a click on
        // the second field would move the focus to a.
        const std::string fields = "Name <input id=a><select id=b><caption style='behavior:edit'></caption></select>";
        control_page page((start + fields + "</label>").c_str());
        page.listen(u"click", u"label");
        for (const char16_t* field : {u"#a", u"#b > caption"}) {
            page.click(field);
            EXPECT_EQ(page.heard(), "click#") << start;
            EXPECT_EQ(page.view->focus_element(), page.find(field)) << start;
        }
    }
}

TEST(Labels, ClickTheirControls) {
    // The ways a label finds its box: by holding it, by its id, by its name, and with the click
    // landing on an element inside the label.
    const char* cases[] = {
        "<label id=l><span><input type=checkbox></span> Text</label>",
        "<label id=l for=box>Text</label><input type=checkbox id=box>",
        "<label id=l for=box>Text</label><input type=checkbox name=box>",
        "<label id=l for=box><b>Text</b></label><input type=checkbox id=box>",
    };
    for (const char* markup : cases) {
        control_page page(markup);
        // 35 to the right of the label's corner, which in the first case is beyond the box and on
        // the text.
        const gool::point text = page.find(u"#l")->position_in_view(*page.view) + gool::point{35, 8};
        page.mouse(mouse_code::move, text);
        EXPECT_TRUE(page.find(u"input")->has_state(element_state::hover)) << markup;
        page.click_at(text);
        EXPECT_EQ(page.states(u"input"), "1") << markup;
        EXPECT_EQ(page.view->focus_element(), page.find(u"input")) << markup;
        // In the first case the box lies within the label. If the label passed this click on as
        // well, the box would turn twice and end checked.
        page.click(u"input");
        EXPECT_EQ(page.states(u"input"), "0") << markup << ": a click on the box itself turns it once";
    }
}

}  // namespace
