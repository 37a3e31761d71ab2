// What a stranger's page and the program around its frame tell each other, by events, functions and objects.
#include "tests/dom/framed_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"

namespace {

// They get plain data, in lists and objects of their own. All else would lead them to the page that has made it.
TEST(PageRights, ArentLentToStrangersThatGetAnObject) {
    // The paragraph belongs to the program's page and stands for what can't be lent. The sandbox
    // lets scripts run in the frame, but gives its page an origin of its own.
    tests::script_page p("<p id=own>own</p><iframe sandbox=allow-scripts></iframe>");
    p.settle();
    // compute changes the list that it gets before it reads it, so [1, 2] becomes 1, 2, 3 and then
    // "2,4,6". later answers through a promise, once with an object that also carries a function
    // and once with an error.
    p.eval(R"(var secret = 'secret'; document.$('iframe').frame.loadHtml(`<p id=p>theirs</p><script>
        const compute = list => { list.push(3); return list.map(x => x * 2).join() };
        const later = async x => { await 0; if (!x) throw new RangeError("none"); return {list: [x], f() {}} };
    </` + `script>`))");
    p.settle();
    // theirs looks up a function in the frame's page and calls it from this one, so arguments,
    // results and errors all cross the border between the two.
    p.eval(
        "var own = document.$('#own'), page = document.$('iframe').frame.document;"
        "var theirs = (name, ...all) => page.globalThis.eval(name)(...all)");
    const char *refused = "TypeError: the object belongs to another page",
               *is_function = "TypeError: a page that isn't trusted gets plain data: functions would lend it rights";
    // The rows build on each other. The refused assignment of eval is followed by a look at what
    // arrived, and the write to a prototype by a look at this page's own lists. Moving the
    // paragraph into the frame has to come last: from then on it belongs to that page and may be
    // passed, while the first row needs it refused.
    p.expect(
        {{"theirs('x => x', own)", refused},
         {"theirs('x => x', Window.this)", refused},
         {"theirs('x => x', Reactor.signal(1))", refused},
         {"theirs('x => x', () => 1)", is_function},
         {"theirs('x => x', {tools: [Math.max]})", is_function},
         {"page.globalThis.tool = eval", is_function},
         {"typeof page.globalThis.tool", "undefined"},
         {"theirs('compute', [1, 2])", "2,4,6"},
         {"page.globalThis.given = {a: [1]}; theirs('() => given.a.length')", "1"},
         {"theirs('x => { Object.getPrototypeOf(x.a).stolen = 1; x.answer = 42; return x }', {a: [1]}).answer", "42"},
         {"String([].stolen)", "undefined"},
         // Nor do they give anything else.
         {"theirs('() => ({f: () => 1, list: [1, document.body]})').f + ''", "null"},
         {"theirs('() => Object.assign([1], {map: 1})').map(x => x + 1).join()", "2"},
         {"theirs('() => { throw new RangeError(`none`) }')", "RangeError: none"},
         {"theirs('() => ({items: [{a: 1}]})').items[0].hasOwnProperty('a')", "true"},
         {"theirs('x => x.a.hasOwnProperty(`b`)', {a: {b: 1}})", "true"},
         {"var thrown; try { theirs('() => { throw {a: 1} }') } catch (e) { thrown = e } thrown + ``",
          "[object Object]"},
         {"page.globalThis.eval('var away = Proxy.revocable(() => 1, {}); 1'); const gone = "
          "page.globalThis.eval('away.proxy'); page.globalThis.eval('away.revoke()'); gone()",
          "TypeError: revoked proxy"},
         {"theirs('() => document.$(`p`)').textContent", "theirs"},
         {"theirs('x => x == document.$(`p`)', page.$('p'))", "true"},
         {"theirs('f => f == compute', page.globalThis.eval('compute'))", "true"},
         {"page.body.append(own); theirs('x => x.innerHTML = `moved`', own)", "moved"}});
    // What promises bring is converted too. For 1 the list must be an Array of this page, which
    // instanceof tells, and for 0 the error must arrive with its message.
    p.eval(
        "var got = []; for (const x of [1, 0]) theirs('later', x).then(x => got.push(x.list instanceof Array), e => "
        "got.push(e.message))");
    // Both promises are settled only when the page's loop has run, so got is read after this.
    p.settle();
    p.expect({{"got.join()", "true,none"}});
}

// An application that listens to everything, with a stranger's page in its last frame.
struct visited_page {
    // Ten kinds of events are heard three times each: by a capturing listener that notes the bare
    // name, and by the document and the window, which add the target's tag. state() empties the
    // notes as it reads them, then adds whether #own has the focus and which paragraph the frame
    // "other" holds. If nothing has happened since the last call it gives "true,mine".
    explicit visited_page(const char* frame)
        : p(std::string(R"(<button id=it></button><input id=own><script>
        var heard = [];
        const names = "click save input mousedown keydown submit focus scroll close closerequest".split(" ");
        for (const name of names) {
            for (const whom of [document, Window.this]) whom.on(name, e => { heard.push(name + "@" + e.target?.tag) });
            document.addEventListener(name, () => { heard.push(name) }, true);
        }
        document.on("click mousedown", "#it", () => { heard.push("pressed") });
        document.on("check:wipe exec:wipe", () => { heard.push("wiped"); return true });
        const state = () => [...heard.splice(0), document.$("#own").state.focus, document.$("#other p").id].join();
        </script><iframe id=other name=other srcdoc="<p id=mine>"></iframe>)") +
            frame + "<iframe name=none></iframe>") {
        p.view->on_size({400, 400});
        settle();
        show();
    }
    void settle() { p.settle(10); }
    // Loads the stranger's page anew and puts the focus back, so that each attempt starts from the
    // same state, whatever the one before has left behind.
    void show() {
        // Index 1 is the frame given to the constructor, between "other" and "none". The page gets
        // an http address of its own, and its $ is a global that scripts evaluated there can use.
        p.eval(
            R"(theirs = document.$$("iframe")[1]; theirs.frame.loadHtml(`<button id=it>x</button><p id=pop>x</p><input>
            <form><button type=submit>x</button></form><button command=wipe>x</button><select><option>x</select>
            <a target=_top href="data:text/html,<p>gone">x</a><a target=other href="data:text/html,<p>gone">x</a>
            <a target=none href="data:text/html,<p>gone">x</a>
            <div style="height: 1000px"></div><script>const $ = s => document.querySelector(s)</` + `script>`, "http://localhost/"))");
        settle();
        // Loading and focusing may be heard as well, so state() is called here just to empty the
        // notes. Its answer is dropped.
        p.eval("document.$('#own').focus(); state()");
    }
    std::string state() { return p.eval("state()"); }
    tests::script_page p;
};

// Nobody around its frame hears of what it does there, and it takes nothing from them.
TEST(PageRights, EndAtTheFrame) {
    // The frame without a sandbox must give the same results: here the page's address alone makes
    // it a stranger.
    for (const char* frame : {"<iframe sandbox=allow-scripts></iframe>", "<iframe></iframe>"}) {
        visited_page a(frame);
        for (const char* way : {
                 "$('#it').click()",
                 "$('#it').dispatchEvent(new Event('save', {bubbles: true}))",
                 "$('#it').postEvent(new Event('save', {bubbles: true}))",
                 "$('#it').dispatchEvent(new Event('mousedown', {bubbles: true}))",
                 "document.dispatchEvent(new Event('closerequest', {bubbles: true}))",
                 "$('#it').execCommand('wipe')",
                 "$('[command]').click()",
                 "$('form').form.submit()",
                 "document.body.scrollTo(0, 100)",
                 "$('[target=_top]').click()",
                 "$('[target=other]').click()",
                 "$('[target=none]').click()",
                 "$('input').focus()",
                 "$('input').state.focus = true",
                 "document.body.state.focus = false",
                 "document.body.state.capture('strict')",
                 "$('#pop').popupAt(0, 0)",
                 "$('#pop').popupFor(document.body)",
                 "document.body.popup($('#pop'))",
                 "$('#pop').takeOff({x: 0, y: 0})",
                 "$('select').select.showPopup()",
             }) {
            // A way may throw or be ignored, and either is fine: what counts is what the
            // surroundings notice. The way is put between backticks, so it can't contain any
            // itself.
            a.p.eval((std::string("try { theirs.frame.document.globalThis.eval(`") + way + "`) } catch {}").c_str());
            a.settle();
            // Nothing was heard, #own has kept the focus and the frame "other" still shows its own
            // page.
            EXPECT_EQ(a.state(), "true,mine") << way << " in " << frame;
            // The link to "none" would have loaded a document into that frame, which starts out
            // empty.
            EXPECT_EQ(a.p.eval("!!document.$('[name=none]').frame.document"), "false") << way << " in " << frame;
            EXPECT_FALSE(a.p.view->capture_element()) << way;
            EXPECT_TRUE(tests::shown_popups(*a.p.view).is_empty()) << way;
            a.show();
        }
    }
}

// Whoever listens to the frame gets what they say as plain data, and hears of nothing that only people do.
TEST(PageRights, LendNothingToWhatTheySay) {
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
    // The data is read twice because a getter of theirs that still ran on reading would give
    // another value the second time. The text in the clipboard is a witness, looked at when all is
    // over.
    a.p.eval(R"(Clipboard.writeText("kept"); theirs.on("navigate click note", e => {
        const read = () => JSON.stringify(e.data);
        heard.push(e.type, read(), read(), e.source?.tag);
    }))");
    // Runs a script in the stranger's page. It stands between backticks, so the scripts below use
    // other quotes.
    auto theirs = [&](const std::string& script) {
        a.p.eval(("theirs.frame.document.globalThis.eval(`" + script + "`)").c_str());
    };
    // n counts how often their code is asked. loop holds itself twice, so a copy without a limit
    // would double with every level and never be done.
    theirs("var n = 0, loop = {}; loop.a = loop.b = loop");
    // In the first row url takes 0 and the getter 1, once each. In the second, functions and
    // elements arrive as null. In the third, reading through the proxy would call
    // Clipboard.writeText, so nothing of it may be read.
    const struct {
        const char *data, *heard;
    } rows[] = {
        {"{url: n++ + '', get f() { return n++ }, list: [1, [2, {}]]}", R"({"url":"0","f":1,"list":[1,[2,{}]]})"},
        {"{url: {toString: $('input').focus}, f: x => x, e: $('input')}",
         R"({"url":{"toString":null},"f":null,"e":null})"},
        {"new Proxy({url: 'x'}, {get: Clipboard.writeText})", "{}"}};
    for (const auto& row : rows) {
        theirs(std::string("$('input').dispatchEvent(new Event('note', {bubbles: true, data: ") + row.data + "}))");
        const std::string heard = row.heard;
        EXPECT_EQ(a.state(), "note," + heard + "," + heard + ",iframe,true,mine") << row.data;
    }
    // It ends.
    theirs("$('input').dispatchEvent(new Event('note', {bubbles: true, data: loop}))");
    // Only the beginning is compared, as the depth of the copy doesn't matter. The listener reads
    // before it notes anything, so "note," also proves that JSON.stringify met no cycle.
    EXPECT_EQ(a.state().substr(0, 5), "note,");

    // Neither a navigate event made by a script nor a script's click on a link reaches the
    // listener, though both name an address and bubble.
    theirs("$('input').dispatchEvent(new Event('navigate', {bubbles: true, data: {url: 'https://example.org/'}}))");
    theirs("$('a').href = 'https://example.org/'; $('a').target = ''; $('a').click()");
    EXPECT_EQ(a.state(), "true,mine");
    a.p.expect({{"Clipboard.readText()", "kept"}});
}

// An event of the program carries a path that is marked as a file. The stranger's listener keeps
// what it is given, and that must be the name without its folders.
TEST(PageRights, TellNothingOfThePlaceOfAFile) {
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc=\"<p></p><script>document.on('chosen', e => { globalThis.name = e.data "
        "})</script>\"></iframe>");
    p.settle(50);
    html::element& letter = *tests::find_in_frames(*p.view->root(), u"p");
    html::event_behavior chosen(&letter, &letter, html::behavior_code::named);
    chosen.custom_name = u"chosen";
    chosen.data = tool::value(u"/home/ann/photo.jpg", tool::value::file);
    letter.view()->send_event(chosen);
    p.expect({{"document.$('iframe').frame.document.globalThis.name", "photo.jpg"}});
}

// The page overwrites the data and source of a menu, the distance of a wheel and the key of a
// character. The program's listeners must still get what the user did.
TEST(PageRights, ChangeNothingOfWhatPeopleDo) {
    // Without margin and border the frame begins at the corner of the view, so the point 20, 20 is
    // the same in both.
    tests::script_page p(
        R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; border: none" srcdoc="<p tabindex=0>x<script>
        document.on('contextmenu', e => { e.data = {x: 1}; e.source = document.$('p') });
        document.on('wheel', e => { e.deltaY = 12000 }); document.on('keypress', e => { e.key = 'd' })</script>"></iframe>)");
    p.settle(50);
    // The listener on the frame hears 20 and makes it 21, one on the document hears 21 and makes
    // it 22, and the one that was added first hears 22. So changes by the program's own listeners
    // are passed on, while the page's {x: 1} is lost.
    p.eval(
        "var heard = []; document.on('contextmenu', e => { heard.push(e.data.x) });"
        "for (const on of [document.$('iframe'), document]) on.on('contextmenu', e => {"
        "heard.push(e.data.x); e.data = {x: e.data.x + 1} })");
    const gool::point at{20, 20};
    p.view->on_mouse(html::mouse_code::move, 0, 0, at);
    html::open_context_menu(*p.view, at);
    p.expect({{"heard.join()", "20,21,22"}});
    // The menu has none of the three, so it leaves an empty entry before the first comma: a source
    // set by the page would show up there.
    p.eval(
        "var told = []; document.on('contextmenu wheel keypress', e => { told.push(e.source ?? e.deltaY ?? e.key) })");
    html::open_context_menu(*p.view, at);
    // The turn of -120 travels in an unsigned 16-bit parameter and arrives as a deltaY of 120, not
    // as the page's 12000.
    p.view->on_mouse(html::mouse_code::wheel, uint16_t(-120), 0, at);
    // Characters go to the element with the focus, which the paragraph can take because of its
    // tabindex.
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"p"));
    p.view->on_key(html::event_key::character, 'a', 0);
    p.expect({{"told.join()", ",120,a"}});
}

// A trusted script that reads, converts or calls something of theirs does no more than it says.
TEST(PageRights, ArentLentToFunctionsPutElsewhere) {
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
    // The page puts functions that take the focus wherever a plain script might call them
    // unawares: conversions, getters, an iterator, traps of proxies and a setter. If one of them
    // ran with the caller's rights, #own would lose the focus.
    a.p.eval(R"(theirs.frame.document.globalThis.eval(`var field = $("input"), it = $("#it");
        it.toString = field.focus;
        it.closest = field.focus;
        Object.defineProperty(it, "title", {get: field.focus});
        Object.defineProperty(it, "lang", {get: field.focus.bind(field)});
        var trap = new Proxy(field, {get: field.focus}), list = {[Symbol.iterator]: field.focus};
        var flags = field.state, set = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(flags), "focus").set;
        flags.get = flags[Symbol.toPrimitive] = set;
        Object.defineProperty(flags, "note", {set});
        var flagTrap = new Proxy({}, flags)`);
        var page = theirs.frame.document, {field, it, trap, list, flags, flagTrap} = page.globalThis)");
    const char* uses[] = {"String(it)",
                          "`${it}`",
                          "'' + it",
                          "it == 'x'",
                          "it.closest('x')",
                          "it.title",
                          "it.lang",
                          "trap.text",
                          "[...list]",
                          "`${flags}`",
                          "flags.note = true",
                          "flagTrap.text",
                          "[field].forEach(field.focus)"};
    for (const char* use : uses) {
        // Some of these uses throw, which is allowed. Only the focus tells whether a function of
        // theirs got its way.
        a.p.eval(("try { " + std::string(use) + " } catch {}").c_str());
        EXPECT_EQ(a.state(), "true,mine") << use;
    }
    // The same functions must work when the program names the call itself, directly, through call
    // or by setting the state.
    const char* meant[] = {"field.focus()", "field.focus.call(field)", "page?.querySelector('input')?.focus()",
                           "field['focus']()", "field.state.focus = true"};
    for (const char* use : meant) {
        a.p.expect({{(std::string(use) + ", field.state.focus").c_str(), "true"}});
        // Gives the focus back, or the next row would find the field focused without having done
        // anything.
        a.p.eval("$('#own').focus()");
    }
}

// The application's own hot keys go on wherever its user is, and see no more than the frame there.
TEST(PageRights, LeaveTheUsersInputToAll) {
    using namespace html;
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
    element* pressed = tests::find_in_frames(*a.p.view->root(), u"iframe #pop");
    const gool::point at = pressed->position_in_view(*a.p.view) + gool::point{2, 2};
    a.p.view->on_mouse(mouse_code::move, 0, 0, at);
    a.p.view->on_mouse(mouse_code::down, 1, 0, at);
    // Each event is noted three times with the frame as its target, never the element inside it.
    // The focus has gone into the frame, so #own reports false.
    EXPECT_EQ(a.state(), "mousedown,mousedown@iframe,mousedown@iframe,focus,focus@iframe,focus@iframe,false,mine");
    a.p.view->on_mouse(mouse_code::up, 1, 0, at);
    EXPECT_EQ(a.state(), "click,click@iframe,click@iframe,false,mine");
    // Keys follow the focus, which the press has moved into the frame, and the program still hears
    // them.
    a.p.view->on_key(event_key::down, key_code_of_name("KeyS"), key_modifier::ctrl);
    EXPECT_EQ(a.state(), "keydown,keydown@iframe,keydown@iframe,false,mine");
    // Where he has gone, its scripts may follow.
    a.p.expect({{"theirs.frame.document.globalThis.eval('$(`input`).focus(); $(`input`).state.focus')", "true"},
                {"document.$('#own').focus(); document.$('#own').state.focus", "true"}});
    // They have the mouse for as long as he holds it there.
    const char* capture = "theirs.frame.document.globalThis.eval('document.body.state.capture(true)')";
    // No button is down yet, so the same request that succeeds below has no effect here.
    a.p.eval(capture);
    EXPECT_FALSE(a.p.view->capture_element());
    a.p.view->on_mouse(mouse_code::down, 1, 0, at);
    a.p.eval(capture);
    EXPECT_TRUE(a.p.view->capture_element());
    // Releasing the button ends the capture, without the page having to give it back.
    a.p.view->on_mouse(mouse_code::up, 1, 0, at);
    EXPECT_FALSE(a.p.view->capture_element());
}

// Whoever goes on elsewhere types there, whatever the page says that he leaves.
TEST(PageRights, KeepNobodysFocus) {
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
    // The page tries to call the focus back at each step of its leaving. Its field gets the focus
    // last, so that the next line really takes it away.
    a.p.eval(R"(theirs.frame.document.globalThis.eval(`const stay = e => { e.preventDefault(); $("input").focus(); };
        for (const name of ["focusout", "blur", "focusin"]) document.addEventListener(name, stay, true)`);
        theirs.frame.document.$("input").focus())");
    a.p.expect({{"theirs.frame.document.$('input').state.focus", "true"},
                {"document.$('#own').focus(); document.$('#own').state.focus", "true"}});
}

// The program's own lists would lead them to what all lists of its page are made of.
TEST(PageRights, GetCopiesOfWhatTheyAreTold) {
    // The page reaches for the prototype of the list it is told about and pushes onto it. Were
    // that list one of the program's, all lists there would have a first entry.
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc=\"<p></p><script>document.on('theme', e => {"
        "  try { Array.prototype.push.call(Object.getPrototypeOf(e.data.colours), 'evil') } catch {}"
        "  document.$('p').textContent = e.data.colours[0] + typeof e.data.ask });"
        "document.on('control', e => { globalThis.control = String(e.data) })</script>\"></iframe>");
    p.settle();
    // "red" comes from the copied list, "object" is the type of null, which is all that is left of
    // the function, and [][0] must still be undefined here. A frame as the data also arrives as
    // null.
    p.expect(
        {{"const letter = document.$('iframe').frame.document;"
          "letter.dispatchEvent(new Event('theme', {data: {colours: ['red'], ask: () => 1}}));"
          "letter.textContent.trim().slice(0, 9) + [][0]",
          "redobjectundefined"},
         {"const frame = document.$('iframe').frame; frame.document.dispatchEvent(new Event('control', {data: frame}));"
          "frame.document.globalThis.control",
          "null"}});
}

// Whoever frames it, and in this order.
TEST(PageRights, LetFramesHearThatTheirPageIsThere) {
    for (const char* frame : {"<iframe>", "<iframe sandbox>"}) {
        tests::script_page p(frame);
        // Whatever the empty frame reports has to be over before the listener is added, or it
        // would be counted with the page loaded below.
        p.settle(10);
        p.eval(
            "const frame = document.$('iframe'), heard = []; frame.on('ready complete load', e => { heard.push(e.type) "
            "});"
            "frame.frame.loadHtml('<p>x')");
        p.settle(50);
        p.expect({{"heard.join()", "ready,complete,load"}});
    }
}

}  // namespace
