// What pages of strangers can't do to the program around them, by searches, keys and endless work.
#include "controls/frames/document_replacement.h"
#include "dom/document.h"
#include "dom/element_extras.h"
#include "foundation/scope.h"
#include "script/graphics/element_snapshot.h"
#include "script/script_runtime.h"
#include "tests/dom/framed_pages.h"
#include "tests/graphics/canvas.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/accessibility/navigation.h"
#include "view/awaited_files.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/strangers_work.h"

#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <thread>

namespace {

// Neither their sheets nor their scripts ask the page around them, and it never takes their elements for its own.
TEST(Strangers, AreNotPartOfSearches) {
    tests::script_page p(
        R"(<body data-token=abc><p id=own>x</p><iframe sandbox=allow-scripts srcdoc="<input id=t><input id=u name=u>
        <style>[data-token] p { color: red } body:has(#own) b, :has(>iframe) b { color: red }</style><p>a</p><b>b</b><script>1</script>">
        </iframe><input id=t>)");
    p.settle(10);
    p.eval("var page = document.$('iframe').frame.document, theirs = text => page.globalThis.eval(text)");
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
    tests::script_page p(
        R"(<style>:root { --a: 'a' }</style><body style="--b: 'b'"><iframe sandbox=allow-scripts srcdoc="<style>
        :root { --own: 'own'; --c: inherit; --a: inherit; --d: var(--b) } p { --e: var(--c, 'e') }</style><p>x</p><script>
        const read = () => ['own', 'a', 'b', 'c', 'd', 'e'].map(n => document.$('p').style.variable(n)).join()</script>">
        </iframe>)");
    p.settle(10);
    p.eval("const frame = document.$('iframe'); frame.style.variable('c', 'c')");
    p.settle(10);
    p.expect({{"frame.frame.document.globalThis.eval('read()')", "own,inherit,,inherit,,e"}});
}

// The program takes their frame away in the middle of what the engine does for the page.
TEST(Strangers, MayGoBetweenTwoCallsOfTheirScripts) {
    for (const std::string page :
         {"<style>p { aspect: leave late }</style><p>x</p><script>function leave() { this.__proto__ = null; go() } "
          "function late() { go() }</script>",
          "<img src='data:,'><script>document.addEventListener('error', go, true); document.onerror = go</script>"}) {
        tests::script_page p(R"(<iframe sandbox=allow-scripts srcdoc="<script>const go = () =>
            document.body.dispatchEvent(new Event('go', {bubbles: true}))</script>)" +
                             page + R"("></iframe><script>var went = 0; const frame = document.$("iframe");
            frame.on("go", () => { ++went; frame.remove() })</script>)");
        p.settle(200);
        EXPECT_EQ(p.eval("went"), "1") << page;
    }
}

// What the program reads of an event's target, and takes from there, would be his.
TEST(Strangers, AreTheirFrameForItsListeners) {
    using namespace html;
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts srcdoc="<b>x</b>"></iframe>)");
    p.settle(10);
    p.eval(R"(const frame = document.$("iframe"), heard = [];
        frame.on("click", (e, which) => { heard.push(e.target.tag, which.tag, e.currentTarget.tag) });
        frame.on("click", "b", () => { heard.push("b") }))");
    element* his = tests::find_in_frames(*p.view->root(), u"b");
    const gool::point at = his->position_in_view(*p.view) + gool::point{2, 2};
    p.view->on_mouse(mouse_code::move, 0, 0, at);
    p.view->on_mouse(mouse_code::down, 1, 0, at);
    p.view->on_mouse(mouse_code::up, 1, 0, at);
    p.expect({{"heard.join()", "iframe,iframe,iframe"}});
}

// What the program reads of their elements is what stands there, and never what their scripts say about it.
TEST(Strangers, HearNothingOfFieldsThatShowTheirValues) {
    tests::script_page p(
        R"(<input><iframe sandbox=allow-scripts srcdoc="<h1>Ann</h1><script>const name = Reactor.signal('Bob');
        Object.defineProperty(document.$('h1'), 'textContent', {get: () => name})</script>"></iframe>)");
    p.settle(10);
    p.eval(
        "const his = document.$('iframe').frame.document, field = document.$('input'); "
        "field.value = his.$('h1').textContent");
    p.settle(10);
    p.expect(
        {{"field.value", "Ann"},
         {"field.value = 'secret'; field.dispatchEvent(new Event('change')); his.globalThis.eval('name.value')", "Bob"},
         {"const {proxy, revoke} = Proxy.revocable(() => 1, {}); revoke(); Element.create(<input title={proxy}/>)",
          "TypeError: revoked proxy"}});
}

// Nor does what they hand over give programs to elements, whether a page or a server has sent it.
TEST(Strangers, NameNoProgramsInPlaceOfStyles) {
    tests::script_page p(R"js(<iframe sandbox=allow-scripts srcdoc="<h1>x</h1><script>
        let given; const made = how => { given = how }, give = () => given();
        const styles = () => ({aspect: 'note', prototype: 'Card', behavior: 'check own', color: 'red'})</script>"></iframe>
        <script>const ran = [], note = () => { ran.push("a function") }, as = how => theirs.eval(`made(${how})`);
        class Card extends Element { componentDidMount() { ran.push("a class") } }
        const own = {aspect: "note"}, text = () => theirs.eval("give")();
        const show = style => document.body.content(<p style={style}/>)</script>)js");
    p.settle(10);
    p.eval("const theirs = document.$('iframe').frame.document.globalThis");
    const std::string kept = "red check", all = "a function";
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
        p.eval((std::string("ran.length = 0; document.body.content(''); as(`") + row.made + "`); { " + row.shown + " }")
                   .c_str());
        p.settle(10);
        EXPECT_EQ(p.eval("[getComputedStyle(document.$('p')).color, document.$('p').style.behavior, ...ran].join(' ')"),
                  row.gives)
            << row.made << ": " << row.shown;
    }
    // What programs make of such data, name by name.
    p.eval("as('() => JSON.stringify(styles())')");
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
        EXPECT_EQ(p.eval("getComputedStyle(document.$('p')).color + ran"), "red") << way;
    }
}

// The name of its user may stand in there. A letter that lies beside it gets the pictures there, and knows.
TEST(Strangers, DontHearWhereTheProgramLies) {
    tests::script_page p(
        "<iframe id=letter sandbox=allow-scripts></iframe><iframe id=server></iframe><iframe id=beside "
        "sandbox=allow-scripts></iframe>");
    p.settle(10);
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
    p.expect({{"told('#letter', 'about:srcdoc')", "parent:a.png,at get (about:srcdoc:2)"},
              {"told('#server', 'http://127.0.0.1:1/')", "parent:a.png,at get (http://127.0.0.1:1/:2)"},
              {"told('#beside').startsWith(document.url('a.png'))", "true"},
              {"document.$('#server').frame.document.globalThis.eval('URL.toPath(`home://`)')",
               "TypeError: operation disabled"}});
    tests::script_page with_login("<iframe sandbox=allow-scripts></iframe>", "http://ann:pw@127.0.0.1:9/inbox");
    with_login.eval("document.$('iframe').frame.loadHtml('<p>x')");
    with_login.settle(10);
    with_login.expect({{"document.$('iframe').frame.url", "http://127.0.0.1:9/"}});
}

// The program goes on, and catches what its own scripts meet there.
TEST(Strangers, DontHoldTheProgramUp) {
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(R"(document.$("iframe").frame.loadHtml(`<script>
        function hang() { try { for (;;); } catch { for (;;); } finally { for (;;); } }
        async function later() { await 0; hang() }
        const inPromise = () => { for (;;) new Promise(hang) };
        function few(x) { return x }
        const endless = {length: 2 ** 53 - 1};
        let twice = {};
        for (let i = 0; i < 30; ++i) twice = {a: twice, b: twice};
    <` + `/script><form><input name=a></form>`); theirs = document.$("iframe").frame.document.globalThis)");
    p.settle(10);
    const char* ended = "InternalError: ended, as it took too much";
    p.expect(
        {{"theirs.hang()", ended},
         {"theirs.eval('inPromise()')", ended},
         {"theirs.eval('Array.prototype.indexOf.call(endless, 5)')", ended},
         {"theirs.eval('Array.prototype.fill.call(endless, 5)')", ended},
         {"theirs.eval('document.$(`form`).value = {a: twice}; String(1)')", ended},
         {"theirs.eval('const far = []; far.length = 2 ** 31 - 1; document.$(`form`).append(JSX(`p`, {}, far))')",
          ended},
         {"theirs.eval('document.$(`a,`.repeat(5e6) + `a`); String(1)')", ended},
         {"theirs.eval('document.$(`form`).className = `a `.repeat(2e7); String(1)')", ended},
         {"theirs.eval('const sheet = document.createElement(`style`); sheet.textContent = `a{b:c}`.repeat(3e6);"
          "document.body.append(sheet); String(1)')",
          ended},
         {"theirs.eval('/^(a|aa|a*)*$/.test(`a`.repeat(60) + `b`)')",
          "InternalError: out of memory in regexp execution"},
         {"theirs.eval('/a*b/.test(`a`.repeat(1e6))')", "InternalError: out of memory in regexp execution"},
         {"theirs.eval('`a`.replace(/(?<name>a)/, `$<`.repeat(4e5))')", ended},
         {"theirs.eval('[...`ab`.repeat(1e7)].length')", ended},
         {"theirs.eval('7n ** 100000000n')", "InternalError: out of memory"},
         {"theirs.eval('BigFloat.sin(BigFloat(1n << 2000000n))')", "InternalError: out of memory"},
         {"theirs.eval('(1n << 10000000000n).toString(16)')", "InternalError: out of memory"},
         {"theirs.eval('1.5l.toFixed(2 ** 40)')", "RangeError: invalid number of digits"},
         {"BigFloat.parseFloat('1.5')", "1.5"},
         {"theirs.eval('typeof BigFloatEnv + BigFloat.sin(1l).toString().slice(0, 6)')", "undefined0.8414"},
         {"theirs.eval('const bytes = new Uint8Array(3e7); for (;;) bytes.fill(1)')", ended},
         {"theirs.eval('var many = new Float64Array(2 ** 21); for (let i = 0; i < 1e5; ++i) many[i] = -i % 7e4;"
          "for (let i = 1e5; i < many.length; i *= 2) many.copyWithin(i, 0, i); many.sort()')",
          ended},
         {"theirs.eval('Function(`var v` + Array.from(Array(6e4).keys()).join(`,v`) + `;v9`.repeat(1e6))')", ended},
         {"theirs.eval('Array.from({length: 8e3}, (_, i) => many[i << 8]).every((x, i, a) => !(x < a[i - 1]))')",
          "false"},
         {"document.$('iframe').on('note', () => { for (let i = 0; i < 3e4; ++i) continue });"
          "theirs.eval('for (;;) document.body.dispatchEvent(new Event(`note`, {bubbles: true}))')",
          ended},
         {"theirs.eval('var apart = document.createElement(`div`); apart.innerHTML = `<b></b>`.repeat(1e6); "
          "String(1)')",
          ended},
         {"theirs.apart.childNodes.length < 1e6", "true"},
         {"String(theirs.eval('document.createElement(`canvas`).getContext(`webgl`)'))", "null"},
         {"(7n ** 1000000n).toString().length", "845099"},
         {"var own = 0; for (const end = Date.now() + 100; Date.now() < end;) ++own; own > 1000", "true"},
         {"for (const end = Date.now() + 500; Date.now() < end; theirs.few()) for (let i = 0; i < 3e4; ++i) "
          "continue; theirs.few(own) == own",
          "true"}});
    p.take_messages();
    p.eval(R"(theirs.eval(`const d = document.body, twice = () => { setTimeout(twice, 0); setTimeout(twice, 0) };
        const again = () => { requestAnimationFrame(() => again()); requestAnimationFrame(() => again()) };
        d.on("x", () => { d.postEvent(new Event("x")); d.postEvent(new Event("x")) });
        d.postEvent(new Event("x")); twice(); again()`))");
    for (int i = 0; i < 4; ++i) p.view->update();
    p.eval("theirs.later(); theirs.setInterval(theirs.hang, 1); 1");
    for (int i = 0; i < 10; ++i) p.view->update();
    EXPECT_NE(p.take_messages().find(ended), std::string::npos);
}

// Each bit of work takes the thread far longer, as beside many others.
class busy_machine {
public:
    busy_machine() {
        struct sigaction others_turn {};
        others_turn.sa_handler = [](int) { usleep(80'000); };
        others_turn.sa_flags = SA_RESTART;
        sigaction(SIGVTALRM, &others_turn, &before_);
        set_timer(4000);
    }
    ~busy_machine() {
        set_timer(0);
        sigaction(SIGVTALRM, &before_, nullptr);
    }

private:
    static void set_timer(int microseconds) {
        const itimerval each{{0, microseconds}, {0, microseconds}};
        setitimer(ITIMER_VIRTUAL, &each, nullptr);
    }
    struct sigaction before_ {};
};

TEST(Strangers, DontHoldABusyProgramUpEither) {
    const tool::auto_state soon(html::longest_work_of_strangers, 100);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    const busy_machine beside;
    p.expect({{"theirs.eval('for (const end = Date.now() + 10000; Date.now() < end;); `never`')",
               "InternalError: ended, as it took too much"}});
}

TEST(Strangers, DontHaveTheProgramWait) {
    const tool::auto_state soon(html::longest_work_of_strangers, 100), at_once(html::least_wait_for_strangers, 50);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.expect(
        {{"document.$('iframe').frame.document.globalThis.eval('for (;;) evalModule(`await new Promise(done => "
          "setTimeout(done, 1000))`)')",
          "InternalError: ended, as it took too much"}});
}

// A listener of the program that fails in their page says so at home: the text may tell of anything.
TEST(Strangers, HearNothingOfTheProgramsErrors) {
    tests::script_page p(R"(<iframe sandbox=allow-scripts srcdoc="<h1>x</h1><script>const told = [];
        console.reportException = console.error = e => { told.push(String(e)); return false }</script>"></iframe>)");
    p.settle(10);
    p.eval(R"(const his = document.$("iframe").frame.document, h1 = his.$("h1");
        h1.on("click", () => { throw new Error("secret") });
        h1.timer(1, () => { throw new (class Broken extends Error {})("secret") });
        his.globalThis.eval(`document.$('h1').on('click', () => { throw new Error('own') })`);
        h1.click())");
    p.settle(20);
    p.expect({{"his.globalThis.eval('told.join()')", "Error: own"}});
    const std::string said = p.take_messages();
    EXPECT_NE(said.find("secret"), said.npos);
    EXPECT_EQ(said.find("own"), said.npos) << said;
}

// Nobody could end these in the middle. The program draws whatever it wants.
TEST(Strangers, DrawNothingThatTakesEndlessly) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(R"(theirs = document.$("iframe").frame.document.globalThis;
        draw = `tangle = new Path2D("M0 0" + "L40 40L0 40L40 0L0 0".repeat(2e3));
            new Graphics.Image(40, 40, g => { g.fillStyle = "red"; g.fill(tangle) }).colorAt(20, 5).A`)");
    const char* too_long = "RangeError: the text is too long";
    p.expect(
        {{"[eval(draw), theirs.eval(draw)].join()", "255,0"},
         {"theirs.eval('tangle.combine(`union`, tangle)')", "RangeError: the paths have too many lines that cross"},
         {"theirs.eval('new Graphics.Image(5000, 5000, `red`, () => 1).toBytes(`webp`)')",
          "RangeError: dimensions are too large"},
         {"theirs.eval('new Graphics.Text(`x`.repeat(1e6))')", too_long},
         {"theirs.eval('new Graphics.Image(9, 9, g => g.measureText(`x`.repeat(1e6)))')", too_long},
         {"new Graphics.Text('x'.repeat(1e6)).chars.length", "1000000"},
         {"theirs.eval('new Graphics.Image(400, 400, g => { g.pushLayer(0, 0, 400, 400, `blur(9px) `.repeat(300));"
          "g.fillRect(50, 50, 300, 300); g.popLayer() }).colorAt(45, 200).A')",
          "0"}});
}

// A script of theirs that asks for a size has the program's page laid out, too. That takes what time it needs.
TEST(Strangers, LeaveTheProgramsPageWhole) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    tests::script_page p("<div id=list></div><iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(R"(document.$("#list").innerHTML = "<p>x</p>".repeat(8000);
        document.$("iframe").frame.document.globalThis.eval("document.body.offsetWidth"))");
    p.expect({{"document.$('#list').lastElementChild.getBoundingClientRect().height > 0", "true"}});
}

// Neither by the work that their sheets make, nor by what their servers never bring.
TEST(Strangers, DontHoldTheProgramUpOnPaper) {
    tests::server silent([](const std::string&) {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        return std::string();
    });
    const tool::auto_state soon(html::longest_work_of_strangers, 300), at_once(html::least_wait_for_strangers, 50);
    tests::script_page p("<frame type=pager sandbox page-size=a4 style='height: 300px'></frame>");
    p.settle(20);
    p.eval(
        "var pager = document.$('frame').pager, save = text => {"
        "pager.loadHtml(text); try { return pager.savePDF({}).byteLength > 0 } catch (e) { return e.message } }");
    const std::string picture = "save(`<img src='http://localhost:" + std::to_string(silent.port) + "/'>x`)";
    p.expect({{picture.c_str(), "true"}});
    EXPECT_NE(p.take_messages().find("error=408"), std::string::npos);
    const tool::auto_state none(html::longest_work_of_strangers, 1), least(html::least_work_of_strangers, 1);
    p.expect(
        {{"/too (long|many)/.test(save('<style>i { position: fixed }</style>' + '<i>x</i>'.repeat(500) + "
          "'<p style=\"page-break-after: always\">x'.repeat(500)))",
          "true"}});
}

TEST(Strangers, StayAsTheyAreOnceTheyWereCutTooOften) {
    const tool::auto_state soon(html::longest_work_of_strangers, 300);
    tests::script_page p("<frame type=pager sandbox=allow-scripts page-size=a4 style='height: 300px'></frame>");
    p.settle(20);
    p.eval(
        "var pager = document.$('frame').pager; pager.loadHtml(`<p>x<script>const add = () => { "
        "document.body.append('<p>m</p>') }; document.on('contentchange', add); setTimeout(add, 5)</script>`)");
    std::string before;
    int unchanged = 0;
    tests::update_until(*p.view, [&] {
        const std::string now = p.eval("pager.document.$$('p').length");
        unchanged = std::exchange(before, now) == now && now > "1" ? unchanged + 1 : 0;
        return unchanged > 5;
    });
}

TEST(Strangers, DontHoldTheProgramUpWhileItSavesThem) {
    std::atomic<bool> is_saved = false, has_answered = false;
    tests::server slow([&](const std::string&) {
        for (int i = 0; i < 500 && !is_saved; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        has_answered = !is_saved;
        return std::string();
    });
    const tool::auto_state soon(html::longest_work_of_strangers, 300), at_once(html::least_wait_for_strangers, 50);
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle(20);
    const std::string sheet = "<style>@import url(http://localhost:" + std::to_string(slow.port) + "/x.css);</style>x";
    p.eval(("var frame = document.$('iframe').frame; frame.loadHtml(`" + sheet + "`)").c_str());
    p.expect({{"frame.saveBytes().byteLength > 0", "true"}});
    is_saved = true;
    EXPECT_FALSE(has_answered);
}

// Their time is theirs also where the program calls them while its own page moves.
TEST(Strangers, DontHoldUpWhatMovesInTheProgram) {
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(R"(theirs = document.$("iframe").frame.document.globalThis; requestAnimationFrame(() => {
        theirs.eval(`var apart = document.createElement('div'); apart.innerHTML = '<b></b>'.repeat(1e6)`) }))");
    p.settle(50);
    p.expect({{"theirs.apart.childNodes.length < 1e6", "true"}});
}

// Each of their steps is short, and leaves more to lay out. What comes into the frame next begins anew.
TEST(Strangers, DontHoldTheProgramUpByTheirBoxes) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    for (const char* size : {"width=300 height=100", "style='width: 100%; height: 50%'"}) {
        tests::script_page p("<iframe sandbox=allow-scripts " + std::string(size) + "></iframe>");
        p.settle(10);
        p.eval(R"(var frame = document.$("iframe").frame, count = () => frame.document.$$("b").length;
            frame.loadHtml(`<div><b>q</b></div><script>
                const d = document.$("div"); setInterval(() => d.append(d.cloneNode(true)), 1)<` + `/script>`))");
        std::string said;
        for (int i = 0; i < 30 && said.find("takes too long") == said.npos; ++i) p.settle(5), said += p.take_messages();
        EXPECT_NE(said.find("takes too long"), said.npos) << size;
        const std::string before = p.eval("count()");
        p.settle(50);
        EXPECT_EQ(p.eval("count()"), before) << size;
        p.eval(R"(frame.loadHtml("<b></b><script>document.body.append(document.$('b').cloneNode())<" + "/script>"))");
        p.settle(10);
        EXPECT_EQ(p.eval("count()"), "2") << size;
        EXPECT_EQ(p.take_messages(), "") << size;
    }
}

// Their host says where people go, and hears nothing of what only a script does.
TEST(Strangers, FollowNoLinksByScripts) {
    tests::server other([](const std::string&) { return tests::answer("x", "Content-Type: text/html\r\n"); });
    for (const char* way : {"$('a').click()", "$('form').form.submit()", "$('button').click()"}) {
        tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
        p.settle(10);
        p.eval(("document.$('iframe').frame.loadHtml('<a href=\"" + other.address("/") + "\">x</a><form action=\"" +
                other.address("/") + "\"><button>x</button></form><script>document." + way + "</' + 'script>')")
                   .c_str());
        for (int i = 0; i < 5; ++i) p.settle(20);
        EXPECT_EQ(other.requests().size(), 0u) << way;
    }
}

// A pager in a mail shows another page on sheets that are a page themselves: neither has more rights than the mail.
TEST(Strangers, HaveNoMoreRightsOnPaper) {
    tests::server own([&](const std::string&) {
        return tests::answer("<pageframe></pageframe><script>fetch('/read')</script>", "Content-Type: text/html\r\n");
    });
    const std::string script = "data:text/html,<script>fetch(&#39;" + own.address("/read") + "&#39;)</script>";
    for (const std::string& pager :
         {"src=\"" + script + "\"", "page-template=\"" + own.address("/own") + "\" src=\"data:,x\""}) {
        tests::script_page p("<iframe sandbox></iframe>");
        p.settle(10);
        p.eval(("document.$('iframe').frame.loadHtml('<frame type=pager style=\"width:300px; height:200px\" " + pager +
                "></frame>')")
                   .c_str());
        for (int i = 0; i < 10; ++i) p.settle(20);
        for (const std::string& request : own.requests()) EXPECT_EQ(request.find("GET /read"), request.npos) << pager;
    }
}

// Each box asks those in it twice, at two widths or for two places.
TEST(Strangers, EndWithBoxesInBoxes) {
    const tool::auto_state soon(html::longest_work_of_strangers, 100);
    for (const std::string look : {"display: flex; flex-direction: column; flex-wrap: wrap", "flow: vertical-wrap",
                                   "display: inline-flex; flex-flow: column wrap-reverse", "position: sticky; top: 0",
                                   "flow: vertical-flow; overflow: auto; height: fit-content"}) {
        tests::script_page p("<iframe sandbox></iframe>");
        p.settle(10);
        p.eval(("document.$('iframe').frame.loadHtml('<div style=\"" + look + "\">a'.repeat(50))").c_str());
        p.settle(10);
        p.expect({{"document.$('iframe').frame.document.$$('div').length", "50"}});
    }
}

// Each line of an editor is an element.
TEST(Strangers, FillNoEditorsEndlessly) {
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script><plaintext>'></iframe>");
    p.settle(10);
    p.expect({{"var theirs = document.$('iframe').frame.document;"
               "theirs.globalThis.eval('document.$(`plaintext`).value = `x\\\\n`.repeat(2e6); String(1)')",
               "InternalError: ended, as it took too much"},
              {"theirs.$('plaintext').plaintext.lines < 2e6", "true"}});
}

// For these, a letter needs no script.
TEST(Strangers, HaveNoEndlessStyles) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle(10);
    p.eval(
        "document.$('iframe').frame.loadHtml(`<style>${'p:nth-child(n) { color: red }'.repeat(5000)}</style>` + "
        "'<p>x</p>'.repeat(5000))");
    p.settle(10);
    p.expect(
        {{"var all = document.$('iframe').frame.document.$$('p');"
          "[0, 4999].map(i => getComputedStyle(all[i]).color == 'red').join()",
          "true,false"}});
}

TEST(Strangers, MoveNothingThatTakesTooLong) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(
        R"(var frame = document.$("iframe").frame, padding = () => getComputedStyle(frame.document.$("b")).paddingLeft;
        frame.loadHtml(`<style>@keyframes a { from { padding-left: 10px } to { padding-left: 50px } }
            b { display: block; animation: a 1s infinite }</style>` + "<b>x</b>".repeat(5000)))");
    std::string said;
    for (int i = 0; i < 30 && said.empty(); ++i) p.settle(5), said += p.take_messages();
    EXPECT_NE(said.find("takes too long"), said.npos);
    p.settle(50);
    EXPECT_EQ(p.eval("padding()"), "0px");
}

// Each letter has a runtime to itself, and the next one gets it with nothing left in it.
TEST(Strangers, HaveMemoryOfTheirOwn) {
    const tool::auto_state little(html::most_memory_of_strangers, size_t(30) << 20);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(R"(const frame = document.$("iframe").frame, there = text => frame.document.globalThis.eval(text);
        const show = text => { frame.loadHtml(`<script>` + text + "</" + "script>") })");
    const char* ended = "InternalError: ended, as it took too much";
    for (int i = 0; i < 4; ++i) {
        p.eval(
            "show('const kept = [], later = new Promise(() => {}), add = () => { for (;;) kept.last = {before: "
            "kept.last} }')");
        p.settle(10);
        p.eval("there('later').then(there)");
        p.expect({{"there('kept.length')", "0"},
                  {"there('add()')", ended},
                  {"there('add()')", ended},
                  {"new Uint8Array(5e7).length", "50000000"}});
    }
    p.settle(10);
    EXPECT_EQ(qjs::runtime::all().size(), 3u);  // that of the program, and those of a letter and of the one before
}

// There may be many of them.
TEST(Strangers, HaveTheirMemoryTogether) {
    const tool::auto_state little(html::most_memory_of_strangers, html::strangers_work::memory() + (30 << 20));
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>"
        "<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(R"(const fill = mail => mail.frame.document.globalThis.eval(
        "kept = []; while (kept.length < 2e4) kept.push(new Uint8Array(1e3)); kept.length"))");
    p.expect({{"fill(document.$$('iframe')[0])", "20000"},
              {"fill(document.$$('iframe')[1])", "InternalError: ended, as it took too much"}});
}

// What they keep in a list stands in no page.
TEST(Strangers, HaveNoMemoryForEndlessElements) {
    const tool::auto_state little(html::most_memory_of_strangers, size_t(30) << 20);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.expect(
        {{"document.$('iframe').frame.document.globalThis.eval('const kept = []; while (kept.length < 100) "
          "kept.push(document.createTextNode(`x`.repeat(1e6))); 1')",
          "InternalError: ended, as it took too much"}});
}

// However many connections they open, and whoever waits for the end of their messages.
TEST(Strangers, HaveNoMemoryForEndlessMessages) {
    tests::server s([](const std::string& request) {
        return tests::accept_websocket(request) + std::string("\x82\x7F\0\0\0\0\x40\0\0\0", 10) +
               std::string(4 << 20, 'x');
    });
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    const tool::auto_state little(html::most_memory_of_strangers, html::strangers_work::memory() + (2 << 20));
    const std::string talk = "new WebSocket('ws://localhost:" + std::to_string(s.port) + "/')";
    p.eval(("theirs = document.$('iframe').frame.document.globalThis; own = " + talk +
            "; own.onerror = e => own = e.data;" + "theirs.eval(`heard = ''; talk = " + talk +
            "; talk.onerror = e => heard = e.data`)")
               .c_str());
    tests::update_until(*p.view, [&] { return p.eval("theirs.heard && own.readyState") == "1"; });
    p.expect({{"theirs.heard", "there is no room for a websocket message"}, {"own.readyState", "1"}});
}

TEST(Strangers, GetNoKeysBeforePeopleHaveLooked) {
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<input autofocus>'></iframe><input id=own>"
        "<input id=code type=masked mask=#><iframe sandbox srcdoc='<input>'></iframe><input id=next>");
    p.settle(20);
    p.view->on_activate(true);
    p.settle(20);
    p.expect({{"Window.this.focus.id", "own"}});
    p.eval("document.$('#code').focus()");
    p.view->on_key(html::event_key::character, '1', 0);
    p.expect({{"Window.this.focus.id", "next"}});
}

TEST(Strangers, SendFormsWhereTheProgramLetsThem) {
    tests::server other([](const std::string&) { return tests::answer("thanks"); });
    tests::script_page p("<iframe sandbox srcdoc=\"<form method=post action='" + other.address("/x") +
                         "'><button type=submit>x</button></form>\"></iframe>");
    p.settle(20);
    p.eval(
        "const told = [], frame = document.$('iframe'), press = () => frame.frame.document.$('button').click();"
        "let keeps = true; frame.on('navigate', e => (told.push(e.data.url), keeps)); press()");
    p.settle(100);
    p.expect({{"told.join()", other.address("/x").c_str()}});
    EXPECT_EQ(other.requests().size(), 0u);
    p.eval("keeps = false; press()");
    tests::update_until(*p.view, [&] { return other.requests().size() == 1; });
    EXPECT_NE(other.requests()[0].find("\r\nOrigin: null\r\n"), std::string::npos) << "servers know whose it isn't";
    p.eval(("frame.on('navigate', () => { frame.remove() }); frame.frame.loadHtml(`<form action='" +
            other.address("/y") + "'><button type=submit>x</button></form>`); press()")
               .c_str());
    p.settle(100);
    EXPECT_EQ(other.requests().size(), 1u);
}

TEST(Strangers, HearNothingOfServersThatDontTalkToThem) {
    tests::server s([](const std::string&) { return std::string("HTTP/1.0 401 of a router\r\n\r\n"); });
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(("theirs = document.$('iframe').frame.document.globalThis; theirs.eval(`heard = ''; talk = new "
            "WebSocket('ws://localhost:" +
            std::to_string(s.port) + "/'); talk.onerror = e => heard = e.data`)")
               .c_str());
    tests::update_until(*p.view, [&] { return p.eval("theirs.heard != ''") == "true"; });
    p.expect({{"theirs.heard", "the connection failed"}});
    EXPECT_NE(s.requests()[0].find("\r\nOrigin: null\r\n"), std::string::npos) << "and these know who asks";
}

// Nor do pages that frame others, which frame others again.
TEST(Strangers, HaveOnlySoManyFrames) {
    const tool::auto_state most(html::behavior::most_frames_of_strangers, 2);
    const std::string three = "<iframe srcdoc=x></iframe><iframe srcdoc=x></iframe><iframe srcdoc=x></iframe>";
    tests::script_page p(three + "<iframe id=f sandbox=allow-scripts srcdoc='" + three + "'></iframe>");
    p.settle(50);
    const char* shown = ".filter(f => f.frame.document).length";
    p.expect({{("[...document.$('#f').frame.document.$$('iframe')]" + std::string(shown)).c_str(), "2"},
              {("[...document.$$('iframe')]" + std::string(shown)).c_str(), "4"}});
}

// Nor do their pictures fill the memory.
TEST(Strangers, HaveNoRoomForEndlessPictures) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    const tool::auto_state most(html::most_memory_of_strangers, html::strangers_work::memory() + (40 << 20));
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    const char* text = "[1, 2, 3].map(() => new Graphics.Image(2000, 2000, () => 1)).length";
    p.expect(
        {{text, "3"}, {("theirs.eval(`" + std::string(text) + "`)").c_str(), "RangeError: dimensions are too large"}});
}

// Nor when it takes long to paint: the rest of the program is there.
TEST(Strangers, ArePaintedAsFarAsTheyAreQuick) {
    tests::script_page p(R"(<style>* { margin: 0; border: none } iframe { display: block; width: 300px; height: 100px }
        p { height: 50px; background: #f00 }</style><iframe sandbox=allow-scripts srcdoc="<style>body { margin: 0 }
        div { height: 5px; background: #f00 } i { display: block; width: 50px; height: 0;
        box-shadow: 0 0 30px 30px lime }</style>"></iframe><p></p>)");
    p.settle(10);
    p.eval(
        "document.$('iframe').frame.document.body.innerHTML = '<div></div>' + '<i></i>'.repeat(3000) + "
        "'<div></div>'.repeat(19)");
    p.view->update();
    const auto is_painted = [&](int y) {
        const tests::canvas picture({300, 200});
        p.view->render(*picture.graphics, {});
        return picture.at(200, y) == tests::red;
    };
    EXPECT_TRUE(is_painted(97));
    const tool::auto_state none(html::longest_work_of_strangers, -1), at_once(html::least_work_of_strangers, 1);
    EXPECT_TRUE(is_painted(2));
    EXPECT_FALSE(is_painted(97));
    EXPECT_TRUE(is_painted(120));
}

// When their scripts are called to paint tells nothing of the program, as where a letter was typed above them.
TEST(Strangers, PaintWhenTheirPageHasChanged) {
    tests::script_page p(
        R"(<body style="margin: 0"><input style="position: absolute; z-index: 1; width: 40px; left: 50px">
        <iframe sandbox=allow-scripts style="display: block; border: none; width: 300px; height: 100px" srcdoc="<style>
        body { margin: 0 } i { position: absolute; top: 0; width: 10px; height: 100px } u { display: block; overflow: hidden;
        width: 0 }</style><u><b>x</b></u><iframe style='position: absolute; width: 50px; height: 50px' sandbox srcdoc='<p>x'>
        </iframe><script>const called = []; let color = 'lime';
        for (let i = 0; i < 30; ++i) {
            const strip = document.body.appendChild(document.createElement('i'));
            strip.style.left = i * 10 + 'px';
            strip.paintForeground = g => { called.push(i); g.fillStyle = color; g.fillRect(0, 0, 10, 100) };
        }
        const strips = document.$$('i'), take = () => called.splice(0).sort((a, b) => a - b).join();</script>"></iframe>)");
    p.settle(10);
    p.eval("var field = document.$('input'), theirs = t => document.$('iframe').frame.document.globalThis.eval(t)");
    const tests::canvas picture({300, 200});
    // As a window does it, which shows what has changed.
    const auto paint = [&] {
        p.settle(10);
        for (int i = 0; i < 3; ++i, p.settle(10)) {
            const gool::rect area = p.view->dirty_area();
            if (!area.is_empty()) p.view->render(*picture.graphics, area);
        }
        return p.eval("theirs('take()')");
    };
    paint();
    std::string all = "0";
    for (int i = 1; i < 30; ++i) all += "," + std::to_string(i);
    const struct {
        const char* change;
        std::string calls;
    } rows[] = {
        {"field.value = 'm'", ""},
        {"field.value = 'mm'", ""},
        {"theirs('color = `red`; strips[9].requestPaint()')", all},
        {"field.value = 'mmm'", ""},
        // Unseen changes are followed by as many calls.
        {"theirs('document.$(`b`).requestPaint()')", all},
        {"theirs('strips[9].paintBackground = () => { called.push(30) }')", all + ",30"},
        {"field.value = 'm'", ""},
        {"document.$('iframe').style.marginTop = '20px'", ""},
        {"document.$('iframe').frame.document.$('iframe').frame.document.$('p').textContent = 'typed'", ""},
    };
    for (const auto& row : rows) {
        p.eval(row.change);
        EXPECT_EQ(paint(), row.calls) << row.change;
    }
    p.view->repaint_element(*tests::find_in_frames(*p.view->root(), u"i"));
    EXPECT_EQ(paint(), "") << "the pixels of a photo are back";
    EXPECT_EQ(picture.at(95, 10), tests::white);
    EXPECT_EQ(picture.at(95, 110), tests::red) << "what was painted moves along";
}

// A single shape may take minutes, and nobody is asked meanwhile.
TEST(Strangers, FillNoTangles) {
    const auto page = [](int lines) {
        std::string shape = "M0 0";
        for (int i = 0; i < lines; ++i) shape += i % 2 ? "L0 0" : "L90 90V0";
        return "<body style='margin:0'><svg width=90 height=90><path fill=red d='" + shape + "'/></svg>";
    };
    const auto is_filled = [&](int lines, bool is_strange) {
        tests::script_page p(
            is_strange
                ? "<body style='margin:0'><iframe sandbox=allow-scripts style='display:block;border:none' srcdoc=\"" +
                      page(lines) + "\"></iframe>"
                : page(lines));
        p.settle(10);
        const tests::canvas picture({100, 100});
        p.view->render(*picture.graphics, {});
        return picture.at(60, 20) == tests::red;
    };
    EXPECT_TRUE(is_filled(1001, true));
    EXPECT_FALSE(is_filled(5001, true));
    EXPECT_TRUE(is_filled(5001, false));
}

TEST(Strangers, PaintNoEndlessWords) {
    const auto is_seen = [&](const char* letter, int length) {
        tests::script_page p(
            "<iframe sandbox=allow-scripts srcdoc='<p style=\"font: 60px monospace; color: #f00\">'></iframe>");
        p.settle(10);
        const std::string word = std::string("'") + letter + "'.repeat(" + std::to_string(length) + ")";
        p.eval(("document.$('iframe').frame.document.$('p').textContent = " + word).c_str());
        p.settle(10);
        const tests::canvas picture({300, 200});
        p.view->render(*picture.graphics, {});
        bool found = false;
        for (int x = 0; x < 300; ++x) found |= picture.at(x, 100) == tests::red;
        return found;
    };
    for (const char* letter : {"M", "\u05D1"}) {
        EXPECT_TRUE(is_seen(letter, 1000));
        EXPECT_FALSE(is_seen(letter, 1'000'001));
    }
}

// Who types elsewhere is heard by none of their elements, whatever keys these name.
TEST(Strangers, TakeNoKeysFromThePageAround) {
    using namespace html;
    tests::script_page p(
        R"(<input id=own><iframe sandbox=allow-scripts srcdoc="<b accesskey='!ShiftLeft !F2 ^KeyE'>x</b><a
        role=default-button href='https://example.org/'>x</a><script>1</script>"></iframe>)");
    p.settle(10);
    p.eval(
        "var heard = ''; document.$('iframe').on('navigate click', e => { heard += e.type }); "
        "document.$('#own').focus()");
    for (const char* key : {"ShiftLeft", "F2", "Enter"}) p.view->on_key(event_key::down, key_code_of_name(key), 0);
    p.view->on_key(event_key::down, key_code_of_name("KeyE"), key_modifier::ctrl);
    p.expect({{"document.$('#own').state.focus + heard", "true"}});
}

// Which letters of a password are capitals, whoever asks for an event meanwhile.
TEST(Strangers, DontHearOfKeysThatPeopleHoldElsewhere) {
    using namespace html;
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; height: 100px"
        srcdoc="<b>x</b><script>const held = [], note = e => { held.push(e.shiftKey) };
        document.on('contentchange mouseover mouseenter mousemove mouseleave', note);
        function ask() { note(new Event('x')); note(new Event('click')); document.body.innerHTML += '<b>y</b>' }
        </script>"></iframe><input id=own>)");
    p.settle(10);
    p.view->on_activate(true);
    p.view->on_mouse(mouse_code::move, 0, 0, {5, 5});
    const char* asked = "document.$('iframe').frame.document.globalThis.eval('ask()')";
    const char* heard = "document.$('iframe').frame.document.globalThis.eval('held.splice(0).includes(true)')";
    for (const char* where : {"#own", "iframe"}) {
        p.eval((std::string("document.$('") + where + "').focus()").c_str());
        p.view->on_key(event_key::down, key_code_of_name("ShiftLeft"), key_modifier::shift);
        p.eval("document.$('#own').style.height = '50px'");
        p.eval(asked);
        p.settle(20);
        EXPECT_EQ(p.eval(heard), std::string(where) == "#own" ? "false" : "true") << where;
        p.view->on_key(event_key::up, key_code_of_name("ShiftLeft"), 0);
    }
}

TEST(Strangers, KnowOfTheMouseWhatItsEventsTell) {
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; height: 100px"
        srcdoc="<script>function place() { return String(Event.cursorPos()) }</script>"></iframe>)");
    p.settle(10);
    p.view->set_focus(p.view->root()->select_first(u"iframe"));
    p.view->on_mouse(html::mouse_code::move, 0, 0, {50, 50});
    p.expect({{"document.$('iframe').frame.document.globalThis.place() == ''", "true"}});  // nor in other windows
    p.view->on_activate(true);
    const std::pair<int, const char*> rows[] = {{50, "false"}, {150, "true"}, {50, "false"}};
    for (const auto& [y, is_hidden] : rows) {
        p.view->on_mouse(html::mouse_code::move, 0, 0, {50, y});
        EXPECT_EQ(p.eval("document.$('iframe').frame.document.globalThis.place() == ''"), is_hidden) << y;
    }
    p.expect({{"Event.cursorPos().length", "2"}});
}

// What they send from elements that stand nowhere has nobody around it, and yet a window.
TEST(Strangers, TellTheProgramsWindowNothing) {
    using namespace html;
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
    for (const int step : {mouse_code::down, mouse_code::up}) p.view->on_mouse(step, 1, 0, at);
    p.settle(10);
    p.expect({{"heard", ""},
              {"document.createElement('b').postEvent(new Event('trayiconclick', {bubbles: true}))", "false"}});
    p.settle(10);
    EXPECT_EQ(p.eval("heard"), "trayiconclick") << "its own may";
}

// Their fields take a press that a script has made for that of the mouse. Nobody has begun anything there.
TEST(Strangers, DragNothingAndAskForNoFilesByThemselves) {
    using namespace html;
    class asked_view final : public qjs::xview {
    public:
        tool::array<tool::ustring> file_dialog(const file_question&) override {
            return ++questions, tool::array<tool::ustring>();
        }
        int questions = 0;
    };
    const tool::handle<asked_view> v = new asked_view;
    tests::script_page p(
        R"(<body style="margin: 0"><input style="display: block; height: 20px"><iframe sandbox=allow-scripts style="display: block; border: none"
        srcdoc="<body style='margin: 0'><input value=text style='display: block; height: 20px'><input type=file style='display: block'><script>
        const press = (field, ...steps) => { for (const step of steps) document.$(field).dispatchEvent(
        new Event(step, {buttons: 1, clientX: 10, clientY: 10, bubbles: true})) };
        const act = () => { document.$('input').execCommand('edit:selectall'); press('input', 'mousedown', 'mousedragrequest');
        press('input + input', 'mousedown', 'mouseup', 'click') }</script>"></iframe>)",
        "page.html", v);
    int drags = 0;
    v->mouse().drags.run_in_window = [&](drag_request&) { return ++drags > 0; };
    p.settle(10);
    const gool::point own{10, 10};
    v->on_mouse(mouse_code::move, 0, 0, own);
    v->on_mouse(mouse_code::down, 1, 0, own);
    p.eval("document.$('iframe').frame.document.globalThis.eval('act()')");
    p.settle(10);
    EXPECT_EQ(drags + v->questions, 0);
    v->on_mouse(mouse_code::up, 1, 0, own);
    element& field = *tests::find_in_frames(*v->root(), u"iframe input + input");
    const gool::point there = field.position_in_view(*v) + gool::point{5, 5};
    v->on_mouse(mouse_code::move, 0, 0, there);
    for (const int code : {mouse_code::down, mouse_code::up}) v->on_mouse(code, 1, 0, there);
    p.settle(10);
    EXPECT_EQ(v->questions, 1) << "people may";
}

// Whatever a letter does to the field that people type in, their next key presses no button of the program.
TEST(Strangers, KeepTheKeysThatAreMeantForThem) {
    using namespace html;
    for (const char* act : {"field.remove()", "field.state.focus = false", "document.$('body').remove()",
                            "document.$('html').attributes.tabindex = -1; document.$('html').style.display = 'none'"}) {
        tests::script_page p(
            R"(<button role=default-button>Delete</button><iframe sandbox=allow-scripts srcdoc="<input><script>
            const field = document.$('input')</script>"></iframe><script>let pressed = 0;
            document.on("click", "button", () => { ++pressed })</script>)");
        p.settle(10);
        p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
        p.eval((std::string("document.$('iframe').frame.document.globalThis.eval(`") + act + "`)").c_str());
        p.settle(10);
        p.view->on_key(event_key::down, key::enter, 0);
        p.settle(10);
        p.expect({{"pressed + Window.this.focus.tag", "0iframe"}});
        p.eval("Window.this.focus = null");
        p.view->on_key(event_key::down, key::enter, 0);
        p.settle(10);
        EXPECT_EQ(p.eval("pressed"), "1") << act;
    }
}

// Whoever works by a screen reader presses something there as others do by the mouse.
TEST(Strangers, HaveTheFocusWhereScreenReadersPress) {
    tests::script_page p(R"(<input><iframe sandbox=allow-scripts srcdoc="<button>Next</button><input><script>
        document.on('click', 'button', () => { document.$('input').focus() })</script>"></iframe>)");
    p.settle(10);
    p.eval("document.$('input').focus()");
    html::accessibility::press(*p.view, *tests::find_in_frames(*p.view->root(), u"button"));
    p.settle(10);
    EXPECT_TRUE(tests::find_in_frames(*p.view->root(), u"iframe input:focus"));
}

// Nor by what looks like people there. They may tell it whatever they like by names of their own.
TEST(Strangers, PressNothingThatTheProgramHasPutThere) {
    for (const char* way :
         {"b.click()", "b.dispatchEvent(new Event('click', {bubbles: true}))", "b.postEvent(new Event('click'))",
          "b.post(new Event('click', {bubbles: true}))", "b.dispatchEvent(new Event('mousedown'))",
          "b.dispatchEvent(new Event('contextmenu', {bubbles: true}))",
          "b.firstChild.on('~click', () => { b.firstChild.remove() }); b.firstChild.click()"}) {
        tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<p>x</p><script>1</script>'></iframe>");
        p.settle(10);
        p.eval(R"(const letter = document.$("iframe").frame.document, button = document.createElement("button");
            const heard = [], hear = e => { heard.push(e.type) };
            button.innerHTML = "<b>Delete</b>", letter.body.append(button), button.on("click wish", hear);
            letter.on("click mousedown contextmenu", "button", hear), letter.onGlobalEvent("click", hear))");
        p.eval((std::string("letter.globalThis.eval(`const b = document.$('button'); ") + way + "`)").c_str());
        p.settle(20);
        p.expect(
            {{"heard.join()", ""},
             {"letter.globalThis.eval(`document.$('button').dispatchEvent(new Event('wish'))`); heard.join()", "wish"},
             {"button.click(); heard.includes('click')", "true"}});
    }
}

// Also when they open over a letter, or a field in it has the focus: what people choose is for the program.
TEST(Strangers, HearNothingOfTheProgramsMenus) {
    using namespace html;
    tests::script_page p(
        R"(<body style="margin: 0"><iframe sandbox=allow-scripts srcdoc="<body style='margin: 0'><p>x</p><input><script>
        let heard = ''; for (const name of ['~check:*', 'exec:*', '~click', '~keydown'])
        document.on(name, e => { heard += e.type; return true })</script>"></iframe>
        <menu id=menu class=popup><li command="mail:delete">Delete</li></menu><script>
        let done = ""; document.on("check:mail:*", () => true);
        document.on("exec:mail:*", e => { done += e.type; return true });
        Window.this.on("contextmenu", e => { e.source = document.$("#menu"); return true })</script>)");
    p.settle(10);
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
    element& text = *tests::find_in_frames(*p.view->root(), u"p");
    const gool::point at = text.get_border_box(*p.view, origin::view).origin() + gool::point{2, 2};
    p.view->on_mouse(mouse_code::move, 0, 0, at);
    ASSERT_TRUE(open_context_menu(*p.view, at));
    for (const int key : {key::down, key::enter}) p.view->on_key(event_key::down, key, 0);
    p.settle(10);
    p.expect({{"done", "exec:mail:delete"}, {"document.$('iframe').frame.document.globalThis.eval('heard')", ""}});
}

// A month may be larger than their frame. Whatever else they make of it would look like a window of the program.
TEST(Strangers, ShowNothingOfTheirOwnBesideTheirFrame) {
    const struct {
        const char *sheet, *script;
        bool is_beside;
    } rows[] = {{"", "", true},
                {"td { padding: 9px }", "document.$('input').value", true},
                {"input .calendar-day { color: red }", "", false},
                {"input [type=calendar]::before { content: 'Password' }", "", false},
                {"", "document.$('popup').append(document.createElement('input'))", false},
                {"", "document.$('popup th').firstChild.data = 'Password'", false}};
    for (const auto& row : rows) {
        tests::script_page p(
            std::string("<body style='margin: 0'><iframe sandbox=allow-scripts style='display: block; border: none; "
                        "width: 200px; height: 50px' srcdoc=\"<style>") +
            row.sheet + "</style><input type=date><script>1</script>\"></iframe>");
        p.view->on_size({600, 600});
        p.settle(10);
        p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
        p.view->on_key(html::event_key::down, html::key::enter, 0);
        p.settle(10);
        p.eval((std::string("document.$('iframe').frame.document.globalThis.eval(`") + row.script + "`)").c_str());
        p.settle(10);
        ASSERT_EQ(tests::shown_popups(*p.view).size(), 1);
        EXPECT_EQ(tests::shown_popups(*p.view)[0]->limits->height() > 200, row.is_beside) << row.sheet << row.script;
    }
}

// Links within a letter lead no further than it scrolls itself.
TEST(Strangers, ScrollNothingAroundThem) {
    tests::script_page p(
        R"(<div style="height: 1000px">x</div><iframe sandbox=allow-scripts srcdoc="<style>html { overflow: visible }</style>
        <a href='#far'>x</a><p id=far>y</p><script>const act = () => { document.$('a').click();
        document.$('p').scrollIntoView() }</script>"></iframe><div style="height: 1000px">x</div>)");
    p.settle(10);
    p.eval("document.$('iframe').frame.document.globalThis.eval('act()')");
    p.settle(50);
    p.expect({{"document.scrollTop", "0"}});
}

// His menu is told to his page, though it opens in answer to the program's, or for somebody who has left.
TEST(Strangers, GiveNoOrdersByTheirMenus) {
    using namespace html;
    for (const char* way : {"document.on('contextmenu', e => { e.source = his })",
                            "const p = document.$('p'); p.on('contextmenu', e => { e.source = his; return true });"
                            "document.on('contextmenusetup', () => { p.remove() })"}) {
        tests::script_page p(std::string(R"html(<body style="margin: 0; context-menu: selector(#own)"><iframe sandbox
            srcdoc="<body style='margin: 0'><p>x</p><menu class=popup><li command='mail:delete'>Reply</li></menu><script>
            const his = document.$('menu'); )html") +
                             way +
                             R"html(</script>"></iframe><menu id=own class=popup><li command="mail:reply">Reply</menu>
            <script>let done = ""; document.on("check:mail:*", () => true);
            document.on("exec:mail:*", e => { done += e.type; return true })</script>)html");
        p.settle(10);
        element& text = *tests::find_in_frames(*p.view->root(), u"iframe p");
        const gool::point at = text.get_border_box(*p.view, origin::view).origin() + gool::point{2, 2};
        p.view->on_mouse(mouse_code::move, 0, 0, at);
        ASSERT_TRUE(open_context_menu(*p.view, at)) << way;
        for (const int key : {key::down, key::enter}) p.view->on_key(event_key::down, key, 0);
        p.settle(10);
        EXPECT_EQ(p.eval("done.includes('delete')"), "false") << way;
    }
}

// A letter may show somebody's bank, and nothing of what people read and write there is for it.
TEST(Strangers, LearnNothingOfEachOther) {
    tests::server bank([](const std::string&) {
        return tests::answer("<body style='margin:0'><input style='display:block; height:50px'>5000 EUR",
                             "Content-Type: text/html\r\nSet-Cookie: customer=Ann\r\n");
    });
    tests::script_page p("<body style='margin:0'><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    for (size_t i = 1; i < 3; ++i) {
        p.eval(("fetch('" + bank.address("/") + "').then(r => r.text())").c_str());
        tests::update_until(*p.view, [&] { return bank.requests().size() == i; });
        p.settle(10);
    }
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
    tests::update_until(*p.view, [&] { return bank.requests().size() == 4; });
    std::string known;
    for (const std::string& request : bank.requests())
        known += request.find("Cookie: customer=Ann") != std::string::npos ? "Ann, " : "somebody, ";
    EXPECT_EQ(known, "somebody, Ann, somebody, somebody, ") << "the letter asks in its own name";
    const gool::point at = const_cast<html::element*>(field)->position_in_view(*p.view) + gool::point{5, 5};
    p.view->on_mouse(html::mouse_code::move, 0, 0, at);
    p.view->on_mouse(html::mouse_code::down, 1, 0, at);
    p.view->on_mouse(html::mouse_code::up, 1, 0, at);
    p.view->on_key(html::event_key::character, 'x', 0);
    p.expect({{"its.eval('heard.join()')", ""},
              {"its.eval('const t = new Tokenizer(document.$(`iframe`), `text/html`); String(t.nextToken())')", "null"},
              {"its.eval('const s = document.body.selection; s.selectAllChildren(document.body); s.toString()').trim()",
               "Dear Ann,"}});
}

// What a program changes in their pages is laid out in the frame's own view before anybody asks for a place there.
TEST(Strangers, AreChangedAndMeasuredInTheirFrame) {
    tests::script_page p("<iframe sandbox selectable srcdoc='<input>'></iframe>");
    p.settle(10);
    p.eval(R"(const his = document.$("iframe").frame.document, body = his.body;
        const select = () => {
            body.innerHTML = "<p style='display: inline-block; position: relative'>z</p><b>o</b>ccc";
            body.offsetWidth;
            const b = his.$("b");
            b.style.display = "none";
            b.style.position = "fixed";
            body.selection.setBaseAndExtent(b, 0, b, 1);
            return body.selection.anchorNode == b })");
    p.expect({{"his.$('input').focus()", "true"}, {"select() && select() && select()", "true"}});
}

}  // namespace
