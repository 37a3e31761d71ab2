// A word that an input method composes belongs to the field and the place where it began, whatever ends it.
#include "tests/script/script_page.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/input/window_events.h"

namespace html {
namespace {

using wing::event_kind;

// Keeps the names of the events in "said", in the order in which they come. text() takes the tags
// out, so that an htmlarea can be compared with plain fields. The field "next" copies the text at
// every input event, and so shows whether the text was already written when the event was told.
constexpr char script[] = R"(<input id=next><script>
    const said = [], field = document.$("#f"), next = document.$("#next");
    const text = () => String(field.value).replace(/<.*?>/g, "");
    for (const name of ["compositionupdate", "input", "compositionend", "blur"]) field.on(name, () => { said.push(name) });
    for (const name of ["mousedown", "keydown"]) document.on(name, () => { said.push(name) });
    document.on("closerequest", () => { said.push("closes") });
    document.on("input", function () { next.value = text() });
</script>)";

TEST(ComposedWord, IsWrittenAndToldBeforeAnythingElse) {
    const char* const fields[] = {"<input id=f>", "<input id=f type=number>", "<textarea id=f></textarea>",
                                  "<htmlarea id=f><p></p></htmlarea>", "<plaintext id=f></plaintext>"};
    // What must come right after the three events of the word, beginning with a space because it
    // is added to their names. A press of the mouse may leave no trace, so nothing is asked for
    // there.
    const struct {
        const char* then;
        void (*goes_on)(view&);
    } endings[] = {
        {"",  // an editor keeps it to itself
         [](view& v) {
             wing::window_event e{.kind = event_kind::mouse_button, .button = {wing::mouse_button::left, true}};
             on_window_event(v, e);
         }},
        {" keydown",
         [](view& v) {
             wing::window_event e{.kind = event_kind::key, .key = {key::escape, 9, wing::key_action::press, 0}};
             on_window_event(v, e);
         }},
        {" blur", [](view& v) { v.set_focus(v.root()->select_first(u"#next")); }},
        {" closes", [](view& v) { v.may_close(*v.root(), 0); }},
    };
    for (const char* field : fields) {
        for (const auto& ending : endings) {
            tests::script_page page(std::string(field) + script);
            page.settle(20);
            page.view->on_activate(true);
            page.view->set_focus(page.view->root()->select_first(u"#f"));
            // The word is made of digits so that the number field takes it too.
            page.view->keyboard().compose(event_key::composition_update, u"12", 2);
            ending.goes_on(*page.view);
            page.settle(20);
            const std::string order = page.eval("said.join(' ')"), told = "compositionupdate input compositionend";
            // Just the beginning is compared, since more events may follow, such as a blur.
            EXPECT_TRUE(order.starts_with(told + ending.then)) << field << ": " << order;
            // The second 12 is the copy made by the input event, so the value was complete when it
            // was told.
            page.expect({{"text() + ' ' + next.value", "12 12"}});
        }
    }
}

// People save in the middle of a word, and go on with it.
TEST(ComposedWord, GoesOnAfterACommandThatDoesNothingToTheText) {
    for (const char* field : {"<input id=f>", "<textarea id=f></textarea>", "<htmlarea id=f><p></p></htmlarea>"}) {
        tests::script_page page(std::string(field) + script);
        const auto press = [&](int key) { page.view->on_key(event_key::down, key, key_modifier::ctrl); };
        page.settle(20);
        page.view->on_activate(true);
        page.view->set_focus(page.view->root()->select_first(u"#f"));
        page.view->keyboard().compose(event_key::composition_update, u"ni");
        // Ctrl+S must not end the word: the next update then replaces "ni" and gives "nihao". Had
        // the word ended, "ni" would stay and the text would be "ninihao".
        press('S');
        page.view->keyboard().compose(event_key::composition_update, u"nihao");
        SCOPED_TRACE(field);
        page.expect({{"text() + said.includes('compositionend')", "nihaofalse"}});
        // These two do touch the text. The word ends first, and then all of it is selected and
        // deleted, so nothing but "true" is left.
        for (const int command : {int('A'), int(key::backspace)}) press(command);
        page.expect({{"text() + said.includes('compositionend')", "true"}});
        // Now the end of the word, brought about by the command, removes the field while that
        // command is still under way. The view has to go on without it.
        page.eval("field.on('compositionend', () => { field.remove() })");
        page.view->keyboard().compose(event_key::composition_update, u"ni");
        press(key::backspace);
        page.expect({{"String(field.parentElement)", "null"}});
    }
}

TEST(ComposedWord, GoesWithItsFieldOrAnotherText) {
    tests::script_page page(std::string("<input id=f value=one>") + script);
    const auto compose = [&](const char16_t* text) {
        page.view->keyboard().compose(event_key::composition_update, text);
        page.view->update();
    };
    page.settle(20);
    page.view->on_activate(true);
    page.view->set_focus(page.view->root()->select_first(u"#f"));
    // Puts the caret after "one", so that the word is added there.
    page.view->on_key(event_key::down, key::end, 0);
    compose(u"ni");
    // "one" is the text without the word, so setting it changes nothing and the word stays. "two"
    // in the next line is another text, so the word goes, and the one composed after it is added
    // to "two".
    page.expect({{"field.value = 'one'; field.value", "oneni"}});  // as it was: nobody is disturbed
    page.expect({{"field.value = 'two'; field.value", "two"}});
    compose(u"hao");
    page.expect({{"field.value", "twohao"}});
    // The field goes in the middle of a word and another takes the focus. The ending word must
    // neither be written into "next" nor tell anything.
    page.expect({{"field.remove(); said.splice(0); next.focus(); next.value = ''", ""}});
    page.view->keyboard().end_composition();
    page.expect({{"next.value + said", ""}});
}

// As browsers do. What is shown is the value at any moment.
TEST(ComposedWord, IsTheValueWithEachChange) {
    const char* const fields[] = {"<input id=f>",
                                  "<input id=f type=number>",
                                  "<textarea id=f></textarea>",
                                  "<htmlarea id=f><p></p></htmlarea>",
                                  "<plaintext id=f></plaintext>",
                                  "<select><caption id=f style='behavior: edit'></caption><option>1</option></select>"};
    for (const char* field : fields) {
        tests::script_page page(std::string(field) + R"(<script>
            const said = [], field = document.$("#f");
            const text = () => String(field.value ?? "").replace(/<.*?>/g, "");
            for (const name of ["start", "update", "end"])
                field.on("composition" + name, event => { said.push(`${name} ${event.data}/${text()}`) });
            document.on("input", () => { said.push("input " + text()) });
        </script>)");
        page.settle(20);
        page.view->on_activate(true);
        page.view->set_focus(page.view->root()->select_first(u"#f"));
        page.view->keyboard().compose(event_key::composition_start);
        // The empty word takes the text away and ends the composition, which is why "end" comes
        // without a composition_end from the input method.
        for (const char16_t* word : {u"1", u"12", u""})
            page.view->keyboard().compose(event_key::composition_update, word);
        page.expect(
            {{"said.splice(0).join()", "start /,update 1/,input 1,update 12/1,input 12,update /12,input ,end /"}});
        page.view->keyboard().compose(event_key::composition_update, u"1");
        // Ending with another word than the last one counts as one more change: update and input
        // for 3 come first, then the end. No "start" is expected, because this time none was sent.
        page.view->keyboard().compose(event_key::composition_end, u"3");
        SCOPED_TRACE(field);
        page.expect({{"said.join()", "update 1/,input 1,update 3/1,input 3,end 3/3"}});
    }
}

TEST(ComposedWord, StaysWholeWhilePagesChangeTheText) {
    // Each row sets the value anew while a word is open, and the next update must replace the old
    // word wherever it now is. With "@" in front the word moves on by one; the pattern takes an
    // "@" that is there already, so repeated input events do not add more. With slice(0, 5) one
    // letter of the word is left each time, and the last update still ends at "one n".
    const struct {
        const char *event, *change, *expected;
    } rows[] = {
        {"input", "field.value", "one nihao"},
        {"input", "field.value.toUpperCase()", "ONE NIHAO"},
        {"input", "field.value.replace(/^@?/, '@')", "@one nihao"},
        {"input", "field.value.replace(/!?$/, '!')", "one nihao!"},
        {"input", "field.value.slice(0, 5)", "one n"},
        {"input", "field.value.replace(/[a-z]/g, '')", " "},
        {"compositionupdate", "field.value", "one nihao"},
        {"compositionend", "field.value + '.'", "one nihao."},
        {"compositionend", "''", ""},
        {"input", "suggested()", "one nihao!"},
    };
    for (const auto& row : rows) {
        // suggested() writes the whole phrase and afterwards selects what was not typed. After "n"
        // the typed text has 5 characters, so 5 to 10 is selected, and the next update has to
        // replace that rest as well.
        tests::script_page page(
            "<input id=f value='one '><script>const field = document.$('#f');"
            "const suggested = () => { const all = 'one nihao!', typed = field.value;"
            "document.post(() => { field.edit.selectRange(typed.length, 10) }); return all; };field.on('" +
            std::string(row.event) + "', () => { field.value = " + row.change + " })</script>");
        page.view->on_activate(true);
        page.view->set_focus(page.view->root()->select_first(u"#f"));
        // The caret goes behind the space of "one ", where the word is to begin.
        page.eval("field.edit.selectRange(4, 4)");
        for (const char16_t* word : {u"n", u"ni", u"nih"})
            page.view->keyboard().compose(event_key::composition_update, word);
        page.view->keyboard().compose(event_key::composition_end, u"nihao");
        page.expect({{"field.value", row.expected}});
    }
}

// The number field has parts inside, and input must come once for each change, with the field
// itself as its target. Wide digits are written as plain ones.
TEST(ComposedWord, IsToldOnceByAFieldWithParts) {
    tests::script_page page(R"(<input id=f type=number><script>
        const said = [], field = document.$("#f");
        field.on("input", event => { said.push(event.target.id + "=" + field.value) });
    </script>)");
    page.view->on_activate(true);
    page.view->set_focus(page.view->root()->select_first(u"#f"));
    page.view->keyboard().compose(event_key::composition_end, u"１２");
    page.view->keyboard().compose(event_key::composition_update, u"３");
    // The update before has already told of 123, so ending the word adds no third input event.
    page.view->keyboard().end_composition();
    page.expect({{"said.join(' ')", "f=12 f=123"}});
}

}  // namespace
}  // namespace html
