// What pages of strangers may do in an application, whatever address they have.
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

namespace {

TEST(PageRights, AreThoseOfWhoeverHasBroughtThePage) {
    platform::options().script_features = platform::engine_options::files;
    qjs::runtime::variables.set(u"fromHost", tool::value(true));
    tests::script_page p("<iframe></iframe><iframe></iframe><iframe sandbox></iframe>");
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
            return may.map(Number).join("");
        };
    </script>)";
    p.view->root()->set_attribute(html::attr::id_of_name("page"), tool::utf8::to_wide_string(page.c_str()));
    p.eval(
        "globalThis.secret = 'secret'; Clipboard.writeText(secret); [...document.$$('iframe')].forEach((f, i) =>"
        "f.frame.loadHtml(document.getAttribute('page'), ['own.html', 'http://localhost/', 'mail:1'][i]))");
    p.settle();
    EXPECT_EQ(p.eval("document.$$('textarea').map(field => field.ownerDocument.globalThis.test()).join(' ')"),
              "111111111 000000000 000000000");
    qjs::runtime::variables.remove(u"fromHost");
    platform::options().script_features = 0;
}

// A help page keeps its scripts and pictures there.
TEST(PageRights, LetSandboxedPagesShowWhatLiesBesideThem) {
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle();
    p.eval("document.$('iframe').frame.loadHtml('<script>1</' + 'script>', 'own.html')");
    p.settle();
    const struct {
        const char *file, *gives;
    } rows[] = {{"file.js", "true"},
                {"../site/empty.js", "true"},
                {"modules/../../../pages.cpp", "TypeError: script file not found"},
                {"/etc/passwd", "TypeError: script file not found"}};
    for (const auto& row : rows) {
        const std::string load =
            "document.$('iframe').frame.document.globalThis.loadScript('" + std::string(row.file) + "')";
        p.expect({{load.c_str(), row.gives}});
    }
}

// Each object leads to the functions and classes of the page that has made it.
TEST(PageRights, ArentLentToStrangersThatGetAnObject) {
    tests::script_page p("<p id=own>own</p><iframe sandbox></iframe>");
    p.settle();
    p.eval(R"(var secret = 'secret'; document.$('iframe').frame.loadHtml(`<p id=p>theirs</p><script>
        const compile = x => x.constructor.constructor("return typeof secret")();
        const change = x => { x.constructor.prototype.stolen = 1 };
        const later = p => p.then(() => "return typeof secret").then(p.constructor.constructor).then(f => f());
        const compute = list => { list.push(3); return list.map(x => x * 2).join() };
    </` + `script>`))");
    p.settle();
    p.eval(
        "var own = document.$('#own'), page = document.$('iframe').frame.document;"
        "var theirs = (name, ...all) => page.globalThis.eval(name)(...all);"
        "var settle, promise = theirs('later', new Promise(done => settle = done)); promise.then(x => promise = x)");
    p.eval("settle()");
    p.settle();
    const char* refused = "TypeError: the object belongs to another page";
    p.expect({{"theirs('compile', own)", "undefined"},
              {"theirs('compile', {})", "undefined"},
              {"theirs('compile', () => 1)", "undefined"},
              {"promise", "undefined"},
              {"theirs('x => Object.defineProperty(globalThis, `trap`, {get: x.constructor.constructor.bind(null, "
               "`return typeof secret`)}) && 1', {}); page.globalThis.trap()",
               "undefined"},
              {"theirs('change', own)", refused},
              {"theirs('change', {})", refused},
              {"theirs('x => { x.onclick = 1 }', own)", refused},
              {"theirs('x => { x.innerHTML = 1 }', own)", refused},
              {"theirs('x => Element.prototype.append.call(x, document.$(`p`))', own)", refused},
              {"theirs('x => document.body.append(x)', own)", refused},
              {"theirs('x => x.document', Window.this)", refused},
              // What is harmless goes on.
              {"theirs('compute', [1, 2])", "2,4,6"},
              {"theirs('x => { x.answer = 42; return x }', {}).answer", "42"},
              {"page.body.append(own); theirs('x => x.innerHTML = `moved`', own)", "moved"}});
}

// A stranger frames a page, keeps a function of it, and drops the frame.
TEST(PageRights, EndWithThePageOfTheirFunctions) {
    tests::script_page p("<iframe id=a></iframe><iframe id=b sandbox></iframe>");
    p.settle();
    p.eval(
        R"(Clipboard.writeText('secret'); document.$$('#a, #b').forEach((f, i) => f.frame.loadHtml(`<iframe></iframe><script>
        const inner = document.$("iframe").frame;
        inner.loadHtml("<script>globalThis.read = what => eval(what)</" + "script>");
    </` + `script>`, ['http://localhost/', 'own.html'][i])))");
    p.settle();
    p.eval(
        "var pages = document.$$('#a, #b').map(f => f.frame.document);"
        "var [read, readInSandbox] = pages.map(page => page.globalThis.eval('inner.document.globalThis.read'));"
        "var held = pages[1].globalThis.eval('inner.document')");
    p.expect({{"read('document.body.tag')", "body"}});
    p.eval("pages.forEach(page => page.$('iframe').remove())");
    p.settle();
    p.expect({{"String(read('document'))", "null"},
              {"read('Clipboard.readText()')", "TypeError: operation disabled"},
              {"read('Window.all.length')", "0"},
              {"read('Window.share')", "TypeError: the page is closed"},
              {"read('new Window({html: `<p>`})')", "TypeError: the page is closed"},
              {"String(readInSandbox('document') == held)", "true"},
              {"readInSandbox('Clipboard.readText()')", "TypeError: operation disabled"}});
}

}  // namespace
