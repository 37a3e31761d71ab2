// What the sheets in a text that a script sets reach, and which files they may be.
#include "dom/document.h"
#include "dom/markup.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// A sheet of a text would read the elements around it, letter by letter, and tell a server by the pictures that it asks
// for.
TEST(GivenMarkup, StylesOnlyWhatStandsWhereItWasPut) {
    // Each row replaces the content of main. The two u beside it and the attributes data-own and
    // data-pin stay, and no sheet in the text may see them.
    constexpr const char* in_page = R"(<style>@keyframes fade { to { color: red } }</style><body>
        <div class=a data-own=yes><u class=b>x</u><main data-pin=1><b class=b>x</b></main><u class=b>x</u></div>)";
    // styled lists the tags that become 27 wide, in document order. The star reaches b, p and i,
    // but neither main nor u. The attribute data-pin stands on main itself, so asking for it finds
    // nothing. For the same reason :not([data-own] *) does hold for the b, and that row gives B.
    // Sets and constants in a text give nothing.
    const struct {
        const char *sheet, *styled;
    } rows[] = {{".b { width: 27px }", "BI"},
                {"* { width: 27px }", "BPI"},
                {"body .b, html .b, :root .b { width: 27px }", ""},
                {"[data-own] .b, [data-pin] .b, [data-pin] > .b, u ~ main .b { width: 27px }", ""},
                {".b:is([data-pin] *), .b:not(i):not([data-own] *) { width: 27px }", "B"},
                {"p:has(i) .b, p i.b { width: 27px }", "I"},
                {"main:has(.b) { width: 27px } .b { & { width: 27px } }", "BI"},
                {"@media all { .b { width: 27px } } @supports (color: red) { u { width: 27px } }", "BI"},
                {"@set s { .b { width: 27px } } @const w: 27px; .b { width: @w }", ""}};
    // Other texts in the same list are none of its business, nor are menus that open above it.
    tests::script_page list("<body><main></main><menu class=popup><li class=b>x");
    // The first text brings two of the i, the second the sheet and one, the third one more, and
    // the menu's li is the fifth. So only the third entry is true. The menu is opened from the
    // first text.
    list.eval(
        "const main = document.$('main'), put = text => { main.append(text + '<p><i class=b>x</i></p>') };"
        "put('<p><i class=b>x</i></p>'), put('<style>.b { width: 27px; display: inline-block }</style>'), put('');"
        "document.$('menu').popupFor?.(main.$('p')), main.$$('p')[1].popup(document.$('menu'))");
    list.settle(20);
    list.expect({{"document.$$('.b').map(e => e.clientWidth == 27).join()", "false,false,true,false,false"}});

    constexpr const char* styled =
        "document.$$('*').filter(e => e.clientWidth == 27).map(e => e.tag.toUpperCase()).join('')";
    for (const auto& row : rows) {
        // The program may have put its own page there as a text, too.
        for (const bool is_page_given : {false, true}) {
            tests::script_page p(is_page_given ? "<body>" : in_page);
            if (is_page_given) p.eval((std::string("document.body.innerHTML = `") + in_page + "`").c_str());
            // A width does nothing for inline elements, so each sheet gets this rule as well. It
            // names u, too, so that a sheet reaching the program's elements would show there.
            p.eval(("document.$('main').innerHTML = `<style>" + std::string(row.sheet) +
                    " u, b, i { display: inline-block }</style><b class=b>x</b><p><i class=b>x</i></p>`")
                       .c_str());
            p.settle(20);
            p.expect({{styled, row.styled}});
            // In the saved markup the sheet stands among the page's elements like any other. It
            // must still reach the same ones.
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
            saved.settle(20);
            saved.expect({{styled, row.styled}});
        }
    }
}

// A use shows a copy of the symbol, along with the style inside. The copy may reach no further
// than the original.
TEST(GivenMarkup, StylesNothingByADrawingThatIsUsed) {
    tests::script_page p("<body><b class=b>x</b><div></div>");
    // The rule sets display as well, since the b is inline and would otherwise ignore the width
    // even if the rule reached it.
    p.eval("document.$('div').innerHTML = `<svg><symbol id=i><style>.b { display: block; width: 27px }</style><rect "
           "width=9 height=9 /></symbol></svg><svg><use href='#i'/></svg>`");
    p.settle(20);
    p.eval("new Graphics.Image(document.body)");  // painted, it shows the copy
    p.settle(20);
    p.expect({{"document.$('b').clientWidth == 27", "false"}});
}

// Two mails that the program quotes, or the texts of two pages that it has saved, are strangers to each other.
TEST(GivenMarkup, StylesNothingThatCameFromElsewhere) {
    const char* const texts[] = {"<p><style>.b { width: 27px; display: inline-block }</style><i class=b>x</i></p>",
                                 "<p><i class=b>x</i></p>"};
    // Mails are loaded into sandboxed frames as they are. For saved pages, each text first goes
    // through a page of its own and is written out.
    for (const bool is_saved : {false, true}) {
        tests::script_page p("<body><iframe></iframe><iframe></iframe><main></main>");
        p.eval("const frames = document.$$('iframe'), main = document.$('main')");
        if (!is_saved) p.eval("for (const e of frames) e.setAttribute('sandbox', '')");
        for (const int i : {0, 1}) {
            std::string page = texts[i];
            if (is_saved) {
                tests::script_page first("<body>");
                first.eval(("document.body.append(`" + page + "`)").c_str());
                page = tool::utf8::from_wchars(markup_to_save(*first.view->root())).view();
                // The saved markup carries a number with each mark. Both pages get the same one
                // here, so equal numbers alone mustn't make one text of the two.
                page = std::regex_replace(page, std::regex("anybody [0-9]+"), "anybody 1");  // on another day
            }
            p.eval(("frames[" + std::to_string(i) + "].frame.loadHtml(`" + page + "`)").c_str());
        }
        p.settle(20);
        p.eval("for (const e of frames) main.append(<div>{e.frame.document.$('p').cloneNode(true)}</div>)");
        p.settle(20);
        // Both p now stand in one document, the first with its sheet inside. That sheet still
        // works for its own i and doesn't reach the one after it.
        p.expect({{"main.$$('.b').map(e => e.clientWidth == 27).join()", "true,false"}});
    }
}

// The page has keyframes called own, but none called later, though one of its classes asks for
// them. The text has both.
TEST(GivenMarkup, MovesOnlyWhatStandsWhereItWasPut) {
    // from and to are the same, so the width doesn't depend on when within the nine seconds it is
    // measured.
    tests::script_page p(R"(<style>@keyframes own { from, to { width: 30px } } b { display: block; width: 20px }
        .own { animation: own 9s } .later { animation: later 9s }</style><main></main>)");
    p.eval(R"(const text = "<b class=own></b><b class=later></b>"; document.$("main").innerHTML = `<style>
        @keyframes own { from, to { width: 40px } } @keyframes later { from, to { width: 40px } }</style>` + text;
        document.body.append(<b class="own"/>, <b class="later"/>))");
    p.settle(50);
    // Both b of the text are moved by its own keyframes, to 40. The program's first one takes the
    // page's, 30, and its second finds none called later and keeps the plain 20.
    p.expect({{"document.$$('b').map(e => e.clientWidth).join()", "40,40,30,20"}});
}

// What the page itself says in a sheet counts, also in a copy of it, until somebody writes there.
TEST(GivenMarkup, NamesNoScriptsInASheetOfThePage) {
    // aspect names a function that is called for the elements that a rule matches. The sheet is
    // once a style element and once a pre that a behavior turns into one.
    for (const char* sheet : {"<style id=s>p { aspect: note }</style>",
                              "<style>pre { behavior: style-bag }</style><pre id=s>p { aspect: note }</pre>"}) {
        // Some of these replace what the sheet says and some only add to it. Either way the sheet
        // as a whole no longer counts as the page's own words.
        for (const char* way : {"s.textContent = text", "s.firstChild.data = text", "s.content(text)", "s.value = text",
                                "s.append(document.createTextNode(text))", "s.insertAdjacentHTML('beforeend', text)",
                                "s.replaceChildren(document.createTextNode(text))"}) {
            tests::script_page p(std::string("<body>") + sheet +
                                 "<p>x</p><script>const ran = [], note = () => { ran.push(1) }</script>");
            p.settle(20);
            p.eval("const copy = document.$('#s').cloneNode(true); document.$('#s').replaceWith(copy)");
            p.eval("document.body.append(<p/>)");
            p.settle(20);
            // There are two p by now, one from the markup and one added after the copy took the
            // sheet's place. splice empties ran for the next check.
            EXPECT_EQ(p.eval("ran.splice(0).length"), "2") << sheet;
            p.eval((std::string("{ const s = document.$('#s'), text = 'b { color: red; aspect: note }'; ") + way +
                    "; document.body.append(s, <b/>) }")
                       .c_str());
            p.settle(20);
            // An empty ran adds nothing to the string, so red alone means that the colour was
            // applied and the function wasn't called.
            EXPECT_EQ(p.eval("getComputedStyle(document.$('b')).color + ran"), "red") << sheet << " by " << way;
            // The script of the saved page defines the function again, and where text was only
            // added, the old rule for p is still in the sheet. Even so, nothing may be called.
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
            saved.settle(20);
            EXPECT_EQ(saved.eval("getComputedStyle(document.$('b')).color + ran"), "red") << sheet << " by " << way;
        }
    }
}

// Whatever lies beside the page would be read as a sheet, and what stands in it led away by addresses of pictures.
TEST(GivenMarkup, ReadsNoFilesAsSheets) {
    const std::string folder = testing::TempDir() + "sheets/";
    std::filesystem::create_directory(folder);
    // The files differ only by name. Each stream is closed at the end of its statement, so the
    // files are complete before a page asks for them.
    for (const char* name : {"letters.txt", "look.css"})
        std::ofstream(folder + name) << "p { width: 20px } @set s { :root { width: 20px } }";
    // is_sheet says whether the file is used when a text asks for it. The name decides: .txt
    // doesn't count, not even with .css in the query behind it. As the content-style of a frame,
    // even look.css doesn't.
    const struct {
        const char* markup;
        bool is_sheet;
    } rows[] = {{"<link rel=stylesheet href=letters.txt>", false},
                {"<link rel=stylesheet href='letters.txt?.css'>", false},
                {"<style>@import url(letters.txt);</style>", false},
                {"<style src=letters.txt></style>", false},
                {"<link rel=stylesheet href=look.css>", true},
                {"<style>@import url(look.css);</style>", true},
                {"<p styleset='letters.txt#s'>x", false},
                {"<p styleset='look.css#s'>x", true},
                {"<iframe srcdoc='<p>x' content-style=look.css></iframe>", false}};
    for (const auto& row : rows) {
        for (const bool is_given : {true, false}) {
            const std::string body = is_given ? "<div></div>" : row.markup + std::string("<p>x");
            // The page's address lies in the same folder, so the relative names lead to these
            // files.
            tests::script_page p(body, ("file://" + folder + "page.html").c_str());
            if (is_given) p.eval((std::string("document.$('div').innerHTML = `") + row.markup + "<p>x`").c_str());
            p.settle(100);
            // Where the row has a frame, the p inside it is measured.
            const bool applies =
                p.eval("(document.$('iframe')?.frame.document ?? document).$('p').clientWidth") == "20";
            // Written in the page itself, each of the rows works, whatever the file is called.
            // That also shows that a file left out for a text could be found.
            EXPECT_EQ(applies, row.is_sheet || !is_given) << row.markup << is_given;
        }
    }

    tests::server own([](const std::string& r) {
        return r.starts_with("GET /look") ? tests::answer("b { color: red }", "Content-Type: text/css\r\n")
                                          : tests::answer("p { color: red }", "Content-Type: text/plain\r\n");
    });
    tests::script_page p("<div></div>", own.address("/page.html").c_str());
    p.eval(
        "document.$('div').innerHTML = `<link rel=stylesheet href=wages><link rel=stylesheet href=look.css><p>x</p>"
        "<b>x</b>`");
    const auto is_red = [&](const std::string& e) {
        return p.eval(("getComputedStyle(document.$('" + e + "')).color").c_str()) == "red";
    };
    // Both files have been asked for by then, and the red b shows that one of them is in use. The
    // page then gets more time, in which the plain text would colour the p if it were taken for a
    // sheet.
    tests::update_until(*p.view, [&] { return own.requests().size() == 2 && is_red("b"); });
    p.settle(50);
    EXPECT_FALSE(is_red("p")) << "what a server has is a sheet where it says so";
}

// Whoever comes first, the text gets no classes, and the program doesn't lose its own.
TEST(GivenMarkup, HasSheetsAndSetsOfItsOwn) {
    // prototype gives the matching elements a class, here Own from the page's script. The plain
    // rule sets the width and the set the height, so it can be told which of them was applied.
    constexpr const char* look = "p { width: 20px; prototype: Own } @set s { :root { height: 30px; prototype: Own } }";
    const std::string folder = testing::TempDir() + "named/";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "look.css") << look;
    std::ofstream(folder + "other.css") << "@set s { :root { height: 40px } }";
    tests::server own([&](const std::string& r) {
        return r.starts_with("GET /look") ? tests::answer(look, "Content-Type: text/css\r\n")
                                          : tests::answer("<body>", "Content-Type: text/html\r\n");
    });
    // Three answers are given for each of four elements: width, height and class. The text's first
    // b has the height of the set, but not the class. Its second asks for the same set in another
    // file and gets nothing. The program's p and b have the class as well.
    constexpr const char *text = "document.$('main').innerHTML = `<link rel=stylesheet href=look.css><p>x</p>"
                                 "<b styleset='look.css#s'>x</b><b styleset='none.css#s'>x</b>`",
                         *program = "document.$('nav').append(<link rel='stylesheet' href='look.css'/>, <p/>, "
                                    "<b styleset='look.css#s'/>)",
                         *shown = "document.$$('main b, nav p, nav b').map(e => (e.clientWidth == 20) + ' ' + "
                                  "(e.clientHeight == 30) + ' ' + (e instanceof Own)).join()",
                         *expected = "false true false,false false false,true false true,false true true";
    for (const std::string& address : {"file://" + folder + "page.html", own.address("/page.html")}) {
        // Both want the same look.css. Whoever loads it first must not decide for the other
        // whether it brings classes, so both orders are tried.
        for (const bool is_text_first : {true, false}) {
            tests::script_page p("<style>b { display: block }</style><main></main><nav></nav>"
                                 "<script>globalThis.Own = class extends Element {}</script>",
                                 address.c_str());
            p.settle(20);
            for (const char* step : {is_text_first ? text : program, is_text_first ? program : text}) {
                p.eval(step);
                p.settle(50);
            }
            tests::update_until(*p.view, [&] { return p.eval(shown) == expected; });
            EXPECT_EQ(p.eval(shown), expected) << address << is_text_first;
        }
    }
    // Both files have a set called s, and the name before the # keeps them apart: 30 is from
    // look.css and 40 from other.css.
    tests::script_page p("<p styleset='look.css#s'>x</p><p styleset='other.css#s'>x</p>",
                         ("file://" + folder + "page.html").c_str());
    p.settle(20);
    p.expect({{"document.$$('p').map(e => e.clientHeight).join()", "30,40"}});
}

// A draft may be read as a page again. The sheets of a letter in it would see what is written around them.
TEST(GivenMarkup, HasNoSheetsInEditedPages) {
    // A loaded page keeps a sheet in its head or ahead of all content. In a quote or after the
    // first paragraph it loses it, even with another head tag around it. The last two rows read
    // back what the editor itself has written.
    const struct {
        const char* markup;
        bool has_sheet;
    } rows[] = {{"load(`<head>${look}</head><p>x`, 'x.html')", true},
                {"load(`${look}<p>x`, 'x.html')", true},
                {"load(`<p>x</p><blockquote>${look}</blockquote>`, 'x.html')", false},
                {"load(`<body><p>x</p>${look}`, 'x.html')", false},
                {"load(`<p>x</p>${look}<p>`, 'x.html')", false},
                {"load(`<p>x</p><head>${look}</head>`, 'x.html')", false},
                {"bytesToContent(letter, 'x.html')", false},
                {"sourceToContent(source, 'x.html')", false}};
    for (const auto& row : rows) {
        // This goes before the sheet in the editor's value, so that in the bytes and the source,
        // too, the sheet could seem to belong to the head of a page.
        for (const char* before : {"", "<title>x</title>", "<head>"}) {
            tests::script_page p("<body><htmlarea></htmlarea>");
            p.settle();
            // The bytes and the source are taken at once, before the row replaces the content that
            // they are made of.
            p.eval(
                ("const editor = document.$('htmlarea'), look = '<style>p { width: 20px }</style>'; editor.value = '" +
                 std::string(before) + "' + look + '<p>x'; const letter = editor.htmlarea.contentToBytes(), " +
                 "source = editor.htmlarea.contentToSource()[0]")
                    .c_str());
            p.eval((std::string("editor.htmlarea.") + row.markup).c_str());
            p.settle(20);
            EXPECT_EQ(p.eval("editor.htmlarea.document.$('p').clientWidth") == "20", row.has_sheet)
                << row.markup << before;
        }
    }
}

// A sheet of another server may colour the page, and a server that leads to another one lends it no rights.
TEST(GivenMarkup, ComesFromThePagesOwnPlace) {
    // The page is for the redirect further down. Any other address gives a sheet that sets a
    // colour and names a function of the page.
    tests::server other([&](const std::string& r) {
        return r.starts_with("GET /page") ? tests::answer("<script>1</script>", "Content-Type: text/html\r\n")
                                          : tests::answer("p { color: red; aspect: note }");
    });
    tests::script_page p("<link rel=stylesheet href='" + other.address("/a.css") +
                         "'><p>x</p><script>const ran = [], note = () => { ran.push(1) }</script>");
    tests::update_until(*p.view, [&] { return p.eval("getComputedStyle(document.$('p')).color") == "red"; });
    p.settle(50);
    // The colour and the function are in the same rule. The red p has shown that the rule applies,
    // so an empty ran means that only the function was left out.
    p.expect({{"ran.length", "0"}});

    tests::server own([&](const std::string&) {
        return tests::answer("", "Location: " + other.address("/page") + "\r\n", "302 Found");
    });
    tests::script_page led("", own.address("/").c_str());
    // The root is asked for first, as there may be none while the page is on its way.
    tests::update_until(*led.view, [&] {
        return led.view->root() && led.view->root()->load_state == html::document::progress::loaded;
    });
    // The page was asked for at its own server, but its content came from the other one. So
    // reading the clipboard is refused with an error.
    led.expect({{"Clipboard.readText()", "TypeError: operation disabled"}});
}

}  // namespace
