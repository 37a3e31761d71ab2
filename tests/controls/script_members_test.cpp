// What scripts find at the elements of controls.
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

namespace {

// Each control is asked through the member that its kind brings along: slider, select or vlist.
// The rows of the expectation run on one page, so the order of the rows is part of the test.
TEST(ControlMembers, AnswerScripts) {
    tests::script_page page(
        "<input type=range id=s min=0 max=10 value=5>"
        "<select id=l size=3 as=integer><option value=1>One<option value=2 selected>Two</select>"
        "<select id=d><option>Red<option>Green</select>"
        "<widget type=virtual-list id=v style='height:100px;width:100px'></widget>");
    // The handler stands in for a source of 1000 records. It appends as many options as are asked
    // for and answers how many remain on both sides, so the parts add up to 1000: a request for
    // 160 from 500 would leave 500 before and 340 after.
    page.eval(
        "for (const id of ['s', 'l', 'd', 'v']) globalThis[id] = document.getElementById(id);"
        "v.on('contentrequired', evt => {"
        "  const {start, length} = evt.data;"
        "  for (let i = 0; i < length; ++i) v.append(document.createElement('option'));"
        "  evt.data = {morebefore: start, moreafter: 1000 - start - length};"
        "  return true })");
    // Each row sees what the rows before it did. The maximum must be read as 10 before it is set
    // to 4, which then pulls the value down from 5 to 4.
    page.expect({
        {"s.slider.max", "10"},
        {"s.slider.max = 4, s.value", "4"},
        {"l.select.currentOption.textContent", "Two"},
        {"l.select.currentOption = l.select.optionByValue(1), l.value", "1"},
        {"d.select.options.tag", "popup"},
        {"d.select.showPopup(), d.state.expanded", "true"},
        {"d.select.hidePopup(), d.state.expanded", "false"},
        {"v.vlist.slidingWindowSize", "160"},
        {"v.vlist.itemsAfter = 1000, v.vlist.navigate(500), v.vlist.firstBufferIndex", "500"},
        // All that has been seen stays, and yet it doesn't ask for two thousand millions.
        {"v.vlist.slidingWindowSize = 2147483647, v.clear(), v.vlist.itemsAfter = 1000, v.vlist.navigate(5),"
         "v.children.length",
         "5000"},
    });
}

// The list is a part of them, wherever it stands: going there and back is no farewell.
TEST(DropDowns, TellOfTheFocusOnceWhoeverMadeTheirList) {
    // The list is made in three ways: by the control itself, by a popup inside the select, and by
    // a popup elsewhere in the page that the select names by its id.
    for (const char* list : {"<select id=s><option>One</select>", "<select id=s><popup class=list><option>One</select>",
                             "<select id=s popup=p></select><popup id=p class=list><option>One</popup>"}) {
        tests::script_page page((std::string("<input id=a>") + list).c_str());
        // The listeners sit at the document, so a notice aimed at the list would be written down
        // too. The field has the focus first, which gives the select something to take it from.
        page.eval(
            "const heard = [], [a, s] = document.$$('#a, #s');"
            "for (const name of ['focus', 'blur']) document.on(name, e => { heard.push(name + '#' + e.target.id) });"
            "a.state.focus = true; s.select.showPopup(); s.select.hidePopup(); s.select.showPopup(); "
            "s.select.hidePopup()");
        // The list opens and closes twice, and yet the select gets one "focus" and no "blur".
        page.expect({{"heard.join(' ')", "focus#a blur#a focus#s"}});
    }
    // A field within the list is another matter: the focus really leaves the select for it, and
    // comes back when the popup around the field gets it. The popup has no id, so "focus#s" shows
    // that the select is named in its place.
    tests::script_page page("<input id=a><select id=s><popup class=list><input id=f><option>One</select>");
    page.eval(
        "const heard = [], [a, s, f] = document.$$('#a, #s, #f');"
        "for (const name of ['focus', 'blur']) document.on(name, e => { heard.push(name + '#' + e.target.id) });"
        "a.focus(); s.select.showPopup(); f.focus(); f.parentElement.focus(); a.focus()");
    page.expect({{"heard.join(' ')", "focus#a blur#a focus#s blur#s focus#f blur#f focus#s blur#s focus#a"}});
}

// A form hears of the focus in each of its controls.
TEST(ControlMembers, KeepTheFocusToNobody) {
    for (const char* control :
         {"<input>", "<input type=masked mask='##'>", "<input type=date>", "<select size=3><option>A",
          "<select type=tree size=3><option>A", "<select><option>A", "<htmlarea>", "<button>A"}) {
        // The first field stands outside the form, so that the focus has to enter the form and
        // leave it again. The control is the only child of the form, which is how the script finds
        // it whatever its tag.
        tests::script_page page((std::string("<input id=a><form>") + control).c_str());
        page.eval(
            "const heard = [], form = document.$('form'), control = form.firstElementChild, a = document.$('#a');"
            "for (const n of ['focusin', 'focus', 'focusout', 'blur']) form.on(n, () => { heard.push(n) });"
            "a.focus(); control.focus(); a.focus()");
        // Each of the four is heard once, and in this order. A control that passes the focus on to
        // a part of itself would be caught here by a second pair.
        EXPECT_EQ(page.eval("heard.join(' ')"), "focusin focus focusout blur") << control;
    }
}

// A field that is edited in place and saved at "blur" is still there when people have chosen "Paste".
TEST(Menus, AreNoFarewellToTheFieldTheyAreOpenedIn) {
    tests::script_page page("<input id=a><input id=b><menu class=popup id=m><li>Paste</menu>");
    // The menu gets the focus by an explicit assignment after it opens, so the test doesn't depend
    // on what opening alone does.
    page.eval(
        "const heard = [], [a, b, m] = document.$$('#a, #b, #m');"
        "for (const name of ['focus', 'blur']) document.on(name, e => { heard.push(name + '#' + e.target.id) });"
        "a.state.focus = true; m.popupAt(1, 1); m.state.focus = true");
    // The rows go on from each other. The menu has the focus and the field heard no "blur"; going
    // back gives no second "focus"; only when the focus goes from the menu to the other field does
    // the first one hear its "blur".
    page.expect({
        {"[Window.this.focus == m, heard.join(' ')].join()", "true,focus#a"},
        {"a.state.focus = true; heard.join(' ')", "focus#a"},
        {"m.popupAt(1, 1); m.state.focus = true; b.state.focus = true; heard.join(' ')", "focus#a blur#a focus#b"},
    });
}

// The first work that they put off finds the style that takes them back.
TEST(ControlMembers, ComeToAnyElementAndLeaveIt) {
    tests::script_page page;
    // Eight behaviors on five tags make 40 elements. Reading offsetWidth between the two changes
    // of style asks for a layout, so that the behavior can come before it is taken away again.
    page.eval(
        "for (const b of ['terminal', 'password', 'virtual-list', 'pager', 'htmlarea', 'frame', 'calendar', 'tree'])"
        "  for (const tag of ['p', 'details', 'input', 'table', 'canvas']) {"
        "    const e = document.createElement(tag); document.body.append(e);"
        "    e.style.behavior = b; e.offsetWidth; e.removeAttribute('style') }");
    page.settle();
    // Reaching this line is most of the test. The count shows that the elements outlive their
    // behaviors: 8 * 5 = 40.
    page.expect({{"document.body.children.length", "40"}});
}

}  // namespace
