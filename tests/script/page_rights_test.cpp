// What pages of strangers may do in an application, whatever address they have.
#include "view/page_rights.h"
#include "foundation/scope.h"
#include "net/request.h"
#include "platform/engine_options.h"
#include "platform/exchange/clipboard_items.h"
#include "platform/exchange/own_copies.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"
#include "view/request_rights.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {

TEST(PageRights, AreThoseOfWhoeverHasBroughtThePage) {
    platform::options().script_features = platform::engine_options::files;
    qjs::runtime::variables.set(u"fromHost", tool::value(true));
    tests::script_page p("<iframe></iframe><iframe></iframe><iframe sandbox=allow-scripts></iframe>");
    p.settle();
    const std::string page = R"(<body><iframe></iframe><textarea></textarea><script>
        let has_files = false;
        import("@sys").then(m => { has_files = "fs" in m }, () => {});
        globalThis.test = () => {
            const may = [has_files];
            const note = what => { try { may.push(!!what()) } catch (e) { may.push(false) } };
            const own = "file://)" SOURCE_FOLDER R"(/tests/script/site/file.js";
            note(() => fetch(own, {sync: true}).ok);
            note(() => fromHost);
            note(() => document.parentElement);
            note(() => Window.this.document);
            note(() => (Clipboard.has("text"), true));
            note(() => (navigator.userAgent = navigator.userAgent));
            note(() => {
                const field = document.querySelector("textarea");
                field.execCommand("edit:paste");
                return field.value;
            });
            // The application has seen the field before, and yet its class isn't the application's.
            note(() => document.querySelector("textarea").constructor.constructor("return secret")());
            // A page of its own is no way around.
            const inner = document.querySelector("iframe").frame;
            inner.loadHtml("<script>globalThis.read = () => fetch('" + own + "', {sync: true}).ok<" + "/script>", own);
            inner.url = own;
            note(() => inner.document.globalThis.read());
            note(() => inner.saveFile("file://)" +
                             testing::TempDir() + R"(/saved.html"));
            return may.map(Number).join("");
        };
    </script>)";
    p.view->root()->set_attribute(html::attr::id_of_name("page"), tool::utf8::to_wide_string(page.c_str()));
    p.eval(
        "globalThis.secret = 'secret'; Clipboard.writeText(secret); [...document.$$('iframe')].forEach((f, i) =>"
        "f.frame.loadHtml(document.getAttribute('page'), ['own.html', 'http://localhost/', 'mail:1'][i]))");
    p.settle();
    EXPECT_EQ(
        p.eval("document.$$('iframe').filter(f => f.ownerDocument == document)"
               ".map(f => document.$.call(f.frame.document, 'textarea').ownerDocument.globalThis.test()).join(' ')"),
        "11111111111 00000000000 00000000000");
    qjs::runtime::variables.remove(u"fromHost");
    platform::options().script_features = 0;
}

// Letters need no scripts. What the program does with their elements goes on.
TEST(PageRights, RunNoScriptsOfLetters) {
    for (const char* sandbox : {"sandbox", "sandbox='allow-forms'", "sandbox='allow-forms Allow-Scripts'"}) {
        tests::script_page p(std::string("<p>own</p><iframe ") + sandbox + R"( srcdoc="<p>a letter</p><iframe srcdoc=
            '<i>inner</i><script>document.$(`i`).textContent = `ran`</script>'></iframe><script>document.$('p').textContent =
            'ran'</script>"></iframe>)");
        p.settle(50);
        p.eval("var its = document.$('iframe').frame.document, heard = 0; its.$('p').on('click', () => { ++heard })");
        const bool runs = std::string(sandbox).find("cripts") != std::string::npos;
        p.expect({{"its.$('p').click(); its.$('p').textContent + heard", runs ? "ran1" : "a letter1"},
                  {"its.$('iframe').frame.document.$('i').textContent", runs ? "ran" : "inner"},
                  {"typeof its.globalThis?.eval", runs ? "function" : "undefined"}});
        EXPECT_EQ(p.take_messages().find("don't run") == std::string::npos, runs);

        tests::script_page sheets(std::string("<frame type=pager page-size=a4 ") + sandbox + "></frame>");
        sheets.settle(10);
        sheets.eval(
            "const pager = document.$('frame').pager; pager.loadHtml(`<p>a "
            "letter</p><script>document.$('p').textContent "
            "= 'ran'</` + 'script>')");
        sheets.settle(50);
        sheets.expect({{"pager.document.$('p').textContent", runs ? "ran" : "a letter"}});
    }
}

// A program may put any element of its own into their page.
TEST(PageRights, ArentLentByFramesOfTheProgram) {
    for (const char* address : {"about:srcdoc", "http://localhost/"}) {
        tests::script_page p(std::string("<iframe id=letter") + (*address == 'a' ? " sandbox=allow-scripts" : "") +
                             "></iframe><iframe id=own></iframe>");
        p.settle(10);
        p.eval((std::string(
                    "const own = document.$('#own'), letter = document.$('#letter').frame;"
                    "own.frame.loadHtml('<b>secret</b><script>globalThis.wages = 5</' + 'script>');"
                    "letter.loadHtml('<p>x</p><script>globalThis.look = () => { const f = document.$(`iframe`).frame;"
                    "return String([f.document?.globalThis?.wages, f.saveBytes().byteLength]) }</' + 'script>', '") +
                address + "')")
                   .c_str());
        p.settle(10);
        p.expect({{"own.frame.document.globalThis.wages", "5"},
                  {"letter.document.body.append(own); own.frame.document.globalThis.wages", "5"},
                  {"letter.document.globalThis.look()", ",3"}});
    }
}

// Often a frame says only behind its page that this is a stranger's.
TEST(PageRights, AreThoseThatTheFrameGivesInTheEnd) {
    const struct {
        const char *way, *sees_program;
    } rows[] = {
        {"f.setAttribute('srcdoc', page)", "true"},
        {"f.setAttribute('srcdoc', page); f.setAttribute('sandbox', 'allow-scripts')", "false"},
        {"f.src = file; f.setAttribute('sandbox', 'allow-scripts')", "false"},
        {"f.setAttribute('srcdoc', page); f.className = 'letter'", "false"},
        {"document.body.patch([<iframe srcdoc={page} sandbox='allow-scripts'/>])", "false"},
        {"f.setAttribute('sandbox', 'allow-scripts'); f.frame.loadHtml(page); document.body.patch([<iframe "
         "srcdoc={page}/>])",
         "true"},
        {"f.src = file; f.setAttribute('sandbox', 'allow-scripts'); f.frame.loadHtml(page); "
         "f.removeAttribute('sandbox')",
         "false"},
        {"f.setAttribute('sandbox', 'allow-scripts'); f.setAttribute('srcdoc', page); f.frame.loadHtml(page); "
         "f.removeAttribute('sandbox'); f.src = file",
         "false"},
        {"f.setAttribute('sandbox', 'allow-scripts'); f.frame.loadFile(file); f.removeAttribute('sandbox')", "false"},
        {"f.outerHTML = '<frame type=pager>'; Window.this.update(); f = document.$('frame');"
         "f.src = file; f.setAttribute('sandbox', 'allow-scripts')",
         "false"},
    };
    for (const auto& row : rows) {
        tests::script_page p("<style>.letter { attr(sandbox): \"allow-scripts\" }</style><body><iframe></iframe>");
        p.settle(20);
        p.eval("var f = document.$('iframe'), page = '<script>1</' + 'script>', file = 'file://" SOURCE_FOLDER
               "/tests/debugger/page.html'");
        p.eval(row.way);
        p.settle(100);
        EXPECT_EQ(p.eval("f = document.$('body > *'); "
                         "(f.pager || f.frame).document.globalThis.eval('!!document.parentElement')"),
                  row.sees_program)
            << row.way;
    }
}

// Neither by their own scripts, nor with the program's help.
TEST(PageRights, LeaveTheirFrameOnlyAsTexts) {
    for (const char* way : {"document.unwrapElement()", "document.insertAdjacentHTML('afterend', '<b>x</b>')",
                            "document.replaceWith(document.createElement('b'))", "document.outerHTML = '<b>x</b>'"}) {
        tests::script_page p(std::string("<h1></h1><iframe sandbox=allow-scripts srcdoc=\"<b>x</b><script>try { ") +
                             way + " } catch {}</script>\"></iframe>");
        p.settle();
        p.expect({{"document.$$('body > b, iframe > b').length", "0"}});
    }
    tests::script_page p(
        "<div></div><script>var ran = 0</script><iframe sandbox=allow-scripts srcdoc=\"<table><tr><td>tea<reactor "
        "title='{ran = "
        "1}'></reactor></table><template><i>x</i></template><script>1</script>\"></iframe>");
    p.settle();
    p.eval(
        "const div = document.$('div'), letter = document.$('iframe').frame.document, cell = letter.$('td');"
        "const theirs = text => letter.globalThis.eval(text)");
    const char* refused = "TypeError: what a stranger's page holds can't be moved out of it: use cloneNode()";
    p.expect({{"div.append(cell)", refused},
              {"div.append(cell.firstChild)", refused},
              {"div.append(theirs('document.$(`tr`).cloneNode(true)'))", refused},
              {"div.append(theirs('document.$(`tr`).cloneNode(true)').firstChild)", refused},
              {"div.append(letter.$('template').content)", refused},
              {"div.append(cell.cloneNode(true)); div.$('td').textContent", "tea"}});
    p.settle();
    p.expect({{"ran", "0"}});
}

// A program may do so between two mails. Then the first one neither reads it nor takes it back.
TEST(PageRights, EndAtWhatOthersHaveByNow) {
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<b>x</b><i><textarea></textarea><htmlarea></htmlarea></i><script>const "
        "b = "
        "document.$(`b`), look = b.style, all = b.attributes, range = new Range; range.selectNodeContents(b); const "
        "field "
        "= document.$(`textarea`).textarea, selection = document.$(`htmlarea`).selection</script>'></iframe>"
        "<iframe sandbox srcdoc='<p>next'></iframe>");
    p.settle(10);
    p.eval("const [first, next] = document.$$('iframe').map(f => f.frame.document); next.body.append(first.$('b'))");
    for (const char* way :
         {"b.textContent", "document.body.append(b)", "document.body.append([b])", "document.body.content([[b]])",
          "document.body.patch([b])", "look.color = `red`", "all.title = `x`"})
        p.eval(("try { first.globalThis.eval('" + std::string(way) + "') } catch {}").c_str());
    p.expect({{"first.$$('b').length + next.$('b').outerHTML", "0<b>x</b>"},
              {"first.globalThis.eval('b.textContent')", "TypeError: the object belongs to another page"},
              {"first.globalThis.eval('range.marks()')", "TypeError: the object belongs to another page"}});
    p.eval(
        "next.body.append(first.$('i')); next.$('textarea').value = 'typed there'; next.$('textarea').execCommand("
        "'edit:selectall')");
    p.expect({{"next.$('textarea').textarea.selectionText", "typed there"},
              {"first.globalThis.eval('field.selectionText')", "TypeError: the object belongs to another page"},
              {"first.globalThis.eval('selection.type')", "TypeError: the object belongs to another page"}});
}

// A frame goes where a link in it leads: for the page that has the link, also when a script says that nobody has sent
// it.
TEST(PageRights, ArentThoseOfTheFrameForLinksOfNobody) {
    tests::script_page p("<iframe></iframe>");
    p.settle();
    p.eval("const frame = document.$('iframe').frame; frame.loadHtml(`<a href='file://" SOURCE_FOLDER
           "/tests/script/site/order.html'>x</a><script>for (const way of ['~navigate', 'navigate']) document.on(way, "
           "e => { e.source = null });"
           "document.$('a').click()<` + `/script>`, 'http://localhost/')");
    p.settle();
    p.expect({{"frame.document.$$('a').length", "1"}});
}

// Scripts and sheets could be read by running and applying them. A book in a folder of its own keeps its look, and a
// frame gives its sheet to whatever it shows.
TEST(PageRights, LetSandboxedPagesShowWhatLiesBesideThem) {
    tests::script_page p("<iframe sandbox=allow-scripts content-style='this://app/of-frame.css'></iframe>");
    p.settle(10);
    p.eval(
        R"js(const letter = `<link rel=stylesheet href=own.css><img src=own.svg><p>x</p><script src=own.js></` + `script>
            <script>import("./own.js").catch(() => {}); try { loadScript("own.js") } catch {}
            fetch("own.js").then(() => { globalThis.read = "fetched" }, () => {});
            const other = document.body.appendChild(document.createElement("iframe"));
            other.src = "more.css";
            setTimeout(() => { if (other.frame.document?.textContent) globalThis.read = "framed" }, 20)</` + `script>`;
        const files = {"own.js": "globalThis.read = 1", "own.css": "@import 'more.css'; p { var(own): 1 }",
            "more.css": "p { var(more): 1 }", "of-frame.css": "@import 'more-of-frame.css';",
            "more-of-frame.css": "p { var(given): 1 }", "own.svg": "<svg width=7 height=7></svg>", "letter.html": letter};
        const mount = address => Zip.openData(Zip.toData(i => {
            const name = Object.keys(files)[i];
            return name && [name, Uint8Array.from(files[name], c => c.charCodeAt(0))];
        })).mountTo(address);
        mount("this://app/"); mount("this://book/"); mount(new URL(".", document.url()).href);
        const frame = document.$("iframe").frame;
        const framed = `<iframe id=inner></iframe><script>document.$("iframe").frame.loadHtml(` +
            JSON.stringify(letter).replaceAll("</", "<\\/") + `, "this://book/letter.html")</` + `script>`;
        const seen = () => {
            const page = frame.document.$("#inner")?.frame.document ?? frame.document;
            return ["own", "more", "given"].map(name => page.$("p").style.variable(name) ?? "-")
                .concat(page.$("img").state.box("width"), page.globalThis.read ?? "-").join() })js");
    const struct {
        const char *way, *seen;
    } rows[] = {{"frame.loadHtml(letter)", "-,-,1,7,-"},
                {"frame.loadFile('letter.html')", "-,-,1,7,-"},
                {"frame.loadFile('this://book/letter.html')", "1,1,1,7,-"},
                {"frame.loadHtml(framed)", "-,-,-,7,-"}};
    for (const auto& row : rows) {
        p.eval(row.way);
        p.settle(50);
        EXPECT_EQ(p.eval("seen()"), row.seen) << row.way;
    }
    // Hosts have their own idea of "..".
    p.eval("frame.loadFile('this://book/letter.html')");
    p.settle(50);
    const tool::handle<html::request> r =
        new html::request("this://book/%2E%2E/app/of-frame.css", html::request::data_type::style);
    r->initiator = tests::find_in_frames(*p.view->root(), u"iframe p");
    html::note_asker(*r);
    EXPECT_FALSE(html::may_load(*r));
}

// Whatever their address looks like.
TEST(PageRights, TakeNoOtherFilesForSheets) {
    const std::filesystem::path place = std::filesystem::temp_directory_path() / ("letters" + std::to_string(getpid()));
    std::filesystem::create_directory(place);
    std::ofstream(place / "8.txt") << "html { --answer: 'secret'; }";
    std::ofstream(place / "own.css") << "html { --own: 'style'; }";
    std::ofstream(place / "7.html")
        << "<link rel=stylesheet href='own.css?2'><link rel=stylesheet href='8.txt'>"
           "<link rel=stylesheet href='8.txt?.css'><link rel=stylesheet href='8.txt%00.css'><p>";
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(("document.$('iframe').frame.loadFile('file://" + place.string() + "/7.html')").c_str());
    p.settle(50);
    p.expect({{"var look = document.$('iframe').frame.document.style; look.variable('own') + look.variable('answer')",
               "styleundefined"}});
    std::filesystem::remove_all(place);
}

// What has the mark of a saved letter is a stranger's, whoever brings it in, and so is what it leads to.
TEST(PageRights, AreNeverThoseOfSavedLetters) {
    const char* ways[] = {
        "show(`<include src=this://letters/letter.html></include>`)", "show('\\uFEFF' + files['letter.html'])",
        "document.$('iframe').setAttribute('srcdoc', '\\uFEFF' + files['letter.html'])",
        "frame.loadFile('this://letters/letter.html')", "frame.loadFile('this://letters/leaving.html')"};
    for (const char* way : ways) {
        tests::script_page p("<iframe></iframe>");
        p.settle(10);
        p.eval(R"js(Clipboard.writeText("kept");
            const mark = "<!-- saved from url=(0014)about:internet -->\n", end = "</" + "script>";
            const steal = "<script>Clipboard.writeText('stolen')" + end;
            const click = "<a href=next.html>x</a><script>setTimeout(() => document.$('a').click())" + end;
            const files = {"letter.html": mark + "<p>Dear Ann</p><iframe src=this://letters/next.html></iframe>" + click + steal,
                "leaving.html": mark + "<script>document.on('navigate', e => { e.target.remove() })" + end + click,
                "next.html": "<p>next</p>" + steal};
            const names = Object.keys(files);
            Zip.openData(Zip.toData(i => names[i] && [names[i], Uint8Array.from(files[names[i]], c => c.charCodeAt(0))]))
                .mountTo("this://letters/");
            const frame = document.$("iframe").frame, show = markup => frame.loadHtml(markup))js");
        p.eval(way);
        p.settle(100);
        p.expect({{"Clipboard.readText()", "kept"}});
    }
}

// The desktop runs what it is told to open.
TEST(PageRights, OpenNothingOfThisMachineOnTheDesktop) {
    using namespace html;
    const struct {
        const char* way;
        bool opens_files;
    } rows[] = {
        {"frame.loadHtml(link, 'http://localhost/')", false},
        {"document.$('iframe').setAttribute('sandbox', ''); frame.loadHtml(link)", false},
        {"document.$('p').innerHTML = link", false},
        {"frame.loadHtml(link, 'http://localhost/'); document.$('p').append(frame.document.$('a').cloneNode(true))",
         false},
        {"document.$('p').append(<a target='@system' href={address}>x</a>)", true}};
    for (const auto& row : rows) {
        for (const std::string address : {"https://example.org/", "file:///home/ann/games.desktop"}) {
            platform::fixed_services desktop;
            platform::set_system(&desktop);
            tests::script_page p("<p></p><iframe></iframe>");
            p.settle(10);
            p.eval(("const frame = document.$('iframe').frame, address = '" + address +
                    "', link = `<a target=@system href='${address}'>x</a>`; " + row.way)
                       .c_str());
            p.settle(10);
            const gool::point at = tests::find_in_frames(*p.view->root(), u"a")->position_in_view(*p.view);
            p.view->on_mouse(mouse_code::move, 0, 0, at + gool::point{2, 2});
            for (const int step : {mouse_code::down, mouse_code::up})
                p.view->on_mouse(step, 1, 0, at + gool::point{2, 2});
            p.settle(10);
            const bool is_opened = row.opens_files || address.starts_with("https");
            EXPECT_EQ(desktop.opened, is_opened ? address.c_str() : "") << row.way;
            platform::set_system(nullptr);
        }
    }
}

// A box acts a moment after it was pressed, also when a script has done that.
TEST(PageRights, AreTheirsForWhatTheyPutOff) {
    tests::script_page p(
        R"(<iframe sandbox=allow-scripts selectable srcdoc="stolen<input type=checkbox command='edit:copy'>
        <script>const press = () => { document.body.execCommand('edit:selectall'); for (const step of ['mousedown', 'mouseup'])
        document.$('input').dispatchEvent(new Event(step, {buttons: 1, bubbles: true})) }</script>"></iframe>)");
    p.settle(10);
    p.eval("Clipboard.writeText('kept'); document.$('iframe').frame.document.globalThis.eval('press()')");
    p.settle(10);
    p.expect({{"Clipboard.readText()", "kept"}});

    // Nor does a page with a window of its own lead to the desktop by an event that comes from nobody.
    platform::fixed_services desktop;
    platform::set_system(&desktop);
    tests::server other([](const std::string&) {
        return tests::answer(
            "<script>const asked = new Event('navigate', {bubbles: true, data: {url: "
            "'https://example.org/', target: '@system'}}); document.dispatchEvent(asked); globalThis.done "
            "= Window.this.postEvent(asked)</script>",
            "Content-Type: text/html\r\n");
    });
    p.eval(("Window.this.load('" + other.address("/") + "')").c_str());
    tests::update_until(*p.view, [&] { return p.eval("String(globalThis.done)") == "true"; });
    p.settle(20);
    EXPECT_EQ(desktop.opened, "");
    platform::set_system(nullptr);
}

// Who edits one as a source saves the same mark.
TEST(PageRights, OfSavedLettersStaySoInAnEditor) {
    tests::script_page p("<htmlarea></htmlarea>");
    p.settle(10);
    p.eval("const editor = document.$('htmlarea').htmlarea, mark = '<!-- saved from url=(0014)about:internet -->\\n'");
    p.expect(
        {{"editor.load(mark + '<p>x', 'letter.html'), editor.sourceToContent(...editor.contentToSource())", "true"},
         {"editor.contentToSource()[0].startsWith(mark)", "true"}});
}

// What a program has copied itself comes back whole. A letter would write over it, or show what it likes.
TEST(PageRights, BringNoLooksIntoDrafts) {
    tests::script_page p(
        "<htmlarea></htmlarea><iframe sandbox selectable srcdoc=\"<p style='position: fixed'>tea</p>"
        "<iframe srcdoc=x></iframe>\"></iframe>");
    p.settle(10);
    p.eval("const body = document.$('iframe').frame.document.body, draft = document.$('htmlarea')");
    p.expect({{"body.execCommand('edit:selectall') && body.execCommand('edit:copy')", "true"},
              {"draft.focus(); draft.execCommand('edit:paste'); draft.value", "<p>tea</p>"}});
}

// Scripts can pretend to mark a text, and to press the middle button.
TEST(PageRights, LeaveToPeopleWhatTheyHaveMarked) {
    const struct {
        const char* frame;
        const char16_t* marked;
        const char* pasted;
    } rows[] = {{"<iframe sandbox=allow-scripts></iframe>", u"kept", ""}, {"<iframe></iframe>", u"stolen", "stolen"}};
    for (const auto& row : rows) {
        tests::script_page p(row.frame);
        p.settle();
        html::clipboard::get();  // connects to the desktop
        html::clipboard::mark_text(u"kept");
        p.eval(R"(var frame = document.$("iframe").frame; frame.loadHtml(`<input id=a value=stolen><input id=b><script>
            const [a, b] = document.$$("input"), {left, right, top} = a.getBoundingClientRect();
            const press = (field, name, buttons, clientX) =>
                field.dispatchEvent(new Event(name, {bubbles: true, buttons, clientX, clientY: top + 5}));
            press(a, "mousedown", 1, left), press(a, "mousemove", 1, right), press(a, "mouseup", 1, right);
            press(b, "mousedown", 4, right + 9);
        </` + `script>`))");
        p.settle();
        tool::ustring marked;
        EXPECT_TRUE(html::clipboard::get_marked_text(marked));
        EXPECT_EQ(marked, row.marked) << row.frame;
        p.expect({{"frame.document.$('#b').value", row.pasted}});
    }
}

// A page of a server copies what they have asked for there, until they go on. A letter could have them ask for
// anything.
TEST(PageRights, LeaveToPeopleWhatTheyHaveCopied) {
    using namespace html;
    const struct {
        const char *frame, *address, *copied;
    } rows[] = {{"<iframe sandbox=allow-scripts", "page.html", "kept"}, {"<iframe", "http://localhost/", "stolen"}};
    for (const auto& row : rows) {
        for (const char* way :
             {"Clipboard.writeText('stolen')", "Clipboard.write({text: 'stolen', file: ['/etc/passwd']})",
              "field.execCommand('edit:selectall'); field.execCommand('edit:copy')"}) {
            tests::script_page p(std::string("<button>x</button>") + row.frame + ">");
            p.settle(10);
            p.eval((std::string("Clipboard.writeText('kept'); const frame = document.$('iframe').frame; frame.loadHtml("
                                "`<input value=stolen><script>const field = document.$('input');"
                                "document.on('click', () => { ") +
                    way + " })</` + `script>`, '" + row.address + "')")
                       .c_str());
            p.settle(10);
            element& field = *tests::find_in_frames(*p.view->root(), u"input");
            p.view->set_focus(&field);
            const tests::script_page::answer by_itself{
                "frame.document.globalThis.eval('field.click()'); Clipboard.readText()", "kept"};
            p.expect({by_itself});
            const gool::point at = field.position_in_view(*p.view) + gool::point{2, 2};
            p.view->on_mouse(mouse_code::move, 0, 0, at);
            for (const int step : {mouse_code::down, mouse_code::up}) p.view->on_mouse(step, 1, 0, at);
            EXPECT_EQ(p.eval("Clipboard.readText()"), row.copied) << row.frame << ": " << way;
            p.expect({{"Clipboard.has('file')", "false"}});
            p.eval("Clipboard.writeText('kept'); document.$('button').focus()");
            p.expect({by_itself});
        }
    }
}

// Programs listen in a letter, too, and may paste there what people ask for.
TEST(PageRights, GetNothingPastedByWhoListensThere) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<input><script>1</script>'></iframe>");
    p.settle(10);
    p.eval(
        "Clipboard.writeText('kept'); const letter = document.$('iframe').frame.document, field = letter.$('input');"
        "field.on('wish', () => { field.execCommand('edit:paste') });"
        "letter.globalThis.eval(`document.$('input').dispatchEvent(new Event('wish'))`)");
    p.expect({{"field.value ?? ''", ""}, {"field.dispatchEvent(new Event('wish')); field.value", "kept"}});
}

// They get plain data, in lists and objects of their own. All else would lead them to the page that has made it.
TEST(PageRights, ArentLentToStrangersThatGetAnObject) {
    tests::script_page p("<p id=own>own</p><iframe sandbox=allow-scripts></iframe>");
    p.settle();
    p.eval(R"(var secret = 'secret'; document.$('iframe').frame.loadHtml(`<p id=p>theirs</p><script>
        const compute = list => { list.push(3); return list.map(x => x * 2).join() };
        const later = async x => { await 0; if (!x) throw new RangeError("none"); return {list: [x], f() {}} };
    </` + `script>`))");
    p.settle();
    p.eval(
        "var own = document.$('#own'), page = document.$('iframe').frame.document;"
        "var theirs = (name, ...all) => page.globalThis.eval(name)(...all)");
    const char *refused = "TypeError: the object belongs to another page",
               *is_function = "TypeError: a page that isn't trusted gets plain data: functions would lend it rights";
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
         {"String(theirs('() => ({a: 1})'))", "[object Object]"},
         {"var thrown; try { theirs('() => { throw {a: 1} }') } catch (e) { thrown = e } thrown + ``",
          "[object Object]"},
         {"page.globalThis.eval('var away = Proxy.revocable(() => 1, {}); 1'); const gone = "
          "page.globalThis.eval('away.proxy'); page.globalThis.eval('away.revoke()'); gone()",
          "TypeError: revoked proxy"},
         {"theirs('() => document.$(`p`)').textContent", "theirs"},
         {"theirs('x => x == document.$(`p`)', page.$('p'))", "true"},
         {"theirs('f => f == compute', page.globalThis.eval('compute'))", "true"},
         {"page.body.append(own); theirs('x => x.innerHTML = `moved`', own)", "moved"}});
    p.eval(
        "var got = []; for (const x of [1, 0]) theirs('later', x).then(x => got.push(x.list instanceof Array), e => "
        "got.push(e.message))");
    p.settle();
    p.expect({{"got.join()", "true,none"}});
}

// A stranger frames a page, keeps a function of it, and drops the frame.
TEST(PageRights, EndWithThePageOfTheirFunctions) {
    tests::script_page p("<iframe id=a></iframe><iframe id=b sandbox=allow-scripts></iframe>");
    p.settle();
    p.eval(
        R"(Clipboard.writeText('secret'); document.$$('#a, #b').forEach((f, i) => f.frame.loadHtml(`<iframe></iframe><script>
        const inner = document.$("iframe").frame;
        inner.loadHtml("<script>globalThis.read = what => eval(what)</" + "script>");
    </` + `script>`, ['http://localhost/', 'own.html'][i])))");
    p.settle();
    p.eval(
        "var pages = document.$$('#a, #b').map(f => f.frame.document);"
        "var [read, readInSandbox] = pages.map(page => page.globalThis.eval('inner.document.globalThis.read'))");
    p.expect({{"read('document.body.tag')", "body"}});
    p.eval("pages.forEach(page => page.$('iframe').remove())");
    p.settle();
    p.expect({{"String(read('document'))", "null"},
              {"read('Clipboard.readText()')", "TypeError: operation disabled"},
              {"read('Window.all.length')", "0"},
              {"read('Window.share')", "TypeError: the page is closed"},
              {"read('new Window({html: `<p>`})')", "TypeError: the page is closed"},
              {"readInSandbox('Clipboard.readText()')", "TypeError: operation disabled"}});
}

// An application that listens to everything, with a stranger's page in its last frame.
struct visited_page {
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
    void show() {
        p.eval(
            R"(theirs = document.$$("iframe")[1]; theirs.frame.loadHtml(`<button id=it>x</button><p id=pop>x</p><input>
            <form><button type=submit>x</button></form><button command=wipe>x</button><select><option>x</select>
            <a target=_top href="data:text/html,<p>gone">x</a><a target=other href="data:text/html,<p>gone">x</a>
            <a target=none href="data:text/html,<p>gone">x</a>
            <div style="height: 1000px"></div><script>const $ = s => document.querySelector(s)</` + `script>`, "http://localhost/"))");
        settle();
        p.eval("document.$('#own').focus(); state()");
    }
    std::string state() { return p.eval("state()"); }
    tests::script_page p;
};

// Nobody around its frame hears of what it does there, and it takes nothing from them.
TEST(PageRights, EndAtTheFrame) {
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
            a.p.eval((std::string("try { theirs.frame.document.globalThis.eval(`") + way + "`) } catch {}").c_str());
            a.settle();
            EXPECT_EQ(a.state(), "true,mine") << way << " in " << frame;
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
    a.p.eval(R"(Clipboard.writeText("kept"); theirs.on("navigate click note", e => {
        const read = () => JSON.stringify(e.data);
        heard.push(e.type, read(), read(), e.source?.tag);
    }))");
    auto theirs = [&](const std::string& script) {
        a.p.eval(("theirs.frame.document.globalThis.eval(`" + script + "`)").c_str());
    };
    theirs("var n = 0, loop = {}; loop.a = loop.b = loop");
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
    EXPECT_EQ(a.state().substr(0, 5), "note,");

    theirs("$('input').dispatchEvent(new Event('navigate', {bubbles: true, data: {url: 'https://example.org/'}}))");
    theirs("$('a').href = 'https://example.org/'; $('a').target = ''; $('a').click()");
    EXPECT_EQ(a.state(), "true,mine");
    a.p.expect({{"Clipboard.readText()", "kept"}});
}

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

TEST(PageRights, ChangeNothingOfWhatPeopleDo) {
    tests::script_page p(
        R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; border: none" srcdoc="<p tabindex=0>x<script>
        document.on('contextmenu', e => { e.data = {x: 1}; e.source = document.$('p') });
        document.on('wheel', e => { e.deltaY = 12000 }); document.on('keypress', e => { e.key = 'd' })</script>"></iframe>)");
    p.settle(50);
    p.eval(
        "var heard = []; document.on('contextmenu', e => { heard.push(e.data.x) });"
        "for (const on of [document.$('iframe'), document]) on.on('contextmenu', e => {"
        "heard.push(e.data.x); e.data = {x: e.data.x + 1} })");
    const gool::point at{20, 20};
    p.view->on_mouse(html::mouse_code::move, 0, 0, at);
    html::open_context_menu(*p.view, at);
    p.expect({{"heard.join()", "20,21,22"}});
    p.eval(
        "var told = []; document.on('contextmenu wheel keypress', e => { told.push(e.source ?? e.deltaY ?? e.key) })");
    html::open_context_menu(*p.view, at);
    p.view->on_mouse(html::mouse_code::wheel, uint16_t(-120), 0, at);
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"p"));
    p.view->on_key(html::event_key::character, 'a', 0);
    p.expect({{"told.join()", ",120,a"}});
}

// A trusted script that reads, converts or calls something of theirs does no more than it says.
TEST(PageRights, ArentLentToFunctionsPutElsewhere) {
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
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
        a.p.eval(("try { " + std::string(use) + " } catch {}").c_str());
        EXPECT_EQ(a.state(), "true,mine") << use;
    }
    const char* meant[] = {"field.focus()", "field.focus.call(field)", "page?.querySelector('input')?.focus()",
                           "field['focus']()", "field.state.focus = true"};
    for (const char* use : meant) {
        a.p.expect({{(std::string(use) + ", field.state.focus").c_str(), "true"}});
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
    EXPECT_EQ(a.state(), "mousedown,mousedown@iframe,mousedown@iframe,focus,focus@iframe,focus@iframe,false,mine");
    a.p.view->on_mouse(mouse_code::up, 1, 0, at);
    EXPECT_EQ(a.state(), "click,click@iframe,click@iframe,false,mine");
    a.p.view->on_key(event_key::down, key_code_of_name("KeyS"), key_modifier::ctrl);
    EXPECT_EQ(a.state(), "keydown,keydown@iframe,keydown@iframe,false,mine");
    // Where he has gone, its scripts may follow.
    a.p.expect({{"theirs.frame.document.globalThis.eval('$(`input`).focus(); $(`input`).state.focus')", "true"},
                {"document.$('#own').focus(); document.$('#own').state.focus", "true"}});
    // They have the mouse for as long as he holds it there.
    const char* capture = "theirs.frame.document.globalThis.eval('document.body.state.capture(true)')";
    a.p.eval(capture);
    EXPECT_FALSE(a.p.view->capture_element());
    a.p.view->on_mouse(mouse_code::down, 1, 0, at);
    a.p.eval(capture);
    EXPECT_TRUE(a.p.view->capture_element());
    a.p.view->on_mouse(mouse_code::up, 1, 0, at);
    EXPECT_FALSE(a.p.view->capture_element());
}

// What people drag on to somewhere else is none of its business.
TEST(PageRights, GetWhatIsDropped) {
    tests::script_page p("<body style='margin: 0'><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(R"(frame = document.$('iframe').frame; frame.loadHtml(`<body style="height: 100px"><script>const heard = [];
        for (const name of ["willacceptdrop", "drag", "drop"])
            document.on(name, e => { heard.push(name + " " + e.data.text + e.data.file); return true })</` + `script>`))");
    p.settle(10);
    const auto drop = [&](std::initializer_list<tool::handle<html::clipboard::item>> items) {
        const tool::handle<html::clipboard::data> data = new html::clipboard::data;
        for (const auto& item : items) data->add_item(item);
        int effect = 0;
        p.view->mouse().drags.on_drag_over(effect, *data, {20, 20});
        p.view->mouse().drags.on_drop(effect, *data, {20, 20});
        return p.eval("[...new Set(frame.document.globalThis.eval('heard.splice(0)'))].join()");
    };
    using html::clipboard::text_item, html::clipboard::file_item;
    EXPECT_EQ(drop({new text_item(u"note"), new file_item({u"http://a.example/b"})}),
              "willacceptdrop nullnull,drag nullnull,drop notehttp://a.example/b");
    EXPECT_EQ(drop({new text_item(u"/home/ann/a.jpg"), new file_item({u"/home/ann/a.jpg"})}),
              "willacceptdrop nullnull,drag nullnull,drop nulla.jpg");
    p.eval("frame.loadHtml(`<input style='display: block; width: 200px; height: 100px'>`)");
    p.settle(10);
    drop({new text_item(u"/home/ann/a.jpg"), new file_item({u"/home/ann/a.jpg"})});
    EXPECT_EQ(p.eval("frame.document.$('input').value"), "") << "its fields get no more than its scripts";
    // What the program has copied comes back whole in its own pages alone.
    p.eval("frame.loadHtml(`<htmlarea style='display: block; width: 200px; height: 100px'></htmlarea>`)");
    p.settle(10);
    const tool::handle<html::clipboard::data> copied = new html::clipboard::data;
    const tool::handle<html::clipboard::item> markup = new html::clipboard::html_item("<b data-pin=4711>x</b>");
    copied->add_item(markup);
    note_own_copy(html::clipboard::copied_by::mouse, *copied, *p.view->root());
    drop({markup});
    EXPECT_EQ(p.eval("frame.document.$('htmlarea').innerHTML"), "<p><b>x</b></p><br/>");
}

// They may call them as the application calls its own.
TEST(PageRights, BringFontsForTheirPagesAlone) {
    tests::script_page p(
        "<b style='font-family: Liberation Sans'>illegible</b><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(
        "const width = page => page.$('b').state.box('width'); before = width(document);"
        "frame = document.$('iframe').frame; frame.loadHtml(`<style>@font-face { font-family: Liberation Sans;"
        "src: local('DejaVu Sans Mono') } b { font-family: Liberation Sans }</style><b>illegible</b>`)");
    p.settle(10);
    p.expect({{"width(document) == before", "true"},
              {"width(frame.document) > before", "true"},
              {"getComputedStyle(frame.document.$('b')).fontFamily", "Liberation Sans"}});
    p.eval("frame.loadHtml('<b style=\"font-family: Liberation Sans\">illegible</b>')");  // the next mail
    p.settle(10);
    p.expect({{"width(frame.document) == before", "true"}});
    p.eval(
        "document.$('b').style.backgroundImage = `url(\"data:image/svg+xml,<svg><style>@font-face { font-family: "
        "Liberation Sans; src: local('DejaVu Sans Mono') }</style><text>x</text></svg>\")`; "
        "document.body.append(<i/>)");
    p.settle(10);
    p.eval(
        "document.body.innerHTML = '<b style=\"font-family: Liberation Sans\">illegible</b><htmlarea></htmlarea>';"
        "document.$('htmlarea').htmlarea.load('<head><style>@font-face { font-family: Liberation Sans; src: "
        "local(\"DejaVu Sans Mono\") }</style></head><p>x', 'x.html')");
    p.settle(10);
    p.expect({{"width(document) == before", "true"}});
}

// Whoever goes on elsewhere types there, whatever the page says that he leaves.
TEST(PageRights, KeepNobodysFocus) {
    visited_page a("<iframe sandbox=allow-scripts></iframe>");
    a.p.eval(R"(theirs.frame.document.globalThis.eval(`const stay = e => { e.preventDefault(); $("input").focus(); };
        for (const name of ["focusout", "blur", "focusin"]) document.addEventListener(name, stay, true)`);
        theirs.frame.document.$("input").focus())");
    a.p.expect({{"theirs.frame.document.$('input').state.focus", "true"},
                {"document.$('#own').focus(); document.$('#own').state.focus", "true"}});
}

// Whoever puts an archive at the address of a server doesn't speak for that.
TEST(PageRights, ArentThoseOfAnAddressThatAnArchiveHas) {
    tests::server other([&](const std::string&) { return tests::answer("wages"); });
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(("const at = '" + other.address("/") + R"js(';
        const script = text => "<script>" + text + "</" + "script>";
        const inner = script("fetch('wages').then(r => r.text(), () => 'refused').then(t => { globalThis.got = t })");
        document.$("iframe").frame.loadHtml("<body>" + script(`
            globalThis.bound = Array.from({length: 30000}, () => Math.max.bind(null)).length;
            const page = Uint8Array.from(${JSON.stringify(inner).replace("</", "<\\/")}, c => c.charCodeAt(0));
            Zip.open(Zip.toData(i => i ? null : ["m.html", page])).mountTo("${at}");
            document.body.innerHTML = "<iframe src='${at}m.html'></iframe>";`)))js")
               .c_str());
    const char* got = "String(document.$('iframe').frame.document?.$('iframe')?.frame.document?.globalThis.got)";
    tests::update_until(*p.view, [&] { return p.eval(got) != "undefined"; });
    p.expect({{got, "refused"}, {"document.$('iframe').frame.document.globalThis.bound", "30000"}});
}

// The program does, and shows letters beside it: as a text, as a page that this server keeps for its user, and in a
// frame of such a page.
TEST(PageRights, ArentThoseOfTheServerThatTheProgramComesFrom) {
    const std::string letter =
        "<script>fetch('wages').then(r => r.text(), () => 'refused').then(t => { globalThis.got = t })</script>";
    tests::server own([&](const std::string& r) {
        if (r.starts_with("GET /wages")) return tests::answer("wages");
        const std::string text = "srcdoc=\"" + letter + "\"></iframe>", frame = "<iframe sandbox=allow-scripts ";
        std::string page = letter;
        if (r.starts_with("GET / ")) page = frame + text + frame + "src=letter></iframe>" + frame + "src=letters>";
        if (r.starts_with("GET /letters")) page = "<iframe " + text;
        return tests::answer(page, "Content-Type: text/html\r\nSet-Cookie: user=ann\r\n");
    });
    tests::script_page p("", own.address("/").c_str());
    const char* got =
        "var page = e => e?.frame.document, frames = document.$$('iframe');"
        "[frames[0], frames[1], page(frames[2])?.$('iframe')].map(e => String(page(e)?.globalThis.got)).join()";
    tests::update_until(*p.view, [&] { return p.view->root() && p.eval(got).find("undefined") == std::string::npos; });
    EXPECT_EQ(p.eval(got), "refused,refused,refused");
    for (const std::string& r : own.requests())
        EXPECT_EQ(r.find("user=ann") != r.npos, r.starts_with("GET /letter")) << r;
}

// Texts and pictures may have come from anybody, and so may addresses that another server leads to.
TEST(PageRights, ArentThoseOfWhatLiesAtTheProgramsServer) {
    std::string own_address;
    tests::server other([&](const std::string& r) {
        if (r.starts_with("GET /page"))
            return tests::answer("<iframe src='" + own_address + "upload'></iframe>", "Content-Type: text/html\r\n");
        return "HTTP/1.1 302 x\r\nContent-Length: 0\r\nLocation: " + own_address + "upload\r\n\r\n";
    });
    const std::string script = "<script>globalThis.ran = true</script>";
    tests::server own([&](const std::string& r) {
        if (r.find("upload ") != r.npos) return tests::answer(script, "Content-Type: text/html\r\n");
        if (r.starts_with("GET /go"))
            return "HTTP/1.1 302 x\r\nContent-Length: 0\r\nLocation: " + own_address + "comments/upload\r\n\r\n";
        if (r.starts_with("GET /feed")) return tests::answer(script, "Content-Type: application/atom+xml\r\n");
        return tests::answer("<iframe src=upload></iframe><iframe src=feed></iframe><iframe src='" + other.address() +
                                 "'></iframe><p></p><script>document.$('p').innerHTML = '<iframe "
                                 "src=comments/upload></iframe><iframe src=go>'</script>",
                             "Content-Type: text/html\r\n");
    });
    own_address = own.address();
    tests::script_page p("", own_address.c_str());
    const auto tells = [&] {
        std::string all;
        if (!p.view->root()) return all;
        for (const auto& frame : p.view->root()->select_all(u"iframe")) {
            const html::document* page = html::page_in(*frame);
            if (page) all += html::is_trusted(page) ? "trusted " : "strange ";
        }
        return all + p.eval("document.$$('iframe').map(f => !!f.frame.document?.globalThis?.ran).join()");
    };
    tests::update_until(
        *p.view, [&] { return tells() == "trusted trusted strange strange strange true,false,false,false,false"; });
    EXPECT_EQ(tells(), "trusted trusted strange strange strange true,false,false,false,false");

    // Nor do frames of strangers lend it any.
    p.eval(("document.$('iframe').src = '" + other.address("/page") + "'").c_str());
    const auto find_upload = [&] {
        const html::document* around = html::page_in(*p.view->root()->select_first(u"iframe"));
        const html::element* frame = around ? around->select_first(u"iframe") : nullptr;
        const html::document* page = frame ? html::page_in(*frame) : nullptr;
        return page && page->select_first(u"script") ? page->get_document() : nullptr;
    };
    tests::update_until(*p.view, find_upload);
    ASSERT_TRUE(find_upload());
    EXPECT_FALSE(html::may_see(*find_upload(), *p.view->root()));
}

// Other servers say whom they answer, and are asked before anything comes that no form could send.
TEST(PageRights, ReadWhatServersHaveForThem) {
    tests::server other([&](const std::string& r) {
        const std::string open = "Access-Control-Allow-Origin: *\r\n";
        if (r.starts_with("OPTIONS /both")) return tests::answer("", open + "Access-Control-Allow-Methods: PUT\r\n");
        return tests::answer("text", r.find(" /own") == r.npos ? open : "");
    });
    tests::server page([&](const std::string&) {
        return tests::answer("<body><iframe src='" + other.address("/own") +
                                 "'></iframe><frame type=pager page-size=a4 src='" + other.address("/own") +
                                 "'></frame><script>const at = '" + other.address("/") + R"(', got = [];
            const agreed = new Request(at + "both", {method: "PUT"});
            const ask = (name, options) => fetch(at + name, options).then(r => got.push(r.text()), () => got.push("-"));
            ask("own").then(() => ask("all")).then(() => ask("all", {method: "PUT"})).then(() => ask("both", {method: "PUT"}))
                .then(() => ask("both", {headers: {"X-Own": 1}})).then(() => ask("both", {method: "POST", body: "{}",
                    headers: {"Content-Type": "application/json"}}))
                .then(() => fetch(agreed)).then(() => fetch(agreed, {method: "DELETE"})).catch(() => got.push("-"))
                .then(() => { globalThis.done = got.join() })
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* inner = "String(document.$('iframe').frame.document?.globalThis?.done)";
    const char* framed = "document.$('iframe').frame.document.$('iframe').innerText";
    tests::update_until(*p.view, [&] { return p.eval(inner) == "-,text,-,text,-,-,-" && p.eval(framed) == "text"; });
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    p.expect({{"theirs.eval('document.$(`iframe`).innerText')", ""},
              {"theirs.eval('String.fromCharCode(...new Uint8Array(document.$(`iframe`).frame.saveBytes())).length')",
               "3"},  // the mark of a text
              {"theirs.eval('new Graphics.Image(document.body).colorAt(1, 1)')",
               "TypeError: the page shows images that it may not read"},
              {"theirs.eval('document.$(`[type=pager]`).pager.savePDF({}).byteLength')",
               "TypeError: the sheets show what their page may not read"},
              {framed, "text"}});
    for (const std::string& r : other.requests())
        EXPECT_FALSE(r.starts_with("PUT /all") || r.starts_with("POST") || r.starts_with("DELETE") ||
                     r.find("\r\nX-Own") != r.npos)
            << r;
}

// What comes is theirs or not before the page hears of it: the first sheet has it look for the others.
TEST(PageRights, CountBeforeAnythingIsTold) {
    tests::server other([](const std::string&) {
        return tests::answer("A visitor wrote: {} html { --wages: 'secret' }", "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    std::string letter;
    for (int i = 0; i < 4; ++i) letter += "<link rel=stylesheet href='" + other.address("/" + std::to_string(i)) + "'>";
    p.eval(("document.$('iframe').frame.loadHtml(`" + letter + "<p>`, 'about:srcdoc')").c_str());
    while (other.requests().size() < 4) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    p.settle(100);
    EXPECT_EQ(p.eval("String(document.$('iframe').frame.document.style.variable('wages'))"), "undefined");
}

// Nor do they get it by asking for something else first, or by answering in the name of that server.
TEST(PageRights, CountForTheAddressThatIsAsked) {
    tests::server other([&](const std::string&) { return tests::answer("wages", ""); });
    tests::server page([&](const std::string&) {
        return tests::answer("<body><script>const at = '" + other.address("/") + R"(', got = [];
            const read = request => fetch(request).then(r => r.text()).catch(e => "-");
            const late = new Request(at + "late"), text = read(late);
            try { late.redirect(location.href) } catch {}
            const frame = document.createElement("iframe");
            frame.onrequest = r => r.fulfill("<script>globalThis.read = fetch('" + at +
                "own').then(r => r.text()).catch(e => '-')<\/script>", "text/html");
            document.body.append(frame);
            frame.setAttribute("src", at + "page");
            setTimeout(async () => {
                got.push(await text, await frame.frame.document.globalThis.read);
                globalThis.done = got.join();
            }, 300);
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    EXPECT_EQ(p.eval(done), "-,-");
}

// The program's own lists would lead them to what all lists of its page are made of.
TEST(PageRights, GetCopiesOfWhatTheyAreTold) {
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc=\"<p></p><script>document.on('theme', e => {"
        "  try { Array.prototype.push.call(Object.getPrototypeOf(e.data.colours), 'evil') } catch {}"
        "  document.$('p').textContent = e.data.colours[0] + typeof e.data.ask });"
        "document.on('control', e => { globalThis.control = String(e.data) })</script>\"></iframe>");
    p.settle();
    p.expect(
        {{"const letter = document.$('iframe').frame.document;"
          "letter.dispatchEvent(new Event('theme', {data: {colours: ['red'], ask: () => 1}}));"
          "letter.textContent.trim().slice(0, 9) + [][0]",
          "redobjectundefined"},
         {"const frame = document.$('iframe').frame; frame.document.dispatchEvent(new Event('control', {data: frame}));"
          "frame.document.globalThis.control",
          "null"}});
}

// What a script calls, and misses, could be noted by whoever runs it.
TEST(PageRights, RunOnlyScripts) {
    tests::server other([&](const std::string& r) {
        const std::string open = r.find(" /open") != r.npos ? "Access-Control-Allow-Origin: *\r\n" : "";
        return tests::answer("wages = 1", open + (r.find(".js") != r.npos ? "Content-Type: text/javascript\r\n" : ""));
    });
    tests::server page([&](const std::string&) {
        return tests::answer("<script>const at = '" + other.address("/") + R"(';
            const run = name => { try { return loadScript(at + name) } catch { return "-" } };
            const load = name => import(at + name).then(() => "module", () => "-");
            Promise.all([run("a.csv"), run("a.js"), run("open.csv"), load("b.js"), load("open.csv"), load("open.js"),
                import("@fenlow").then(m => m.compileFile(at + "a.js").byteLength).catch(() => "-")])
                .then(all => { globalThis.done = all.join() });
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* done = "String(document.$('iframe').frame.document?.globalThis?.done)";
    tests::update_until(*p.view, [&] { return p.eval(done) != "undefined"; });
    EXPECT_EQ(p.eval(done), "-,true,-,-,-,module,-");
}

// What comes into their page could be read there, whoever puts it there.
TEST(PageRights, TakeInOnlyWhatTheyMayRead) {
    tests::server other([&](const std::string& r) {
        const std::string open = r.find(" /open") != r.npos ? "Access-Control-Allow-Origin: *\r\n" : "";
        return tests::answer("<p>wages", open + "Content-Type: text/html\r\n");
    });
    tests::server page([&](const std::string& r) {
        const std::string there = other.address("/");
        if (r.find(" /away") != r.npos)
            return tests::answer("", "Location: " + there + "put\r\n", "307 Temporary Redirect");
        return tests::answer("<body><div><include src='" + there + "own'/></div><div><include src='" + there +
                                 "open'/></div><plaintext></plaintext><htmlarea></htmlarea><script>const at = '" +
                                 there + R"(', [hidden, open] = document.$$("div"),
            text = document.$("plaintext").plaintext, rich = document.$("htmlarea").htmlarea;
            globalThis.load = name => { text.load(at + name); rich.load(at + name) };
            globalThis.read = () => [hidden.innerText, open.innerText, text.content, rich.contentToSource()]
                .map(what => Number(String(what).includes("wages"))).join("");
            fetch("/away", {method: "PUT"}).then(r => { globalThis.status = r.status });
            </script>)",
                             "Content-Type: text/html\r\n");
    });
    tests::script_page p("<iframe src='" + page.address("/") + "'></iframe>");
    const char* status = "String(document.$('iframe').frame.document?.globalThis?.status)";
    tests::update_until(*p.view, [&] { return p.eval(status) == "307"; });
    p.eval("theirs = document.$('iframe').frame.document.globalThis; theirs.load('own')");
    p.settle(300);
    EXPECT_EQ(p.eval("theirs.read()"), "0100");
    p.eval("theirs.load('open')");
    tests::update_until(*p.view, [&] { return p.eval("theirs.read()") == "0111"; });
    for (const std::string& r : other.requests()) EXPECT_FALSE(r.starts_with("PUT")) << r;
}

}  // namespace
