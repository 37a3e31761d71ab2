// Events on their way to the handlers of scripts.
#include "tests/script/script_page.h"
#include "view/events/subscription.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

namespace {

using html::event_behavior, html::event_command, html::subscription;

// Each row makes an event from one name and asks whether a listener registered under another text
// hears it. A dot starts the namespaces; if the event has one, it must equal one of the listener's
// as a whole, so click.a.b hears namespace b, but click.a does not hear a.c. Custom names keep
// their case: Saved does not hear saved. A listener for change also hears input.
TEST(Subscription, HearsWhatItsTextNames) {
    const struct {
        const char16_t *text, *event, *event_namespace;
        // With `sinks` the event is still on its way down to its target. Click and ~click hear it
        // there. For ^click the table only covers the way up, where it stays silent.
        bool sinks, hears;
    } rows[] = {
        {u"click", u"click", u"", false, true},        {u"Click", u"click", u"", true, false},
        {u"~click", u"click", u"", true, true},        {u"^click", u"click", u"", false, false},
        {u"click.menu", u"click", u"", false, true},   {u"click.menu", u"click", u"menu", false, true},
        {u"click.a.b", u"click", u"b", false, true},   {u"click.a", u"click", u"a.c", false, false},
        {u"saved", u"saved", u"", false, true},        {u"Saved", u"saved", u"", false, false},
        {u".menu", u"click", u"menu", false, false},   {u"change", u"input", u"", false, true},
        {u"statechange", u"click", u"", false, false},
    };
    for (const auto& row : rows) {
        // The event's name goes through the same parser as the listener's text. Code and custom
        // name are both taken over, so one loop serves built-in events such as click and custom
        // ones such as saved.
        const subscription named(row.event);
        event_behavior e(nullptr, nullptr, named.code);
        e.custom_name = named.name;
        e.name_space = row.event_namespace;
        // The flag is added with |= so that whatever code_word already holds stays in place.
        if (row.sinks) e.code_word |= html::event::sinking;
        EXPECT_EQ(subscription(row.text).matches(e), row.hears) << tool::utf8::from_wchars(row.text).c_str();
    }
    // Commands are matched by kind and by name. The star stands for the rest of the name, so
    // exec:edit:* covers edit:copy, while query:edit:* fails on the same name because this event
    // executes.
    event_command command(nullptr, nullptr, event_command::execute);
    command.command = u"edit:copy";
    EXPECT_TRUE(subscription(u"exec:edit:*").matches(command));
    EXPECT_FALSE(subscription(u"query:edit:*").matches(command));
    // A text without an event name means whatever carries its namespace: .ui means click.ui.x, as
    // ui is one of its two namespaces, but not click.menu.
    EXPECT_TRUE(subscription(u"click.ui.x").is_meant_by(subscription(u".ui")));
    EXPECT_FALSE(subscription(u"click.menu").is_meant_by(subscription(u".ui")));
}

// `log` collects what is said.
constexpr const char* page =
    "<body><ul id=list><li class=item><b>x</b></li></ul><button id=b>ok</button>"
    "<script>const said = []; function say(text) { said.push(text); } function log() { return said.splice(0).join(' ') "
    "}"
    "const $ = s => document.querySelector(s), li = $('li'), b = $('b');</script>";

// The rows share one page and run in order, so a listener stays until a later row removes it. The
// newest listener is heard first: the first row registers 1 before 2 and gets "2 1". Returning
// true ends the round and makes click() answer true, which is why "true3" holds neither 2 nor 1;
// returning 1 does neither.
TEST(ScriptEvents, ListenersHearThemInTheirOrder) {
    tests::script_page p(page);
    // Each pair is a script and the text of its last value, or of the error that it throws. Since
    // log() empties `said`, a row sees only what was said since the last log(). In the cyclic row
    // the handler dispatches its own event again; splitting at 1 gives 34 parts, so 33 nested
    // handlers got to speak before the error ended the recursion.
    p.expect({
        {"li.addEventListener('click', () => say(1)); li.on('click', () => { say(2); return 1 }); li.click(), log()",
         "2 1"},
        // What an arrow function only assigns is no answer.
        {"var was; li.on('click', () => was = true); li.click() + log()", "false2 1"},
        {"li.on('click', () => { say(3); return true }); li.click() + log()", "true3"},
        {"li.off('click'); li.once('click', () => say(4)); li.click(), li.click(), log()", "4"},
        {"li.on('click', e => { say('bad'); throw Error('no') }); li.click(), li.click(), log()", "bad bad"},
        {"li.off('click'); li.on('click', 'b', (e, which) => say(which.tag + e.type + e.eventPhase)); b.click(), "
         "li.click(), log()",
         "bclick3"},
        {"li.off('click'); $('#list').addEventListener('click', {handleEvent(e) { say(this.x) }, x: 'object'}, true);"
         "b.click(); $('#list').removeEventListener('click', null, true); log()",
         "object"},
        {"var f = () => say('f'); li.addEventListener('click a', f); li.addEventListener('a', f); "
         "li.removeEventListener('click', f);"
         "li.click(); li.dispatchEvent(new CustomEvent('a')); log()",
         "f"},
        {"'key' in new Event('click')", "false"},
        {"li.on('change.mine', e => say(e.type)); li.on('input', e => say(e.type));"
         "li.dispatchEvent(new Event('change')); log()",
         "input change"},
        {"li.off(f); li.dispatchEvent(new Event('a')); li.addEventListener('click', 5)",
         "TypeError: 5 is not an event handler for click"},
        {"li.on('x', e => { try { li.dispatchEvent(new Event('x')) } catch (e) { say(e) } say(1) });"
         "li.dispatchEvent(new Event('x')); const all = log(); all.slice(0, 24) + all.split('1').length",
         "RangeError: cyclic event34"},
        {"b.on('click', () => say('pressed')); b.disabled = true; b.click() + log()", "false"},
    });
    // What a handler throws goes to the messages of the page and not to the caller of click(). So
    // the row with two clicks could say bad twice, and the error is looked for here.
    EXPECT_NE(p.take_messages().find("Error: no"), std::string::npos);
}

// Handlers can also be properties or methods. While onclick exists, onClick is not called; once it
// is deleted, the same click reaches onClick. Methods named 'on click' follow the prototype chain,
// so List replaces the one of Base but still inherits 'on click at b', which answers only when the
// click comes from a b. That is why li.click() in the last row says just list.
TEST(ScriptEvents, HandlersAreFoundByTheirNames) {
    tests::script_page p(page);
    p.expect({
        {"li.onclick = e => say(e.target === li); li.onClick = () => say('never'); li.click(); log()", "true"},
        {"delete li.onclick; li.click(); log()", "never"},
        {"delete li.onClick; Element.prototype.onclick = function() { say(this.tag) }; $('#b').click(); log()",
         "button"},
        {"delete Element.prototype.onclick;"
         "class Base extends Element { 'on click'() { say('base') } 'on click at b'(e, which) { say(which.tag) } }"
         "class List extends Base { 'on click'() { say('list') } }"
         "Object.setPrototypeOf($('#list'), List.prototype); b.click(); log()",
         "list b"},
        {"li.click(); log()", "list"},
    });
}

// Events made by scripts are filled from the given fields, and the related ones are derived: code
// A reads back as KeyA with keyCode 65 and key a. Button 2 reads back as 3 and as the bit 4 in
// buttons, which is 1 shifted left by 2. An event kept by a handler can still tell its type and
// target after the dispatch has ended. Types that cannot be made, such as focus, throw in the
// constructor.
TEST(ScriptEvents, CarryWhatTheirMakersSaid) {
    tests::script_page p(page);
    p.expect({
        {"var e = new CustomEvent('my-event', {detail: {a: 5}, bubbles: true}); [e.type, e.detail.a, e.bubbles, "
         "e.cancelable] + ''",
         "my-event,5,true,false"},
        {"Event === CustomEvent && new Event('click').type", "click"},
        {"e = new Event('keydown', {code: 'A', ctrlKey: true}); [e.code, e.keyCode, e.key, e.ctrlKey, e.shiftKey] + ''",
         "KeyA,65,a,true,false"},
        {"e = new Event('keypress', {key: 'é'}); e.key", "é"},
        {"e = new Event('keydown', {key: 'Enter'}); [e.code, e.key] + ''", "Enter,Enter"},
        {"e = new Event('mousedown', {clientX: 5, clientY: 7}); [e.clientX, e.clientY] + ''", "5,7"},
        {"e = new Event('mousedown', {button: 2}); [e.button, e.buttons] + ''", "3,4"},
        {"e = new Event('wheel', {shiftKey: true}); e.deltaX = 5; e.deltaY = -120; [e.deltaX, e.deltaY] + ''",
         "5,-120"},
        {"new Event('focus')", "TypeError: unsupported event type"},
        {"new Event(5)", "TypeError: expecting event type name"},
        {"Event.prototype.type", "TypeError: Event was deleted"},
        {"let kept; li.on('click', e => { kept = e }); b.click(); [kept.type, kept.target === b] + ''", "click,true"},
        {"li.on('a', e => e.preventDefault()); e = new Event('a'); li.onA = () => say('never'); li.dispatchEvent(e); "
         "log()",
         ""},
    });
}

// An event that does not bubble still passes the capturing listeners above its target, so the
// document hears it in phase 1 and before li. A tree that was never put into a page has the same
// ways down and up: "down click up".
TEST(ScriptEvents, ReachWhoCapturesAndWhatStandsInNoPage) {
    tests::script_page p(page);
    p.expect({
        {"document.addEventListener('alone', e => say('page' + e.eventPhase), true);"
         "li.addEventListener('alone', () => say('target'), true); li.dispatchEvent(new Event('alone')); log()",
         "page1 target"},
        {"var box = document.createElement('div'), inner = document.createElement('p'); box.append(inner);"
         "box.on('click', e => say('up')); box.on('~click', () => say('down')); inner.on('click', () => say('click'));"
         "inner.on('message', e => say(e.detail)); inner.click(); inner.dispatchEvent(new Event('message', {detail: "
         "5}));"
         "log()",
         "down click up 5"},
        {"li.onvisibilitychange = e => say(e.reason); li.offsetWidth; li.style.display = 'none'; li.offsetWidth; 5",
         "5"},
    });
    // The last row only changes the style; its value 5 says nothing of the event. The change of
    // visibility is told later, while the page settles, so it can be read only after this.
    p.settle();
    EXPECT_EQ(p.eval("log()"), "0");
    p.eval("addEventListener('resize', e => say(e.type))");
    // Whatever the page still has to do is done before the size changes. The log must then hold
    // exactly one resize, caused by on_size.
    p.settle();
    p.view->on_size({250, 200});
    p.settle();
    EXPECT_EQ(p.eval("log()"), "resize");
}

// A refused click leaves all as it was; a refused key writes nothing.
TEST(ScriptEvents, CanBeRefused) {
    // The click handlers record `checked` as it is during the click and then refuse it. The texts
    // no and leaves would appear in `said` if a change or a navigation followed all the same.
    tests::script_page p(
        "<body><a href='other.html'>x</a><input type=checkbox><input type=radio name=r checked><input type=radio "
        "name=r>"
        "<input id=text><script>const said = []; for (const e of document.$$('a, input')) {"
        "e.on('click', e => { said.push(e.target.checked); e.preventDefault() }); e.on('change', () => "
        "said.push('no')) }"
        "document.$('#text').on('keydown', e => { if (e.key == 'x') e.preventDefault() });"
        "document.on('navigate', () => said.push('leaves'))</script>");
    p.settle();
    p.eval("for (const e of document.$$('a, input:not(#text)')) e.click()");
    // Settling gives a late change or navigation the time to show up, as the next rows rely on
    // neither having come.
    p.settle();
    p.expect({
        {"said.join()", "true,true,true,false"},
        {"document.$$('input').map(e => e.checked).join()", "false,true,false,false"},
        {"document.$('#text').focus()", "true"},
    });
    // Each key sends down, character and up, as a keyboard does. Only the down event of X is
    // refused, yet the character event after it must write nothing either. Its key reads as a
    // small x since no modifier is given, while the characters arrive as A and B, hence "AB".
    for (int key : {'A', 'X', 'B'}) {
        p.view->on_key(html::event_key::down, key, 0);
        p.view->on_key(html::event_key::character, key, 0);
        p.view->on_key(html::event_key::up, key, 0);
    }
    EXPECT_EQ(p.eval("document.$('#text').value"), "AB");
}

// Who drags quickly has left what he has pressed.
TEST(ScriptEvents, DraggingBeginsWhereTheMouseWasPressed) {
    tests::script_page page("<body style='margin: 0'><p id=a style='height: 20px; margin: 0'></p><p id=b style='height: 20px'></p>");
    page.eval("var from; document.on('mousedragrequest', e => { from = e.target.id })");
    // The press at y 10 lies in `a`, which ends at y 20. A single move then goes to y 45, so the
    // request to drag is made when the mouse is already outside, and its target must still be `a`.
    page.view->on_mouse(html::mouse_code::down, 1, 0, {5, 10});
    page.view->on_mouse(html::mouse_code::move, 1, 0, {5, 45});
    EXPECT_EQ(page.eval("from"), "a");
}

// Who listens around a list whose style has a menu chooses for which line it opens, and whether it does.
TEST(ScriptEvents, ContextMenusAreHeardOfAroundTheirElement) {
    tests::script_page p(
        "<style>ul { context-menu: selector(#menu) } menu { display: none "
        "}</style><body><main><ul><li>one<li><b>two</b>"
        "</ul></main><menu id=menu class=popup><li command=lock>x</menu><menu id=other class=popup><li>y</menu>"
        "<script>let asked, act; const $ = s => document.$(s);"
        "document.on('query:lock', e => { e.data = 2; return true });"
        "document.on('contextmenu', 'li', (e, li) => { asked = li.textContent + ' ' + e.source?.id; act?.(e) "
        "})</script>");
    p.settle();
    // The mouse is over the b inside the second li. The listener on the document is bound to li,
    // so it gets the whole item, whose text is two.
    html::element& line = *p.view->root()->select_first(u"b");
    // Opens the menu at the b and returns who was asked and which menu came up, for example "two
    // menu, menu". `act` is run inside the contextmenu listener, after `asked` has been written.
    const auto open = [&](const char* act) {
        // The reset to nobody makes it visible when the listener was not called at all; otherwise
        // the answer of the previous call would remain.
        p.eval((std::string("asked = 'nobody'; act = ") + act).c_str());
        const gool::point at = line.get_border_box(*p.view, html::origin::view).origin() + gool::point{2, 2};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        const bool is_open = open_context_menu(*p.view, at);
        std::string shown = "none";
        if (is_open) {
            html::element& menu = *p.view->popups().shown().back()->root;
            shown = tool::utf8::from_wchars(menu.get_attribute(html::attr::id)).c_str();
            // The menu is closed again so that the next call starts without an open popup.
            p.view->popups().close(menu);
        }
        return p.eval("asked") + ", " + shown;
    };
    EXPECT_EQ(open("null"), "two menu, menu");
    // The handler of query:lock answers with 2 in e.data, and the menu item bound to that command
    // shows it as disabled.
    EXPECT_EQ(p.eval("$('[command]').state.disabled"), "true") << "its commands are asked";
    EXPECT_EQ(open("e => e.preventDefault()"), "two menu, none");
    // Another e.source does not exchange the menu: the one named by the style of the list still
    // opens.
    EXPECT_EQ(open("e => { e.source = $('#other'); return true }"), "two menu, menu");
    // Main lies between the list and the document, so the document's listener stays silent.
    // Stopping the event is not refusing it, and the menu opens nevertheless.
    p.eval("$('main').on('contextmenu', e => e.stopPropagation())");
    EXPECT_EQ(open("null"), "nobody, menu");
}

// A program takes it for no menu and no list of its own. What it has put there itself, it hears of.
TEST(ScriptEvents, TheMenuOfAFieldBelongsToTheField) {
    tests::script_page p(
        "<body><ul><li id=row><input value=x></ul><script>let heard = []; const $ = s => document.$(s);"
        "const hear = (on, what) => on.on('click', what, (e, item) => { heard.push(what + ' ' + item.id) });"
        "for (const what of ['li', 'menu li[name]', '#row li', 'input li', '#own']) hear(document, what);"
        "hear($('input'), 'li[name]')</script>");
    p.settle();
    const gool::point at = p.view->root()->select_first(u"input")->get_border_box(*p.view, html::origin::view).origin();
    // Opens the field's menu, clicks the item that the selector finds in it, and returns which of
    // the delegated listeners heard the click, each with the id of the item.
    const auto choose = [&](const char16_t* item) {
        p.view->on_mouse(html::mouse_code::move, 0, 0, at + gool::point{5, 5});
        EXPECT_TRUE(open_context_menu(*p.view, at + gool::point{5, 5}));
        // The menu needs a layout before the box of its item can be measured for the click.
        p.view->update();
        html::element& chosen = *p.view->popups().shown().back()->root->select_first(item);
        const gool::point there = chosen.get_border_box(*p.view, html::origin::view).origin() + gool::point{5, 5};
        for (const int code : {html::mouse_code::move, html::mouse_code::down, html::mouse_code::up})
            p.view->on_mouse(code, 1, 0, there);
        p.settle();
        return p.eval("heard.splice(0).join()");
    };
    // Only selectors that go through the field hear its built-in item: li[name] on the input
    // itself, then 'input li' on the document. Plain li, 'menu li[name]' and '#row li' stay
    // silent, though they would fit by structure. The item has no id, hence the blank after each.
    EXPECT_EQ(choose(u"[name='edit:selectall']"), "li[name] ,input li ");
    p.eval("document.on('contextmenusetup', e => { e.source.prepend(<li id='own'>x</li>) })");
    // An item that the page has added is heard by the page's own selectors too. The order is that
    // of registration reversed: #own came last and is first. Both selectors with li[name] drop out
    // because this item has no name.
    EXPECT_EQ(choose(u"#own"), "#own own,input li own,#row li own,li own");
}

// The handlers replace the very li that was clicked before the menu opens. It must open all the
// same, and the listener on the document must hear the event once, not again for the new content.
// Only the last row, which refuses the event, gets no menu.
TEST(ScriptEvents, ContextMenusOpenWhenTheirListIsFilledAnew) {
    const struct {
        const char* script;
        int menus;
    } rows[] = {
        {"$('ul').on('contextmenu', fill)", 1},
        {"$('ul').on('~contextmenu', fill)", 1},
        {"$('li').on('contextmenu', fill)", 1},
        {"document.on('contextmenu', () => { $('main').innerHTML = '<ul><li>new</ul>' })", 1},
        {"document.on('contextmenusetup', fill)", 1},
        {"$('li').on('contextmenu', fill); $('main').on('contextmenu', e => e.preventDefault())", 0},
    };
    for (const auto& row : rows) {
        tests::script_page p(
            "<style>ul { context-menu: selector(#menu) }</style><body><main><ul><li>old</ul></main>"
            "<menu id=menu class=popup><li>x</menu><script>let heard = 0; const $ = s => document.$(s);"
            "const fill = () => { $('ul').content([<li>new</li>]) };"
            "document.on('contextmenu', () => { ++heard })</script>");
        p.settle();
        p.eval(row.script);
        html::element& line = *p.view->root()->select_first(u"li");
        // The point is worked out first because the handlers take this li out of the page; `line`
        // is not used after the menu has been asked for.
        const gool::point at = line.get_border_box(*p.view, html::origin::view).origin() + gool::point{2, 2};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        open_context_menu(*p.view, at);
        EXPECT_EQ(p.view->popups().shown().size(), row.menus) << row.script;
        EXPECT_EQ(p.eval("heard"), "1") << row.script;
    }
}

// A command runs only if a query for it is answered: save gives false until query:save returns
// true. The query may change e.data, so 4 becomes 8, but the execution still gets its own 5.
TEST(ScriptEvents, CommandsTimersAndPostedFunctionsReachTheElement) {
    tests::script_page p(page);
    p.expect({
        {"li.on('exec:save', e => { say('saved'); return true }); li.execCommand('save') + log()", "false"},
        {"li.on('query:save', e => true); li.execCommand('save') + log()", "truesaved"},
        {"li.on('exec:add', e => say(e.type + e.data)); li.on('query:add', e => { e.data *= 2; return true });"
         "li.execCommand('add', 5); li.queryCommand('add', 4) + log()",
         "8exec:add5"},
        {"li.xcall('nothing')", "TypeError: unknown name 'nothing'"},
        {"typeof li.xcall('_applied_style_rules_') + typeof li.xcall('_used_style_properties_')", "objectobject"},
        {"let n = 0; const t = function() { say(this.tag); return ++n < 3 ? true : 1 }; li.timer(1, t); li.timer(2, t)",
         "false"},
        {"const once = function() { say('posted') }; li.post(once, true); li.post(once, true); log()", ""},
    });
    // Posted functions and timers run only now. Posting the same function twice with true runs it
    // once. The second timer call with `t` replaces the first: it repeats while `t` returns true,
    // for n of 1 and 2, and ends at 3, which makes three times li.
    p.settle(200);
    EXPECT_EQ(p.eval("log()"), "posted li li li");
}

// Listeners belong to the element and not to its place. All 500 are taken out with the body's
// content and put back in reverse order, and one click on each must still count to 500.
TEST(ScriptEvents, RowsThatAreSortedStillHearTheirClicks) {
    tests::script_page p;
    p.expect(
        {{"const rows = []; let heard = 0;"
          "for (let i = 0; i < 500; ++i) { const r = document.createElement('p'); r.on('click', () => ++heard);"
          "  document.body.append(r); rows.push(r); }"
          "document.body.clear(); rows.reverse(); for (const r of rows) document.body.append(r);"
          "for (const r of document.body.children) r.click(); heard",
          "500"}});
}

// The framed page has no script of its own, so the listener comes from the outer page and runs
// there, where `heard` lives.
TEST(ScriptEvents, ListenersHearPagesWithoutScripts) {
    tests::script_page page("<body><iframe>");
    page.settle();
    page.eval("var heard = ''; document.querySelector('iframe').frame.loadHtml('<p>x')");
    page.settle();
    page.expect(
        {{"const p = document.querySelector('iframe').frame.document.querySelector('p');"
          "p.on('click', () => { heard += 'click' }); p.click(); heard",
          "click"}});
}

// The handler removes the element under the click, once with the whole body and once with only li.
// The rest of the handler must still run and find b usable.
TEST(ScriptEvents, HandlersMayEmptyThePage) {
    for (const char* leave : {"document.body.innerHTML = ''", "li.remove()"}) {
        tests::script_page p(page);
        const std::string text = std::string("li.on('click', () => { ") + leave + "; say(b.tag) }); b.click(); log()";
        p.expect({{text.c_str(), "b"}});
    }
}

// Libraries of the web, and a user with a mouse.
TEST(ScriptEvents, ClicksReachTheHandlersOfLibraries) {
    const struct {
        const char *markup, *target, *answer, *once, *twice;
    } rows[] = {
        {"<ul><li class=item><b>x</b></li></ul><script type=module>import delegate from 'delegate-it'; "
         "globalThis.heard = "
         "[]; delegate('li.item', 'click', e => heard.push(e.delegateTarget.tag));"
         "delegate('li.item', 'click', e => heard.push('once'), {once: true})</script>",
         "b", "heard.sort().join()", "li,once", "li,li,once"},
        {"<main></main><script type=module>import {app, h, text} from 'hyperapp'; app({node: document.$('main'), init: "
         "0,"
         "view: n => h('main', {}, h('button', {onclick: n => n + 1}, text(n)))})</script>",
         "button", "document.$('button').textContent", "1", "2"},
    };
    for (const auto& row : rows) {
        // The address lies in the folder of the web modules, from where the imports of the page
        // are looked up.
        tests::script_page p(std::string("<body>") + row.markup, "file://" WEB_MODULES "/page.html");
        p.settle();
        auto click = [&] {
            // The element is looked up and measured anew for each click, since a library may have
            // redrawn it after the previous one.
            html::element& e = *p.view->root()->select_first(tool::utf8::to_wide_string(row.target));
            const gool::point at = e.get_border_box(*p.view, html::origin::view).origin() + gool::point{2, 2};
            p.view->on_mouse(html::mouse_code::move, 0, 0, at);
            p.view->on_mouse(html::mouse_code::down, 1, 0, at);
            p.view->on_mouse(html::mouse_code::up, 1, 0, at);
            p.settle(30);  // the view waits for a second click
            return p.eval(row.answer);
        };
        // The first click calls both delegated listeners and the second only the lasting one, so
        // sorting gives "li,once" and then "li,li,once". The counter goes from 1 to 2.
        EXPECT_EQ(click(), row.once) << row.target;
        EXPECT_EQ(click(), row.twice) << row.target;
        EXPECT_EQ(p.take_messages(), "");
    }
}

}  // namespace
