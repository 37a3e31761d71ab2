// What pages of strangers learn of the program around them, and can say to it.
#include "foundation/encodings.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"

namespace {

// They look like the page around, and could read a picture that its style brings, or paint on it.
TEST(Strangers, InheritNoPictures) {
    // `color` and `list-style-image` are both inherited in CSS, so a root that took its style from
    // the page around would hand the picture down to their body and list.
    tests::script_page p(
        "<body style='color: red; list-style-image: url(../../../examples/notes/notes.svg)'>"
        "<iframe sandbox=allow-scripts srcdoc='<script>const {style} = document.body</script><li>x'>");
    p.settle(50);
    p.eval("const theirs = document.$('iframe').frame.document.globalThis");
    // `join` writes null and undefined as nothing, so a lone comma says that neither way of asking
    // gave a picture.
    p.expect(
        {{"theirs.eval('[getComputedStyle(document.body).listStyleImage, style.imageOf(`list-style-image`)].join()')",
          ","}});
}

// Neither their sheets nor their scripts ask the page around them, and it never takes their elements for its own.
TEST(Strangers, AreNotPartOfSearches) {
    // Each selector in their sheet names something that exists only around the frame: the token on
    // the body, `#own`, and the iframe itself. Red text would show that matching had climbed out
    // of their document.
    tests::script_page p(
        R"(<body data-token=abc><p id=own>x</p><iframe sandbox=allow-scripts srcdoc="<input id=t><input id=u name=u>
        <style>[data-token] p { color: red } body:has(#own) b, :has(>iframe) b { color: red }</style><p>a</p><b>b</b><script>1</script>">
        </iframe><input id=t>)");
    p.settle(10);
    p.eval("var page = document.$('iframe').frame.document, theirs = text => page.globalThis.eval(text)");
    // The sum is 1 for the program's own `#t` and 0 for the name `u`, which only the frame has.
    // The last row shows that the program still finds their `#t` when it asks their document for
    // it.
    p.expect({{"[page.$('p'), page.$('b')].some(e => getComputedStyle(e).color == 'red')", "false"},
              {"theirs('document.$(`p`).matches(`[data-token] p`) || document.$(`p`).matches(`body:has(#own) p`)')",
               "false"},
              {"theirs('document.$$(`<< #own`).length + document.$$(`< #own`).length')", "0"},
              {"document.$('#t').ownerDocument == document", "true"},
              {"document.$$('#t').length + document.getElementsByName('u').length", "1"},
              {"document.$('body').matches(':has(b)')", "false"},
              {"page.$('#t').id", "t"}});
}

TEST(Strangers, GetNoVariablesOfThePageAround) {
    // The page tries several ways to reach a value from outside: asking by name, `inherit`, and
    // `var()`. `read` joins what its paragraph sees in the order own, a, b, c, d, e.
    tests::script_page p(
        R"(<style>:root { --a: 'a' }</style><body style="--b: 'b'"><iframe sandbox=allow-scripts srcdoc="<style>
        :root { --own: 'own'; --c: inherit; --a: inherit; --d: var(--b) } p { --e: var(--c, 'e') }</style><p>x</p><script>
        const read = () => ['own', 'a', 'b', 'c', 'd', 'e'].map(n => document.$('p').style.variable(n)).join()</script>">
        </iframe>)");
    p.settle(10);
    // This sets the variable on the frame's element itself, the nearest place from which their
    // root could inherit it.
    p.eval("const frame = document.$('iframe'); frame.style.variable('c', 'c')");
    p.settle(10);
    // With nothing to inherit, `--a` and `--c` keep the bare word `inherit`. `--b` and the `--d`
    // made from it are empty, and `--e` takes its fallback because `--c` has no real value.
    p.expect({{"frame.frame.document.globalThis.eval('read()')", "own,inherit,,inherit,,e"}});
}

// The program takes their frame away in the middle of what the engine does for the page.
TEST(Strangers, MayGoBetweenTwoCallsOfTheirScripts) {
    // Each page calls `go` from another place where the engine is in the middle of something:
    // attaching aspects, calling error listeners, copying the data of an event, turning an object
    // into text, and rendering a component. In most of them there is more to do afterwards, such
    // as the aspect `late` or the field `b`.
    for (const std::string page :
         {"<style>p { aspect: leave late }</style><p>x</p><script>function leave() { this.__proto__ = null; go() } "
          "function late() { go() }</script>",
          "<img src='data:,'><script>document.addEventListener('error', go, true); document.onerror = go</script>",
          "<script>setTimeout(() => document.dispatchEvent(new Event('told', {bubbles: true, data: {get a() { go() }, "
          "b: 2}})))</script>",
          "<template></template><script>setTimeout(() => document.$('template').append({toString() { go(); return "
          "'x' }}))</script>",
          "<script>const s = Reactor.signal(1), make = JSX; function Outer() { if (s.value > 1) go(); return make(() => "
          "make('b', {}, ['x']), {}, []) } setTimeout(() => { document.body.append(make(Outer, {}, [])); ++s.value "
          "})</script>"}) {
        // The event bubbles out of their body to the frame's element, where the program's listener
        // removes the frame at once. When `go` returns, the page's script is still running in a
        // frame that is gone.
        tests::script_page p(R"(<iframe sandbox=allow-scripts srcdoc="<script>const go = () =>
            document.body.dispatchEvent(new Event('go', {bubbles: true}))</script>)" +
                             page + R"("></iframe><script>var went = 0; const frame = document.$("iframe");
            frame.on("go", () => { ++went; frame.remove() })</script>)");
        p.settle(200);
        // 0 would mean that the page never got to its call, and 2 that a later call still reached
        // the program.
        EXPECT_EQ(p.eval("went"), "1") << page;
    }
}

// What they post comes while a script of the program waits, as for a dialog, and isn't its doing.
TEST(Strangers, MakeUpNoClicksWhileTheProgramWaits) {
    // The three events differ in name alone. `click` and `navigate` are what the engine itself
    // sends when people do something, and `own` is a name of the page's choosing.
    tests::script_page p(R"(<iframe sandbox=allow-scripts srcdoc="<p>x</p><script>setInterval(() => {
        for (const name of ['click', 'navigate', 'own']) document.$('p').postEvent(new Event(name, {bubbles: true,
            data: {url: 'http://a.example/'}})) }, 5)</script>"></iframe>)");
    p.settle(10);
    // The wait of 100 ms leaves room for about twenty rounds of their timer. A set is used because
    // the events come again and again, and only which names arrive matters.
    p.eval(R"js(const heard = new Set, frame = document.$("iframe");
        for (const name of ["click", "navigate", "own"]) frame.on(name, () => { heard.add(name); return true });
        evalModule("await new Promise(go => setTimeout(go, 100))"))js");
    p.expect({{"[...heard].join()", "own"}});
}

// What the program reads of an event's target, and takes from there, would be his.
TEST(Strangers, AreTheirFrameForItsListeners) {
    using namespace html;
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts srcdoc="<b>x</b>"></iframe>)");
    p.settle(10);
    // The first listener notes the target in each way it can be had. The second asks for a `b`
    // inside the frame and would add a fourth entry if their elements could be matched from here.
    p.eval(R"(const frame = document.$("iframe"), heard = [];
        frame.on("click", (e, which) => { heard.push(e.target.tag, which.tag, e.currentTarget.tag) });
        frame.on("click", "b", () => { heard.push("b") }))");
    element* his = tests::find_in_frames(*p.view->root(), u"b");
    // The place is taken from the layout and moved 2px inwards, so the mouse hits the letter
    // itself and not the edge of its box.
    const gool::point at = his->position_in_view(*p.view) + gool::point{2, 2};
    p.view->on_mouse(mouse_code::move, 0, 0, at);
    p.view->on_mouse(mouse_code::down, 1, 0, at);
    p.view->on_mouse(mouse_code::up, 1, 0, at);
    p.expect({{"heard.join()", "iframe,iframe,iframe"}});
}

// What the program reads of their elements is what stands there, and never what their scripts say about it.
TEST(Strangers, HearNothingOfFieldsThatShowTheirValues) {
    // Their own `textContent` hides the one of the element and returns a signal. A field given a
    // signal would follow it and write into it what people type.
    tests::script_page p(
        R"(<input><iframe sandbox=allow-scripts srcdoc="<h1>Ann</h1><script>const name = Reactor.signal('Bob');
        Object.defineProperty(document.$('h1'), 'textContent', {get: () => name})</script>"></iframe>)");
    p.settle(10);
    p.eval(
        "const his = document.$('iframe').frame.document, field = document.$('input'); "
        "field.value = his.$('h1').textContent");
    p.settle(10);
    // The field gets the text that stands in the heading. Typing `secret` and sending `change`
    // leaves their signal at `Bob`, so the field isn't tied to it. The last row hands over a proxy
    // that can't be asked anything and expects an error in words.
    p.expect(
        {{"field.value", "Ann"},
         {"field.value = 'secret'; field.dispatchEvent(new Event('change')); his.globalThis.eval('name.value')", "Bob"},
         {"const {proxy, revoke} = Proxy.revocable(() => 1, {}); revoke(); Element.create(<input title={proxy}/>)",
          "TypeError: revoked proxy"}});
}

// Nor does what they hand over give programs to elements, whether a page or a server has sent it.
TEST(Strangers, NameNoProgramsInPlaceOfStyles) {
    // `made` chooses what their page will hand over and `give` hands it over. `as` and `text` use
    // `theirs`, which is defined further down once the frame is there, so neither may be called
    // before that. `note` and `Card` write to `ran` when something makes them run.
    tests::script_page p(R"js(<iframe sandbox=allow-scripts srcdoc="<h1>x</h1><script>
        let given; const made = how => { given = how }, give = () => given();
        const styles = () => ({aspect: 'note', prototype: 'Card', behavior: 'check own', color: 'red'})</script>"></iframe>
        <script>const ran = [], note = () => { ran.push("a function") }, as = how => theirs.eval(`made(${how})`);
        class Card extends Element { componentDidMount() { ran.push("a class") } }
        const own = {aspect: "note"}, text = () => theirs.eval("give")();
        const show = style => document.body.content(<p style={style}/>)</script>)js");
    p.settle(10);
    p.eval("const theirs = document.$('iframe').frame.document.globalThis");
    // Of their four entries the color stays, `behavior` keeps the word `check` and loses `own`,
    // and neither the aspect nor the class runs.
    const std::string kept = "red check", all = "a function";
    // `made` is evaluated in their page and `shown` in the program. The result is the color, the
    // behavior and what has run, joined by spaces, so an empty behavior leaves two spaces, as in
    // `red  a function`. Rows in which the program writes the aspect itself expect it to run,
    // which shows that it's the origin that counts. Copying, spreading, or parsing JSON doesn't
    // change the origin.
    const struct {
        const char *made, *shown;
        std::string gives;
    } rows[] = {
        {"styles", "show(text())", kept},
        {"styles", "show(); document.$('p').style.set(text())", kept},
        {"styles", "show({...text()})", kept},
        {"styles", "show(Object.assign({}, text()))", kept},
        {"styles", "const {title, ...rest} = text(); show(rest)", kept},
        {"() => Object.assign(Object.create(null), styles())", "show(text())", kept},
        {"() => new Proxy(styles(), {})", "show(text())", kept},
        {"() => JSON.stringify(styles())", "show(JSON.parse(text()))", kept},
        {"styles", "show({...own, color: 'red', behavior: 'check own'})", "red check own a function"},
        {"styles", "const s = {}; s.aspect = 'note'; s.color = 'red'; show(s)", "red  a function"},
        {"styles", "show(); Object.assign(document.$('p').style, text())", kept},
        {"styles", "show(); Object.assign(document.$('p').style, {...own, color: 'red'})", "red  a function"},
        {"styles", "show(); for (const n in text()) document.$('p').style.setProperty(n, text()[n])", kept},
        {"styles",
         "show('x'); const s = document.createElement('style'); s.textContent = `p { color: red; aspect: "
         "${text().aspect} }`; document.body.append(s)",
         "red "},
        {"styles", "show('color: red'); document.$('p').style.aspect = text().aspect", "red  a function"},
        {"styles", "show(Object.freeze({...own, color: 'red', get behavior() { return 'check own' }}))",
         "red check own a function"},
        {"styles", "document.body.content(<p styleset={CSS.set`:root { color: red; aspect: note }`}/>)",
         "red  a function"},
        {"styles",
         "document.body.content(<p styleset={CSS.set`:root { color: ${'red'}; background: url(${'a:b'}); aspect: note "
         "}`}/>)",
         "red  a function"},
        {"styles",
         "document.body.content(<p styleset={CSS.set`:root { color: ${'red; aspect: ' + text().aspect} }`}/>)", "red "},
        {"styles",
         "document.body.content(<p styleset={CSS.set`:root { color: red; ${'aspect'}: ${text().aspect} }`}/>)", "red "},
        {"styles", "document.body.content(<p styleset={CSS.set([`:root { color: red; aspect: ${text().aspect} }`])}/>)",
         "red "},
    };
    for (const auto& row : rows) {
        // `ran` is emptied in place because `note` and `Card` hold on to that very array. The
        // braces keep names such as `s` and `rest` to their row, so that the next can declare them
        // again.
        p.eval((std::string("ran.length = 0; document.body.content(''); as(`") + row.made + "`); { " + row.shown + " }")
                   .c_str());
        p.settle(10);
        EXPECT_EQ(p.eval("[getComputedStyle(document.$('p')).color, document.$('p').style.behavior, ...ran].join(' ')"),
                  row.gives)
            << row.made << ": " << row.shown;
    }
    // What programs make of such data, name by name.
    p.eval("as('() => JSON.stringify(styles())')");
    // Each way writes their values into an object that began as the program's own, replacing its
    // aspect `none`. The last lets a function of theirs do the writing.
    for (const char* way :
         {"look[name] = value", "look = {...look, [name]: value}", "Reflect.set(look, name, value)",
          "Object.defineProperty(look, name, {value, enumerable: true, configurable: true})",
          "Object.defineProperties(look, {[name]: {get: () => value, enumerable: true, configurable: true}})",
          "look.__defineGetter__(name, () => value)", "look = {...look, get [name]() { return value }}",
          "new Proxy(look, {})[name] = value", "({set() { super[name] = value }}).set.call(look)",
          "theirs.eval('look => { look.aspect = `note` }')(look)"}) {
        p.eval((std::string("ran.length = 0; { let look = {color: 'red', aspect: 'none'}; for (const [name, value] of "
                            "Object.entries(JSON.parse(text()))) ") +
                way + "; show(look) }")
                   .c_str());
        p.settle(10);
        // An empty array adds nothing to the text, so plain `red` says both that the color arrived
        // and that nothing ran.
        EXPECT_EQ(p.eval("getComputedStyle(document.$('p')).color + ran"), "red") << way;
    }
}

// The name of its user may stand in there. A letter that lies beside it gets the pictures there, and knows.
TEST(Strangers, DontHearWhereTheProgramLies) {
    // The three frames differ in what tells them an address: a sandboxed one loaded under a
    // neutral address, an open one loaded as a page of a server, and a sandboxed one loaded with
    // none.
    tests::script_page p(
        "<iframe id=letter sandbox=allow-scripts></iframe><iframe id=server></iframe><iframe id=beside "
        "sandbox=allow-scripts></iframe>");
    p.settle(10);
    // `onrequest` is set before `src`, or the request would be gone before anybody noted it.
    // Calling `get` from the program puts the program's own functions on the stack, and the page
    // writes down what it can see of that.
    p.eval(R"js(const markup = `<h1>x</h1><script>const told = [], image = document.createElement("img");
        const get = () => { told.push(new Error().stack.trim()) };
        image.onrequest = r => { told.push(r.url) };
        document.body.append(image);
        image.src = "parent:a.png"</` + `script>`;
        const told = (id, address) => {
            const letter = document.$(id).frame;
            letter.loadHtml(markup, address);
            letter.document.globalThis.eval("get")();
            return letter.document.globalThis.eval("told.join()") })js");
    // `get` is on the second line of the markup, hence the 2, and no line of the program's follows
    // it in the stack. The picture goes by its `parent:` name, except in the frame that was given
    // no address, which sees the real one.
    p.expect({{"told('#letter', 'about:srcdoc')", "parent:a.png,at get (about:srcdoc:2)"},
              {"told('#server', 'http://127.0.0.1:1/')", "parent:a.png,at get (http://127.0.0.1:1/:2)"},
              {"told('#beside').startsWith(document.url('a.png'))", "true"},
              {"document.$('#server').frame.document.globalThis.eval('URL.toPath(`home://`)')",
               "TypeError: operation disabled"}});

    // A sheet that the program has for them names its files.
    tests::script_page dressed("<iframe sandbox=allow-scripts content-style='this://app/letter.css'></iframe>");
    dressed.settle(10);
    // The sheet is packed into an archive in memory and mounted where `content-style` points. That
    // has to happen before `loadHtml`, as the sheet is read for the page that loads. Taking a byte
    // from each letter works because the sheet is plain ASCII.
    dressed.eval(
        R"js(const sheet = `body { background: url(a.svg); --one: url(a.svg); --all: 1 url(a.svg) }
            b::before { content: url(a.svg) } @font-face { font-family: own; src: url(a.ttf) } b { font-family: own }`
            .replaceAll("url(", "url(file:///home/ann/"), letter = document.$("iframe").frame;
        Zip.openData(Zip.toData(i => i ? undefined : ["letter.css", Uint8Array.from(sheet, c => c.charCodeAt(0))]))
            .mountTo("this://app/");
        letter.loadHtml(`<script>var told = []; document.onrequest = r => { told.push(r.url) }</` + `script><b>x</b>`,
                        "about:srcdoc"))js");
    dressed.settle(50);
    // The page asks for the same picture in every way this test knows: its style, the computed
    // one, variables singly and together, the text of a property, generated content, and the
    // picture itself.
    dressed.eval(R"js(const read = `const {style} = document.body, used = getComputedStyle(document.body);
        told.push(style.backgroundImage, used.backgroundImage, style.variable("one"),
                  style.variables().all[1], style.getPropertyValue("--one"), used.getPropertyValue("background-image"),
                  getComputedStyle(document.$("b"), "before").content, style.imageOf("background-image")?.src);
        told.join()`)js");
    // There are eight entries for eight questions, the last one empty, so the requests for the
    // picture and the font added nothing to `told`. The page sees the bare name of the file, while
    // the program reads the full address from the same style.
    dressed.expect({{"letter.document.globalThis.eval(read)", "a.svg,a.svg,a.svg,a.svg,url(a.svg),url(a.svg),a.svg,"},
                    {"letter.document.body.style.backgroundImage", "file:///home/ann/a.svg"}});

    // No address is passed to `loadHtml`, so the frame gets one from the program. It must keep
    // neither the login nor the path, which may both say who is reading.
    tests::script_page with_login("<iframe sandbox=allow-scripts></iframe>", "http://ann:pw@127.0.0.1:9/inbox");
    with_login.eval("document.$('iframe').frame.loadHtml('<p>x')");
    with_login.settle(10);
    with_login.expect({{"document.$('iframe').frame.url", "http://127.0.0.1:9/"}});
}

// A listener of the program that fails in their page says so at home: the text may tell of anything.
TEST(Strangers, HearNothingOfTheProgramsErrors) {
    tests::script_page p(R"(<iframe sandbox=allow-scripts srcdoc="<h1>x</h1><script>const told = [];
        console.reportException = console.error = e => { told.push(String(e)); return false }</script>"></iframe>)");
    p.settle(10);
    // Two failures belong to the program, one in a listener and one in a timer with an error class
    // of its own, and the third to the page. All of them happen on the same element of theirs, so
    // the element can't decide who is told.
    p.eval(R"(const his = document.$("iframe").frame.document, h1 = his.$("h1");
        h1.on("click", () => { throw new Error("secret") });
        h1.timer(1, () => { throw new (class Broken extends Error {})("secret") });
        his.globalThis.eval(`document.$('h1').on('click', () => { throw new Error('own') })`);
        h1.click())");
    p.settle(20);
    p.expect({{"his.globalThis.eval('told.join()')", "Error: own"}});
    // The program's text has to turn up here and not merely vanish. The page's own failure stays
    // with the page, which has taken over the reporting.
    const std::string said = p.take_messages();
    EXPECT_NE(said.find("secret"), said.npos);
    EXPECT_EQ(said.find("own"), said.npos) << said;
}

// Their host says where people go, and hears nothing of what only a script does.
TEST(Strangers, FollowNoLinksByScripts) {
    tests::server other([](const std::string&) { return tests::answer("x", "Content-Type: text/html\r\n"); });
    for (const char* way : {"$('a').click()", "$('form').form.submit()", "$('button').click()"}) {
        tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
        p.settle(10);
        // The script comes after the link and the form, so they exist when it runs. The end tag is
        // split so that it isn't read as the end of a script around it.
        p.eval(("document.$('iframe').frame.loadHtml('<a href=\"" + other.address("/") + "\">x</a><form action=\"" +
                other.address("/") + "\"><button>x</button></form><script>document." + way + "</' + 'script>')")
                   .c_str());
        // Something that must not happen can't be waited for, so this gives a request about 100 ms
        // to show up before the count is checked.
        for (int i = 0; i < 5; ++i) p.settle(20);
        EXPECT_EQ(other.requests().size(), 0u) << way;
    }
}

// A page of a server does. Whoever listens says where to, and knows that nobody has clicked.
TEST(Strangers, LeadOnByScriptsWhereTheProgramLetsThem) {
    tests::server other([](const std::string&) { return tests::answer("x", "Content-Type: text/html\r\n"); });
    for (const char* way : {"$('a').click()", "$('form').form.submit()", "$('button').click()"}) {
        // The link and the form lead to the same address, and the form has no fields to add to it,
        // so one expected text serves the three ways. The timer lets the page finish before it
        // moves on.
        tests::server page([&](const std::string&) {
            const std::string to = "='" + other.address("/x") + "'>";
            return tests::answer("<a href" + to + "x</a><form action" + to +
                                     "<button type=submit>x</button></form><script>setTimeout(() => document." + way +
                                     ")</script>",
                                 "Content-Type: text/html\r\n");
        });
        // What the listener returns decides: true means that the program has dealt with it and
        // nothing is loaded, false lets the frame go there.
        for (const char* keeps : {"true", "false"}) {
            // `other` serves both rounds, so requests are counted from where this round began.
            const size_t before = other.requests().size();
            tests::script_page p("<iframe></iframe>");
            p.settle(10);
            p.eval((std::string("const told = [], frame = document.$('iframe'); frame.on('navigate', e => "
                                "(told.push(e.data.url, e.reason), ") +
                    keeps + ")); frame.src = '" + page.address("/") + "'")
                       .c_str());
            tests::update_until(*p.view, [&] { return p.eval("told.length") != "0"; });
            p.settle(100);
            EXPECT_EQ(p.eval("told.join()"), other.address("/x") + ",2") << way;
            EXPECT_EQ(other.requests().size() - before, *keeps == 't' ? 0u : 1u) << way;
        }
    }
}

// A pager in a mail shows another page on sheets that are a page themselves: neither has more rights than the mail.
TEST(Strangers, HaveNoMoreRightsOnPaper) {
    // The server gives this page for whatever is asked, so a script that runs on a sheet betrays
    // itself by a request for `/read`.
    tests::server own([&](const std::string&) {
        return tests::answer("<pageframe></pageframe><script>fetch('/read')</script>", "Content-Type: text/html\r\n");
    });
    // The quotes are written as character references because the whole markup goes into a
    // JavaScript string in single quotes. The HTML parser turns them back.
    const std::string script = "data:text/html,<script>fetch(&#39;" + own.address("/read") + "&#39;)</script>";
    // The first pager shows a page with a script on plain sheets, the second a harmless text on
    // sheets that have one. Content and template are thus tried apart.
    for (const std::string& pager :
         {"src=\"" + script + "\"", "page-template=\"" + own.address("/own") + "\" src=\"data:,x\""}) {
        tests::script_page p("<iframe sandbox></iframe>");
        p.settle(10);
        p.eval(("document.$('iframe').frame.loadHtml('<frame type=pager style=\"width:300px; height:200px\" " + pager +
                "></frame>')")
                   .c_str());
        for (int i = 0; i < 10; ++i) p.settle(20);
        // Fetching the template itself is allowed, so the check is for `/read` and not for an
        // empty list.
        for (const std::string& request : own.requests()) EXPECT_EQ(request.find("GET /read"), request.npos) << pager;
    }
}

TEST(Strangers, SendFormsWhereTheProgramLetsThem) {
    tests::server other([](const std::string&) { return tests::answer("thanks"); });
    tests::script_page p("<iframe sandbox srcdoc=\"<form method=post action='" + other.address("/x") +
                         "'><button type=submit>x</button></form>\"></iframe>");
    p.settle(20);
    // The listener reads `keeps` anew at each event, so it can be switched later. `press` looks up
    // the button each time and therefore also works for the page loaded further down.
    p.eval(
        "const told = [], frame = document.$('iframe'), press = () => frame.frame.document.$('button').click();"
        "let keeps = true; frame.on('navigate', e => (told.push(e.data.url), keeps)); press()");
    p.settle(100);
    p.expect({{"told.join()", other.address("/x").c_str()}});
    EXPECT_EQ(other.requests().size(), 0u);
    // The same form goes out now that the listener returns false. The first press sent nothing, so
    // the single request awaited here is this one.
    p.eval("keeps = false; press()");
    tests::update_until(*p.view, [&] { return other.requests().size() == 1; });
    EXPECT_NE(other.requests()[0].find("\r\nOrigin: null\r\n"), std::string::npos) << "servers know whose it isn't";
    // `keeps` is still false, so nothing but the loss of the frame can stop this form. The count
    // stays at 1.
    p.eval(("frame.on('navigate', () => { frame.remove() }); frame.frame.loadHtml(`<form action='" +
            other.address("/y") + "'><button type=submit>x</button></form>`); press()")
               .c_str());
    p.settle(100);
    EXPECT_EQ(other.requests().size(), 1u);
}

TEST(Strangers, HearNothingOfServersThatDontTalkToThem) {
    // The server refuses with a status and words of its own instead of switching to the WebSocket
    // protocol. A page that got to read them could find out what answers at an address.
    tests::server s([](const std::string&) { return std::string("HTTP/1.0 401 of a router\r\n\r\n"); });
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(("theirs = document.$('iframe').frame.document.globalThis; theirs.eval(`heard = ''; talk = new "
            "WebSocket('ws://localhost:" +
            std::to_string(s.port) + "/'); talk.onerror = e => heard = e.data`)")
               .c_str());
    tests::update_until(*p.view, [&] { return p.eval("theirs.heard != ''") == "true"; });
    // The page gets the same general words whatever the server has said, with neither the 401 nor
    // the name after it.
    p.expect({{"theirs.heard", "the connection failed"}});
    EXPECT_NE(s.requests()[0].find("\r\nOrigin: null\r\n"), std::string::npos) << "and these know who asks";
}

// What they send from elements that stand nowhere has nobody around it, and yet a window.
TEST(Strangers, TellTheProgramsWindowNothing) {
    using namespace html;
    // `made` sends its events in three ways while it stands nowhere. A fourth is posted while it
    // is in the document, and it is taken out before that one arrives. The click listener then
    // names `made` as the source, so the command of the button would seem to come from there.
    tests::script_page p(
        R"(<body style="margin: 0"><iframe sandbox=allow-scripts srcdoc="<body style='margin: 0'><button command='mail:delete'>Read
        </button><script>const made = document.createElement('b'), told = () => new Event('trayiconclick', {bubbles: true});
        made.post(told()); made.dispatchEvent(told(), true);
        document.body.append(made); made.postEvent(told()); made.remove();
        document.on('click', e => { e.source = made })</script>"></iframe><script>var heard = "";
        for (const name of ["trayiconclick", "check:mail:*", "exec:mail:*"]) Window.this.on(name, e => { heard += e.type;
        return true })</script>)");
    p.settle(10);
    const gool::point at{5, 5};
    p.view->on_mouse(mouse_code::move, 0, 0, at);
    // Neither body has a margin, so the button lies in the corner and (5, 5) hits it. This sets
    // off its command, which the program's window listens for by `mail:*`.
    for (const int step : {mouse_code::down, mouse_code::up}) p.view->on_mouse(step, 1, 0, at);
    p.settle(10);
    // The second row sends the same event from a loose element of the program. It is posted, so it
    // arrives during the next `settle`, after the first row has been checked.
    p.expect({{"heard", ""},
              {"document.createElement('b').postEvent(new Event('trayiconclick', {bubbles: true}))", "false"}});
    p.settle(10);
    EXPECT_EQ(p.eval("heard"), "trayiconclick") << "its own may";
}

// Also where a page has kept all input to a part of itself: its end concerns the window.
TEST(Strangers, HearNothingOfThePageThatComesNext) {
    tests::script_page p("<main></main>");
    p.eval("Window.this.eventsRoot = document.$('main'); Window.this.on('~keypress', () => {}); 1");
    // Without this the test would also pass if the listener had never been registered.
    ASSERT_FALSE(p.view->window_listeners().is_empty());
    p.view->load_markup(tool::bytes_of("<input>"), "next.html");
    EXPECT_TRUE(p.view->window_listeners().is_empty());
}

// A letter may show somebody's bank, and nothing of what people read and write there is for it.
TEST(Strangers, LearnNothingOfEachOther) {
    tests::server bank([](const std::string&) {
        return tests::answer("<body style='margin:0'><input style='display:block; height:50px'>5000 EUR",
                             "Content-Type: text/html\r\nSet-Cookie: customer=Ann\r\n");
    });
    tests::script_page p("<body style='margin:0'><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    // The first request has no cookie yet and its answer sets one. The second is sent after that
    // and carries it, which proves that the program does have a cookie to give away.
    for (size_t i = 1; i < 3; ++i) {
        p.eval(("fetch('" + bank.address("/") + "').then(r => r.text())").c_str());
        tests::update_until(*p.view, [&] { return bank.requests().size() == i; });
        p.settle(10);
    }
    // The letter asks the bank for a font and for a page, and listens for keys, mouse and changes
    // on its own document, around the frame in which the bank's page stands.
    p.eval(("letter = document.$('iframe').frame; letter.loadHtml(`<body style='margin:0' selectable>Dear Ann,<style>"
            "@font-face { font-family: x; src: url(" +
            bank.address("/font") +
            ") } body { font-family: x }</style><iframe "
            "style='display:block' src='" +
            bank.address("/") +
            "'></iframe><script>heard = []; for (const name of ['keypress', '~keypress', 'mousedown', '~change'])"
            "document.on(name, () => { heard.push(name) })</` + `script>`); its = letter.document.globalThis")
               .c_str());
    const html::element* field = nullptr;
    tests::update_until(*p.view,
                        [&] { return (field = tests::find_in_frames(*p.view->root(), u"iframe iframe input")); });
    // Two requests came from the program, and the font and the framed page make four. Waiting for
    // that number keeps the list below from being read too early.
    tests::update_until(*p.view, [&] { return bank.requests().size() == 4; });
    std::string known;
    for (const std::string& request : bank.requests())
        known += request.find("Cookie: customer=Ann") != std::string::npos ? "Ann, " : "somebody, ";
    // The second request is the program's and has the cookie. The last two are the letter's, and
    // the order in which they come doesn't matter, as neither has it.
    EXPECT_EQ(known, "somebody, Ann, somebody, somebody, ") << "the letter asks in its own name";
    const gool::point at = const_cast<html::element*>(field)->position_in_view(*p.view) + gool::point{5, 5};
    p.view->on_mouse(html::mouse_code::move, 0, 0, at);
    p.view->on_mouse(html::mouse_code::down, 1, 0, at);
    p.view->on_mouse(html::mouse_code::up, 1, 0, at);
    p.view->on_key(html::event_key::character, 'x', 0);
    // The click and the typed letter went to the bank's field, and the letter's listeners noted
    // none of it. Reading the frame as markup gives nothing, and selecting the whole letter yields
    // its own words without the sum from the bank.
    p.expect({{"its.eval('heard.join()')", ""},
              {"its.eval('const t = new Tokenizer(document.$(`iframe`), `text/html`); String(t.nextToken())')", "null"},
              {"its.eval('const s = document.body.selection; s.selectAllChildren(document.body); s.toString()').trim()",
               "Dear Ann,"}});
}

// What a program changes in their pages is laid out in the frame's own view before anybody asks for a place there.
TEST(Strangers, AreChangedAndMeasuredInTheirFrame) {
    tests::script_page p("<iframe sandbox selectable srcdoc='<input>'></iframe>");
    p.settle(10);
    // `offsetWidth` has the new content laid out first. Hiding `b` and taking it out of the flow
    // then makes that layout out of date, just before the selection needs a place inside `b`.
    p.eval(R"(const his = document.$("iframe").frame.document, body = his.body;
        const select = () => {
            body.innerHTML = "<p style='display: inline-block; position: relative'>z</p><b>o</b>ccc";
            body.offsetWidth;
            const b = his.$("b");
            b.style.display = "none";
            b.style.position = "fixed";
            body.selection.setBaseAndExtent(b, 0, b, 1);
            return body.selection.anchorNode == b })");
    // It runs three times because from the second on, `innerHTML` throws away the very element
    // that the selection still points into. `&&` stops at the first that fails.
    p.expect({{"his.$('input').focus()", "true"}, {"select() && select() && select()", "true"}});
}

}  // namespace
