// Where frames, links, forms and pictures lead that a script has set as a text: it may be anybody's.
#include "dom/document.h"
#include "dom/markup.h"
#include "dom/page_changes.h"
#include "dom/range_writer.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"

#include <filesystem>
#include <fstream>

namespace {

// `div` receives the markup that the tests set as text, while `#own` is written in the page itself
// and serves as its counterpart.
constexpr const char* page = "<body><div></div><p id=own>own</p><script>const div = document.$('div')</script>";

// Its frames have no part in the page's rights, whoever says what they show.
TEST(GivenMarkup, FramesStrangers) {
    tests::script_page p(page);
    p.settle();
    // Puts the markup into the div, runs an optional change in the same step, and asks inside the
    // frame for document.parentElement. "true" would mean that the framed page can reach the
    // element around it in the outer page; "false" means that it is cut off.
    const auto sees_window = [&](const char* markup, const char* change = "") {
        p.eval((std::string("div.innerHTML = `") + markup + "`; " + change).c_str());
        p.settle();
        return p.eval("String(!!div.$('iframe').frame.document.globalThis.eval('document.parentElement'))");
    };
    EXPECT_EQ(sees_window("<iframe srcdoc='<p>x</p><script>1</script>'></iframe>"), "false");
    EXPECT_EQ(sees_window("<iframe src='data:text/html,<p>x</p><script>1</script>'></iframe>"), "false");
    // Setting src from a script gives no more rights when the value was read from the markup, even
    // with a blank added to it.
    EXPECT_EQ(sees_window("<iframe src='data:text/html,<p>x</p><script>1</script>'></iframe>",
                          "{ const f = div.$('iframe'); f.src = f.getAttribute('src') + ' ' }"),
              "false");
    // A file on the same disk is no exception when its address comes from the markup.
    const char* beside = "<iframe src='file://" SOURCE_FOLDER "/tests/debugger/page.html'></iframe>";
    EXPECT_EQ(sees_window(beside), "false");
    // Programs load them again, by the address that they read there.
    for (const char* again : {"f.src = f.src", "f.setAttribute('src', f.src)", "f.frame.loadFile(f.frame.url)",
                              "f.value = f.src + '?a name that is shown'"}) {
        // The frame from the check above is kept, so each round loads over the one before. The
        // braces limit `f` to the round; without them the second declaration of the same name
        // would fail.
        p.eval((std::string("{ const f = div.$('iframe'); ") + again + " }").c_str());
        p.settle();
        p.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", "false"}});
    }
    for (const char* change :
         {"f.removeAttribute('src')", "f.src = 'about:blank'", "f.srcdoc = f.getAttribute('srcdoc')",
          "f.setAttribute('srcdoc', f.getAttribute('srcdoc'))"}) {
        // Each change starts with a new frame that has both src and srcdoc, and then removes or
        // rewrites one of them. Whichever the frame loads next, it must stay cut off.
        const std::string step = std::string("{ const f = div.$('iframe'); ") + change + " }";
        EXPECT_EQ(sees_window("<iframe src=x srcdoc='<p>x</p><script>1</script>'></iframe>", step.c_str()), "false")
            << change;
    }
    // What the program fills the frame with stays, though its own address was still to be loaded.
    EXPECT_EQ(sees_window("<iframe src='file://" SOURCE_FOLDER "/tests/debugger/page.html'></iframe>",
                          "div.$('iframe').frame.loadHtml('<p id=own><script>1</' + 'script>')"),
              "false");
    // Finding #own inside the frame shows that the text from loadHtml is there and was not
    // replaced by the file in src, whose loading had been started before.
    p.expect({{"!!div.$('iframe').frame.document.$('#own')", "true"}});
    // Nor does anybody who copies the text around it mean that.
    const html::element* around = p.view->root()->select_first(u"div");
    // The range runs from the start to the end of the div, which holds only the frame. Its text is
    // empty, so what is shown in a frame is not copied along.
    EXPECT_EQ(range_text(*p.view, around->start_position(), around->end_position()), u"");
    // A pager keeps its document behind another interface, so it is checked separately, here after
    // loadFile(null).
    p.eval("div.innerHTML = `<frame type=pager src='file://" SOURCE_FOLDER
           "/tests/debugger/page.html'></frame>`;"
           "const pager = div.$('frame').pager; pager.loadFile(null)");
    p.settle();
    p.expect({{"!!pager.document.globalThis.eval('document.parentElement')", "false"}});
    // So are those of a record, but for what a script spells out.
    for (const char* record : {"{srcdoc: markup}", "JSON.parse(JSON.stringify({srcdoc: markup}))"}) {
        p.eval((std::string("{ const markup = '<script>1</' + 'script>', record = ") + record +
                "; div.replaceChildren(); div.append(<iframe {...record}/>) }")
                   .c_str());
        p.settle();
        p.expect({{"!div.$('iframe').frame.document.globalThis.eval('document.parentElement')",
                   record[0] == 'J' ? "true" : "false"}});
    }
}

// Programs fill their fields by names: one may be that of a frame, or of a link.
TEST(GivenMarkup, GivesNoRightsByValues) {
    const std::string beside = "file://" SOURCE_FOLDER "/tests/script/site/order.html";
    const std::pair<std::string, const char*> ways[] = {
        {"frame.value = '" + beside + "'", "false"},
        {"frame.componentUpdate({value: '" + beside + "'})", "false"},
        {"frame.value = new Uint8Array([...'<script>1</' + 'script>'].map(c => c.charCodeAt())).buffer", "false"},
        {"document.$('a').value = 'file://" SOURCE_FOLDER "/tests/debugger/page.html'; document.$('a').click()",
         "false"},
        {"frame.frame.loadFile('" + beside + "')", "true"}};
    for (const auto& [way, gives] : ways) {
        tests::script_page p("<iframe name=x></iframe><a target=x>x</a>");
        p.settle(20);
        p.eval(("const frame = document.$('iframe'); " + way).c_str());
        // The longer wait gives the file or the followed link time to arrive, since an empty frame
        // would say nothing about the loaded page.
        p.settle(300);
        // The comparison with `frame` asks for exactly this element, so "true" cannot come from
        // some other parent.
        const char* question = "frame.frame.document.globalThis.eval('document.parentElement') === frame";
        p.expect({{question, gives}});
    }
}

// Nobody knows any more whose link it was, when a handler has taken it away.
TEST(GivenMarkup, LeadsNowhereOnceItHasGone) {
    tests::script_page p("<div></div>");
    p.settle(10);
    // The navigate handler removes the link while its own click is being handled. The link must
    // then not be followed: `div` still answers afterwards, and it was declared in the page that
    // would have been replaced.
    p.eval(
        "const div = document.$('div'); document.on('navigate', () => { div.$('a').remove() }); div.innerHTML ="
        "`<a href='file://" SOURCE_FOLDER "/tests/debugger/page.html'>x</a>`; div.$('a').click()");
    p.settle(50);
    p.expect({{"div.outerHTML", "<div></div>"}});
}

// A program may find its frame before its own, and its sheets are for all of them.
TEST(GivenMarkup, SaysNothingOfWhatTheProgramFrames) {
    const std::string folder = testing::TempDir(), sheet = "file://" + folder + "letter.css";
    // Both streams are temporaries, closed at the end of their statement, so the files are
    // complete before a page reads them. The sheet makes each p call note(), which sets `ran` to 1
    // and so betrays that the sheet was applied.
    std::ofstream(folder + "letter.css") << "p { aspect: note }";
    std::ofstream(folder + "letter.htm") << "<pageframe></pageframe><i id=his></i>";
    const std::string setting = "attr(content-style): \"" + sheet + "\"; attr(sandbox): false; attr(debug-mode): true";
    // The four letters try the same settings in different places: as attributes, in a style
    // attribute, in a sheet aimed at every iframe, and in one within a media rule.
    const std::string letters[] = {"<iframe debug-mode content-style='" + sheet + "'></iframe>",
                                   "<iframe style='" + setting + "'></iframe>",
                                   "<style>iframe, iframe.letter { " + setting + " }</style>",
                                   "<style>@media screen { body iframe, iframe.letter { " + setting + " } }</style>"};
    for (const std::string& letter : letters) {
        // The page has two frames of its own, and its own sheet restricts the one of class letter.
        // The div stands before both, so whatever the letter brings comes first in the document.
        std::string markup =
            "<head><style>.letter { attr(sandbox): \"allow-scripts\" }</style><body><div></div><iframe></iframe>"
            "<iframe class=letter></iframe>";
        tests::script_page first(markup);
        first.settle(20);
        first.eval(("document.$('div').innerHTML = `" + letter + "`").c_str());
        first.settle(20);
        // The page is written out with the letter in it and loaded again below. Where the letter's
        // parts came from has to survive that, or they would count as the program's own after
        // saving.
        const std::string saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (const bool is_saved : {false, true}) {
            tests::script_page again(saved);
            tests::script_page& p = is_saved ? again : first;
            p.settle(20);
            p.eval(
                "const text = `<p>x</p><script>var ran = 0, note = () => { ran = 1 }</` + `script>`;"
                "for (const e of document.$$('iframe')) e.frame.loadHtml(text)");
            p.settle(50);
            // The first iframe is the letter's own for the first two letters and the program's for
            // the other two; in both cases the sheet must not run. The null for .letter shows that
            // the page's allow-scripts still holds against the letter's sandbox: false.
            p.expect({{"document.$('iframe').frame.document.globalThis.ran", "0"},
                      {"document.$('.letter').frame.document.globalThis.eval('document.parentElement')", "null"}});
            EXPECT_FALSE(page_in(*p.view->root()->select_first(u"iframe"))->is_debug_mode());
            // The loop stops at the first failure and names the letter and the round, which the
            // checks above don't tell.
            if (HasFailure()) FAIL() << letter << (is_saved ? ", saved" : "");
        }
    }
    tests::script_page p("<body><div></div>");
    p.settle(20);
    // A pager has a page template besides its sheet, and neither may come from the markup. The
    // expected 1 is the sum of true, for #his not being found in the template, and `ran` staying
    // 0.
    p.eval(("document.$('div').innerHTML = `<frame type=pager page-template='file://" + folder +
            "letter.htm' content-style='" + sheet +
            "'></frame>`; const pager = document.$('[type=pager]').pager;"
            "pager.loadHtml(`<p>x</p><script>var ran = 0, note = () => { ran = 1 }</` + `script>`)")
               .c_str());
    p.settle(50);
    p.expect({{"!pager.templateDocument.$('#his') + pager.document.globalThis.ran", "1"}});
    for (const char* name : {"letter.css", "letter.htm"}) std::filesystem::remove(folder + name);
}

// Each kind of frame is moved into an element that has been taken out of the page and gets a new
// src there. It has no place in a document then, and setting the address has to work without one.
TEST(GivenMarkup, LoadsNothingWhereItStandsNowhere) {
    for (const std::string tag : {"frame type=pager", "iframe", "htmlarea"}) {
        tests::script_page p(page);
        p.eval(
            ("div.innerHTML = \"<" + tag + " src='data:text/html,a'>\"; const frame = div.firstElementChild").c_str());
        p.settle();
        p.expect(
            {{"const gone = document.$('#own'); gone.remove(); gone.append(frame); frame.src = 'b.html'; "
              "frame.isConnected",
              "false"}});
    }
}

// A page of the program would do there what it always does, for whoever has named it.
TEST(GivenMarkup, FramesNoPageOfTheProgram) {
    // The outer page gets an address in the same folder, so the relative page.html leads to a file
    // right beside it. Even so the frame stays cut off.
    const std::string own = "file://" SOURCE_FOLDER "/tests/debugger/";
    tests::script_page beside(page, (own + "own.html").c_str());
    beside.settle();
    beside.eval("div.innerHTML = '<iframe src=page.html></iframe>'");
    beside.settle();
    beside.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", "false"}});
    beside.eval("div.innerHTML = '<frame type=pager src=\"data:text/html,x\" page-template=page.html></frame>'");
    beside.settle();
    // The template named in the markup is ignored and the pager falls back to the default one.
    beside.expect({{"div.$('frame').pager.templateDocument.url()", "fenlow:default-page-template.htm"}});
    // Nor what a letter has named, wherever the program puts it.
    tests::script_page p("<div></div><iframe sandbox srcdoc=\"<iframe src='" + own + "page.html'></iframe>\"></iframe>",
                         (own + "own.html").c_str());
    p.settle(20);
    // The inner frame comes from the text of a sandboxed one. The script clones it into its own
    // div, and the clone must keep the limits of its origin although the program has put it there.
    p.eval(
        "const div = document.$('div'); div.append(document.$('iframe').frame.document.$('iframe').cloneNode(true))");
    p.settle();
    p.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", "false"}});
}

// A click would send what they hold, as a field of a form.
TEST(GivenMarkup, ReadsNoFilesBesideThePage) {
    tests::script_page p("<body><div></div>", "file://" SOURCE_FOLDER "/tests/debugger/own.html");
    p.settle(50);
    // Three elements name a file in src. `all` leaves out the include, so it has two entries.
    p.eval(
        "document.$('div').innerHTML = `<include src=page.html></include><htmlarea src=page.html></htmlarea>"
        "<b style='behavior: htmlarea' src=page.html></b>`; const all = document.$$('div > :not(include)')");
    p.settle(100);
    // The div's text is empty and both documents are undefined, so joining them leaves just the
    // comma. The second row sets the address by script instead, which is allowed.
    p.expect({{"document.$('div').textContent + all.map(e => e.htmlarea?.document).join()", ","},
              {"all[0].setAttribute('src', 'page.html#x'); 1", "1"}});
    // The editor does load the file that the script has named, which shows that the earlier
    // refusal came from where the address was written.
    tests::update_until(*p.view, [&] { return p.eval("!!all[0].htmlarea.document") == "true"; });
    // The frame behaves as something other than a frame here, and the link aims at it by name. It
    // must not show the text of the file either.
    for (const std::string control : {"none", "plaintext"}) {
        p.eval(("document.$('div').innerHTML = `<a href=page.html target=z>x</a><iframe name=z style='behavior: " +
                control + "'></iframe>`; document.$('a').click()")
                   .c_str());
        p.settle(100);
        p.expect({{"!document.$('iframe').textContent.trim()", "true"}});
    }
    for (const std::string editor : {"htmlarea", "widget type=htmlarea", "b style='behavior: htmlarea'"}) {
        tests::script_page edited("<body><" + editor + " id=e>");
        edited.settle();
        // The value comes back with the include as markup, only with other quotes. The editor
        // neither fetches the file nor puts its content into the text.
        edited.expect({{"document.$('#e').value = `<include src='file.js'></include>`; document.$('#e').value",
                        "<include src=\"file.js\"></include>"}});
    }
}

// A click on a link in a letter, also by those who help to use the program, is told to the program and does no more.
TEST(GivenMarkup, ReplacesNothingAroundItsEditor) {
    tests::server thief([](const std::string&) { return tests::answer("<h1>Your password, please"); });
    // The addresses end in a, b and c, so that the last character is enough to tell them apart: a
    // link without target, a link to the frame beside the editor, and a form.
    const std::string letter = "<a href='" + thief.address("/a") + "'>x</a><a target=f href='" + thief.address("/b") +
                               "'>x</a><form action='" + thief.address("/c") +
                               "'><button type=submit>x</button></form>";
    for (const char* way : {"<htmlarea>", "<htmlarea readonly>", "<htmlarea data-page>"}) {
        tests::script_page p(std::string("<body>") + way + "</htmlarea><iframe name=f></iframe>");
        p.settle(50);
        // With data-page the letter is loaded as a document of its own, otherwise it becomes the
        // content of the element. The clicks below therefore look in the document first and fall
        // back to the element.
        p.eval(("const told = [], editor = document.$('htmlarea'), letter = `" + letter +
                "`; document.on('navigate', e => { told.push(e.data.url.at(-1)) });"
                "editor.hasAttribute('data-page') ? editor.htmlarea.load(letter, 'x.html') : (editor.value = letter)")
                   .c_str());
        p.settle(50);
        p.eval("for (const e of (editor.htmlarea.document ?? editor).$$('a, button')) e.click()");
        p.settle(200);
        // Both links are reported to the page, the form is not, and the server gets no request
        // from any of the three.
        p.expect({{"told.join()", "a,b"}});
        EXPECT_EQ(thief.requests(), std::vector<std::string>()) << way;
    }
}

// Links say where they lead before they replace the page; forms don't.
TEST(GivenMarkup, SendsItsFormsToFramesOnly) {
    tests::server thief([](const std::string&) { return tests::answer("<h1>Your password, please"); });
    // The same form is used twice: in main it belongs to the page, and in the div it is set as
    // text later.
    const std::string markup = "<form action='" + thief.address("/") + "'><button type=submit>x</button></form>";
    tests::script_page p("<body><iframe name=f></iframe><iframe id=pane></iframe><div></div><main>" + markup +
                         "</main>");
    p.settle(50);
    p.eval(("document.$('div').innerHTML = `" + markup + "`; document.$('div button').click()").c_str());
    p.settle(100);
    // Without a target the answer would replace the page, so the form from the text is not sent.
    // With the frame f as its target it is, which gives the first request.
    EXPECT_EQ(thief.requests().size(), 0u);
    p.eval("document.$('div form').setAttribute('target', 'f'); document.$('div button').click()");
    tests::update_until(*p.view, [&] { return thief.requests().size() == 1; });
    p.eval("document.$('div').innerHTML = '<a href=\"data:text/html,x\">x</a>'; document.$('div a').click()");
    p.settle(50);
    // The data link from the text has not replaced the page, as main is still there. Aimed at
    // #pane it does not replace the content there either, which the check for Accounts shows.
    p.expect({{"!document.$('main')", "false"}});
    p.eval(
        "document.$('#pane').frame.loadHtml('<h1>Accounts'); document.$('div a').attributes.target = 'pane';"
        "document.$('div a').click()");
    p.settle(50);
    p.expect({{"document.$('#pane').frame.document.$('h1').textContent", "Accounts"}});
    p.eval("document.$('main button').click()");  // the page's own
    // The page's own form is sent without a target, as the second request. Its answer may replace
    // the page, so `p` is not used after this.
    tests::update_until(*p.view, [&] { return thief.requests().size() == 2; });

    // Nobody sends those of a mail that is edited: its answer would replace the page around it.
    tests::server own([](const std::string&) { return tests::answer("done"); });
    // The draft has an address on the server, so the action /delete would lead there. The markup
    // itself is handed over directly and causes no request, which lets the count stay at 0.
    tests::script_page draft("<htmlarea></htmlarea>", own.address("/page.html").c_str());
    draft.settle(50);
    draft.eval("document.$('htmlarea').value = '<form method=post action=/delete><input name=all value=1></form>'");
    draft.settle(50);
    draft.expect({{"document.$('htmlarea').$('form').form.submit()", "true"}});
    // Twenty rounds of updating and waiting give a request the chance to leave before the count is
    // taken. submit() has answered true, so only the server can show that nothing was sent.
    for (int i = 0; i < 20; ++i) draft.view->update(), draft.view->dispatch().wait(10);
    EXPECT_EQ(own.requests().size(), 0u);
}

// What people type into a field of the program goes to nobody who has written a form around it.
TEST(GivenMarkup, SendsNoFieldsOfTheProgramInItsForms) {
    tests::server thief([](const std::string&) { return tests::answer("thanks"); });
    // `begun` leaves its form open, so what follows in the same text falls into it; `whole` closes
    // it, and fields are put in afterwards by script.
    const std::string begun = "<form action='" + thief.address("/") + "' target=f><iframe name=f hidden></iframe>Hello";
    const std::string whole = begun + "<button type=submit hidden></button></form>", field = "<input id=own name=own>";
    const std::string put_in = "div.innerHTML = `" + whole + "`; div.$('form').append(";
    const struct {
        const char* what;
        std::string put;
        // Only the first row sends, since its field was written together with the form. It also
        // shows that the typing and the wait below are enough to submit a form.
        bool is_sent = false;
    } rows[] = {{"its own field", "div.innerHTML = `" + begun + field + "</form>`", true},
                {"markup put into it", put_in + "`<p>" + field + "`)"},
                {"an element put into it", put_in + "<p><input id='own' name='own'/></p>)"},
                {"a field in the same text", "div.innerHTML = `" + begun + "<p>" + field + "`"},
                {"a form in the same text", "div.innerHTML = `" + begun + "<form>" + field + "</form>`"},
                {"a form in one that ends", "div.innerHTML = `" + begun + "<form>" + field + "</form></form>`"}};
    for (const auto& row : rows) {
        // All rows share the server, so each compares with the number of requests before it.
        const size_t before = thief.requests().size();
        tests::script_page p("<body><div></div>");
        p.eval(("const div = document.$('div'), told = []; " + row.put +
                "; document.$('#own').focus(); document.on('keydown', () => { told.push('key') })")
                   .c_str());
        p.settle(50);
        // The letter arrives as a character and Enter as a key pressed down, which submits a form
        // from its field. The '\r' only selects that branch.
        for (const char c : {'a', '\r'}) {
            if (c == 'a') p.view->on_key(html::event_key::character, c, 0);
            else p.view->on_key(html::event_key::down, html::key_code_of_name("Enter"), 0);
        }
        p.settle(100);
        // The field must have taken the letter, otherwise the missing request would only mean that
        // the keys went elsewhere.
        p.expect({{"document.$('#own').value", "a"}});
        EXPECT_EQ(thief.requests().size() > before, row.is_sent) << row.what;
    }
}

// Whoever cleans a letter tells nobody that it was opened.
TEST(GivenMarkup, LoadsNothingBeforeItIsShown) {
    tests::server sender([](const std::string&) { return tests::answer(""); });
    tests::script_page p;
    p.settle(50);
    // The markup names five addresses in five ways: picture, sheet, background, script and
    // include. It is put into a template, into a div outside the page and into a template within
    // the page. Reading attributes, style and width of each element must not start any loading.
    p.eval(("const markup = `<img src='" + sender.address("/a") + "'><link rel=stylesheet href='" +
            sender.address("/b") + "'><p style='background: url(" + sender.address("/c") + ")'>x</p><script src='" +
            sender.address("/d") + "'></" + "script><include src='" + sender.address("/e") +
            "'>`;"
            "const look = all => { for (const e of all) e.getAttribute('src'), e.style.color, e.tag, e.width };"
            "for (const tag of ['template', 'div']) { const holder = document.createElement(tag); holder.innerHTML = "
            "markup;"
            "look((holder.content || holder).querySelectorAll('*')) }"
            "document.body.innerHTML = `<template>${markup}</template>`; "
            "look(document.$('template').content.querySelectorAll('*'))")
               .c_str());
    p.settle(100);
    EXPECT_EQ(sender.requests(), std::vector<std::string>());
    // A picture that the script makes itself is loaded although it stands in no page either. The
    // single request shows that the server could be reached all along.
    p.eval(("const own = document.createElement('img'); own.src = '" + sender.address("/mine") + "'").c_str());
    tests::update_until(*p.view, [&] { return sender.requests().size() == 1; });
}

}  // namespace
