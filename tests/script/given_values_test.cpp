// What people type stays theirs, however a program holds it. benchmarks/fuzz/typed_values tries many more.
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"

namespace {

using tests::script_page;

// Over what a field has, key by key; the page reacts to each.
void type_over(script_page& page, std::u16string_view text) {
    // Goes to on_key as the modifiers of the A below, which makes that key a shortcut and not a
    // letter.
    constexpr unsigned ctrl = 0x40;
    page.eval("document.$('#f').focus()");
    // Selects what the field already has, so that the first character takes its place. Otherwise
    // the 5 of the number field would stand beside the typed 12.05.
    page.view->on_key(html::event_key::down, html::key_code_of_name("KeyA"), ctrl);
    for (const char16_t c : text) {
        page.view->on_key(html::event_key::character, c, 0);
        // The program needs its turn between two keys, for that is when it can give the value
        // back. If a field then took the number as its new text, "12." would shrink to "12", and
        // the keys 0 and 5 would end in "1205" instead of "12.05".
        page.settle(5);
    }
}

TEST(GivenValues, LeaveWhatPeopleType) {
    const struct {
        // Both are pasted into the script. The tag lacks its end, so that a program can still add
        // a value to it. The first value is script source, which is why the mask's has quotes of
        // its own and the number has none.
        const char *field, *first;
        std::u16string_view typed;
        // What the program holds in the end, as text. It differs from the keys where the field
        // shapes them: 0715 leaves the mask ##:## as 07:15.
        const char* has;
    } fields[] = {
        {"<input id='f' name='f' type='number' step='0.01'", "5", u"12.05", "12.05"},
        {"<input id='f' name='f' type='integer'", "5", u"-12", "-12"},
        {"<input id='f' name='f' type='date' lang='de'", "new Date(1980, 1, 28)", u"31.12.2025", "2025-12-31"},
        {"<input id='f' name='f' type='masked' mask='##:##'", "'12:34'", u"0715", "07:15"},
        {"<htmlarea id='f' name='f' style='height: 40px'", "'<p>Ann</p>'", u"Tom", "<p>Tom</p>"},
        {"<plaintext id='f' name='f' style='height: 40px'", "'Ann'", u"Tom", "Tom"},
    };
    // $FIELD stands for the field's tag, which is still open.
    constexpr const char* signal_way =
        "var held = Reactor.signal(FIRST); document.body.content($FIELD value={held}/>); var has = () => held.value";
    // Here the field gets a plain value, not the signal. oninput writes to held, which the
    // component reads, so it renders anew and hands the field its own value again.
    constexpr const char* component_way =
        "var held = Reactor.signal(FIRST), clock = Reactor.signal(0);"
        "const Field = () => <p>{clock.value}{$FIELD value={held.value} oninput={e => { held.value = "
        "e.currentTarget.value }}/>}</p>;"
        "document.body.content(<Field/>); var has = () => held.value";
    // Here the record fills the field by its name f. The handler reads the form's record and
    // assigns it straight back.
    constexpr const char* form_way =
        "document.body.content(<form>{$FIELD/>}</form>); var form = document.$('form'), held = {f: FIRST}; form.value "
        "= held;"
        "form.on('change', () => { form.value = held = form.value }); var has = () => held.f";
    for (const auto& field : fields) {
        for (std::string way : {signal_way, component_way, form_way}) {
            // Ends when no token is left, so a text that is put in must not contain the token it
            // replaces. The lengths 5 and 6 are those of FIRST and $FIELD.
            for (size_t at; (at = way.find("FIRST")) != way.npos;) way.replace(at, 5, field.first);
            for (size_t at; (at = way.find("$FIELD")) != way.npos;) way.replace(at, 6, field.field);
            script_page page("<html lang='en'><body>");
            page.eval(way.c_str());
            page.settle(5);
            type_over(page, field.typed);
            // toISOString speaks in UTC, so a local midnight could show the day before. At UTC+1
            // the offset is -60 minutes: 31 December 00:00 is 30 December 23:00 in UTC, and taking
            // away -60 * 60000 ms brings back the 31st.
            EXPECT_EQ(page.eval("var v = has(); v instanceof Date ? new Date(v - v.getTimezoneOffset() * 60000)"
                                ".toISOString().slice(0, 10) : String(v)"),
                      field.has)
                << way;
            EXPECT_EQ(page.take_messages(), "") << way;
        }
    }
}

TEST(GivenValues, StayAsPeopleHaveChangedThem) {
    script_page page("<html lang='en'><body>");
    // The clock is shown only to have the component rendered again without touching ann. In
    // seen(), join writes null and undefined as nothing, so a cleared field leaves a gap between
    // commas.
    page.eval(
        "var clock = Reactor.signal(0), ann = Reactor.signal({comes: false, born: new Date(1980, 1, 28), drinks: "
        "['tea']});"
        "const Person = () => <div><p>{clock.value}</p><input type='checkbox' checked={ann.value.comes}/>"
        "<input id='born' type='date' value={ann.value.born}/>"
        "<details expanded={false}><summary>More</summary></details>"
        "<select multiple value={ann.value.drinks}><option>milk</option><option>tea</option></select></div>;"
        "document.body.content(<Person/>);"
        "var [box, born, details, drinks] = ['input', '#born', 'details', 'select'].map(s => document.$(s));"
        "var seen = () => [box.value, born.value?.getFullYear(), details.state.expanded, "
        "drinks.value.join('+')].join()");
    page.settle(5);
    page.expect({{"seen()", "false,1980,false,tea"},
                 {"box.click(); born.value = new Date(1990, 5, 5); details.state.expanded = true;"
                  "drinks.value = ['milk']; ++clock.value; seen()",
                  "true,1990,true,milk"}});
    // Lets the rendering that ++clock.value asked for take place. It gives the same values as
    // before, so it must not undo the changes.
    page.settle(5);
    // The next person has said nothing yet.
    page.expect({{"seen()", "true,1990,true,milk"}, {"ann.value = {comes: false}; 1", "1"}});
    page.settle(5);
    // The new record has neither born nor drinks, so these two are emptied. The box was given
    // false before and is given false again: nothing new was said about it, and it stays checked,
    // as the details stay expanded.
    page.expect({{"seen()", "true,,true,"}});
}

// Nothing that a program gives takes what people have begun. Who resets the form wants that.
TEST(GivenValues, LeaveWhatIsBegun) {
    script_page page("<html lang='en'><form><input id=f name=f type=number value=5></form>");
    page.settle(5);
    // A lone minus is no number yet, so the null given next could easily be taken for a reason to
    // empty the field.
    type_over(page, u"-");
    page.expect({{"var field = document.$('#f'), form = document.$('form'); field.value = null; field.innerText", "-"},
                 {"form.form.reset(); field.innerText", "5"}});
}

TEST(GivenValues, AreOfTheRecordThatIsShown) {
    script_page page(
        "<form><input name=name><fieldset name=address><input name=street></fieldset>"
        "<input type=radio name=drink value=milk><input type=radio name=drink value=tea>"
        "<input type=number name=price><input type=number name=price><input type=masked mask='(###)' "
        "name=phone></form>");
    page.eval("var form = document.$('form'), json = () => JSON.stringify(form.value)");
    // One record goes through several shapes: the fieldset is a record within it, the radios share
    // one value, and the two prices form an array. Nobody fills in the phone, and it must not
    // appear in the text. In the fourth row the street is added to the count of checked radios, so
    // "0" means that both are cleared; a street left over would give "Main0".
    page.expect({
        {"form.value = {name: 'Ann', address: {street: 'Main'}, drink: 'tea', price: [5, 7]}; json()",
         R"({"name":"Ann","address":{"street":"Main"},"drink":"tea","price":[5,7]})"},
        {"document.$('[name=price]').value = null; json()",
         R"({"name":"Ann","address":{"street":"Main"},"drink":"tea","price":[null,7]})"},
        {"form.value = {address: null, drink: null}; document.$('[name=street]').value + form.$$(':checked').length",
         "0"},
        {"form.$('[value=tea]').click(); form.value.drink", "tea"},
    });
}

TEST(GivenValues, WaitForOptionsThatComeLate) {
    for (const char* type : {"select multiple size=4", "select type=select-checkmarks size=4",
                             "select type=dropdown-multi-select", "select size=4"}) {
        script_page page(std::string("<") + type + "></select>");
        const bool takes_several = std::string_view(type) != "select size=4";
        const char* const given = takes_several ? "['milk', 'tea']" : "'tea'";
        // There is no option to select at this moment, so the list has to remember what it was
        // given.
        page.eval(("var list = document.$('select'); list.value = " + std::string(given)).c_str());
        // Some of these lists keep their options in an element of their own; for the others the
        // options go into the list itself.
        page.eval("(list.select?.options ?? list).innerHTML = '<option>bread<option>milk<option>tea'");
        page.settle(5);
        EXPECT_EQ(page.eval("String(list.value)"), takes_several ? "milk,tea" : "tea") << type;
    }
}

}  // namespace
