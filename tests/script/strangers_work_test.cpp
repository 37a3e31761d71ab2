// Strangers' pages take no more time and memory than the program can spare.
#include "view/strangers_work.h"
#include "controls/frames/document_replacement.h"
#include "foundation/scope.h"
#include "script/script_runtime.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <thread>

namespace {

// The program goes on, and catches what its own scripts meet there.
TEST(Strangers, DontHoldTheProgramUp) {
    // The limit is set before the page exists, so the frame's loading falls under it too.
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    // hang loops again in its catch and finally, so an end that a script could catch would not
    // stop it. inPromise goes on after a throw, as a promise turns what its executor throws into a
    // rejection. twice is 31 objects that a walk meets as a tree with 2 ** 30 leaves. theirs stays
    // a global of the program for the calls below.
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
    // The rows run in order and share globals, hence var for many and apart: a const would stay
    // inside its eval. Much of the long work sits in built-in functions, so an end must reach
    // inside those. The sort of many is cut, and a later row samples it up to index 7999 * 256 =
    // 2047744 of 2097152 and finds it out of order. In the last row the program works for half a
    // second with short calls into the frame, and that must not use up the frame's time.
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
         {"theirs.eval('Function(`;v9`.repeat(1e7))')", ended},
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
    // Each callback asks for two more of its kind, through timers, frames and posted events, so n
    // rounds would leave 2 ** n waiting.
    p.eval(R"(theirs.eval(`const d = document.body, twice = () => { setTimeout(twice, 0); setTimeout(twice, 0) };
        const again = () => { requestAnimationFrame(() => again()); requestAnimationFrame(() => again()) };
        d.on("x", () => { d.postEvent(new Event("x")); d.postEvent(new Event("x")) });
        d.postEvent(new Event("x")); twice(); again()`))");
    for (int i = 0; i < 4; ++i) p.view->update();
    // Now the hang comes from a promise job and from a timer, where no call of the program stands
    // around it to catch the error.
    p.eval("theirs.later(); theirs.setInterval(theirs.hang, 1); 1");
    for (int i = 0; i < 10; ++i) p.view->update();
    // The messages were emptied above, so the error found here stems from the steps since then.
    EXPECT_NE(p.take_messages().find(ended), std::string::npos);
}

// Each bit of work takes the thread far longer, as beside many others.
class busy_machine {
public:
    // The handler goes in before the timer starts, since SIGVTALRM by default ends the process.
    // The timer counts computing and not the sleep in the handler: 4 ms of work are followed by 80
    // ms of standing still, so work takes about 21 times as long.
    busy_machine() {
        struct sigaction others_turn{};
        others_turn.sa_handler = [](int) { usleep(80'000); };
        // System calls that the signal interrupts are resumed where the system can do so, instead
        // of failing with EINTR.
        others_turn.sa_flags = SA_RESTART;
        sigaction(SIGVTALRM, &others_turn, &before_);
        set_timer(4000);
    }
    // The timer stops before the old action returns, as a late signal could otherwise meet the
    // default one.
    ~busy_machine() {
        set_timer(0);
        sigaction(SIGVTALRM, &before_, nullptr);
    }

private:
    static void set_timer(int microseconds) {
        // The first pair is the repeat and the second the time to the first signal; zero in both
        // stops the timer.
        const itimerval each{{0, microseconds}, {0, microseconds}};
        setitimer(ITIMER_VIRTUAL, &each, nullptr);
    }
    struct sigaction before_{};
};

// The loop would end by itself after ten seconds and give the text never, so a missing limit shows
// as a wrong result and not as a test that hangs. With 4 ms of work in every 84 ms, those ten
// seconds hold about 480 ms of computing.
TEST(Strangers, DontHoldABusyProgramUpEither) {
    const tool::auto_state soon(html::longest_work_of_strangers, 100);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval("theirs = document.$('iframe').frame.document.globalThis");
    // Made once the page has loaded, so that loading is not slowed, and destroyed before the page.
    const busy_machine beside;
    p.expect({{"theirs.eval('for (const end = Date.now() + 10000; Date.now() < end;); `never`')",
               "InternalError: ended, as it took too much"}});
}

// Here the time passes in waiting, not in computing: evalModule returns when its module is done,
// and each module awaits a timer of one second.
TEST(Strangers, DontHaveTheProgramWait) {
    const tool::auto_state soon(html::longest_work_of_strangers, 100), at_once(html::least_wait_for_strangers, 50);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.expect(
        {{"document.$('iframe').frame.document.globalThis.eval('for (;;) evalModule(`await new Promise(done => "
          "setTimeout(done, 1000))`)')",
          "InternalError: ended, as it took too much"}});
}

// What a function of the program has begun, no timer of the program finds by half.
TEST(Strangers, WaitAloneWhereTheProgramHasCalledThem) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // The program's timer is due at once, theirs after 20 ms. While evalModule waits, their timer
    // runs and gives 7, but the program's must not, since the code that called them has not
    // returned: ticks is still 0.
    p.expect(
        {{"let ticks = 0; setTimeout(() => { ++ticks }); "
          "document.$('iframe').frame.document.globalThis.eval('evalModule("
          "`export const a = await new Promise(done => setTimeout(() => done(7), 20))`).a') + ',' + ticks",
          "7,0"}});
}

// A script of theirs that asks for a size has the program's page laid out, too. That takes what time it needs.
TEST(Strangers, LeaveTheProgramsPageWhole) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    tests::script_page p("<div id=list></div><iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // The new paragraphs have no layout yet when the frame asks for its width, so the question
    // sets off the program's layout in the middle of their script.
    p.eval(R"(document.$("#list").innerHTML = "<p>x</p>".repeat(8000);
        document.$("iframe").frame.document.globalThis.eval("document.body.offsetWidth"))");
    // The last paragraph is asked, as a layout cut short would be missing at the end of the list.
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
    // save turns an error into its message, so one expression gives true for a PDF with bytes in
    // it, or else the reason.
    p.eval(
        "var pager = document.$('frame').pager, save = text => {"
        "pager.loadHtml(text); try { return pager.savePDF({}).byteLength > 0 } catch (e) { return e.message } }");
    const std::string picture = "save(`<img src='http://localhost:" + std::to_string(silent.port) + "/'>x`)";
    p.expect({{picture.c_str(), "true"}});
    // The request that was given up is reported with 408, which is HTTP's status for a timeout.
    EXPECT_NE(p.take_messages().find("error=408"), std::string::npos);
    const tool::auto_state none(html::longest_work_of_strangers, 1), least(html::least_work_of_strangers, 1);
    // A fixed element is repeated on each printed page, so 500 of them on some 500 pages would
    // make about 250000 boxes. The pattern accepts either wording of the error.
    p.expect(
        {{"/too (long|many)/.test(save('<style>i { position: fixed }</style>' + '<i>x</i>'.repeat(500) + "
          "'<p style=\"page-break-after: always\">x'.repeat(500)))",
          "true"}});
}

// The letter adds a paragraph at each contentchange, which is itself a change, so it would grow
// without end. The test waits until it has come to rest.
TEST(Strangers, StayAsTheyAreOnceTheyWereCutTooOften) {
    const tool::auto_state soon(html::longest_work_of_strangers, 300);
    tests::script_page p("<frame type=pager sandbox=allow-scripts page-size=a4 style='height: 300px'></frame>");
    p.settle(20);
    p.eval(
        "var pager = document.$('frame').pager; pager.loadHtml(`<p>x<script>const add = () => { "
        "document.body.append('<p>m</p>') }; document.on('contentchange', add); setTimeout(add, 5)</script>`)");
    std::string before;
    int unchanged = 0;
    // exchange stores the new count and hands back the old one to compare. Six equal pairs in a
    // row are needed, and a change starts again from 0: counts of 2, 3, 3, 3 give 0, 0, 1, 2. A
    // count of 1 is the letter before its timer ran and is not taken for rest. The comparison is
    // one of text, where "10" is still greater than "1".
    tests::update_until(*p.view, [&] {
        const std::string now = p.eval("pager.document.$$('p').length");
        unchanged = std::exchange(before, now) == now && now > "1" ? unchanged + 1 : 0;
        return unchanged > 5;
    });
}

TEST(Strangers, DontHoldTheProgramUpWhileItSavesThem) {
    // Shared with the server's thread, hence atomic, and declared before the server so that they
    // outlive it.
    std::atomic<bool> is_saved = false, has_answered = false;
    tests::server slow([&](const std::string&) {
        // The answer is held back until the save is done, or for 500 * 10 ms = 5 seconds. is_saved
        // is read again after the loop, so has_answered becomes true if the server gave up while
        // the save was still waiting.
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
    // Lets the server go at once instead of after its five seconds.
    is_saved = true;
    EXPECT_FALSE(has_answered);
}

// Their time is theirs also where the program calls them while its own page moves.
TEST(Strangers, DontHoldUpWhatMovesInTheProgram) {
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // var makes apart a global of theirs before the markup is parsed, so its children can be
    // counted after the cut.
    p.eval(R"(theirs = document.$("iframe").frame.document.globalThis; requestAnimationFrame(() => {
        theirs.eval(`var apart = document.createElement('div'); apart.innerHTML = '<b></b>'.repeat(1e6)`) }))");
    p.settle(50);
    p.expect({{"theirs.apart.childNodes.length < 1e6", "true"}});
}

// Each of their steps is short, and leaves more to lay out. What comes into the frame next begins anew.
TEST(Strangers, DontHoldTheProgramUpByTheirBoxes) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    // One frame has a fixed size, the other takes its size from the page around it.
    for (const char* size : {"width=300 height=100", "style='width: 100%; height: 50%'"}) {
        tests::script_page p("<iframe sandbox=allow-scripts " + std::string(size) + "></iframe>");
        p.settle(10);
        // Each tick puts a copy of the div into itself, so the number of b elements doubles: 1, 2,
        // 4, 8. count reads frame.document anew and so works for the next letter as well.
        p.eval(R"(var frame = document.$("iframe").frame, count = () => frame.document.$$("b").length;
            frame.loadHtml(`<div><b>q</b></div><script>
                const d = document.$("div"); setInterval(() => d.append(d.cloneNode(true)), 1)<` + `/script>`))");
        std::string said;
        for (int i = 0; i < 30 && said.find("takes too long") == said.npos; ++i) p.settle(5), said += p.take_messages();
        EXPECT_NE(said.find("takes too long"), said.npos) << size;
        // After the message the letter must stand still, although its interval was never cleared.
        const std::string before = p.eval("count()");
        p.settle(50);
        EXPECT_EQ(p.eval("count()"), before) << size;
        // This letter has one b and its script adds another, so 2 shows that scripts run again in
        // the same frame.
        p.eval(R"(frame.loadHtml("<b></b><script>document.body.append(document.$('b').cloneNode())<" + "/script>"))");
        p.settle(10);
        EXPECT_EQ(p.eval("count()"), "2") << size;
        EXPECT_EQ(p.take_messages(), "") << size;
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
        // The divs are never closed, so each stands inside the one before. Asked twice at each of
        // 50 levels, the innermost would be measured 2 ** 50 times, about 10 ** 15.
        p.eval(("document.$('iframe').frame.loadHtml('<div style=\"" + look + "\">a'.repeat(50))").c_str());
        p.settle(10);
        p.expect({{"document.$('iframe').frame.document.$$('div').length", "50"}});
    }
}

// Each line of an editor is an element.
TEST(Strangers, FillNoEditorsEndlessly) {
    const tool::auto_state soon(html::longest_work_of_strangers, 200);
    // plaintext comes last because the HTML parser takes whatever follows it as its text.
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script><plaintext>'></iframe>");
    p.settle(10);
    // The backslashes pass two readers before the template: C++ makes four into two, the outer
    // script string makes two into one, and the template then reads a line break. The count below
    // 2e6 shows that filling stopped partway.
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
    // nth-child(n) matches each paragraph, so 5000 rules on 5000 paragraphs make 25 million
    // matches.
    p.eval(
        "document.$('iframe').frame.loadHtml(`<style>${'p:nth-child(n) { color: red }'.repeat(5000)}</style>` + "
        "'<p>x</p>'.repeat(5000))");
    p.settle(10);
    // The first paragraph was styled before the cut and the last was not, so what is done by then
    // stays in use.
    p.expect(
        {{"var all = document.$('iframe').frame.document.$$('p');"
          "[0, 4999].map(i => getComputedStyle(all[i]).color == 'red').join()",
          "true,false"}});
}

TEST(Strangers, MoveNothingThatTakesTooLong) {
    const tool::auto_state at_once(html::longest_work_of_strangers, 1);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    // Padding changes the size of a box, so each step of the animation calls for a new layout of
    // 5000 blocks.
    p.eval(
        R"(var frame = document.$("iframe").frame, padding = () => getComputedStyle(frame.document.$("b")).paddingLeft;
        frame.loadHtml(`<style>@keyframes a { from { padding-left: 10px } to { padding-left: 50px } }
            b { display: block; animation: a 1s infinite }</style>` + "<b>x</b>".repeat(5000)))");
    std::string said;
    for (int i = 0; i < 30 && said.empty(); ++i) p.settle(5), said += p.take_messages();
    EXPECT_NE(said.find("takes too long"), said.npos);
    p.settle(50);
    // The keyframes stay between 10px and 50px, so 0px means that the animation no longer applies.
    EXPECT_EQ(p.eval("padding()"), "0px");
}

// Each letter has a runtime to itself, and the next one gets it with nothing left in it.
TEST(Strangers, HaveMemoryOfTheirOwn) {
    // 30 << 20 is 31457280 bytes. The program's own array of 5e7 bytes below is larger, which
    // shows that the limit does not bind the program.
    const tool::auto_state little(html::most_memory_of_strangers, size_t(30) << 20);
    tests::script_page p("<iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    p.eval(R"(const frame = document.$("iframe").frame, there = text => frame.document.globalThis.eval(text);
        const show = text => { frame.loadHtml(`<script>` + text + "</" + "script>") })");
    const char* ended = "InternalError: ended, as it took too much";
    for (int i = 0; i < 4; ++i) {
        // add hangs each new object on the one before, so none can be collected, while the length
        // of kept stays 0.
        p.eval(
            "show('const kept = [], later = new Promise(() => {}), add = () => { for (;;) kept.last = {before: "
            "kept.last} }')");
        p.settle(10);
        // A function of the program now waits on a promise of the letter that never settles, and
        // this tie must not keep the old runtime alive.
        p.eval("there('later').then(there)");
        p.expect({{"there('kept.length')", "0"},
                  {"there('add()')", ended},
                  {"there('add()')", ended},
                  {"new Uint8Array(5e7).length", "50000000"}});
    }
    p.settle(10);
    // Four letters have come, so runtimes that were not given up would make more than three.
    EXPECT_EQ(qjs::runtime::all().size(), 3u);  // that of the program, and those of a letter and of the one before
}

// There may be many of them.
TEST(Strangers, HaveTheirMemoryTogether) {
    // The limit is put on top of what is already in use, which may not be zero when this test
    // starts.
    const tool::auto_state little(html::most_memory_of_strangers, html::strangers_work::memory() + (30 << 20));
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>"
        "<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // Each call keeps 2e4 * 1e3 = 20 million bytes. One fits into the 31457280 allowed and two do
    // not, so the second frame is ended though it asks for no more than the first.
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
    // 100 nodes of a million characters take at least 100 million bytes, far above the limit.
    p.expect(
        {{"document.$('iframe').frame.document.globalThis.eval('const kept = []; while (kept.length < 100) "
          "kept.push(document.createTextNode(`x`.repeat(1e6))); 1')",
          "InternalError: ended, as it took too much"}});
}

// However many connections they open, and whoever waits for the end of their messages.
TEST(Strangers, HaveNoMemoryForEndlessMessages) {
    // The header announces one binary message with a 64-bit length of 0x40000000, which is 1 GiB,
    // and 4 MiB of it follow. The size 10 is given because the header holds zero bytes, at which
    // the text would otherwise end.
    tests::server s([](const std::string& request) {
        return tests::accept_websocket(request) + std::string("\x82\x7F\0\0\0\0\x40\0\0\0", 10) +
               std::string(4 << 20, 'x');
    });
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    // Leaves 2 MiB of room, less than the 4 MiB that arrive.
    const tool::auto_state little(html::most_memory_of_strangers, html::strangers_work::memory() + (2 << 20));
    const std::string talk = "new WebSocket('ws://localhost:" + std::to_string(s.port) + "/')";
    // An error would put a text into own, which has no readyState, so the checks below would
    // notice it.
    p.eval(("theirs = document.$('iframe').frame.document.globalThis; own = " + talk +
            "; own.onerror = e => own = e.data;" + "theirs.eval(`heard = ''; talk = " + talk +
            "; talk.onerror = e => heard = e.data`)")
               .c_str());
    // heard is empty until their error comes, so this waits for the frame's failure and asks that
    // the program's connection is open by then.
    tests::update_until(*p.view, [&] { return p.eval("theirs.heard && own.readyState") == "1"; });
    p.expect({{"theirs.heard", "there is no room for a websocket message"}, {"own.readyState", "1"}});
}

// Whether they have come, or are on the way.
TEST(Strangers, HaveNoMemoryForEndlessAnswers) {
    const std::string long_answer(2 << 20, 'x');
    tests::server s(
        [&](const std::string&) { return tests::answer(long_answer, "Access-Control-Allow-Origin: *\r\n"); });
    for (const char* at_once : {"1", "20"}) {
        tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
        p.settle(10);
        // 9 MiB hold about four answers of 2 MiB each, while the 20 together need 40 MiB.
        const tool::auto_state little(html::most_memory_of_strangers, html::strangers_work::memory() + (9 << 20));
        // A failed fetch is kept too, with ok false, so the loop reaches 20 and ends even without
        // room.
        p.eval(("theirs = document.$('iframe').frame.document.globalThis; theirs.eval(`kept = []; (async () => {"
                " while (kept.length < 20) await Promise.all(Array.from({length: " +
                std::string(at_once) + "}, () => fetch('" + s.address("/") +
                "?' + kept.length).then(r => kept.push(r), () => kept.push({ok: false})))) })()`)")
                   .c_str());
        // It may have ended on the way.
        const int64_t end = tool::async::clock_ms() + 1000;
        while (p.eval("theirs.eval('kept.length')") != "20" && tool::async::clock_ms() < end)
            p.view->update(), p.view->dispatch().wait(10);
        EXPECT_NE(p.eval("theirs.eval('kept.filter(r => r.ok).length')"), "20") << at_once;
    }
}

// Films and connections take the program's threads and files.
TEST(Strangers, HaveOnlySoManyLines) {
    std::vector<std::unique_ptr<html::open_line>> theirs;
    // The loop stops at the first refusal, so the last entry is a line that did not begin. The
    // bound of 1000 keeps a missing limit from looping forever.
    do theirs.push_back(std::make_unique<html::open_line>());
    while (theirs.size() < 1000 && theirs.back()->begin(true));
    EXPECT_LT(theirs.size(), 100);
    // The program gets a line although strangers have used up theirs.
    html::open_line own;
    EXPECT_TRUE(own.begin(false));
    // With one line given back, the one refused before can begin.
    theirs[0]->end();
    EXPECT_TRUE(theirs.back()->begin(true));
}

// Nor do pages that frame others, which frame others again.
TEST(Strangers, HaveOnlySoManyFrames) {
    const tool::auto_state most(html::behavior::most_frames_of_strangers, 2);
    const std::string three = "<iframe srcdoc=x></iframe><iframe srcdoc=x></iframe><iframe srcdoc=x></iframe>";
    // The page has three frames of its own and f, four in all, which is above the limit of 2 and
    // still shown. Of the three inside f, two are.
    tests::script_page p(three + "<iframe id=f sandbox=allow-scripts srcdoc='" + three + "'></iframe>");
    p.settle(50);
    const char* shown = ".filter(f => f.frame.document).length";
    p.expect({{("[...document.$('#f').frame.document.$$('iframe')]" + std::string(shown)).c_str(), "2"},
              {("[...document.$$('iframe')]" + std::string(shown)).c_str(), "4"}});
}

}  // namespace
