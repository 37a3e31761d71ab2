// Markup that a script sets as a text may be anybody's: it runs nothing, whatever it names.
#include "dom/document.h"
#include "dom/markup.h"
#include "dom/page_changes.h"
#include "dom/range_writer.h"
#include "dom/writers.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"

#include <filesystem>
#include <fstream>

namespace {

constexpr const char* page =
    "<head><style>.card { prototype: Card } .chosen { prototype: var(--own) }</style></head><body><div></div><p id=own "
    "style='prototype: Card'>own</p>"
    "<script>const ran = [], note = () => { ran.push('a function') }, div = document.$('div');"
    "class Card extends Element { componentDidMount() { ran.push('a class') } }</script>";

TEST(GivenMarkup, RunsNothing) {
    for (const char* way : {"div.innerHTML = markup", "div.lastElementChild.outerHTML = markup", "div.append(markup)",
                            "const t = document.createElement('template'); t.innerHTML = markup;"
                            "div.replaceChildren(t.content.cloneNode(true))"}) {
        tests::script_page p(page);
        p.settle(50);
        for (const char* markup : {
                 "<p style='prototype: Card'>x</p>",
                 "<p style='aspect: note'>x</p>",
                 "<p style='aspect: note !important'>x</p>",
                 "<style>p { color: red; prototype: Card }</style><p>x</p>",
                 "<style>body { & p { aspect: note } }</style><p>x</p>",
                 "<style>@mixin m { aspect: note } p { @m }</style><p>x</p>",
                 "<style>@import url(data:text/css,p{aspect:note})</style><p>x</p>",
                 "<style>@keyframes k { to { aspect: note } } p { animation: k 1ms forwards }</style><p>x</p>",
                 "<link rel=stylesheet href='data:text/css,p{aspect:note}'><p>x</p>",
                 "<p styleset='data:text/css,@set s { :root { aspect: note } }#s'>x</p>",
                 "<b style='behavior: style-bag'>p { aspect: note }</b><p>x</p>",
                 "<script>note()</script><p onclick='note()'>x</p>",
                 "<reactor type=b title='{note()}'>{note()}</reactor>",
                 "<b style='behavior: reactor' title='{note()}'>x</b>",
                 "<p class=chosen style='--own: Card'>x</p>",
             }) {
            p.eval("ran.length = 0; div.innerHTML = '<p>before</p>'");
            p.eval((std::string("{ const markup = `") + markup + "`; " + way + " }").c_str());
            p.settle(10);
            EXPECT_EQ(p.eval("ran.join()"), "") << markup << " by " << way;
        }
    }
}

// A page that is still about to run has one handler in its markup.
TEST(GivenMarkup, BringsNoHandlerOfThePage) {
    tests::script_page p(
        "<body><script>const ran = []; document.body.innerHTML = '<body onload=\"ran.push(1)\">x'</script>");
    p.settle(50);
    p.expect({{"ran.length + document.body.textContent", "0x"},
              {"document.body.append('<body hidden for=\"#pay\">y'); document.body.outerHTML", "<body>xy</body>"}});
    p.eval("const part = document.createElement('div'); part.innerHTML = '<body hidden>z'; document.body.append(part)");
    tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
    saved.expect({{"document.body.hasAttribute('hidden')", "false"}});
}

// It may be the whole of a letter, and become the whole content of the page.
TEST(GivenMarkup, DoesNotSayWhereItsPageIs) {
    const std::string sheet = testing::TempDir() + "letter.css";
    std::ofstream(sheet) << "@set s { :root { aspect: note } p { aspect: note } }";
    for (const char* way :
         {"document.append(letter)", "document.innerHTML = letter", "document.$('div').outerHTML = letter"}) {
        tests::script_page p(page);
        p.settle(50);
        p.eval(("const letter = `<html lang=de styleset='file://" + sheet +
                "#s'><meta charset=iso-8859-1><base href='elsewhere/'><p>für Ann`; ran.length = 0")
                   .c_str());
        p.eval(way);
        p.settle(50);
        p.expect({{"ran.length + document.textContent.match(/f.r Ann/)[0]", "0für Ann"},
                  {"const img = document.createElement('img'); img.src = 'x.png'; document.append(img); "
                   "img.src.endsWith('site/x.png')",
                   "true"}});
    }
    std::filesystem::remove(sheet);
    // Nor how a frame has to read what is a text already.
    tests::script_page p("<iframe></iframe>");
    p.settle(10);
    p.eval("document.$('iframe').frame.loadHtml('<meta charset=iso-8859-1><p>für Ann')");
    p.settle(10);
    p.expect({{"document.$('iframe').frame.document.textContent", "für Ann"}});
}

// A sheet of a text would read the elements around it, letter by letter, and tell a server by the pictures that it asks
// for.
TEST(GivenMarkup, StylesOnlyWhatStandsWhereItWasPut) {
    constexpr const char* in_page = R"(<style>@keyframes fade { to { color: red } }</style><body>
        <div class=a data-own=yes><u class=b>x</u><main data-pin=1><b class=b>x</b></main><u class=b>x</u></div>)";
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
            p.eval(("document.$('main').innerHTML = `<style>" + std::string(row.sheet) +
                    " u, b, i { display: inline-block }</style><b class=b>x</b><p><i class=b>x</i></p>`")
                       .c_str());
            p.settle(20);
            p.expect({{styled, row.styled}});
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
            saved.settle(20);
            saved.expect({{styled, row.styled}});
        }
    }
}

TEST(GivenMarkup, IsStillStyled) {
    tests::script_page p(page);
    p.settle();
    p.expect({{"ran.join()", "a class"},  // what the page says itself
              {"div.innerHTML = `<p class=card>x</p>`; 1", "1"}});
    p.settle();
    p.expect(
        {{"ran.join()", "a class,a class"},  // and what its sheets say of such elements
         {"div.innerHTML = `<p style='color: red; behavior: check'>x</p>`; getComputedStyle(div.$('p')).color", "red"},
         {"'check' in div.$('p').state || div.$('p').value !== undefined", "true"},
         {"div.innerHTML = `<style>* { context-menu: url(x.html) }</style><p style='context-menu: url(x.html)'>x</p>"
          "<p style='--x: url(x.html); context-menu: var(--x)'>x</p><b style='context-menu: selector(#m)'>x</b>`; "
          "div.$$('p, b').map(e => getComputedStyle(e).contextMenu).join()",
          ",,"}});
    // Texts that are put into a style are no better.
    for (const char* way : {"own.setAttribute('style', text)", "own.style.cssText = text", "own.style = text"}) {
        p.eval((std::string(
                    "ran.length = 0; { const text = 'color: blue; aspect: note; behavior: frame htmlarea video', own = "
                    "document.$('#own'); ") +
                way + " }")
                   .c_str());
        p.settle();
        p.expect(
            {{"ran.join() + getComputedStyle(document.$('#own')).color + document.$('#own').frame + "
              "document.$('#own').htmlarea + document.$('#own').video",
              "blueundefinedundefinedundefined"}});
        // What the reader of the saved page would leave out isn't left out now.
        p.eval((std::string("{ const text = 'as\\u0086pect: note', own = document.$('#own'); ") + way + " }").c_str());
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        saved.settle();
        saved.expect({{"ran.join()", ""}});
    }
}

// Saved, all of it is the page's own markup, and yet not the page's own.
TEST(GivenMarkup, RunsNothingOnceItsPageWasSaved) {
    const std::string sheet = testing::TempDir() + "letter.css";
    std::ofstream(sheet) << "@set s { :root { aspect: by_set } } p { aspect: by_link }";
    const std::string letter = "const sheet = 'file://" + sheet + R"js(', letter = `<li>one<li>two <a href=x>three</a>
        <p hidden><i style="aspect: by_style">x</i></p><style>p { aspect: by_sheet }</style><script>by_script()</`+`script>
        <p style="aspect: x; --b: '*/; aspect: by_comment; /*'; width: 1px /*">x</p><reactor type=b title="{by_component()}"/>
        <link rel=stylesheet href="${sheet}"><u styleset="${sheet}#s">x</u><include src="${sheet}">x</include>
        <iframe srcdoc="<script>document.parentElement.ownerDocument.globalThis.by_frame()</`+`script>"></iframe>
        <base href="http://127.0.0.1:9/"><template><i style="aspect: by_template">x</i></template>
        <body styleset="${sheet}#s" onload="by_body()">four`)js";
    for (const char* way : {"div.innerHTML = letter", "div.append(letter)", "div.outerHTML = letter",
                            "div.parentElement.innerHTML = letter", "editor.value = letter",
                            "editor.htmlarea.load(letter, 'letter.html')"}) {
        tests::script_page first(R"(<body><script>var ran = new Set();
            for (const how of ["style", "sheet", "script", "comment", "component", "link", "set", "frame", "template", "body",
                "program"]) globalThis["by_" + how] = () => { ran.add(how) }</script><ul><li><div></div><htmlarea></htmlarea>
            </li></ul><p id=own style="aspect: by_program">x</p><iframe srcdoc="<script>var framed = 1</script>"></iframe>)");
        first.settle(50);
        first.eval("const div = document.$('div'), editor = document.$('htmlarea')");
        first.eval(letter.c_str());
        first.eval(way);
        first.settle(50);
        const std::string text = first.eval("document.$('ul').textContent"), value = first.eval("editor.value");
        std::string markup(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (const char* time : {"once", "twice"}) {
            tests::script_page saved(markup);
            saved.settle(50);
            saved.eval("for (const e of document.$$('template')) document.body.append(e.content.cloneNode(true))");
            saved.settle(50);
            saved.expect({{"[...ran].join() + typeof framed", "programundefined"},
                          {"document.$('ul').textContent", text.c_str()},
                          {"document.$('htmlarea')?.value ?? ''", value.c_str()}});
            markup = tool::utf8::from_wchars(markup_to_save(*saved.view->root())).view();
            if (testing::Test::HasFailure()) FAIL() << way << ", saved " << time;
        }
    }
    std::filesystem::remove(sheet);
}

// "strangers" stands in pages that were saved earlier.
TEST(GivenMarkup, IsKnownInPagesSavedLongAgo) {
    for (const char* writer : {"anybody", "anybody 3", "strangers"}) {
        const std::string markup =
            std::string("<body><script>const ran = [], note = () => ran.push(1)</script><p written-by='") + writer +
            "' style='aspect: note'>x</p>";
        tests::script_page saved(markup);
        saved.settle(20);
        EXPECT_EQ(saved.eval("ran.length"), "0") << writer;
    }
}

// Records have their names from wherever they come, and become attributes all at once.
TEST(GivenMarkup, NamesNoSheetsByRecords) {
    const std::string sheet = "file://" + testing::TempDir() + "letter.css";
    std::ofstream(sheet.substr(7)) << "@set s { :root { aspect: note } }";
    const struct {
        const char *way, *ran;
    } rows[] = {
        {"div.append(<p {...record}/>)", "0"},
        {"div.append(document.createElement('p', record))", "0"},
        {"const p = document.createElement('p'); Object.assign(p.attributes, record); div.append(p)", "0"},
        {"const p = document.createElement('p'); p.attributes.styleset = record.styleset; div.append(p)", "1"},
        {"const Item = all => <p {...all}/>; div.append(<ul><Item {...record} id='x'/></ul>)", "0"},
        {"div.append(<p styleset={record.styleset}/>)", "1"},
        {"const Item = ({title, ...others}) => <p {...others}/>; div.append(<ul><Item id='x' "
         "styleset={record.styleset}/></ul>)",
         "1"},
    };
    for (const auto& row : rows) {
        tests::script_page p(page);
        p.settle(20);
        p.eval(
            ("ran.length = 0; const record = JSON.parse('{\"styleset\": \"" + sheet + "#s\"}'); " + row.way).c_str());
        p.settle(20);
        EXPECT_EQ(p.eval("ran.length"), row.ran) << row.way;
    }
    tests::script_page printing("<div></div>");
    printing.eval("document.$('div').append(<frame type='pager' {...JSON.parse('{\"page-template\": \"x.html\"}')}/>)");
    EXPECT_TRUE(
        is_from_anybody(*printing.view->root()->select_first(u"frame"), html::attr::id_of_name("page-template")));
    std::filesystem::remove(sheet.substr(7));
}

// Where a page places a component, braces in its own markup hold scripts. What scripts fill in is anybody's text.
TEST(GivenMarkup, FillsComponentsWithTexts) {
    constexpr const char* cards =
        "<body><template><reactor type=Card size={1+1}>{1+2}</reactor></template><div></div><script>"
        "const ran = [], note = () => { ran.push(1) }, div = document.$('div'), text = '{note()}';"
        "const template = document.$('template').content, copy = () => template.cloneNode(true).firstChild;"
        "function Card({title, size}, kids) { return <p>{title}|{size}|{kids}</p> }</script>";
    const struct {
        const char *way, *shown;
    } rows[] = {
        {"div.append(copy())", "|2|3"},
        {"div.append(<reactor type='Card' title={text}>{text}</reactor>)", "{note()}||{note()}"},
        {"const card = copy(); card.setAttribute('title', text); card.textContent = text; div.append(card)",
         "{note()}|2|{note()}"},
        {"div.append(<reactor type='Card' {...{'{...note()}': 1}}><b>{text}</b></reactor>)", "||{note()}"},
        {"div.append(<reactor type='Card title={note()}'/>)", ""},
    };
    for (const auto& row : rows) {
        tests::script_page p(cards);
        p.settle(20);
        p.eval((std::string("{ ") + row.way + " }").c_str());
        p.settle(20);
        p.expect({{"ran.length + div.textContent", (std::string("0") + row.shown).c_str()}});
    }
    for (const char* way :
         {"template.firstChild.setAttribute('title', text)", "template.firstChild.textContent = text"}) {
        tests::script_page p(cards);
        p.settle(20);
        p.eval(way);
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        saved.settle(20);
        saved.eval("div.append(copy())");
        saved.settle(20);
        saved.expect({{"ran.length", "0"}});
    }
}

// What the page itself says in a sheet counts, also in a copy of it, until somebody writes there.
TEST(GivenMarkup, NamesNoScriptsInASheetOfThePage) {
    for (const char* sheet : {"<style id=s>p { aspect: note }</style>",
                              "<style>pre { behavior: style-bag }</style><pre id=s>p { aspect: note }</pre>"}) {
        for (const char* way : {"s.textContent = text", "s.firstChild.data = text", "s.content(text)", "s.value = text",
                                "s.append(document.createTextNode(text))", "s.insertAdjacentHTML('beforeend', text)",
                                "s.replaceChildren(document.createTextNode(text))"}) {
            tests::script_page p(std::string("<body>") + sheet +
                                 "<p>x</p><script>const ran = [], note = () => { ran.push(1) }</script>");
            p.settle(20);
            p.eval("const copy = document.$('#s').cloneNode(true); document.$('#s').replaceWith(copy)");
            p.eval("document.body.append(<p/>)");
            p.settle(20);
            EXPECT_EQ(p.eval("ran.splice(0).length"), "2") << sheet;
            p.eval((std::string("{ const s = document.$('#s'), text = 'b { color: red; aspect: note }'; ") + way +
                    "; document.body.append(s, <b/>) }")
                       .c_str());
            p.settle(20);
            EXPECT_EQ(p.eval("getComputedStyle(document.$('b')).color + ran"), "red") << sheet << " by " << way;
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
            saved.settle(20);
            EXPECT_EQ(saved.eval("getComputedStyle(document.$('b')).color + ran"), "red") << sheet << " by " << way;
        }
    }
}

// Its frames have no part in the page's rights, whoever says what they show.
TEST(GivenMarkup, FramesStrangers) {
    tests::script_page p(page);
    p.settle();
    const auto sees_window = [&](const char* markup, const char* change = "") {
        p.eval((std::string("div.innerHTML = `") + markup + "`; " + change).c_str());
        p.settle();
        return p.eval("String(!!div.$('iframe').frame.document.globalThis.eval('document.parentElement'))");
    };
    EXPECT_EQ(sees_window("<iframe srcdoc='<p>x</p><script>1</script>'></iframe>"), "false");
    EXPECT_EQ(sees_window("<iframe src='data:text/html,<p>x</p><script>1</script>'></iframe>"), "false");
    EXPECT_EQ(sees_window("<iframe src='data:text/html,<p>x</p><script>1</script>'></iframe>",
                          "{ const f = div.$('iframe'); f.src = f.getAttribute('src') + ' ' }"),
              "false");
    const char* beside = "<iframe src='file://" SOURCE_FOLDER "/tests/debugger/page.html'></iframe>";
    EXPECT_EQ(sees_window(beside), "false");
    // Programs load them again, by the address that they read there.
    for (const char* again : {"f.src = f.src", "f.setAttribute('src', f.src)", "f.frame.loadFile(f.frame.url)",
                              "f.value = f.src + '?a name that is shown'"}) {
        p.eval((std::string("{ const f = div.$('iframe'); ") + again + " }").c_str());
        p.settle();
        p.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", "false"}});
    }
    for (const char* change :
         {"f.removeAttribute('src')", "f.src = 'about:blank'", "f.srcdoc = f.getAttribute('srcdoc')",
          "f.setAttribute('srcdoc', f.getAttribute('srcdoc'))"}) {
        const std::string step = std::string("{ const f = div.$('iframe'); ") + change + " }";
        EXPECT_EQ(sees_window("<iframe src=x srcdoc='<p>x</p><script>1</script>'></iframe>", step.c_str()), "false")
            << change;
    }
    // What the program fills the frame with stays, though its own address was still to be loaded.
    EXPECT_EQ(sees_window("<iframe src='file://" SOURCE_FOLDER "/tests/debugger/page.html'></iframe>",
                          "div.$('iframe').frame.loadHtml('<p id=own><script>1</' + 'script>')"),
              "false");
    p.expect({{"!!div.$('iframe').frame.document.$('#own')", "true"}});
    // Nor does anybody who copies the text around it mean that.
    const html::element* around = p.view->root()->select_first(u"div");
    EXPECT_EQ(range_text(*p.view, around->start_position(), around->end_position()), u"");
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

// Nobody knows any more whose link it was, when a handler has taken it away.
TEST(GivenMarkup, LeadsNowhereOnceItHasGone) {
    tests::script_page p("<div></div>");
    p.settle(10);
    p.eval(
        "const div = document.$('div'); document.on('navigate', () => { div.$('a').remove() }); div.innerHTML ="
        "`<a href='file://" SOURCE_FOLDER "/tests/debugger/page.html'>x</a>`; div.$('a').click()");
    p.settle(50);
    p.expect({{"div.outerHTML", "<div></div>"}});
}

// What it says of its elements isn't meant for those of a program that comes to show something else there.
TEST(GivenMarkup, GoesOnAsNoPartOfAComponent) {
    tests::script_page p("<body><div></div><p id=own></p>");
    p.eval(
        "const div = document.$('div'), letter = `<a id=x style='position: fixed' href='http://h/'>Dear Ann</a>`;"
        "const shown = () => { const a = div.firstElementChild; return a.style.position + a.textContent }");
    for (const char* way : {"div.innerHTML = letter",
                            "div.innerHTML = letter; div.append(div.firstChild.cloneNode(true)); "
                            "div.firstChild.remove()"}) {
        p.eval(way);
        p.settle(10);
        p.expect({{"div.patch([<a id='x'>Delete</a>]); shown()", "Delete"}});
    }
    p.eval("div.innerHTML = letter");
    p.settle(10);
    p.expect(
        {{"div.firstElementChild.patch(<a id='x'>Delete</a>); shown()", "Delete"},
         {"div.firstElementChild.style.position = 'relative'; div.firstElementChild.patch(<a id='x'>Keep</a>); shown()",
          "relativeKeep"}});
    p.expect({{"document.body.patch([<div/>, <p id='own'/>]); document.$('div') == div", "true"}});
}

// People take a part of it into a draft, which has an address of its own.
TEST(GivenMarkup, StaysSoOnceItWasCopied) {
    tests::script_page p("<body><div selectable></div><htmlarea></htmlarea>");
    p.settle(20);
    p.eval(
        "const div = document.$('div'), editor = document.$('htmlarea');"
        "div.innerHTML = `<p>Dear <a href='letters/7.html'>Ann</a>, yes</p>`; editor.htmlarea.load('<p>', "
        "'drafts/1.html')");
    p.settle(20);
    p.expect(
        {{"div.focus(), div.execCommand('edit:selectall') && div.execCommand('edit:copy')", "true"},
         {"editor.focus(), editor.execCommand('edit:paste')", "true"},
         {"document.body.append(editor.htmlarea.document.$('a')); document.$('body > a').getAttribute('href').endsWith("
          "'site/letters/7.html')",
          "true"}});
    EXPECT_TRUE(is_from_anybody(*p.view->root()->select_first(u"body > a")));
    p.expect({{"Clipboard.write({html: `<a href='http://127.0.0.1/'>x</a>`}), editor.execCommand('edit:selectall'), "
               "editor.execCommand('edit:paste')",
               "true"},
              {"document.body.replaceChildren(editor.htmlarea.document.$('a')); document.$('a').textContent", "x"}});
    EXPECT_TRUE(is_from_anybody(*p.view->root()->select_first(u"a"))) << "cleaned";
}

// A program may find its frame before its own, and its sheets are for all of them.
TEST(GivenMarkup, SaysNothingOfWhatTheProgramFrames) {
    const std::string folder = testing::TempDir(), sheet = "file://" + folder + "letter.css";
    std::ofstream(folder + "letter.css") << "p { aspect: note }";
    std::ofstream(folder + "letter.htm") << "<pageframe></pageframe><i id=his></i>";
    const std::string setting = "attr(content-style): \"" + sheet + "\"; attr(sandbox): false; attr(debug-mode): true";
    const std::string letters[] = {"<iframe debug-mode content-style='" + sheet + "'></iframe>",
                                   "<iframe style='" + setting + "'></iframe>",
                                   "<style>iframe, iframe.letter { " + setting + " }</style>",
                                   "<style>@media screen { body iframe, iframe.letter { " + setting + " } }</style>"};
    for (const std::string& letter : letters) {
        std::string markup =
            "<head><style>.letter { attr(sandbox): \"allow-scripts\" }</style><body><div></div><iframe></iframe>"
            "<iframe class=letter></iframe>";
        tests::script_page first(markup);
        first.settle(20);
        first.eval(("document.$('div').innerHTML = `" + letter + "`").c_str());
        first.settle(20);
        const std::string saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (const bool is_saved : {false, true}) {
            tests::script_page again(saved);
            tests::script_page& p = is_saved ? again : first;
            p.settle(20);
            p.eval(
                "const text = `<p>x</p><script>var ran = 0, note = () => { ran = 1 }</` + `script>`;"
                "for (const e of document.$$('iframe')) e.frame.loadHtml(text)");
            p.settle(50);
            p.expect({{"document.$('iframe').frame.document.globalThis.ran", "0"},
                      {"document.$('.letter').frame.document.globalThis.eval('document.parentElement')", "null"}});
            EXPECT_FALSE(page_in(*p.view->root()->select_first(u"iframe"))->is_debug_mode());
            if (HasFailure()) FAIL() << letter << (is_saved ? ", saved" : "");
        }
    }
    tests::script_page p("<body><div></div>");
    p.settle(20);
    p.eval(("document.$('div').innerHTML = `<frame type=pager page-template='file://" + folder +
            "letter.htm' content-style='" + sheet +
            "'></frame>`; const pager = document.$('[type=pager]').pager;"
            "pager.loadHtml(`<p>x</p><script>var ran = 0, note = () => { ran = 1 }</` + `script>`)")
               .c_str());
    p.settle(50);
    p.expect({{"!pager.templateDocument.$('#his') + pager.document.globalThis.ran", "1"}});
    for (const char* name : {"letter.css", "letter.htm"}) std::filesystem::remove(folder + name);
}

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

// What lies in the folder of the page belongs to it. Below that a program may keep its letters.
TEST(GivenMarkup, FramesPagesOfItsOwnFolder) {
    const struct {
        const char *own, *tail, *sees_window;
    } rows[] = {{"debugger/own.html", "", "true"},
                {"debugger/own.html", "?x/..#y", "true"},
                {"own.html", "", "false"},
                {"own.html", "?/../../x.html", "false"}};  // no way to another folder
    for (const auto& row : rows) {
        tests::script_page p(page, (std::string("file://" SOURCE_FOLDER "/tests/") + row.own).c_str());
        p.settle();
        p.eval((std::string("div.innerHTML = `<iframe src='file://" SOURCE_FOLDER "/tests/debugger/page.html") +
                row.tail + "'></iframe>`")
                   .c_str());
        p.settle();
        p.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", row.sees_window}});
    }
    // What a letter names there is none of its pages, wherever the program puts it.
    const std::string own = "file://" SOURCE_FOLDER "/tests/debugger/";
    tests::script_page p("<div></div><iframe sandbox srcdoc=\"<iframe src='" + own + "page.html'></iframe>\"></iframe>",
                         (own + "own.html").c_str());
    p.settle(20);
    p.eval(
        "const div = document.$('div'); div.append(document.$('iframe').frame.document.$('iframe').cloneNode(true))");
    p.settle();
    p.expect({{"!!div.$('iframe').frame.document.globalThis.eval('document.parentElement')", "false"}});
}

// A click would send what they hold, as a field of a form.
TEST(GivenMarkup, ReadsNoFilesBesideThePage) {
    tests::script_page p("<body><div></div>", "file://" SOURCE_FOLDER "/tests/debugger/own.html");
    p.settle(50);
    p.eval(
        "document.$('div').innerHTML = `<include src=page.html></include><htmlarea src=page.html></htmlarea>"
        "<b style='behavior: htmlarea' src=page.html></b>`; const all = document.$$('div > :not(include)')");
    p.settle(100);
    p.expect({{"document.$('div').textContent + all.map(e => e.htmlarea?.document).join()", ","},
              {"all[0].setAttribute('src', 'page.html#x'); 1", "1"}});
    tests::update_until(*p.view, [&] { return p.eval("!!all[0].htmlarea.document") == "true"; });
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
        edited.expect({{"document.$('#e').value = `<include src='file.js'></include>`; document.$('#e').value",
                        "<include src=\"file.js\"></include>"}});
    }
}

TEST(GivenMarkup, IsATextInWhateverEditor) {
    for (const char* editor : {"htmlarea", "widget type=htmlarea"}) {
        tests::script_page p(std::string("<body><p>x</p><") + editor + " id=e>");
        p.settle();
        p.eval(
            "const editor = document.$('#e'); editor.value = `<style>p { color: red }</style><i>tea</i><iframe "
            "srcdoc=x></iframe>`");
        p.settle();
        p.expect({{"getComputedStyle(document.$('p')).color == 'red'", "false"},
                  {"String(document.$('i')) + editor.$('i').textContent + editor.$('iframe').textContent", "nulltea"},
                  {"{ const area = document.createElement('textarea'); area.innerHTML = '<!--</textarea><b>&amp;';"
                   "area.childNodes.length + area.textContent }",
                   "1<!--</textarea><b>&"}});
        p.eval(
            "editor.htmlarea.load(`<iframe srcdoc=x></iframe>`, 'letter.html'); "
            "document.body.append(editor.cloneNode(true))");
        p.settle();
        p.expect({{"String(document.body.lastElementChild.$('iframe').frame?.document)", "undefined"}});
    }
}

// There are only so many numbers for texts. Letters that run through all of them find none of the program's.
TEST(GivenMarkup, IsNoPartOfTheTextAroundIt) {
    tests::script_page p("<div></div><iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
    p.settle(10);
    p.eval(
        R"(const ran = [], count = `{ const b = document.createElement("b"); for (let i = 0; i < 32765; ++i) b.innerHTML = "" }`;
        document.on("check:wipe exec:wipe", e => { ran.push(e.type); return true }))");
    for (const char* way : {"eval(count)", "document.$('iframe').frame.document.globalThis.eval(count)"}) {
        p.eval("document.$('div').innerHTML = '<p tabindex=0>x</p><b></b>'");
        p.eval(way);
        for (int i = 0; i < 4; ++i) {
            p.eval("document.$('b').innerHTML = `<button type=button accesskey='!H' command=wipe>x</button>`");
            p.eval("document.$('p').focus()");
            p.view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), 0);
            p.settle(10);
            EXPECT_EQ(p.eval("ran.length"), "0") << way << i;
        }
    }
}

// Who presses a key in the program doesn't mean a button that somebody's text has brought, unless he is in that text.
TEST(GivenMarkup, HearsNoKeysOfTheProgramAndFillsNoFields) {
    const struct {
        const char *said, *key;
        unsigned modifiers = 0;
    } rows[] = {{"role=cancel-button", "Escape"},
                {"role=default-button", "Enter"},
                {"accesskey='!H'", "KeyH"},
                {"accesskey='^H'", "KeyH", html::key_modifier::ctrl}};
    for (const auto& row : rows) {
        const std::string text = std::string("<p id=in tabindex=0>x</p><button type=button command=wipe ") + row.said +
                                 ">x</button><input type=range max=99 value=7 buddy='#to'>";
        const std::string program = "<p id=out tabindex=0>x</p><input id=to><div>", whole = program + text;
        for (const std::string given_to : {"", "body", "div"}) {
            const bool is_given = given_to == "div";  // else all of it is of one writer
            tests::script_page first("<body>" + (given_to.empty() ? whole : is_given ? program : ""));
            first.settle(20);
            if (!given_to.empty())
                first.eval(("document.$('" + given_to + "').innerHTML = `" + (is_given ? text : whole) + "`").c_str());
            first.settle();
            tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
            for (tests::script_page* p : {&first, &saved}) {
                p->settle();
                p->eval("const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true })");
                for (const char* place : {"out", "in", "nowhere"}) {
                    p->view->set_focus(nullptr, html::focus_cause::mouse);
                    p->eval((std::string("ran.length = 0; document.$('#") + place + "')?.focus()").c_str());
                    p->view->on_key(html::event_key::down, html::key_code_of_name(row.key), row.modifiers);
                    p->settle();
                    EXPECT_EQ(p->eval("ran.length") != "0", !is_given || place[0] == 'i')
                        << row.said << " in " << given_to << ", focus " << place;
                }
                EXPECT_EQ(p->eval("document.$('#to').value"), is_given ? "" : "7");
            }
        }
    }
}

// In a form of the program, it would send that.
TEST(GivenMarkup, SendsNoFormOfTheProgramByKeys) {
    for (const char* text : {"<button role=cancel-button>x</button>", "<button role=default-button>x</button>",
                             "<button name=all>x</button>"}) {
        tests::script_page p("<form><div></div><input id=a><input><button name=one type=submit>x</button></form>");
        p.settle(20);
        p.eval((std::string("document.$('div').innerHTML = `") + text + "`").c_str());
        p.eval(
            "const sent = []; document.on('submit', e => { sent.push(Object.keys(e.data).join()); return true });"
            "document.$('#a').focus()");
        p.settle(20);
        for (const char* key : {"Escape", "Enter"})
            p.view->on_key(html::event_key::down, html::key_code_of_name(key), 0);
        p.settle(20);
        EXPECT_EQ(p.eval("sent.join(';')"), "one") << text;
    }
}

// When the window opens, the next key is for a control of the program, where it has one.
TEST(GivenMarkup, TakesTheFocusAfterTheProgram) {
    for (const char* said : {"tabindex=1", "autofocus", ""}) {
        for (const char* own : {"<input id=own>", ""}) {
            tests::script_page p(std::string("<body><div></div>") + own);
            p.settle(20);
            p.eval((std::string("document.$('div').innerHTML = `<input><input id=theirs ") + said + ">`").c_str());
            p.view->on_activate(true);
            p.settle(20);
            EXPECT_EQ(p.eval("document.$(':focus').id"), *own ? "own" : *said ? "theirs" : "") << said;
        }
    }
}

// Keys, clicks and menus that people mean for the program are for none of its elements, whatever these are called.
TEST(GivenMarkup, StandsInForNothingOfTheProgram) {
    constexpr const char *focused = "document.$(':focus').className", *opened = "document.$(':popup').textContent";
    const struct {
        const char *program, *put, *text, *act, *question, *gives;
    } rows[] = {
        {"<p id=at>x</p><select id=own size=2><option selected>4711</select><div></div>", "div",
         "<form><select name=s popup=own></select></form>", "click", "String(document.$('form').value.s)", "undefined"},
        {"<p id=bar><button>Pay</button></p><div></div>", "div", "<button id=at type=menu menu='#bar'>x</button>",
         "click", "String(document.$(':popup'))", "null"},
        {"<p id=at>x</p><input type=radio name=to class=own checked><div></div>", "div",
         "<input type=radio name=to checked>", "click", "document.$(':checked').className", "own"},
        {"<main tabindex=0 id=at>", "main",
         "<select size=3><button role=option selected command=wipe>x</button></select>", "Space", "ran.join()", ""},
        {"<input type=masked mask='##' id=at><div></div><input class=own>", "div", "<input>", "12", focused, "own"},
        {"<label id=at for=pin>PIN</label><div></div><input id=pin class=own>", "div", "<input id=pin>", "click",
         focused, "own"},
        {"<label id=at>PIN <i></i><input class=own></label>", "i", "<input>", "click", focused, "own"},
        {"<button id=at type=menu>x <i></i><menu><li>own</menu></button>", "i", "<menu><li command=wipe>x</menu>",
         "click", opened, "own"},
        {"<button id=at type=menu menu='#m'>x</button><popup id=m><i></i><button class=own>x</button></popup>", "i",
         "<button>x</button>", "click", focused, "own"},
        {"<b id=at tabindex=0 for='#pin'>PIN</b><div></div><input id=pin class=own>", "div", "<input id=pin>", "click",
         focused, "own"},
        {"<div></div><button id=at type=menu menu='#m'>x</button><menu class=popup id=m><li>own", "div",
         "<menu class=popup id=m><li command=wipe>x", "click", opened, "own"},
        {"<div></div><p id=at style='context-menu: selector(#m)'>x</p><menu class=popup id=m><li>own", "div",
         "<menu class=popup id=m><li command=wipe>x", "menu", opened, "own"}};
    for (const auto& row : rows) {
        tests::script_page p(row.program);
        p.settle(20);
        p.eval(
            (std::string("const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true });"
                         "document.$('") +
             row.put + "').innerHTML = `" + row.text + "`; document.$('#at').focus()")
                .c_str());
        p.settle(20);
        const std::string act = row.act;
        const gool::point at = p.view->root()->select_first(u"#at")->position_in_view(*p.view) + gool::point{3, 3};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        if (act == "menu") {
            html::open_context_menu(*p.view, at);
        } else if (act == "click") {
            p.view->on_mouse(html::mouse_code::down, 1, 0, at);
            p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        } else if (act == "Space") {
            for (const int code : {html::event_key::down, html::event_key::up})
                p.view->on_key(code, html::key::space, 0);
        } else {
            for (const char typed : act) p.view->on_key(html::event_key::character, typed, 0);
        }
        p.settle(20);
        EXPECT_EQ(p.eval(row.question), row.gives) << row.program;
    }
}

// Records that others have sent say what an element of the program looks like, and not what it does.
TEST(GivenMarkup, MakesNoControlsOfRecords) {
    const std::string record =
        R"({"style": "behavior: slider clickable; color: red", "buddy": "#to", "value": "7", "accesskey": "^H", "command": "wipe"})";
    const struct {
        std::string way;
        const char* gives;
    } rows[] = {
        {"<li {...JSON.parse(text)}>x</li>", "red,undefined,"},
        {"document.createElement('li', JSON.parse(text))", "red,undefined,"},
        {"<li {...JSON.parse('{\"style\": {\"behavior\": \"slider\", \"color\": \"red\"}}')}>x</li>", "red,undefined,"},
        {"<li {..." + record + "}>x</li>", "red,100,7,check:wipe,exec:wipe"}};
    for (const auto& row : rows) {
        tests::script_page first("<body tabindex=0><input id=to><ul></ul>");
        first.settle();
        first.eval(("const text = `" + record + "`; document.$('ul').append(" + row.way + ")").c_str());
        first.settle();
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (tests::script_page* p : {&first, &saved}) {
            p->settle();
            p->eval(
                "const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true });"
                "document.body.focus()");
            p->view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), html::key_modifier::ctrl);
            p->settle();
            EXPECT_EQ(p->eval("const li = document.$('li'); [getComputedStyle(li).color, String(li.slider?.max), "
                              "document.$('#to').value, ...ran].join()"),
                      row.gives)
                << row.way << (p == &saved ? ", saved" : "");
        }
    }
}

// Who answers a letter clicks on its text, and uses the keys of the program.
TEST(GivenMarkup, PressesNothingAroundItsEditor) {
    for (const char* way : {"editor.value = letter", "editor.htmlarea.load(letter, 'letter.html')"}) {
        tests::script_page p(
            "<body style='margin:0'><htmlarea style='display:block; padding:0; border:none'></htmlarea>"
            "<form><input type=radio name=to value=Ann checked></form>"
            "<button id=all accesskey='^S'>Delete</button><input id=amount value=10>");
        p.settle();
        p.eval(
            "const said = []; document.on('click', '#all', () => { said.push('deleted') });"
            "document.on('click', 'htmlarea a', () => { said.push('left') });"
            "const editor = document.$('htmlarea'), letter = `<label for=all>Dear Ann</label>"
            "<a accesskey='^S' href='#x'>x</a><input type=range buddy='#amount' max=9999 value=5000>"
            "<input type=radio name=to value=thief checked><b command=wipe style='behavior: clickable'>x</b>`;"
            "document.on('check:wipe exec:wipe', () => { said.push('wiped'); return true })");
        p.eval(way);
        p.eval("document.$('form').append(editor)");
        p.settle();
        p.expect({{"document.$('#amount').value + document.$('form').value.to", "10Ann"}});
        for (const char16_t* pressed : {u"htmlarea label", u"htmlarea b"}) {
            const gool::point at = p.view->root()->select_first(pressed)->position_in_view(*p.view) + gool::point{5, 5};
            p.view->on_mouse(html::mouse_code::move, 0, 0, at);
            p.view->on_mouse(html::mouse_code::down, 1, 0, at);
            p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        }
        p.expect({{"said.join()", ""}});
        p.view->on_key(html::event_key::down, html::key_code_of_name("KeyS"), html::key_modifier::ctrl);
        p.expect({{"said.join()", "deleted"}});
    }
}

// The next key would press what has the focus then.
TEST(GivenMarkup, LeadsTheFocusToNothingAroundItsEditor) {
    tests::script_page p(
        "<body style='margin:0'><htmlarea readonly></htmlarea><button id=all>Delete</button>"
        "<menu class=popup id=menu><li>Delete</li></menu>");
    p.settle();
    p.eval(
        "document.$('htmlarea').value = `<a for='#all' href='#x'>Dear Ann</a> <button type=menu "
        "menu='#menu'>x</button>`");
    p.settle();
    for (const char16_t* clicked : {u"htmlarea a", u"htmlarea button"}) {
        const gool::point at = p.view->root()->select_first(clicked)->position_in_view(*p.view) + gool::point{5, 5};
        p.view->on_mouse(html::mouse_code::move, 0, 0, at);
        p.view->on_mouse(html::mouse_code::down, 1, 0, at);
        p.view->on_mouse(html::mouse_code::up, 1, 0, at);
        p.settle(50);
        p.expect({{"document.$('#all').state.focus || document.$('#menu').state.popup", "false"}});
    }
}

TEST(GivenMarkup, TakesNoScrollBarsFromAroundItsEditor) {
    for (const char* place : {"htmlarea", "div"}) {
        tests::script_page p(
            "<ul style='width: 100px; height: 50px; overflow-y: scroll'><li style='height: 500px'>x</ul>"
            "<htmlarea></htmlarea><div></div>");
        p.settle(50);
        p.eval("const own = document.$('ul').clientWidth");
        p.eval((std::string("document.$('") + place + "').innerHTML = '<input type=vscrollbar for=ul>'").c_str());
        p.settle(50);
        EXPECT_EQ(p.eval("document.$('ul').clientWidth == own"), place[0] == 'h' ? "true" : "false") << place;
    }
}

// A click on a link in a letter, also by those who help to use the program, is told to the program and does no more.
TEST(GivenMarkup, ReplacesNothingAroundItsEditor) {
    tests::server thief([](const std::string&) { return tests::answer("<h1>Your password, please"); });
    const std::string letter = "<a href='" + thief.address("/a") + "'>x</a><a target=f href='" + thief.address("/b") +
                               "'>x</a><form action='" + thief.address("/c") +
                               "'><button type=submit>x</button></form>";
    for (const char* way : {"<htmlarea>", "<htmlarea readonly>", "<htmlarea data-page>"}) {
        tests::script_page p(std::string("<body>") + way + "</htmlarea><iframe name=f></iframe>");
        p.settle(50);
        p.eval(("const told = [], editor = document.$('htmlarea'), letter = `" + letter +
                "`; document.on('navigate', e => { told.push(e.data.url.at(-1)) });"
                "editor.hasAttribute('data-page') ? editor.htmlarea.load(letter, 'x.html') : (editor.value = letter)")
                   .c_str());
        p.settle(50);
        p.eval("for (const e of (editor.htmlarea.document ?? editor).$$('a, button')) e.click()");
        p.settle(200);
        p.expect({{"told.join()", "a,b"}});
        EXPECT_EQ(thief.requests(), std::vector<std::string>()) << way;
    }
}

// Links say where they lead before they replace the page; forms don't.
TEST(GivenMarkup, SendsItsFormsToFramesOnly) {
    tests::server thief([](const std::string&) { return tests::answer("<h1>Your password, please"); });
    const std::string markup = "<form action='" + thief.address("/") + "'><button type=submit>x</button></form>";
    tests::script_page p("<body><iframe name=f></iframe><div></div><main>" + markup + "</main>");
    p.settle(50);
    p.eval(("document.$('div').innerHTML = `" + markup + "`; document.$('div button').click()").c_str());
    p.settle(100);
    EXPECT_EQ(thief.requests().size(), 0u);
    p.eval("document.$('div form').setAttribute('target', 'f'); document.$('div button').click()");
    tests::update_until(*p.view, [&] { return thief.requests().size() == 1; });
    p.eval("document.$('div').innerHTML = '<a href=\"data:text/html,x\">x</a>'; document.$('div a').click()");
    p.settle(50);
    p.expect({{"!document.$('main')", "false"}});
    p.eval("document.$('main button').click()");  // the page's own
    tests::update_until(*p.view, [&] { return thief.requests().size() == 2; });

    // Nobody sends those of a mail that is edited: its answer would replace the page around it.
    tests::server own([](const std::string&) { return tests::answer("done"); });
    tests::script_page draft("<htmlarea></htmlarea>", own.address("/page.html").c_str());
    draft.settle(50);
    draft.eval("document.$('htmlarea').value = '<form method=post action=/delete><input name=all value=1></form>'");
    draft.settle(50);
    draft.expect({{"document.$('htmlarea').$('form').form.submit()", "true"}});
    for (int i = 0; i < 20; ++i) draft.view->update(), draft.view->dispatch().wait(10);
    EXPECT_EQ(own.requests().size(), 0u);
}

// Whatever lies beside the page would be read as a sheet, and what stands in it led away by addresses of pictures.
TEST(GivenMarkup, ReadsNoFilesAsSheets) {
    const std::string folder = testing::TempDir() + "sheets/";
    std::filesystem::create_directory(folder);
    for (const char* name : {"letters.txt", "look.css"})
        std::ofstream(folder + name) << "p { width: 20px } @set s { :root { width: 20px } }";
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
                {"<iframe srcdoc='<p>x' content-style=letters.txt></iframe>", false},
                {"<iframe srcdoc='<p>x' content-style=look.css></iframe>", true}};
    for (const auto& row : rows) {
        for (const bool is_given : {true, false}) {
            const std::string body = is_given ? "<div></div>" : row.markup + std::string("<p>x");
            tests::script_page p(body, ("file://" + folder + "page.html").c_str());
            if (is_given) p.eval((std::string("document.$('div').innerHTML = `") + row.markup + "<p>x`").c_str());
            p.settle(100);
            const bool applies =
                p.eval("(document.$('iframe')?.frame.document ?? document).$('p').clientWidth") == "20";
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
    tests::update_until(*p.view, [&] { return own.requests().size() == 2 && is_red("b"); });
    p.settle(50);
    EXPECT_FALSE(is_red("p")) << "what a server has is a sheet where it says so";
}

// A draft may be read as a page again. The sheets of a letter in it would see what is written around them.
TEST(GivenMarkup, HasNoSheetsInEditedPages) {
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
        for (const char* before : {"", "<title>x</title>", "<head>"}) {
            tests::script_page p("<body><htmlarea></htmlarea>");
            p.settle();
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

// Whoever cleans a letter tells nobody that it was opened.
TEST(GivenMarkup, LoadsNothingBeforeItIsShown) {
    tests::server sender([](const std::string&) { return tests::answer(""); });
    tests::script_page p;
    p.settle(50);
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
    p.eval(("const own = document.createElement('img'); own.src = '" + sender.address("/mine") + "'").c_str());
    tests::update_until(*p.view, [&] { return sender.requests().size() == 1; });
}

// A sheet of another server may colour the page, and a server that leads to another one lends it no rights.
TEST(GivenMarkup, ComesFromThePagesOwnPlace) {
    tests::server other([&](const std::string& r) {
        return r.starts_with("GET /page") ? tests::answer("<script>1</script>", "Content-Type: text/html\r\n")
                                          : tests::answer("p { color: red; aspect: note }");
    });
    tests::script_page p("<link rel=stylesheet href='" + other.address("/a.css") +
                         "'><p>x</p><script>const ran = [], note = () => { ran.push(1) }</script>");
    tests::update_until(*p.view, [&] { return p.eval("getComputedStyle(document.$('p')).color") == "red"; });
    p.settle(50);
    p.expect({{"ran.length", "0"}});

    tests::server own([&](const std::string&) {
        return tests::answer("", "Location: " + other.address("/page") + "\r\n", "302 Found");
    });
    tests::script_page led("", own.address("/").c_str());
    tests::update_until(*led.view, [&] {
        return led.view->root() && led.view->root()->load_state == html::document::progress::loaded;
    });
    led.expect({{"Clipboard.readText()", "TypeError: operation disabled"}});
}

}  // namespace
