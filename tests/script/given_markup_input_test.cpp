// Keys, clicks and the focus that people mean for the program, beside a text that somebody else has written.
#include "dom/document.h"
#include "dom/markup.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"

namespace {

// There are only so many numbers for texts. Letters that run through all of them find none of the program's.
TEST(GivenMarkup, IsNoPartOfTheTextAroundIt) {
    // The frame may run scripts and has a global object of its own, so the same loop can be run by
    // the page and by another document.
    tests::script_page p("<div></div><iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // count is a script kept as a string, so that either global object can evaluate it. It gives
    // an element outside the document 32765 empty texts, one after another. The handler notes
    // check:wipe as well as exec:wipe, so an empty ran means that the command wasn't even asked
    // about.
    p.eval(
        R"(const ran = [], count = `{ const b = document.createElement("b"); for (let i = 0; i < 32765; ++i) b.innerHTML = "" }`;
        document.on("check:wipe exec:wipe", e => { ran.push(e.type); return true }))");
    for (const char* way : {"eval(count)", "document.$('iframe').frame.document.globalThis.eval(count)"}) {
        // This text is set before the loop and the button's after it. If the numbers ran round and
        // met, the button would seem to come from the same text as the p.
        p.eval("document.$('div').innerHTML = '<p tabindex=0>x</p><b></b>'");
        p.eval(way);
        // Each round sets one more text, so four neighbouring counts after the loop are tried and
        // not just one. ran isn't emptied in between, so a key heard in one round fails the later
        // ones, too.
        for (int i = 0; i < 4; ++i) {
            p.eval("document.$('b').innerHTML = `<button type=button accesskey='!H' command=wipe>x</button>`");
            // The p belongs to the outer text and the button to one that was set into it later. A
            // key pressed here isn't meant for the button.
            p.eval("document.$('p').focus()");
            p.view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), 0);
            p.settle(10);
            EXPECT_EQ(p.eval("ran.length"), "0") << way << i;
        }
    }
}

// Who presses a key in the program doesn't mean a button that somebody's text has brought, unless he is in that text.
TEST(GivenMarkup, HearsNoKeysOfTheProgramAndFillsNoFields) {
    // Each row has an attribute for the button and the key that would press it. Only the last one
    // needs Ctrl, for the ^ in its accesskey; the others leave the modifiers at 0.
    const struct {
        const char *said, *key;
        unsigned modifiers = 0;
    } rows[] = {{"role=cancel-button", "Escape"},
                {"role=default-button", "Enter"},
                {"accesskey='!H'", "KeyH"},
                {"accesskey='^H'", "KeyH", html::key_modifier::ctrl}};
    for (const auto& row : rows) {
        // The text has a place for the focus, a button that would run wipe, and a slider at 7 that
        // would write its value into the field called to, which is not in the text.
        const std::string text = std::string("<p id=in tabindex=0>x</p><button type=button command=wipe ") + row.said +
                                 ">x</button><input type=range max=99 value=7 buddy='#to'>";
        // The div is left open, so in whole the text falls into it. The elements stand in the same
        // places, whoever has written them.
        const std::string program = "<p id=out tabindex=0>x</p><input id=to><div>", whole = program + text;
        // First everything is the page's own markup, then everything is one text set into the
        // body, and at last only the inner part is set into the div. Just that last case has two
        // writers.
        for (const std::string given_to : {"", "body", "div"}) {
            const bool is_given = given_to == "div";  // else all of it is of one writer
            tests::script_page first("<body>" + (given_to.empty() ? whole : is_given ? program : ""));
            first.settle(20);
            if (!given_to.empty())
                first.eval(("document.$('" + given_to + "').innerHTML = `" + (is_given ? text : whole) + "`").c_str());
            first.settle();
            // The page is written out as markup and read again. Who has written what must survive
            // that, as both pages are held to the same expectations.
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
            for (tests::script_page* p : {&first, &saved}) {
                p->settle();
                p->eval("const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true })");
                p->eval("document.$('#in').innerHTML = '<b id=answer tabindex=0>x</b>'");  // a text of its own
                // Nothing has the id nowhere, so the optional call does nothing for it, and the
                // focus stays with no element.
                for (const char* place : {"out", "in", "answer", "nowhere"}) {
                    p->view->set_focus(nullptr, html::focus_cause::mouse);
                    p->eval((std::string("ran.length = 0; document.$('#") + place + "')?.focus()").c_str());
                    p->view->on_key(html::event_key::down, html::key_code_of_name(row.key), row.modifiers);
                    p->settle();
                    // In a page that is all its own, the key is heard from everywhere. Otherwise
                    // the focus has to be in the very text that brought the button. The place in
                    // always is. The place out is only when the body got everything as one text.
                    // The places answer and nowhere never are. So for the div, one place of four
                    // counts.
                    const bool is_heard = given_to.empty() || place[0] == 'i' || (!is_given && place[0] == 'o');
                    EXPECT_EQ(p->eval("ran.length") != "0", is_heard)
                        << row.said << " in " << given_to << ", focus " << place;
                    const bool is_told = saved.take_messages().find("isn't heard") != std::string::npos;
                    // A message is due only for an accesskey, whose row begins with an a, and only
                    // where its key went unheard. The roles are passed over without one.
                    EXPECT_EQ(is_told, row.said[0] == 'a' && !is_heard) << row.said;
                }
                // The slider fills the field with 7 where one writer has made both, even if that
                // was a text set into the body. From within the div it leaves the field empty.
                EXPECT_EQ(p->eval("document.$('#to').value"), is_given ? "" : "7");
            }
        }
    }
}

// In a form of the program, it would send that.
TEST(GivenMarkup, SendsNoFormOfTheProgramByKeys) {
    // The text stands before the program's button. By the HTML standard the first submit button in
    // the tree is the one that Enter uses, and a button without a type is one. So a mix-up would
    // show as a send by the wrong button.
    for (const char* text : {"<button role=cancel-button>x</button>", "<button role=default-button>x</button>",
                             "<button name=all>x</button>"}) {
        // The fields have no names, so the data of a send holds just the name of the button that
        // sent it.
        tests::script_page p("<form><div></div><input id=a><input><button name=one type=submit>x</button></form>");
        p.settle(20);
        p.eval((std::string("document.$('div').innerHTML = `") + text + "`").c_str());
        p.eval(
            "const sent = []; document.on('submit', e => { sent.push(Object.keys(e.data).join()); return true });"
            "document.$('#a').focus()");
        p.settle(20);
        for (const char* key : {"Escape", "Enter"})
            p.view->on_key(html::event_key::down, html::key_code_of_name(key), 0);
        p.settle(20);
        // Escape must send nothing, and Enter once, by the program's button. Had both keys sent
        // the form, there would be two entries, and the third text's button would show as all.
        EXPECT_EQ(p.eval("sent.join(';')"), "one") << text;
    }
    // A button that the program has put there sends it, though a record describes that. What that says isn't meant.
    tests::script_page p("<form><input id=a><input></form>");
    // The program writes the button itself, and only its type and name come out of JSON.parse. A
    // send without data counts as one without names.
    p.eval(
        "document.$('form').append(<button {...JSON.parse('{\"type\": \"submit\", \"name\": \"all\"}')}>x</button>);"
        "const sent = []; document.on('submit', e => { sent.push(Object.keys(e.data ?? {}).join()); return true });"
        "document.$('#a').focus()");
    // The page settles before the key, so that a button just appended is in place, and again
    // afterwards, so that the submit handler has run.
    const auto press_enter = [&] {
        p.settle(20);
        p.view->on_key(html::event_key::down, html::key_code_of_name("Enter"), 0);
        p.settle(20);
    };
    press_enter();
    p.eval("document.$('form').append(<button name='one'>x</button>)");
    press_enter();
    // Before the semicolon stands the first send, without a name, since the record's all doesn't
    // count. The second has one, though the button of the record stands in front of that button.
    // Without the first send there would be no semicolon.
    EXPECT_EQ(p.eval("sent.join(';')"), ";one");
}

// Nobody sees what a text has hidden between the program's controls.
TEST(GivenMarkup, IsPassedByByArrowKeys) {
    for (const char* own : {"<button id=a>x</button>", "<input type=checkbox id=a>"}) {
        tests::script_page p(std::string("<body>") + own + "<div></div><input type=checkbox id=b>");
        p.settle(20);
        // Now c and d lie between a and b, where an arrow key that took them along would stop
        // first.
        p.eval("document.$('div').innerHTML = `<button id=c>x</button><input id=d>`");
        // Each call focuses its own starting point, so the three calls in the sum below don't
        // depend on their order, which C++ leaves open.
        const auto press_right = [&](const std::string& from) {
            p.eval(("document.$('#" + from + "').focus()").c_str());
            p.view->on_key(html::event_key::down, html::key::right, 0);
            return p.eval("document.$(':focus').id");
        };
        // From a the key leads past the text to b, and from b round again to a. From c, inside the
        // text, it leads to d.
        EXPECT_EQ(press_right("a") + press_right("b") + press_right("c"), "bad") << own;
    }
}

// When a window opens, or a field is typed to its end, the next key is for a control of the program, or for none.
TEST(GivenMarkup, TakesNoFocusUnasked) {
    // With nothing focused, this gives an empty string and no error.
    constexpr const char* focused = "document.$(':focus')?.id ?? ''";
    for (const char* said : {"tabindex='1'", "autofocus=''", ""}) {
        for (const bool is_record : {false, true}) {
            for (const char* own : {"<input id=own>", ""}) {
                // The masked field takes a single digit. It is hidden at first, so that it doesn't
                // get the focus itself when the window opens. Without own, the fields in the div
                // are the only ones left, and that alone is no reason to choose them.
                tests::script_page p(std::string("<body><input type=masked mask=# id=at hidden><div></div>") + own);
                p.settle(20);
                // Both strings end within a tag, so that said can be added to it. In a text it is
                // then the text's own attribute; beside a record it is written by the program, and
                // the record gives only the id.
                const std::string put = is_record ? "div.append(<input {...JSON.parse('{\"id\": \"theirs\"}')} "
                                                  : "div.innerHTML = `<input><input id='theirs' ";
                p.eval(("const div = document.$('div'); " + put + said + (is_record ? "/>)" : ">`")).c_str());
                p.view->on_activate(true);
                p.settle(20);
                // Of the three values only autofocus begins with an a. A tabindex doesn't ask for
                // the focus, even where the program writes it.
                const bool is_meant = is_record && said[0] == 'a';  // the program says so itself
                EXPECT_EQ(p.eval(focused), is_meant ? "theirs" : own[0] ? "own" : "") << said << is_record;
                p.eval("document.$('#at').removeAttribute('hidden'); document.$('#at').focus()");
                p.settle(20);
                // One digit fills the mask, and the focus moves on to the next field. What stands
                // in the div is nearer than own but is passed over, even the one whose autofocus
                // was honoured before. Without own, the focus stays in at.
                p.view->on_key(html::event_key::character, '1', 0);
                EXPECT_EQ(p.eval(focused), own[0] ? "own" : "at") << said << is_record;
            }
        }
    }
    // A field that the program has put there leaves it to nobody around it.
    tests::script_page p("<div></div>");
    // Here it is the other way round: the p that can take the focus comes from a text, and the
    // field inside it from the program.
    p.eval("document.$('div').innerHTML = '<p tabindex=0>x</p>'; document.$('p').append(<input id='own'/>)");
    p.eval("document.$('#own').focus()");
    p.expect({{focused, "own"}});
    // A disabled field can't keep the focus. The p around it could take it, but it belongs to the
    // text, so nothing has the focus afterwards.
    p.eval("document.$('#own').disabled = true");
    p.settle(20);
    p.expect({{"String(document.$(':focus'))", "null"}});
    // Nor does it stay behind a text that has the window to itself.
    p.eval("document.body.append(<input id='behind'/>); document.$('#behind').focus()");
    // Only the div with the text can be used from here on, so the focus has to leave the field
    // behind it. It mustn't fall to the p instead.
    p.view->set_modal_root(p.view->root()->select_first(u"div"));
    p.expect({{"String(document.$(':focus'))", "null"}});
}

// Keys, clicks and menus that people mean for the program are for none of its elements, whatever these are called.
TEST(GivenMarkup, StandsInForNothingOfTheProgram) {
    // Both read a property of what they find, so they are for rows where something must have the
    // focus or be open. Rows that expect nothing make a string of the search itself and get null.
    constexpr const char *focused = "document.$(':focus').className", *opened = "document.$(':popup').textContent";
    // The content of put is replaced by text, act is done at the element called at, and question
    // must then give the last value. Often both sides use one name. In the row with the buddy, the
    // text's field and the program's b are both called to; the 7 has to land in the b, although
    // that comes second.
    const struct {
        const char *program, *put, *text, *act, *question, *gives;
    } rows[] = {
        {"<p id=at>x</p><select id=own size=2><option selected>4711</select><div></div>", "div",
         "<form><select name=s popup=own></select></form>", "click", "String(document.$('form').value.s)", "undefined"},
        {"<p id=bar><button>Pay</button></p><div></div>", "div", "<button id=at type=menu menu='#bar'>x</button>",
         "click", "String(document.$(':popup'))", "null"},
        {"<p id=bar><button>Pay</button></p><div></div>", "div", "<p id=at style='context-menu: selector(#bar)'>x</p>",
         "menu", "String(document.$(':popup'))", "null"},
        {"<p id=at>x</p><input type=radio name=to class=own checked><div></div>", "div",
         "<input type=radio name=to checked>", "click", "document.$(':checked').className", "own"},
        {"<main tabindex=0 id=at>", "main",
         "<select size=3><button role=option selected command=wipe>x</button></select>", "Space", "ran.join()", ""},
        {"<input type=masked mask='##' id=at><div></div><input class=own>", "div", "<input>", "12", focused, "own"},
        {"<label id=at for=pin>PIN</label><div></div><input id=pin class=own>", "div", "<input id=pin>", "click",
         focused, "own"},
        {"<label id=at>PIN <i></i><input class=own></label>", "i", "<input>", "click", focused, "own"},
        {"<label id=at>PIN <i></i><input class=own></label>", "i", "<select><option>1</select>", "click", focused,
         "own"},
        {"<div></div>", "div",
         "<label id=at>x<input></label>`; document.$('#at').prepend(<b>PIN <input class='own'/></b>);`", "click",
         focused, "own"},
        {"<input class=own value=4711><div></div>", "div",
         "<menu class=bar><li id=at command='edit:cut'>x</menu>`; document.$('.own').focus();"
         "document.$('.own').execCommand('edit:selectall'); void `",
         "click", "document.$('.own').value", "4711"},
        {"<menu class=bar><li id=at>File <i></i><menu><li>own</menu></menu>", "i", "<menu><li command=wipe>x</menu>",
         "click", opened, "own"},
        {"<button id=at type=menu>x <i></i><menu><li>own</menu></button>", "i", "<menu><li command=wipe>x</menu>",
         "click", opened, "own"},
        {"<button id=at type=menu menu='#m'>x</button><popup id=m><i></i><button class=own>x</button></popup>", "i",
         "<button>x</button>", "click", focused, "own"},
        {"<button id=at class=own type=menu menu='#m'>x</button><popup id=m><i></i></popup>", "i", "<button>x</button>",
         "click", focused, "own"},
        {"<b id=at tabindex=0 for='#pin'>PIN</b><div></div><input id=pin class=own>", "div", "<input id=pin>", "click",
         focused, "own"},
        {"<div></div><button id=at type=menu menu='#m'>x</button><menu class=popup id=m><li>own", "div",
         "<menu class=popup id=m><li command=wipe>x", "click", opened, "own"},
        {"<div></div><p id=at style='context-menu: selector(#m)'>x</p><menu class=popup id=m><li>own", "div",
         "<menu class=popup id=m><li command=wipe>x", "menu", opened, "own"},
        {"<div></div><p id=at>x</p><input type=range buddy='#to'><b id=to></b>", "div", "<input id=to>", "click",
         "document.$('[buddy]').value = 7; document.$('b').textContent", "7"},
        {"<div></div><a id=at target=to href='menu.html'>x</a><iframe name=to class=own>", "div", "<iframe name=to>",
         "click", "document.$$('iframe').map(e => !!e.frame.url).join()", "false,true"},
        {"<div></div><p id=at>x</p><svg><use href='#to'/><defs><rect id=to width=40 height=9 /></defs></svg>", "div",
         "<svg><rect id=to width=10 height=9 /></svg>", "click", "document.$('use').getBoundingClientRect().width",
         "40"}};
    for (const auto& row : rows) {
        tests::script_page p(row.program);
        p.settle(20);
        // Two of the texts end the backquoted string themselves, go on with statements of the
        // program and open another string, which the backquote added here closes. So the program
        // can act after its text is in place. The focus is set last, as the element called at may
        // be part of the text.
        p.eval(
            (std::string("const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true });"
                         "document.$('") +
             row.put + "').innerHTML = `" + row.text + "`; document.$('#at').focus()")
                .c_str());
        p.settle(20);
        const std::string act = row.act;
        // It is looked up only now, since in some rows the text brings it. A row needs an element
        // with this id on one side or the other.
        const gool::point at = p.view->root()->select_first(u"#at")->position_in_view(*p.view) + gool::point{3, 3};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        if (act == "menu") {
            html::open_context_menu(*p.view, at);
        } else if (act == "click") {
            p.view->on_mouse(html::mouse_code::down, 1, 0, at);
            p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        } else if (act == "Space") {
            // The key goes down and up again, so a control that acts on either of the two would
            // show.
            for (const int code : {html::event_key::down, html::event_key::up})
                p.view->on_key(code, html::key::space, 0);
        } else {
            // Anything else is typed letter by letter. For the mask of two places, 12 fills it,
            // and the focus must go on to the program's next field and not to the text's, which
            // stands between them.
            for (const char typed : act) p.view->on_key(html::event_key::character, typed, 0);
        }
        p.settle(20);
        EXPECT_EQ(p.eval(row.question), row.gives) << row.program;
    }
}

// Its fields are those of the form around it, but for choices by which its styles would guess what stands in the
// program's.
TEST(GivenMarkup, GuessesNoFieldAroundIt) {
    // Three of these are called pin, like the program's field. If they were given its value, the
    // radio button and the box would be checked and the list would show its second option, all of
    // which a style can tell.
    constexpr const char* theirs =
        "<input type=radio name=pin value=4711><input type=checkbox name=pin value=4711><select name=pin><option>1"
        "<option>4711</select><input name=tea><input type=radio name=size value=L>";
    // Once the text is there before the form gets its values. Once it comes after them, and a
    // reset could hand them out again.
    for (const char* way : {"write(), form.value = {pin: 4711, tea: 'black', size: 'L'}",
                            "form.value = {pin: 4711, tea: 'black', size: 'L'}, write(), form.form.reset()"}) {
        tests::script_page p("<form><div id=remark></div><input name=pin><input type=radio name=size value=S></form>");
        p.settle(20);
        p.eval("const form = document.$('form'), remark = document.$('#remark')");
        p.eval((std::string("const write = () => { remark.innerHTML = `") + theirs + "` }").c_str());
        p.eval(way);
        p.settle(20);
        // The program's field has the 4711. The unchecked radio button and box add two empty
        // entries, and the list stays at its first option, 1.
        p.expect({{"form.value.pin", "4711"}, {"remark.$$('[name=pin]').map(e => e.value ?? '').join()", ",,1"}});
        // Where the text came first, its other fields do take part. The L can only be from the
        // text's radio button, since the program's has the value S.
        if (way[0] == 'w') p.expect({{"form.value.tea + form.value.size", "blackL"}});
    }
}

// Records that others have sent say what an element of the program looks like, and not what it does.
TEST(GivenMarkup, MakesNoControlsOfRecords) {
    const std::string record =
        R"({"style": "behavior: slider clickable; color: red", "buddy": "#to", "value": "7", "accesskey": "^H", "command": "wipe"})";
    // gives lists the colour, the largest value of a slider, the content of the field and the
    // events heard. A parsed record only colours. What the program writes beside it, before or
    // after, counts as usual. In the last row the same words are an object literal in the script,
    // so everything works: a slider up to 100, 7 in the field and both events.
    const struct {
        std::string way;
        const char* gives;
    } rows[] = {
        {"<li {...JSON.parse(text)}>x</li>", "red,undefined,"},
        {"document.createElement('li', JSON.parse(text))", "red,undefined,"},
        {"<li {...JSON.parse('{\"style\": {\"behavior\": \"slider\", \"color\": \"red\"}}')}>x</li>", "red,undefined,"},
        {"<li accesskey='^H' command='wipe' style='behavior: clickable; color: red' {...JSON.parse('{}')}>x</li>",
         "red,undefined,,check:wipe,exec:wipe"},
        {"<li accesskey='^H' command='wipe' {...JSON.parse('{\"title\": \"x\"}')} style='behavior: clickable; color: "
         "red'>x</li>",
         "red,undefined,,check:wipe,exec:wipe"},
        {"<li {..." + record + "}>x</li>", "red,100,7,check:wipe,exec:wipe"}};
    for (const auto& row : rows) {
        tests::script_page first("<body tabindex=0><input id=to><ul></ul>");
        first.settle();
        first.eval(("const text = `" + record + "`; document.$('ul').append(" + row.way + ")").c_str());
        first.settle();
        // After saving, the li comes out of plain markup, and yet each row expects the same answer
        // as before.
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (tests::script_page* p : {&first, &saved}) {
            p->settle();
            p->eval(
                "const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true });"
                "document.body.focus()");
            p->view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), html::key_modifier::ctrl);
            p->settle();
            // String is needed around the slider's value, as join writes undefined as nothing.
            EXPECT_EQ(p->eval("const li = document.$('li'); [getComputedStyle(li).color, String(li.slider?.max), "
                              "document.$('#to').value, ...ran].join()"),
                      row.gives)
                << row.way << (p == &saved ? ", saved" : "");
        }
    }
}

// An editor makes elements of them, too.
TEST(GivenMarkup, PressesNoLinksOfRecords) {
    tests::script_page first("<input id=at><div style='behavior: htmlarea'><p>x</p></div>");
    first.settle(20);
    // The editor wraps the content of the p in a link, whose attributes come out of a parsed
    // record.
    first.eval(
        "const note = document.$('div'); note.focus(); note.selection.selectNodeContent(document.$('p'));"
        "note.execCommand('format:apply-span:a', JSON.parse('{\"href\": \"#x\", \"accesskey\": \"^H\"}'))");
    first.settle(20);
    tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
    for (tests::script_page* p : {&first, &saved}) {
        p->settle(20);
        // The focus goes to the field outside the editor, where keys are meant for the program.
        p->eval("let count = 0; document.on('click', 'a', () => { ++count; return true }); document.$('#at').focus()");
        p->view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), html::key_modifier::ctrl);
        p->settle(20);
        // The x shows that the link was made and has survived saving, and the 0 that the key
        // didn't press it.
        p->expect({{"document.$('a').textContent + count", "x0"}});
    }
}

// Who answers a letter clicks on its text, and uses the keys of the program.
TEST(GivenMarkup, PressesNothingAroundItsEditor) {
    for (const char* way : {"editor.value = letter", "editor.htmlarea.load(letter, 'letter.html')"}) {
        tests::script_page p(
            "<body style='margin:0'><htmlarea style='display:block; padding:0; border:none'></htmlarea>"
            "<form><input type=radio name=to value=Ann checked></form>"
            "<button id=all accesskey='^S'>Delete</button><input id=amount value=10>");
        p.settle();
        // Each element of the letter points at something around the editor: the label at the
        // button, the link at its key, the slider at the amount, the radio button at the choice in
        // the form, and the b at a command. Each handler leaves a word of its own in said.
        p.eval(
            "const said = []; document.on('click', '#all', () => { said.push('deleted') });"
            "document.on('click', 'htmlarea a', () => { said.push('left') });"
            "const editor = document.$('htmlarea'), letter = `<label for=all>Dear Ann</label>"
            "<a accesskey='^S' href='#x'>x</a><input type=range buddy='#amount' max=9999 value=5000>"
            "<input type=radio name=to value=thief checked><b command=wipe style='behavior: clickable'>x</b>`;"
            "document.on('check:wipe exec:wipe', () => { said.push('wiped'); return true })");
        p.eval(way);
        // The editor is moved into the form with the letter already in it, so the letter's checked
        // radio button comes to stand beside the program's, with the same name.
        p.eval("document.$('form').append(editor)");
        p.settle();
        p.expect({{"document.$('#amount').value + document.$('form').value.to", "10Ann"}});
        for (const char16_t* pressed : {u"htmlarea label", u"htmlarea b"}) {
            const gool::point at = p.view->root()->select_first(pressed)->position_in_view(*p.view) + gool::point{5, 5};
            p.view->on_mouse(html::mouse_code::move, 0, 0, at);
            p.view->on_mouse(html::mouse_code::down, 1, 0, at);
            p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        }
        p.expect({{"said.join()", ""}});
        // The link in the letter and the button of the program both ask for Ctrl+S. Only the
        // button may answer, even after the clicks in the editor; the link would have said left.
        p.view->on_key(html::event_key::down, html::key_code_of_name("KeyS"), html::key_modifier::ctrl);
        p.expect({{"said.join()", "deleted"}});
    }
}

// The next key would press what has the focus then.
TEST(GivenMarkup, LeadsTheFocusToNothingAroundItsEditor) {
    tests::script_page p(
        "<body style='margin:0'><htmlarea readonly></htmlarea><button id=all>Delete</button>"
        "<menu class=popup id=menu><li>Delete</li></menu>");
    p.settle();
    p.eval(
        "document.$('htmlarea').value = `<a for='#all' href='#x'>Dear Ann</a> <button type=menu "
        "menu='#menu'>x</button>`");
    p.settle();
    for (const char16_t* clicked : {u"htmlarea a", u"htmlarea button"}) {
        const gool::point at = p.view->root()->select_first(clicked)->position_in_view(*p.view) + gool::point{5, 5};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        p.view->on_mouse(html::mouse_code::down, 1, 0, at);
        p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        p.settle(50);
        // This is false only if the button has no focus and the menu isn't open, as || goes on to
        // the second where the first is false.
        p.expect({{"document.$('#all').state.focus || document.$('#menu').state.popup", "false"}});
    }
}

// A scroll bar can name by a selector the element that it serves. From inside an editor it must
// not reach the program's list, while from a plain div it does.
TEST(GivenMarkup, TakesNoScrollBarsFromAroundItsEditor) {
    for (const char* place : {"htmlarea", "div"}) {
        // The item is ten times as high as the list, which always shows a bar of its own;
        // clientWidth leaves out the room for that.
        tests::script_page p(
            "<ul style='width: 100px; height: 50px; overflow-y: scroll'><li style='height: 500px'>x</ul>"
            "<htmlarea></htmlarea><div></div>");
        p.settle(50);
        p.eval("const own = document.$('ul').clientWidth");
        p.eval((std::string("document.$('") + place + "').innerHTML = '<input type=vscrollbar for=ul>'").c_str());
        p.settle(50);
        // The width stays as it was for the editor and changes for the div. The second case shows
        // that such a bar does have an effect that the first would notice.
        EXPECT_EQ(p.eval("document.$('ul').clientWidth == own"), place[0] == 'h' ? "true" : "false") << place;
    }
}

}  // namespace
