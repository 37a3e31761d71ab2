/*
 * Checks when and how the scripts and modules of a page run, what they print and what the host
 * gets from them. Most tests build a script_page from markup or a file, let later work happen with
 * settle(), and compare the text that eval() gives or the messages. take_messages() also empties
 * the list, so each call shows what has come since the one before. Rows of a table run in order on
 * one page, and later rows often use names or state that earlier ones left.
 */
#include "tests/script/script_page.h"

#include "dom/document.h"
#include "script/document_context.h"
#include "script/script_startup.h"
#include "tests/net/served_pages.h"

#include <gtest/gtest.h>

namespace {

using tests::script_page;

TEST(PageScripts, RunInTheirOrder) {
    script_page page("", "order.html");
    // These are there without settle(), so the page runs its scripts, modules among them, while it
    // loads. An error in one script, with its trace, doesn't keep the next from running.
    EXPECT_EQ(page.take_messages(),
              "inline\nfile\nmodule 42\n"
              "ReferenceError: 'consle' is not defined\n"
              "    at greet (misspelt.js:3)\n"
              "    at <eval> (misspelt.js:5)\n"
              "last, on line 14 false\n"
              "failed to load \"missing.js\" file, error=2\n");
    page.settle();
    EXPECT_EQ(page.take_messages(), "timer\n");
}

// An element's id serves as a global name unless a variable has it: note is the paragraph, but
// taken is the number 1. The window's load listener reports before the onload of the body.
TEST(PageScripts, KnowWindowsAsTheWebDoes) {
    script_page page(
        "<body onload='console.log(note.id, typeof gone)'><p id=note></p><p id=taken></p><script>var taken = 1;"
        "window.addEventListener('load', () => console.log('load', window.note === note, taken, 'none' in window))"
        "</script>");
    page.settle();
    EXPECT_EQ(page.take_messages(), "load true 1 false\nnote undefined\n");
    // The attribute is an empty text and a number has no hidden property, so join() leaves nothing
    // after either comma.
    page.expect({{"note.hidden = true; [note.hidden, note.getAttribute('hidden'), taken.hidden].join()", "true,,"}});
}

// evalModule and loadScriptModule hand back what a module exports, at once, even if it has to
// await something. An await that can't end gives what was exported before it.
TEST(PageScripts, ImportWhatTheyNeed) {
    script_page page;
    const struct {
        const char *text, *gives;
    } rows[] = {
        {"loadScriptModule('waits.js').late", "2"},
        {"loadScriptModule('waits.js') === loadScriptModule('waits.js')", "true"},
        {"evalModule('export const a = await import(\"kit\")').a.name", "module "},
        {"try { evalModule('export let = 1'); 'fine' } catch (e) { e.name }", "SyntaxError"},
        // Patterns export their names, and none of the functions in them.
        {"Object.keys(evalModule('export const {a, b: [c, {d = (() => { const {e} = {e: 5}; return e })()}], ...f} = '"
         " + '{a: 1, b: [3, {}]}')).join()",
         "a,c,d,f"},
        {"try { loadScript('missing.js'); 'fine' } catch (e) { e.message }", "script file not found"},
        {"try { evalModule('import \"@nothing\"'); 'fine' } catch (e) { e.message }",
         "Unknown built-in module '@nothing'"},
        // A module that can't be loaded takes along what refers to it.
        {"loadScriptModule('cycle_a.js')", ""},
        {"loadScriptModule('cycle_b.js')", ""},
        // Those that refer to each other may hand on what they import.
        {"loadScriptModule('circle_a.js').double()", "2"},
        // What never comes isn't waited for.
        {"evalModule('export const a = 1; await new Promise(() => 0)').a", "1"},
    };
    for (const auto& row : rows) EXPECT_EQ(page.eval(row.text), row.gives) << row.text;
    // The two cycle rows give just an empty text, so the reason for their failure has to be looked
    // for in the messages.
    EXPECT_NE(page.take_messages().find("ReferenceError: Unknown module"), std::string::npos);
}

// As those that deliver packages do, from a name to its latest version.
TEST(PageScripts, ImportFromWhereAServerLeads) {
    // The kit's start asks for ./part.js. Taken from where the server led, that is /kit-2/part.js
    // and gets 200; taken from the name first asked for, it would be /part.js and get 404.
    tests::server s([](const std::string& request) {
        if (request.starts_with("GET /kit.js ")) return tests::answer("", "Location: /kit-2/start.js\r\n", "302 Found");
        const bool is_start = request.starts_with("GET /kit-2/start.js");
        return tests::answer(is_start ? "export * from './part.js'" : "export const part = 7", {},
                             request.starts_with("GET /kit-2/") ? "200 OK" : "404 None");
    });
    script_page page("<script type=module>import { part } from '" + s.address("/kit.js") +
                     "'; console.log(part)</script>");
    std::string said;
    // An answer from a server takes an unknown time, so the page is updated until something is
    // printed. Each look empties the messages, hence the adding up in said.
    tests::update_until(*page.view, [&] { return !(said += page.take_messages()).empty(); });
    EXPECT_EQ(said, "7\n");
}

TEST(PageScripts, GetModulesThatAskServersFirst) {
    tests::server s([](const std::string&) { return tests::answer("7"); });
    script_page page;
    // asked is assigned without a declaration, which makes it a global that the next eval can use.
    page.eval(("asked = 'export const a = await (await fetch(`" + s.address() + "`)).text()'").c_str());
    // The export is read right after the call, so evalModule must not return before the server has
    // answered.
    EXPECT_EQ(page.eval("evalModule(asked).a"), "7");
}

// As they come from the registry: lodash-es has 639 modules.
TEST(PageScripts, UsePackagesOfTheWeb) {
    // The address places the page in the folder of the packages, from where the bare names are
    // found. Two repeats give the two em elements, and three items in chunks of two give the 2.
    script_page page(
        "<script type=module>import _ from 'lodash-es'; import { marked } from 'marked';"
        "console.log(marked(_.repeat('*a* ', 2)) + _.chunk([1, 2, 3], 2).length)</script>",
        "file://" WEB_MODULES "/page.html");
    EXPECT_EQ(page.take_messages(), "<p><em>a</em> <em>a</em> </p>\n2\n");
}

// The numbers that come back are ids, counted up across timers and posts: 1, then 2 for post, 3
// for the timer that is cleared at once, 4 for the interval. The call that throws uses none up.
TEST(PageScripts, UseTimersAndFrames) {
    script_page page;
    const struct {
        const char *text, *gives;
    } rows[] = {
        {"var log = []; setTimeout((...given) => log.push(given.join('')), 1, 'fir', 'st')", "1"},
        {"try { setTimeout(42) } catch (e) { String(e) }", "TypeError: setTimeout: not a function"},
        {"post(() => log.push('posted'))", "2"},
        {"clearTimeout(setTimeout(() => log.push('never')))", "true"},
        {"clearTimeout('1')", "false"},
        {"let left = 3, id = setInterval(() => { log.push(left); if (!--left) clearInterval(id) }, 1); id", "4"},
        {"const frame = () => log.push('frame'); requestAnimationFrame(frame) === requestAnimationFrame(frame)",
         "true"},
        {"cancelAnimationFrame(requestAnimationFrame(() => log.push('never')))", "true"},
    };
    for (const auto& row : rows) EXPECT_EQ(page.eval(row.text), row.gives) << row.text;
    page.settle();
    // Six entries: one from the first timer, one posted, three from the interval counting down,
    // and one frame, since asking twice with the same function gives one call. What was cancelled
    // is missing.
    EXPECT_EQ(page.eval("[log.length, ...log.sort()].join()"), "6,1,2,3,first,frame,posted");
    EXPECT_EQ(page.take_messages(), "");
    EXPECT_EQ(page.view->next_due_ms(), -1);  // it sleeps
}

TEST(PageScripts, ReportPromisesThatNobodyCatches) {
    // The first rejection is caught inside the async function and stays silent, though it too was
    // rejected before anyone awaited it.
    script_page page(
        "<script>const fail = async () => { throw 'caught' };"
        "(async () => { try { await fail() } catch {} })();"
        "Promise.reject('seen')</script>");
    page.settle();
    EXPECT_EQ(page.take_messages(), "Unhandled promise rejection: seen\n");
}

// Both scripts name the same address, and a module is known by its address: the second finds it
// already run.
TEST(PageScripts, RunModulesOnce) {
    script_page page(
        "<script type=module>import 'data:text/javascript,console.log(1)'</script>"
        "<script type=module src='data:text/javascript,console.log(1)'></script>");
    page.settle();
    EXPECT_EQ(page.take_messages(), "1\n");
}

// A module error that import() hands to a catch isn't reported a second time. In the other script
// the two line breaks push the code to the third line of the page, which is the line the trace
// must give.
TEST(PageScripts, SayOnceWhatModulesThrowAndWhere) {
    script_page page(
        "<script>import('data:text/javascript,throw 5').catch(e => console.log('caught', e))</script>"
        "<script type=module>\n\nconst fail = () => { none() }; fail()</script>");
    page.settle();
    EXPECT_EQ(page.take_messages(),
              "ReferenceError: 'none' is not defined\n    at fail (page.html:3)\n    at <anonymous> (page.html:3)\n"
              "caught 5\n");
}

TEST(PageScripts, AnswerTheHost) {
    script_page page(
        "<script>const app = {sum: (a, b) => a + b, fail() { throw Error('bad') }}; let number = 5</script>");
    html::document& root = *page.view->root();
    tool::value answer;
    const tool::value arguments[] = {1, 2};
    // The name is evaluated as an expression in the page. That is why it finds app, a const and so
    // no property of the global object, and why an indexed list works too.
    EXPECT_TRUE(qjs::call_function(root, "app.sum", arguments, &answer));
    EXPECT_EQ(answer, tool::value(3));
    EXPECT_TRUE(qjs::call_function(root, "[Math.max][0]", arguments, &answer));
    EXPECT_EQ(answer, tool::value(2));
    EXPECT_FALSE(qjs::call_function(root, "app.fail", {}, &answer));
    EXPECT_NE(page.take_messages().find("Error: bad"), std::string::npos);
    // A missing member, an unknown name, a number and a broken expression all end in false. The
    // last check of the test shows that they leave no message, unlike a function that throws.
    for (const char* name : {"app.none", "none.sum", "number", "5 +"})
        EXPECT_FALSE(qjs::call_function(root, name, {})) << name;
    page.eval("document.body.double = function(n) { return [this === document.body, n * 2] + '' }");
    // The method was put on the element by a script, and the host finds it there with this set to
    // the element. It takes the first argument, 1, and doubles it.
    EXPECT_TRUE(qjs::call_method(root.get_body(), "double", arguments, &answer));
    EXPECT_EQ(answer.to_string(), u"true,2");
    EXPECT_FALSE(qjs::call_method(root.get_body(), "triple", arguments));
    // A failed call mustn't leave its error behind for the next script to trip over.
    EXPECT_EQ(page.eval("1"), "1");
    EXPECT_EQ(page.take_messages(), "");
}

TEST(PageScripts, AreToldWhatIsMissing) {
    script_page page;
    // The message takes the name from the call itself: the last property or the variable, however
    // nested the arguments are. A callee without a name gets the short form.
    page.expect({
        {"var a = {}; a.missing(1, a ? f => f() : 3)", "TypeError: missing is not a function"},
        {"(x => { let own; own(x && 1, `${x}`) })(5)", "TypeError: own is not a function"},
        {"(x => [1].map(() => x()))(5)", "TypeError: x is not a function"},
        {"new a.Part(2)", "TypeError: Part is not a function"},
        {"(a, 5)()", "TypeError: not a function"},
        {"a.roundRect()", "TypeError: roundRect is not a function: a Path2D has it, for fill(path) and stroke(path)"},
        {"(() => { 'use strict'; document.children = 5 })()", "TypeError: no setter for property 'children'"},
    });
}

// Unknown forms such as %-5d and %q are printed as they stand and use up no argument. In the
// second row the star takes 4 as the width for 7, %ld gets 2 to the 40th, the last %d finds
// nothing left and prints 0, and the lone percent sign at the end is dropped.
TEST(PageScripts, PrintFormattedTexts) {
    script_page page;
    const struct {
        const char *text, *gives;
    } rows[] = {
        {"printf('%5.2f|%S', 3.14159, '<a&b>')", " 3.14|&lt;a&amp;b&gt;"},
        {"printf('%d%%|%*d|%-5d|%ld|%d|abc%', 5, 4, 7, 2 ** 40)", "5%|   7|%-5d|1099511627776|0|abc"},
        {"printf('%v|%10v|%q|%b|%.2E', {a: 1}, 1, 5, 1234)", "{\"a\":1}|1|%q|101|1.23E+03"},
        {"printf('%*d', 1e9, 1).length", "4096"},
        {"try { printf('%f', Symbol()) } catch (e) { e.message }", "number expected"},
        {"scanf('%d,%s', '12,ab cd').join('|')", "12|ab"},
        {"console.log('%d items', 5, 'more'); console.log(1, 'a', {}); console.warn('%d|%f|%V', 'x', Infinity, [1])",
         ""},
    };
    for (const auto& row : rows) EXPECT_EQ(page.eval(row.text), row.gives) << row.text;
    // A format that has used its arguments gets the rest appended after a space. What isn't a
    // finite number prints as NaN in angle brackets.
    EXPECT_EQ(page.take_messages(), "5 items more\n1 a [object Object]\n<NaN>|<NaN>|[\n  1\n]\n");
}

TEST(PageScripts, PackValuesAsBytes) {
    script_page page;
    // The packer keeps what is incomplete between calls, so the rows count on each other: got
    // grows to 2 byte by byte, to 3 when an empty call hands out the good record that stood behind
    // the damaged one, and to 4 after a refused length. The list contains itself, and the copy
    // must do so as well.
    const struct {
        const char *text, *gives;
    } rows[] = {
        {"const bytes = (...b) => new Uint8Array(b).buffer, b = new BJSON, got = [], take = v => got.push(v);"
         "const list = [1, {x: 'two'}]; list.push(list); const record = b.pack(list), two = b.pack(2); 1",
         "1"},
        // Byte by byte, two records give two calls.
        {"for (const r of [record, two]) for (const x of new Uint8Array(r)) b.unpack(bytes(x), take); got.length", "2"},
        {"got[0][2] === got[0] && got[0][1].x + got[1]", "two2"},
        // A damaged record costs itself only.
        {"try { b.unpack(bytes(0, 0, 0, 0, ...new Uint8Array(two)), take); 'fine' } catch (e) { got.length }", "2"},
        {"b.unpack(bytes(), take); got.length", "3"},
        {"try { b.unpack(bytes(255, 0, 0, 0, 1), take) } catch (e) { e.name }", "RangeError"},
        {"b.unpack(two, take); got.length", "4"},
        // Nothing that stands in one does harm.
        {"for (let at = 4; at < record.byteLength; at++) for (let byte = 0; byte < 256; byte++) {"
         "  const r = new Uint8Array(record.slice()); r[at] = byte;"
         "  try { new BJSON().unpack(r.buffer, v => JSON.stringify(v)) } catch {} } 'unharmed'",
         "unharmed"},
        {"try { b.pack(() => 0) } catch (e) { e.name }", "TypeError"},
        {"try { b.unpack(5, take) } catch (e) { e.message }", "ArrayBuffer is expected"},
    };
    for (const auto& row : rows) EXPECT_EQ(page.eval(row.text), row.gives) << row.text;
}

// Each page gets them first, and the page's own "ready" comes when all have run.
TEST(PageScripts, BeginAndEndWithThoseOfTheHost) {
    // The script is kept for pages made from now on, not for this test alone, so it has to be
    // taken back before the test ends.
    qjs::set_init_script("globalThis.greeting = 'hello'; document.ready = () => console.log('ready')");
    script_page page(
        "<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe><script>console.log(greeting)</script>");
    page.settle(50);
    // The sandboxed frame has a global object but not the host's greeting, and it adds no second
    // ready to the messages.
    page.expect({{"typeof document.$('iframe').frame.document.globalThis.greeting", "undefined"}});
    qjs::set_init_script({});
    EXPECT_EQ(page.take_messages(), "hello\nready\n");
}

TEST(PageScripts, AskResolversForModules) {
    // The script in the markup is needed: it makes the page's context, which the next line takes
    // by reference without asking whether there is one.
    script_page page("<script>var asked = []</script>");
    qjs::context& c = *qjs::context::existing(*page.view->root());
    // For a name other than sum the function returns undefined, and the module is then looked for
    // in the usual way, as kit shows below.
    c.module_url_resolver() =
        c.eval("(name, page, base) => { asked.push(name); if (name == 'sum') return './modules/kit/lib/add.js' }", "");
    EXPECT_EQ(page.eval("evalModule('export { add as a } from \"sum\"').a(1, 2) + asked.join()"), "3sum");
    EXPECT_EQ(page.eval("evalModule('export { name as a } from \"kit\"').a"), "module ");
}

TEST(PageScripts, LeaveNothingBehind) {
    {
        // The inner block ends this page before the loop starts, and a page without scripts must
        // not have made a runtime.
        script_page page("<body>Without scripts");
        EXPECT_FALSE(qjs::runtime::existing());
    }

    // Each page leaves something that could keep it alive: a timer far in the future, a global
    // that refers to the global object itself, and a rejected promise that holds it. The runtime
    // must go with the last of them.
    for (int i = 0; i < 20; ++i) {
        script_page page("<script>setTimeout(() => 0, 1e6); var self = this; Promise.reject(self)</script>");
        EXPECT_TRUE(qjs::runtime::existing());
    }
    EXPECT_FALSE(qjs::runtime::existing());
}

}  // namespace
