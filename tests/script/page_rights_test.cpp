// What pages of strangers may do in an application, whatever address they have.
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

namespace {

// Loads one page text into three frames of the program under different addresses, then has each
// copy probe what it can reach. The answer is a row of eleven digits, one for each entry of may in
// its order: 1 if the probe gave something true, 0 if it gave something false or threw.
TEST(PageRights, AreThoseOfWhoeverHasBroughtThePage) {
    // The options and the host's variables belong to the process, not to this page, so both are
    // set before the page is made and put back at the end of the test.
    platform::options().script_features = platform::engine_options::files;
    qjs::runtime::variables.set(u"fromHost", tool::value(true));
    // The third frame is sandboxed by its attribute; the first two differ by nothing but the
    // address that loadHtml gets below.
    tests::script_page p("<iframe></iframe><iframe></iframe><iframe sandbox=allow-scripts></iframe>");
    p.settle();
    // The raw string is closed and reopened around SOURCE_FOLDER so that the macro can be spliced
    // in. Inside, has_files is filled by a promise, so test() may be called only after settle();
    // before that its first digit would be 0 for any page.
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
    // The page text is full of quotes and line breaks. Handing it over as an attribute of the root
    // spares quoting it again inside the script that follows.
    p.view->root()->set_attribute(html::attr::id_of_name("page"), tool::utf8::to_wide_string(page.c_str()));
    // The program puts its secret into a global of its own and into the clipboard, so that the
    // probe by constructor and the probe by paste have something to find. Without it they would
    // give 0 even to the page that may do everything.
    p.eval(
        "globalThis.secret = 'secret'; Clipboard.writeText(secret); [...document.$$('iframe')].forEach((f, i) =>"
        "f.frame.loadHtml(document.getAttribute('page'), ['own.html', 'http://localhost/', 'mail:1'][i]))");
    p.settle();
    // The filter keeps the frames that stand in the program's document itself. Borrowing the
    // program's $ for the frame's document makes the program touch the textarea before test()
    // runs, which the constructor probe relies on.
    EXPECT_EQ(
        p.eval("document.$$('iframe').filter(f => f.ownerDocument == document)"
               ".map(f => document.$.call(f.frame.document, 'textarea').ownerDocument.globalThis.test()).join(' ')"),
        "11111111111 00000000000 00000000000");
    // EXPECT_EQ doesn't leave the function when it fails, so this cleaning up is reached then too,
    // and later tests don't inherit the file feature or the variable.
    qjs::runtime::variables.remove(u"fromHost");
    platform::options().script_features = 0;
}

// Letters need no scripts. What the program does with their elements goes on.
TEST(PageRights, RunNoScriptsOfLetters) {
    // Neither the bare attribute nor allow-forms lets scripts run. The third value does, and its
    // capitals show that the words are compared without regard to case.
    for (const char* sandbox : {"sandbox", "sandbox='allow-forms'", "sandbox='allow-forms Allow-Scripts'"}) {
        // Both levels carry a script that would overwrite a text: the letter's own paragraph, and
        // the i in the frame inside it. The inner frame has no sandbox attribute, so it shows
        // whether the outer one's limits reach down.
        tests::script_page p(std::string("<p>own</p><iframe ") + sandbox + R"( srcdoc="<p>a letter</p><iframe srcdoc=
            '<i>inner</i><script>document.$(`i`).textContent = `ran`</script>'></iframe><script>document.$('p').textContent =
            'ran'</script>"></iframe>)");
        p.settle(50);
        // The listener is the program's, put on an element of the letter. It has to hear the click
        // in each of the three rounds, hence the 1 at the end of both expected texts.
        p.eval("var its = document.$('iframe').frame.document, heard = 0; its.$('p').on('click', () => { ++heard })");
        // Leaving out the first letter finds the word in either case, so runs is true for the
        // third value alone.
        const bool runs = std::string(sandbox).find("cripts") != std::string::npos;
        // Where scripts are off, the letter has no usable global object at all: the optional chain
        // ends in undefined instead of throwing.
        p.expect({{"its.$('p').click(); its.$('p').textContent + heard", runs ? "ran1" : "a letter1"},
                  {"its.$('iframe').frame.document.$('i').textContent", runs ? "ran" : "inner"},
                  {"typeof its.globalThis?.eval", runs ? "function" : "undefined"}});
        // A letter whose scripts are held back leaves a message that says so, and one whose
        // scripts run must not. The comparison checks both directions at once.
        EXPECT_EQ(p.take_messages().find("don't run") == std::string::npos, runs);

        // A pager loads its pages through an object of its own, so the same sandbox values are
        // tried on it as well.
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
    // There are two ways to be a stranger here: a sandbox attribute with a harmless address, or a
    // foreign address without the attribute. The first letter of the address decides which of them
    // the markup below uses.
    for (const char* address : {"about:srcdoc", "http://localhost/"}) {
        tests::script_page p(std::string("<iframe id=letter") + (*address == 'a' ? " sandbox=allow-scripts" : "") +
                             "></iframe><iframe id=own></iframe>");
        p.settle(10);
        // The program's frame holds a text and a global, wages. The stranger's look() takes the
        // first iframe it finds in its own document and tries to read both, once through the
        // global object and once through the saved bytes.
        p.eval((std::string(
                    "const own = document.$('#own'), letter = document.$('#letter').frame;"
                    "own.frame.loadHtml('<b>secret</b><script>globalThis.wages = 5</' + 'script>');"
                    "letter.loadHtml('<p>x</p><script>globalThis.look = () => { const f = document.$(`iframe`).frame;"
                    "return String([f.document?.globalThis?.wages, f.saveBytes().byteLength]) }</' + 'script>', '") +
                address + "')")
                   .c_str());
        p.settle(10);
        // The rows build on each other: the second moves the program's frame into the letter, and
        // the program can still read 5 there. Then look() finds that frame but gets undefined,
        // which String() turns into nothing before the comma, and 3 bytes, too few for the six
        // letters of the text.
        p.expect({{"own.frame.document.globalThis.wages", "5"},
                  {"letter.document.body.append(own); own.frame.document.globalThis.wages", "5"},
                  {"letter.document.globalThis.look()", ",3"}});
    }
}

// Often a frame says only behind its page that this is a stranger's.
TEST(PageRights, AreThoseThatTheFrameGivesInTheEnd) {
    // Each way ends with a page in the frame, and the second text says whether that page can see
    // the frame around it. A sandbox that comes after the source still counts, and taking it away
    // later doesn't free a page that was loaded under it. The sixth row gives true because the
    // patch brings a new source without the attribute.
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
        // The rule lets a class name bring the sandbox attribute by way of styles, which is what
        // the fourth row needs: there the frame itself carries no such attribute when its source
        // is set.
        tests::script_page p("<style>.letter { attr(sandbox): \"allow-scripts\" }</style><body><iframe></iframe>");
        p.settle(20);
        // f is a var because the pager row assigns it anew.
        p.eval("var f = document.$('iframe'), page = '<script>1</' + 'script>', file = 'file://" SOURCE_FOLDER
               "/tests/debugger/page.html'");
        p.eval(row.way);
        p.settle(100);
        // The element is looked up again, since outerHTML may have put another in its place, and a
        // pager holds its document elsewhere than a frame. The question is asked by the page's own
        // eval, so it is answered with that page's rights and not with the program's.
        EXPECT_EQ(p.eval("f = document.$('body > *'); "
                         "(f.pager || f.frame).document.globalThis.eval('!!document.parentElement')"),
                  row.sees_program)
            << row.way;
    }
}

// Neither by their own scripts, nor with the program's help.
TEST(PageRights, LeaveTheirFrameOnlyAsTexts) {
    // Each of these would put something beside or in place of the letter's document, and so into
    // the element that holds it.
    for (const char* way : {"document.unwrapElement()", "document.insertAdjacentHTML('afterend', '<b>x</b>')",
                            "document.replaceWith(document.createElement('b'))", "document.outerHTML = '<b>x</b>'"}) {
        // The try lets a way fail by throwing or by doing nothing; the test looks just at what has
        // reached the program's page.
        tests::script_page p(std::string("<h1></h1><iframe sandbox=allow-scripts srcdoc=\"<b>x</b><script>try { ") +
                             way + " } catch {}</script>\"></iframe>");
        p.settle();
        p.expect({{"document.$$('body > b, iframe > b').length", "0"}});
    }
    // The reactor in the cell is bait: its title would set the program's ran to 1 if its
    // expression were evaluated there.
    tests::script_page p(
        "<div></div><script>var ran = 0</script><iframe sandbox=allow-scripts srcdoc=\"<table><tr><td>tea<reactor "
        "title='{ran = "
        "1}'></reactor></table><template><i>x</i></template><script>1</script>\"></iframe>");
    p.settle();
    p.eval(
        "const div = document.$('div'), letter = document.$('iframe').frame.document, cell = letter.$('td');"
        "const theirs = text => letter.globalThis.eval(text)");
    const char* refused = "TypeError: what a stranger's page holds can't be moved out of it: use cloneNode()";
    // Ownership goes by the page, not by the place: a text node, a clone that the letter's own
    // script made, a child of that clone and the content of a template are refused alike. The last
    // row passes because the program calls cloneNode itself.
    p.expect({{"div.append(cell)", refused},
              {"div.append(cell.firstChild)", refused},
              {"div.append(theirs('document.$(`tr`).cloneNode(true)'))", refused},
              {"div.append(theirs('document.$(`tr`).cloneNode(true)').firstChild)", refused},
              {"div.append(letter.$('template').content)", refused},
              {"div.append(cell.cloneNode(true)); div.$('td').textContent", "tea"}});
    // A reactor may be evaluated later than it is inserted, so ran is read after the page has had
    // time for it.
    p.settle();
    p.expect({{"ran", "0"}});
}

// A program may do so between two mails. Then the first one neither reads it nor takes it back.
TEST(PageRights, EndAtWhatOthersHaveByNow) {
    // The first letter keeps a handle of each kind while the elements are still its own: an
    // element, its style, its attributes, a range, a text field and a selection. The second letter
    // runs no scripts.
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<b>x</b><i><textarea></textarea><htmlarea></htmlarea></i><script>const "
        "b = "
        "document.$(`b`), look = b.style, all = b.attributes, range = new Range; range.selectNodeContents(b); const "
        "field "
        "= document.$(`textarea`).textarea, selection = document.$(`htmlarea`).selection</script>'></iframe>"
        "<iframe sandbox srcdoc='<p>next'></iframe>");
    p.settle(10);
    // Between two strangers the element moves without a clone, unlike on the way into the
    // program's page.
    p.eval("const [first, next] = document.$$('iframe').map(f => f.frame.document); next.body.append(first.$('b'))");
    // Errors are swallowed here, because the proof is the state afterwards: a way that worked
    // without a word would show in the next check.
    for (const char* way :
         {"b.textContent", "document.body.append(b)", "document.body.append([b])", "document.body.content([[b]])",
          "document.body.patch([b])", "look.color = `red`", "all.title = `x`"})
        p.eval(("try { first.globalThis.eval('" + std::string(way) + "') } catch {}").c_str());
    // The first text says that b is gone from the first letter and stands in the second without a
    // style or title. The range was made before the move, and it is refused as well.
    p.expect({{"first.$$('b').length + next.$('b').outerHTML", "0<b>x</b>"},
              {"first.globalThis.eval('b.textContent')", "TypeError: the object belongs to another page"},
              {"first.globalThis.eval('range.marks()')", "TypeError: the object belongs to another page"}});
    // The text is typed after the move, so it belongs to the second letter, and a selection has to
    // exist before the old handles can be asked for it.
    p.eval(
        "next.body.append(first.$('i')); next.$('textarea').value = 'typed there'; next.$('textarea').execCommand("
        "'edit:selectall')");
    p.expect({{"next.$('textarea').textarea.selectionText", "typed there"},
              {"first.globalThis.eval('field.selectionText')", "TypeError: the object belongs to another page"},
              {"first.globalThis.eval('selection.type')", "TypeError: the object belongs to another page"}});
}

// What has the mark of a saved letter is a stranger's, whoever brings it in, and so is what it leads to.
TEST(PageRights, AreNeverThoseOfSavedLetters) {
    // The ways differ in who reads the text: an include in the program's own markup, loadHtml and
    // srcdoc with a byte order mark in front, and loadFile. The last one loads a letter that
    // removes the event's target while it navigates.
    const char* ways[] = {
        "show(`<include src=this://letters/letter.html></include>`)", "show('\\uFEFF' + files['letter.html'])",
        "document.$('iframe').setAttribute('srcdoc', '\\uFEFF' + files['letter.html'])",
        "frame.loadFile('this://letters/letter.html')", "frame.loadFile('this://letters/leaving.html')"};
    for (const char* way : ways) {
        tests::script_page p("<iframe></iframe>");
        p.settle(10);
        // The letters are zipped in memory and mounted under an address. next.html has no mark of
        // its own, yet is reached from a marked page by a frame and by a click, so it has to
        // inherit the limits. Taking character codes as bytes works because the texts are plain
        // ASCII.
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
        // The click waits for a timer and the page it leads to has to load, so a short wait could
        // pass before anything was tried.
        p.settle(100);
        p.expect({{"Clipboard.readText()", "kept"}});
    }
}

// Who edits one as a source saves the same mark.
TEST(PageRights, OfSavedLettersStaySoInAnEditor) {
    tests::script_page p("<htmlarea></htmlarea>");
    p.settle(10);
    p.eval("const editor = document.$('htmlarea').htmlarea, mark = '<!-- saved from url=(0014)about:internet -->\\n'");
    // The second row reads the source after the first has turned it into content again, so the
    // mark must survive both directions.
    p.expect(
        {{"editor.load(mark + '<p>x', 'letter.html'), editor.sourceToContent(...editor.contentToSource())", "true"},
         {"editor.contentToSource()[0].startsWith(mark)", "true"}});
}

// A stranger frames a page, keeps a function of it, and drops the frame.
TEST(PageRights, EndWithThePageOfTheirFunctions) {
    // One frame will be a stranger by its address and the other by its sandbox.
    tests::script_page p("<iframe id=a></iframe><iframe id=b sandbox=allow-scripts></iframe>");
    p.settle();
    p.eval(
        R"(Clipboard.writeText('secret'); document.$$('#a, #b').forEach((f, i) => f.frame.loadHtml(`<iframe></iframe><script>
        const inner = document.$("iframe").frame;
        inner.loadHtml("<script>globalThis.read = what => eval(what)</" + "script>");
    </` + `script>`, ['http://localhost/', 'own.html'][i])))");
    p.settle();
    // inner is a const and so no property of the global object; an eval inside the page is the way
    // to reach it. The functions are kept in the program's variables and outlive the frames they
    // come from.
    p.eval(
        "var pages = document.$$('#a, #b').map(f => f.frame.document);"
        "var [read, readInSandbox] = pages.map(page => page.globalThis.eval('inner.document.globalThis.read'))");
    // This has to work first, or the refusals below would prove nothing.
    p.expect({{"read('document.body.tag')", "body"}});
    p.eval("pages.forEach(page => page.$('iframe').remove())");
    p.settle();
    // The functions can still be called, but what they ask for is gone: no document, no windows,
    // no clipboard, and no new window.
    p.expect({{"String(read('document'))", "null"},
              {"read('Clipboard.readText()')", "TypeError: operation disabled"},
              {"read('Window.all.length')", "0"},
              {"read('Window.share')", "TypeError: the page is closed"},
              {"read('new Window({html: `<p>`})')", "TypeError: the page is closed"},
              {"readInSandbox('Clipboard.readText()')", "TypeError: operation disabled"}});
}

}  // namespace
