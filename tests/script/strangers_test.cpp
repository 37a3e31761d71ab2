// What pages of strangers can't do to the program around them, by searches, keys and endless work.
#include "foundation/scope.h"
#include "script/endless_scripts.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"

namespace {

// Neither their sheets nor their scripts ask the page around them, and it never takes their elements for its own.
TEST(Strangers, AreNotPartOfSearches) {
    tests::script_page p(R"(<body data-token=abc><p id=own>x</p><iframe sandbox srcdoc="<input id=t><input id=u name=u>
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

// The program goes on, and catches what its own scripts meet there.
TEST(Strangers, DontHoldTheProgramUp) {
    const tool::auto_state soon(qjs::longest_work_ms, 200);
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle(10);
    p.eval(R"(document.$("iframe").frame.loadHtml(`<script>
        function hang() { try { for (;;); } catch { for (;;); } finally { for (;;); } }
        async function later() { await 0; hang() }
        const inPromise = () => { for (;;) new Promise(hang) };
        const endless = {length: 2 ** 53 - 1};
    <` + `/script>`); theirs = document.$("iframe").frame.document.globalThis)");
    p.settle(10);
    const char* ended = "InternalError: ended, as it took too much";
    p.expect({{"theirs.hang()", ended},
              {"theirs.eval('inPromise()')", ended},
              {"theirs.eval('Array.prototype.indexOf.call(endless, 5)')", ended},
              {"theirs.eval('Array.prototype.fill.call(endless, 5)')", ended},
              {"theirs.eval('/^(a|aa|a*)*$/.test(`a`.repeat(60) + `b`)')",
               "InternalError: out of memory in regexp execution"},
              {"theirs.eval('7n ** 100000000n')", "InternalError: out of memory"},
              {"(7n ** 1000000n).toString().length", "845099"},
              {"var own = 0; for (const end = Date.now() + 100; Date.now() < end;) ++own; own > 1000", "true"}});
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

// Who types elsewhere is heard by none of their elements, whatever keys these name.
TEST(Strangers, TakeNoKeysFromThePageAround) {
    using namespace html;
    tests::script_page p(R"(<input id=own><iframe sandbox srcdoc="<b accesskey='!ShiftLeft !F2 ^KeyE'>x</b><a
        role=default-button href='https://example.org/'>x</a><script>1</script>"></iframe>)");
    p.settle(10);
    p.eval(
        "var heard = ''; document.$('iframe').on('navigate click', e => { heard += e.type }); "
        "document.$('#own').focus()");
    for (const char* key : {"ShiftLeft", "F2", "Enter"}) p.view->on_key(event_key::down, key_code_of_name(key), 0);
    p.view->on_key(event_key::down, key_code_of_name("KeyE"), key_modifier::ctrl);
    p.expect({{"document.$('#own').state.focus + heard", "true"}});
}

}  // namespace
