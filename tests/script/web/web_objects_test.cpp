// What scripts of the web and of servers expect to find.
#include "platform/exchange/system_clipboard.h"
#include "tests/script/script_page.h"

namespace {

// Evaluates expressions in a page and compares their results as text, for addresses, paths, style
// queries, the console and the clipboard. Each test has a page of its own, but the rows within it
// share their globals, such as v and held, so a later row may need an earlier one.
TEST(ScriptWeb, HasAddressesAndPaths) {
    tests::script_page p;
    // Of two parameters with one name the later wins, and one without a value is empty. An empty
    // hash takes its sign away too. The encoded name holds its slashes as %2F within one segment;
    // decoded, they would lead out of /notes/, so toPath() throws instead.
    p.expect({
        {"const u = new URL('b.txt', 'http://h:8080/a/'); [u.href, u.host, u.dir, u.port, u.origin].join(' ')",
         "http://h:8080/a/b.txt h:8080 /a/ 8080 http://h:8080"},
        {"v = new URL('https://me:x@h/a/b.css?a=1&b&a=3#end'); "
         "[v.username, v.pathname, v.search, v.hash, v.extension, v.guessMimeType(), "
         "JSON.stringify(v.searchParams)].join(' ')",
         "me /a/b.css ?a=1&b&a=3 #end css text/css {\"a\":\"3\",\"b\":\"\"}"},
        {"v.pathname = 'x'; v.search = '?q'; v.hash = ''; String(v)", "https://me:x@h/x?q"},
        {"[location.filename, document.location.protocol].join()", "page.html,file:"},
        {"URL.toPath(URL.fromPath('/a b/ü'))", "/a b/ü"},
        {"URL.toPath('file:///notes/' + encodeURIComponent('../../.profile'))", "TypeError: no file has such a name"},
        {"[navigator.platform, navigator.userAgent.startsWith('Fenlow.JS/')].join()", "Linux,true"},
    });
    // Imports wait for nothing, but their results come as promises.
    p.eval("import('@path').then(m => globalThis.path = m); import('@url').then(m => globalThis.url = m)");
    // Runs the callbacks that store the two modules as globals, which the next table reads.
    p.settle();
    // A backslash separates too, a slash at the end is ignored, and a dot counts as an extension
    // only in the last part and not at its start. In join() a later '/c' does not begin again from
    // the root.
    p.expect({
        {"[path.basename('a\\\\b.txt', '.txt'), path.dirname('/a/b/'), path.extname('/a.b/c'), "
         "path.extname('.x')].join()",
         "b,/a,,"},
        {"path.join('a', '..', 'b', '/c')", "b/c"},
        {"JSON.stringify(path.parse('a/b.txt'))", R"({"root":"","dir":"a","base":"b.txt","ext":".txt","name":"b"})"},
        {"[path.format(path.parse('a/b.txt')), path.format(path.parse('/b')), path.default.sep].join()",
         "a/b.txt,/b,/"},
        {"path.relative('/a/b/c', '/a/d')", "../d"},
        {"[url.parse('http://h/x').pathname, url.URL === URL, url.fileURLToPath('file:///a')].join()", "/x,true,/a"},
    });
}

TEST(ScriptWeb, KnowsItsStyleSheets) {
    tests::script_page p;
    // The third row is true because an unknown property makes the inner query false, and not turns
    // that round.
    p.expect({
        {"CSS.supports('display', 'flex')", "true"},
        {"CSS.supports('display', 'nonsense')", "false"},
        {"CSS.supports('(color: red) and (not (colour: red))')", "true"},
        {"String(CSS.set`p { color: ${'red'} }`)", "[object StyleSet]"},
    });
}

TEST(ScriptWeb, SaysThingsOnTheConsole) {
    tests::script_page p;
    // Only %d and %s take an argument here. Other percent signs stay as written, and a value left
    // over is added after a space. print() joins with commas, and of what out() is given only the
    // formatted list appears.
    p.eval(
        "console.log('%d items', 5); console.log('100%'); console.log('a%20b.txt 5%', 5); console.print(1, 'a'); "
        "console.out(2, 1, ['%s!', 'b'])");
    EXPECT_EQ(p.take_messages(), "5 items\n100%\na%20b.txt 5% 5\n1,a\nb!\n");
    // A false condition without a message is as silent as a true one.
    p.expect({{"console.assert(false, {a: 1, b: 2})", "Assertion failed: {a: 1, b: 2 }"},
              {"console.assert(false)", ""},
              {"console.assert(true, 'x')", ""}});
}

TEST(ScriptWeb, CopiesAndPastes) {
    tests::script_page p;
    // The html is searched rather than compared, because it comes back wrapped in further markup.
    // It may be given as text or as an element, but a plain object is refused.
    p.expect({
        {"Clipboard.write({text: 'a', html: '<b>a</b>', json: {n: [1, 2]}, link: 'http://h/', file: [], none: 1})",
         "true"},
        {"held = Clipboard.read(); [held.text, held.html.includes('<b>a</b>'), JSON.stringify(held.json)].join()",
         R"(a,true,{"n":[1,2]})"},
        {"[Clipboard.has('text'), Clipboard.has('Text'), Clipboard.has('file')].join()", "true,false,false"},
        {"Clipboard.writeText('b'); Clipboard.readText()", "b"},
        {"Clipboard.write({html: {}})", "TypeError: Element expected"},
    });
}

}  // namespace
