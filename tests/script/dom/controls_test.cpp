// What scripts find on controls: the members of their classes, and calls by name.
#include "dom/document.h"
#include "dom/markup.h"
#include "platform/engine_options.h"
#include "script/script_runtime.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <filesystem>
#include <fstream>

namespace {

// The rows run in order on one page, so f and g from the first row serve the later ones. A wrong
// argument ends in two ways: loadHtml(5) gives false, while loadDocument called by name through
// xcall throws a TypeError. The host has not switched on files here, so saveFile is refused. The
// submit function also works when it is taken off its form object and called without a receiver.
TEST(ScriptControls, HaveTheMembersOfTheirClass) {
    tests::script_page p(
        "<iframe></iframe><form><input name=a value=1></form><div id=h style='behavior: history'></div>");
    p.settle();
    p.expect({
        {"f = document.$('iframe'); g = document.$('form'); f.frame.loadHtml('<p>one</p>', 'sub/x.html')", "true"},
        {"f.frame.url.endsWith('/sub/x.html') + f.frame.document.$('p').textContent", "trueone"},
        {"f.frame.loadHtml(5)", "false"},
        {"f.xcall('loadDocument', 5)", "TypeError: string or bytes expected"},
        {"f.frame.saveFile('/tmp/none')", "TypeError: file I/O is disabled"},
        {"f.frame.loadEmpty(); f.frame.url", "about:blank"},
        {"g.on('submit', e => { sent = JSON.stringify(e.data) }); g.form.submit() + sent", "true{\"a\":\"1\"}"},
        {"var { submit } = g.form; sent = 0; submit() + sent", "true{\"a\":\"1\"}"},
        {"document.$('#h').history.length", "0"},
        {"document.$('#h').form", ""},
    });
}

// As a click would.
TEST(ScriptControls, FollowTheStatesThatScriptsSet) {
    tests::script_page p(
        "<form><input type=radio name=r value=1 checked><input type=radio name=r value=2><select name=s>"
        "<option value=1>one<option value=2>two</select><input type=number name=n value=5></form><p>");
    p.settle();
    // The rows below build on these names: a and b are the first two inputs, which are the radio
    // buttons, and one and two are the options of the select.
    p.eval("var $ = s => document.$(s), [a, b] = $('form').$$('input'), s = $('select'), [one, two] = s.options");
    // Each row starts from the state that the one before has left. In the second, one.selected is
    // read first and gives true; then two is selected, and value, caption and one.selected add 2,
    // two and false, which makes true2twofalse. In the JSON the number input gives a bare 7,
    // though it was set as text, while radio and select give strings. On a plain p, selected is an
    // ordinary property that holds an object.
    p.expect({
        {"b.checked = true; [a.checked, b.checked].join()", "false,true"},
        {"one.selected + (two.selected = true, s.value + $('select > caption').textContent + one.selected)",
         "true2twofalse"},
        {"$('[name=n]').innerText = '7'; JSON.stringify($('form').value)", "{\"r\":\"2\",\"s\":\"2\",\"n\":7}"},
        {"$('p').selected = {of: 5}; $('p').selected.of", "5"},
        {"one.setAttribute('selected', ''); s.value + $('select > caption').textContent", "1one"},
        {"var n = $('[name=n]'); n.setAttribute('type', 'checkbox'); n.checked", "false"},
    });
}

TEST(ScriptControls, AreSavedAsTheyWereWritten) {
    // This is compared as text, so it has to be written the way innerHTML writes it, with quoted
    // attributes and closed tags.
    const std::string markup =
        "<select><option value=\"1\">one</option></select><textarea>a\nb</textarea><button type=\"selector\" "
        "value=\"1\">"
        "<menu><li value=\"1\">x</li></menu></button>";
    tests::script_page p("<body><div>" + markup + "</div>");
    p.settle();
    // The caption elements and the vpos and hpos attributes aren't in the markup above, so they
    // are cut out before comparing. Whatever else a control added to its content would show up as
    // a difference.
    const char* text = "document.$('div').innerHTML.replace(/<caption.*?caption>| [vh]pos=\"[^\"]*\"/g, '')";
    EXPECT_EQ(p.eval(text), markup);
    // The second round parses what the first one wrote, so an addition that piles up with each
    // saving would be seen. The click then lets the button act before its markup is read again.
    p.eval("document.$('div').innerHTML = document.$('div').innerHTML; document.$('button').click()");
    p.settle();
    EXPECT_EQ(p.eval(text), markup);
}

TEST(ScriptControls, SavePagesWhereTheHostAllowsIt) {
    // These options belong to the process and not to the page, so the test sets them back to 0 at
    // its end. Otherwise tests that expect a refusal, such as the first one here, would depend on
    // the order in which they run.
    platform::options().script_features = platform::engine_options::files;
    tests::script_page p("<iframe></iframe>");
    const std::string path = testing::TempDir() + "saved.html";
    p.eval(
        ("f = document.$('iframe'); f.frame.loadHtml('<p>ü</p>'); saved = f.frame.saveFile('" + path + "')").c_str());
    EXPECT_EQ(p.eval("saved"), "true");
    std::ifstream file(path);
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    // The file begins with the three bytes of the UTF-8 byte order mark, which tell a reader how
    // to take the ü that follows.
    EXPECT_TRUE(text.starts_with("\xEF\xBB\xBF")) << text;
    EXPECT_NE(text.find("<p>ü</p>"), text.npos) << text;
    // The file has to go now, because the second half takes its absence as the proof that nothing
    // was written.
    std::filesystem::remove(path);

    // Not in a sandbox, whatever holds the text.
    p.eval(
        ("document.$('iframe').setAttribute('sandbox', ''); f.frame.loadHtml(`<iframe></iframe><htmlarea></htmlarea>"
         "<plaintext></plaintext><frame type=pager></frame><p></p>`)"));
    p.settle();
    // Each way is tried on its own, and either its result or the message of its error is kept. So
    // one refusal doesn't end the script before the others had their turn, and a call that
    // succeeded would stand in the joined text in place of a message.
    p.eval(("const path = 'file://" + path +
            "', find = name => f.frame.document.$(name);"
            "const ways = [() => find('iframe').frame.saveFile(path), () => find('htmlarea').htmlarea.save(path),"
            "  () => find('plaintext').plaintext.save(path), () => find('frame').pager.savePDF({filePath: path})];"
            "refusals = ways.map(save => { try { return save() } catch (e) { return e.message } })")
               .c_str());
    const std::string no = "file I/O is disabled";
    EXPECT_EQ(p.eval("refusals.join()"), no + "," + no + "," + no + "," + no);
    EXPECT_FALSE(std::filesystem::exists(path));
    platform::options().script_features = 0;
}

// A letter that was saved lies on this machine, and is still a stranger's: also once an editor has saved it again.
TEST(ScriptControls, SaveStrangersPagesAsSuch) {
    platform::options().script_features = platform::engine_options::files;
    const std::string path = testing::TempDir() + "letter.html";
    tests::script_page p(
        "<iframe id=letter sandbox=allow-scripts></iframe><iframe id=own></iframe><htmlarea></htmlarea>");
    p.settle();
    // The function sees joins two answers: whether a script in the frame own gets an element as
    // the parent of its document, and the text of the paragraph. So trueDear Ann means that the
    // frame reaches out to the page around it, and falseDear Ann that it shows the same letter but
    // is shut in.
    p.eval(
        ("const path = 'file://" + path +
         "', [letter, own] = [...document.$$('iframe')].map(e => e.frame), editor = document.$('htmlarea').htmlarea;"
         "const markup = '<!DOCTYPE html><p>Dear Ann</p><script>1</' + 'script>';"
         "const sees = () => !!own.document.globalThis.eval('document.parentElement') + own.document.$('p').innerText")
            .c_str());
    // The file is always opened in own, which has no sandbox attribute. A different answer can
    // therefore only come from what was saved, and not from the frame that shows it.
    const auto reopen = [&](const char* save) {
        p.eval(save);
        p.settle();
        p.eval("own.loadFile(path)");
        p.settle();
        return p.eval("sees()");
    };
    // The four steps build on each other. The first file is the page's own text; the second
    // overwrites it with the same markup saved from the sandboxed frame. The third saves what own
    // shows by then, which is that stranger's letter, and the fourth takes the file through the
    // editor.
    EXPECT_EQ(reopen("own.loadHtml(markup); own.saveFile(path)"), "trueDear Ann");
    EXPECT_EQ(reopen("letter.loadHtml(markup); letter.saveFile(path)"), "falseDear Ann");
    EXPECT_EQ(reopen("own.saveFile(path)"), "falseDear Ann");
    EXPECT_EQ(reopen("editor.load(path); editor.save(path)"), "falseDear Ann");
    std::filesystem::remove(path);
    platform::options().script_features = 0;
}

// Also when it came from no address, and as the stranger's that it was. The file that a text shows isn't a part of that.
TEST(ScriptControls, SavePagesWithWhatTheirFramesShow) {
    tests::script_page p(
        "<iframe></iframe><iframe sandbox=allow-scripts></iframe><iframe sandbox=allow-scripts></iframe>");
    p.settle();
    // The three frames get the same markup in different ways: the first without a sandbox, the
    // second in one and with the address about:srcdoc, the third in one whose attribute is removed
    // only after loading. The fourth frame shows a file.
    p.eval(
        "const all = document.$$('iframe'); for (const e of all) e.frame.loadHtml(`<!DOCTYPE html><style>b { color: "
        "red }"
        "</style><p>tea</p><script>var here = 1</` + 'script>', e == all[1] ? 'about:srcdoc' : undefined);"
        "all[2].removeAttribute('sandbox'); document.body.append('<iframe name=shown></iframe>');"
        "document.$('[name=shown]').frame.loadFile('file://" SOURCE_FOLDER "/tests/debugger/page.html')");
    p.settle();
    tool::string markup = tool::utf8::from_wchars(markup_to_save(*p.view->root()));
    // The first round opens what the page has saved, the second what the opened copy has saved in
    // turn, so whatever saving loses or changes would be noticed in one of them.
    for (int times = 0; times < 2; ++times) {
        tests::script_page saved(markup.view());
        saved.settle();
        // This is saved before the rows below append a b to the body, so that the next round
        // starts from the page as it was opened.
        markup = tool::utf8::from_wchars(markup_to_save(*saved.view->root()));
        // The third frame still answers false, as its text was loaded while the sandbox stood. The
        // fourth has no document here, which leaves the empty end after the last comma. The last
        // row checks that neither the variable nor the red of the frames' texts has got into the
        // page around them.
        saved.expect({{"document.$$('iframe').map(({frame: {document: d}}) => d && d.$('p').innerText + d.globalThis.here"
                       " + !!d.globalThis.eval('document.parentElement')).join()",
                       "tea1true,tea1false,tea1false,"},
                      {"document.$$('iframe')[1].frame.url", "about:srcdoc"},
                      {"document.body.append(<b/>), typeof here + (getComputedStyle(document.$('b')).color == 'red')",
                       "undefinedfalse"}});
    }
}

// What is undone may stand in another text by now.
TEST(ScriptControls, UndoInTextsThatScriptsHaveChanged) {
    tests::script_page p("<textarea>see you tomorrow</textarea>");
    p.settle(20);
    // The range from 3 to 3 is a bare caret after "see", so the command deletes the space behind
    // it. The prepend below then puts other text in front of the place that undo has to find
    // again.
    p.eval("const e = document.$('textarea'); e.textarea.selectRange(3, 3); e.execCommand('edit:delete-next')");
    p.settle(20);
    p.expect({{"e.prepend('zz'); e.execCommand('edit:undo')", "true"}});
}

// It is the editor's text now, and not what a stranger shows.
TEST(ScriptControls, SaveWhatAnEditorHasFromAServer) {
    // The server is declared before the page and so is destroyed after it, and is there for as
    // long as the page may ask.
    tests::server server(
        [](const std::string&) { return tests::answer("<p>Dear Ann", "Content-Type: text/html\r\n"); });
    tests::script_page p("<htmlarea src='" + server.address("/") + "'></htmlarea>");
    // The answer comes at a time of its own, so the page is updated until the text has arrived.
    // The value below is a whole body with the p closed, which the answer had left open.
    tests::update_until(*p.view, [&] { return p.eval("document.$('htmlarea').innerText.trim()") == "Dear Ann"; });
    p.expect({{"document.$('htmlarea').value", "<body><p>Dear Ann</p></body>"}});
}

// Whatever the garbage collector does while nobody sees them.
TEST(ScriptControls, KeepWhatScriptsHavePutOnPagesThatComeBack) {
    tests::script_page p("<div id=h style='behavior: history'><iframe></iframe></div>");
    p.settle();
    p.eval(
        "f = document.$('iframe').frame; h = document.$('#h');"
        "f.loadHtml('<p id=a><script>document.hits = 0; document.on(\"ping\", () => { ++document.hits }); "
        "document.$(\"p\").mine = 6</script>')");
    p.settle();
    p.eval("f.loadHtml('<p id=b>')");
    p.settle();
    // At this moment page a is only in the history, and no variable of the script holds its
    // document, its listener or its paragraph. After going back, one ping raises hits from 0 to 1,
    // and with the 6 in mine that gives 7.
    JS_RunGC(qjs::runtime::current().engine());
    p.expect({
        {"[h.history.length, f.document.$('#b') != null].join()", "1,true"},
        {"h.history.back(); f.document.$('#a') != null", "true"},
        {"f.document.dispatchEvent(new Event('ping')); f.document.hits + f.document.$('p').mine", "7"},
    });
}

// The text of a sheet is another one, and the element moves.
TEST(ScriptControls, ReplaceTheRulesOfASheet) {
    for (const char* sheet : {"<style id=s>p { width: 1px }</style>",
                              "<div id=s style='behavior: style-bag; display: none'>p { width: 1px }</div>"}) {
        tests::script_page p(std::string(sheet) + "<p><div id=d></div>");
        // The page is settled before each reading, as a changed sheet has to reach the computed
        // style first.
        auto width = [&] { return p.settle(), p.eval("getComputedStyle(document.$('p')).width"); };
        EXPECT_EQ(width(), "1px") << sheet;
        p.eval("s = document.$('#s'); s.textContent = 'p { height: 3px }'");
        EXPECT_NE(width(), "1px") << sheet;
        p.eval("document.$('#d').append(s)");
        // Here width is called only for its settling; the comma drops its result and the height is
        // compared. It has to be 3px from the new text after the move, and not come from the first
        // text.
        EXPECT_EQ((width(), p.eval("getComputedStyle(document.$('p')).height")), "3px") << sheet;
    }
}

// As people have it who double a line of their order.
TEST(ScriptControls, AreCopiedWithWhatTheyHold) {
    tests::script_page p(
        "<form><input name=text value=x><input type=number name=number><input type=range name=range value=3>"
        "<input type=date name=date><input type=password name=password><input type=checkbox name=box></form>");
    p.settle();
    // The first copy is a clone of a clone, so a clone has to hand on what it holds even though it
    // was never on the page. The other is changed after cloning: an emptied text stays empty, the
    // value attribute replaces the 12 with 5, and the untouched range keeps its 7.
    p.eval(
        "const form = document.$('form'), values = f => JSON.stringify(f.value);"
        "form.value = {text: 'tea', number: 12, range: 7, date: new Date(2024, 4, 6), password: 'pw', box: true};"
        "const copy = form.cloneNode(true).cloneNode(true), other = form.cloneNode(true);"
        "other.$('[name=text]').value = ''; other.$('[name=number]').setAttribute('value', 5);"
        "document.body.append(copy, other)");
    p.settle();
    // When the two differ, the row gives the values of the copy instead of a bare false, so the
    // failure shows which field was lost.
    p.expect({{"values(copy) == values(form) || values(copy)", "true"},
              {"[other.value.text, other.value.number, other.value.range].join()", ",5,7"}});
}

}  // namespace
