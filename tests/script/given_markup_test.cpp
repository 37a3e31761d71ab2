// Markup that a script sets as a text may be anybody's: it runs nothing, whatever it names.
#include "dom/document.h"
#include "dom/markup.h"
#include "dom/writers.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"

#include <filesystem>
#include <fstream>

namespace {

// Loads small pages through `tests::script_page`, lets scripts put texts, records or copies into
// the tree, and checks that nothing such a text names gets called while plain styling of it still
// works. Calls show up in a list or set named `ran` in many cases; others read the marks of
// elements through `is_from_anybody` and `is_quoted`. Many cases then serialise the tree with
// `markup_to_save` and load the result as a new page, some of them twice, because the difference
// between the program's markup and a filled-in text must outlive saving. This shared `page` has a
// `note` function and a `Card` class that report to `ran`.
constexpr const char* page =
    "<head><style>.card { prototype: Card } .chosen { prototype: var(--own) }</style></head><body><div></div><p id=own "
    "style='prototype: Card'>own</p>"
    "<script>const ran = [], note = () => { ran.push('a function') }, div = document.$('div');"
    "class Card extends Element { componentDidMount() { ran.push('a class') } }</script>";

// Crosses the ways of inserting markup with texts that name `note` or `Card` by different routes:
// inline style, nested and imported sheets, mixins, animations, sets, handlers and components. A
// failure prints the markup and the way, so the route that got through can be told from the
// output.
TEST(GivenMarkup, RunsNothing) {
    // The second way needs a last child of the DIV to replace, which the reset before each round
    // provides. The fourth goes through a template, so what is known of a text has to survive
    // `cloneNode` too.
    for (const char* way : {"div.innerHTML = markup", "div.lastElementChild.outerHTML = markup", "div.append(markup)",
                            "const t = document.createElement('template'); t.innerHTML = markup;"
                            "div.replaceChildren(t.content.cloneNode(true))"}) {
        // One page serves the whole list of texts for a way. Settling first lets the page's own
        // `#own` mount as a `Card`, so that its entry is in `ran` before the first reset and can't
        // turn up in a later round.
        tests::script_page p(page);
        p.settle(50);
        // In the last row the page's own rule for `.chosen` takes part: it asks for `var(--own)`,
        // and the text supplies `Card` as the value. The rule is the program's, but the name in it
        // is the text's, so no class may come of it.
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
            // The outer braces make a block, so that `const markup` and `const t` can be declared
            // again in the next round on the same page. Backticks leave the single quotes in the
            // texts alone.
            p.eval((std::string("{ const markup = `") + markup + "`; " + way + " }").c_str());
            // Some routes take effect after the insertion, such as the animation of 1ms. Reading
            // `ran` at once could pass before they had their chance.
            p.settle(10);
            EXPECT_EQ(p.eval("ran.join()"), "") << markup << " by " << way;
        }
    }
}

// A page that is still about to run has one handler in its markup.
TEST(GivenMarkup, BringsNoHandlerOfThePage) {
    // The script sets the content of BODY while the page is still loading, so its load event is
    // yet to come. Were the `onload` of the text carried over to the real BODY, that event would
    // call it and the first row would give "1x" instead of "0x".
    tests::script_page p(
        "<body><script>const ran = []; document.body.innerHTML = '<body onload=\"ran.push(1)\">x'</script>");
    p.settle(50);
    // The second row builds on the "x" of the first: of the appended BODY tag just its content "y"
    // arrives, without `hidden` or `for`.
    p.expect({{"ran.length + document.body.textContent", "0x"},
              {"document.body.append('<body hidden for=\"#pay\">y'); document.body.outerHTML", "<body>xy</body>"}});
    // An HTML parser that meets a second BODY tag adds its attributes to the BODY it has. The
    // nested one is therefore saved and read again, to see that `hidden` doesn't reach the page
    // that way.
    p.eval("const part = document.createElement('div'); part.innerHTML = '<body hidden>z'; document.body.append(part)");
    tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
    saved.expect({{"document.body.hasAttribute('hidden')", "false"}});
}

// It may be the whole of a letter, and become the whole content of the page.
TEST(GivenMarkup, DoesNotSayWhereItsPageIs) {
    const std::string sheet = testing::TempDir() + "letter.css";
    // The stream is a temporary, closed at the end of this statement, so the sheet is completely
    // written before a page looks for it. It has to exist, or a `styleset` that is followed would
    // go unnoticed.
    std::ofstream(sheet) << "@set s { :root { aspect: note } p { aspect: note } }";
    for (const char* way :
         {"document.append(letter)", "document.innerHTML = letter", "document.$('div').outerHTML = letter"}) {
        tests::script_page p(page);
        p.settle(50);
        // The letter names three things that belong to a whole document: a set of styles, a
        // charset and a base address. `letter` is declared outside a block, because the next
        // `eval` uses it. Clearing `ran` drops the mount of the page's own `Card`.
        p.eval(("const letter = `<html lang=de styleset='file://" + sheet +
                "#s'><meta charset=iso-8859-1><base href='elsewhere/'><p>für Ann`; ran.length = 0")
                   .c_str());
        p.eval(way);
        p.settle(50);
        // Were the charset applied to the UTF-8 bytes, the "ü" would become two characters, and
        // `f.r`, with one character between, would find nothing. Were the base address followed,
        // the image would end in "site/elsewhere/x.png" and not in "site/x.png".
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

// The counterpart to the refusals: elements from a text take part in the page's own rules, and
// their harmless declarations count. Without it, an engine that ignored such markup altogether
// would pass the other cases.
TEST(GivenMarkup, IsStillStyled) {
    tests::script_page p(page);
    p.settle();
    // `#own` accounts for the first "a class". The new P names no class itself but matches the
    // page's `.card` rule, which adds the second one after settling. The trailing `1` merely gives
    // the row a value to compare.
    p.expect({{"ran.join()", "a class"},  // what the page says itself
              {"div.innerHTML = `<p class=card>x</p>`; 1", "1"}});
    p.settle();
    // The rows run on one page and replace the content of the DIV as they go. For `contextMenu`,
    // both P elements lose their `url()`, the second though it comes through a variable, while the
    // `selector(#m)` of the B stays: two empty entries and "#m" join to ",,#m". A script that
    // writes `behavior: htmlarea` in its own element does get an editor, unlike a text.
    p.expect(
        {{"ran.join()", "a class,a class"},  // and what its sheets say of such elements
         {"div.innerHTML = `<p style='color: red; behavior: check'>x</p>`; getComputedStyle(div.$('p')).color", "red"},
         {"'check' in div.$('p').state || div.$('p').value !== undefined", "true"},
         {"div.innerHTML = `<style>* { context-menu: url(x.html) }</style><p style='context-menu: url(x.html)'>x</p>"
          "<p style='--x: url(x.html); context-menu: var(--x)'>x</p><b style='context-menu: selector(#m)'>x</b>`; "
          "div.$$('p, b').map(e => getComputedStyle(e).contextMenu).join()",
          ",,#m"},
         // The page that it shows would become a part of this one.
         {"div.innerHTML = `<style>iframe { behavior: none }</style><p></p>`; div.$('p').append(<iframe sandbox/>); "
          "getComputedStyle(div.$('iframe')).behavior",
          "frame"},
         {"div.append(<b style='behavior: htmlarea'/>), typeof div.$('b').htmlarea", "object"},
         // A mail has a BODY of its own, and somebody's answer stands in that.
         {"div.innerHTML = `<body>x</body>`; div.firstElementChild.innerHTML = `<style>#own { color: lime }</style>`; "
          "getComputedStyle(document.$('#own')).color == 'lime'",
          "false"}});
    // Texts that are put into a style are no better.
    for (const char* way : {"own.setAttribute('style', text)", "own.style.cssText = text", "own.style = text"}) {
        // The three ways of setting a style take the same text, which mixes a colour with an
        // aspect and three behaviors. `ran` is emptied because two mounts of `Card` are in it by
        // now.
        p.eval((std::string(
                    "ran.length = 0; { const text = 'color: blue; aspect: note; behavior: frame htmlarea video', own = "
                    "document.$('#own'); ") +
                way + " }")
                   .c_str());
        p.settle();
        // An empty `ran`, the colour "blue" and three times "undefined" join to the expected
        // string: the colour was taken, and neither `note` nor one of the three behaviors was.
        p.expect(
            {{"ran.join() + getComputedStyle(document.$('#own')).color + document.$('#own').frame + "
              "document.$('#own').htmlarea + document.$('#own').video",
              "blueundefinedundefinedundefined"}});
        // What the reader of the saved page would leave out isn't left out now.
        p.eval((std::string("{ const text = 'as\\u0086pect: note', own = document.$('#own'); ") + way + " }").c_str());
        // With U+0086 in its middle the property isn't `aspect` while the page is open, but it
        // would be if that character got lost in saving or reading. `ran` is expected empty
        // because the new style also replaced the `prototype: Card` of `#own`, so no class mounts
        // either.
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        saved.settle();
        saved.expect({{"ran.join()", ""}});
    }
}

// Saved, all of it is the page's own markup, and yet not the page's own.
TEST(GivenMarkup, RunsNothingOnceItsPageWasSaved) {
    // Gives each route a function of its own, `by_style`, `by_link` and so on, which adds its name
    // to a set. After saving and loading, that set must hold "program" alone, and a failure shows
    // which route was open.
    const std::string sheet = testing::TempDir() + "letter.css";
    std::ofstream(sheet) << "@set s { :root { aspect: by_set } } p { aspect: by_link }";
    const std::string letter = "const sheet = 'file://" + sheet + R"js(', letter = `<li>one<li>two <a href=x>three</a>
        <p hidden><i style="aspect: by_style">x</i></p><style>p { aspect: by_sheet }</style><script>by_script()</`+`script>
        <p style="aspect: x; --b: '*/; aspect: by_comment; /*'; width: 1px /*">x</p><reactor type=b title="{by_component()}"/>
        <link rel=stylesheet href="${sheet}"><u styleset="${sheet}#s">x</u><include src="${sheet}">x</include>
        <iframe srcdoc="<script>document.parentElement.ownerDocument.globalThis.by_frame()</`+`script>"></iframe>
        <base href="http://127.0.0.1:9/"><template><i style="aspect: by_template">x</i></template>
        <body styleset="${sheet}#s" onload="by_body()">four`)js";
    // Besides the setters, the letter goes into an editor in two ways. The last way uses no
    // letter: a script builds a SCRIPT and a BASE itself, with the tag name held in a variable,
    // and what it shows must not run after saving either.
    for (const char* way : {"div.innerHTML = letter", "div.append(letter)", "div.outerHTML = letter",
                            "div.parentElement.innerHTML = letter", "editor.value = letter",
                            "editor.htmlarea.load(letter, 'letter.html')",
                            "{ const Tag = 'script'; div.append(<Tag>by_script()</Tag>, <base href='http://127.0.0.1:9/'/>) }"}) {
        // The DIV stands in an LI and the letter starts with one. An HTML parser would let the new
        // LI close the outer one, so plain serialising would move things about. The page's own
        // `by_program` and its frame's `framed` are there to check that its own code goes on
        // working where it belongs.
        tests::script_page first(R"(<body><script>var ran = new Set();
            for (const how of ["style", "sheet", "script", "comment", "component", "link", "set", "frame", "template", "body",
                "program"]) globalThis["by_" + how] = () => { ran.add(how) }</script><ul><li><div></div><htmlarea></htmlarea>
            </li></ul><p id=own style="aspect: by_program">x</p><iframe srcdoc="<script>var framed = 1</script>"></iframe>)");
        first.settle(50);
        // The handles are taken before the insertion, because some ways remove the DIV or the
        // editor from the tree and a later lookup would find nothing.
        first.eval("const div = document.$('div'), editor = document.$('htmlarea')");
        first.eval(letter.c_str());
        first.eval(way);
        first.settle(50);
        const std::string text = first.eval("document.$('ul').textContent"), value = first.eval("editor.value");
        std::string markup(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
        for (const char* time : {"once", "twice"}) {
            tests::script_page saved(markup);
            saved.settle(50);
            // The content of a template is inert until it is cloned, so `by_template` is given its
            // chance here. The clones stay in BODY and are saved along, which makes the second
            // round test them as ordinary content too.
            saved.eval("for (const e of document.$$('template')) document.body.append(e.content.cloneNode(true))");
            saved.settle(50);
            // "program" must be in the set, or saving would have silenced the page's own style as
            // well. `typeof framed` is "undefined" because the script of the frame may not run in
            // the scope of the page around it.
            saved.expect({{"[...ran].join() + typeof framed", "programundefined"},
                          {"document.$('ul').textContent", text.c_str()},
                          {"document.$('htmlarea')?.value ?? ''", value.c_str()}});
            markup = tool::utf8::from_wchars(markup_to_save(*saved.view->root())).view();
            // The checks above don't end the test, so this stops at the first failing round and
            // names the way and how often the page was saved.
            if (testing::Test::HasFailure()) FAIL() << way << ", saved " << time;
        }
    }
    std::filesystem::remove(sheet);
}

// The elements stay the program's, with what it has said itself, and the rest stays a record's.
TEST(GivenMarkup, OfRecordsIsNoMoreOnceItsPageWasSaved) {
    const std::string folder = testing::TempDir() + "records/";
    std::filesystem::create_directory(folder);
    // The file is really there because the record's `src` is relative and the page is given an
    // address in this folder.
    std::ofstream(folder + "own.html") << "<p><script>1</script>";
    tests::script_page first("<body command=wipe style='behavior: clickable'><main></main>",
                             ("file://" + folder + "page.html").c_str());
    first.settle();
    // The program creates the IFRAME and picks the BODY, while the attributes come from parsed
    // JSON. After saving, the frame has to work as before, but the key that the record assigned
    // must not set off the program's `wipe`.
    first.eval(R"js(const record = JSON.parse(`{"src": "own.html", "name": "view", "content-style": "x.css"}`);
        document.$("main").append(<iframe {...record}/>);
        Object.assign(document.body.attributes, JSON.parse(`{"accesskey": "^H"}`)))js");
    std::string markup(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
    for (const char* time : {"once", "twice"}) {
        tests::script_page saved(markup, ("file://" + folder + "page.html").c_str());
        saved.settle(50);
        saved.eval("const ran = []; document.on('check:wipe exec:wipe', e => { ran.push(e.type); return true })");
        // Presses Ctrl+H, which is what the record's "^H" stands for. The handler would note both
        // a `check:wipe` and an `exec:wipe`.
        saved.view->on_key(html::event_key::down, html::key_code_of_name("KeyH"), html::key_modifier::ctrl);
        // The script in the frame still reaches the element around it and reads the name "view".
        // The attribute `accesskey` is kept for the second saving, yet no event follows it, so the
        // second row is "^H" with nothing behind it.
        saved.expect({{"document.$('iframe').frame.document.globalThis.eval('document.parentElement.name')", "view"},
                      {"document.body.getAttribute('accesskey') + ran.join()", "^H"}});
        markup = tool::utf8::from_wchars(markup_to_save(*saved.view->root())).view();
        if (testing::Test::HasFailure()) FAIL() << time << ", " << markup;
    }
    std::filesystem::remove_all(folder);
}

// Scripts write a sheet beside what it is for. It may hold somebody's words.
TEST(GivenMarkup, InASheetOfThePageCountsOnceThatWasSaved) {
    tests::script_page first("<main></main>");
    // The STYLE element is the program's, but its words are a string that the script filled in.
    // Its colour should survive saving and its aspect shouldn't.
    first.eval("document.$('main').append(<style>{'p { color: green; aspect: note }'}</style>, <p>x</p>)");
    std::string markup(tool::utf8::from_wchars(markup_to_save(*first.view->root())).view());
    for (const char* time : {"once", "twice"}) {
        // The first page has no `note`, so the script that defines it is put in front of the saved
        // markup. Otherwise the aspect would name nothing, and a count of 0 would prove nothing.
        tests::script_page saved("<script>const ran = [], note = () => ran.push(1)</script>" + markup);
        saved.settle(20);
        saved.expect({{"document.$('p').style.color + ran.length", "green0"}});
        markup = tool::utf8::from_wchars(markup_to_save(*saved.view->root())).view();
        if (testing::Test::HasFailure()) FAIL() << time << ", " << markup;
    }
}

// What the program has put around it may keep it there.
TEST(GivenMarkup, StaysInItsPlaceOnceItsPageWasSaved) {
    // Each pair is a nesting that a script can build but a parser takes apart: a DIV in a P, for
    // one, closes the P. The first row spells out `std::pair`, from which the type of the braced
    // rows is deduced.
    for (const auto& [tag, text] : {std::pair("p", "<div><p>x</p></div>"),
                                    {"li", "<li>x</li>"},
                                    {"dd", "<dt>x</dt>"},
                                    {"a", "<b><a>x</a></b>"},
                                    {"td", "<tr><td>x</td></tr>"}}) {
        tests::script_page p("<body>");
        p.eval((std::string("const e = document.createElement('") + tag + "', {id: 'e'}); e.innerHTML = '" + text +
                "'; document.body.append(e)")
                   .c_str());
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        // Saving adds `written-by` attributes, which are removed before comparing. The measure is
        // what the first page shows and not the literal, so changes made by `innerHTML` itself
        // don't count.
        EXPECT_EQ(saved.eval("document.$('#e').innerHTML.replace(/ written-by=\"[^\"]*\"/g, '')"),
                  p.eval("e.innerHTML"));
    }
}

// "strangers" stands in pages that were saved earlier.
TEST(GivenMarkup, IsKnownInPagesSavedLongAgo) {
    for (const char* writer : {"anybody", "anybody 3", "strangers"}) {
        // The markup is written by hand, since today's saving need not produce these three
        // spellings. The script beside the P is unmarked and does run, or `ran` wouldn't exist.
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
    // The value is the same in the rows; what decides is who names the attribute. Where `styleset`
    // arrives as a key of the parsed record, even through a component that spreads it again,
    // nothing runs. Where the script writes the name itself, the sheet is loaded and `note` runs
    // once.
    const struct {
        const char *way, *ran;
    } rows[] = {
        {"div.append(<p {...record}/>)", "0"},
        {"div.append(document.createElement('p', record))", "0"},
        {"const p = document.createElement('p'); Object.assign(p.attributes, record); div.append(p)", "0"},
        {"const p = document.createElement('p'); p.attributes.styleset = record.styleset; div.append(p)", "1"},
        {"const Item = all => <p {...all}/>; div.append(<ul><Item {...record} id='x'/></ul>)", "0"},
        {"div.append(<p styleset={record.styleset}/>)", "1"},
        {"const all = {}; all['styleset'] = record.styleset; div.append(<p {...all}/>)", "1"},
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
    // Reads the mark of the attribute itself: `type` was written by the script, `page-template`
    // came with the record.
    EXPECT_TRUE(
        is_from_anybody(*printing.view->root()->select_first(u"frame"), html::attr::id_of_name("page-template")));
    // Behind a `sandbox`, it chooses none of the program's pages.
    for (const auto& [tag, is_there] : {std::pair("<frame {...r}/>", "true"), {"<frame {...r} sandbox/>", "false"}}) {
        // The row without `sandbox` also proves that "menu.html" is found and has a `#reply`, so
        // the "false" of the other row isn't just a page that failed to load.
        tests::script_page p("<div></div>");
        p.eval("const r = JSON.parse('{\"type\": \"pager\", \"page-template\": \"menu.html\"}')");
        p.eval((std::string("document.$('div').append(") + tag + ")").c_str());
        p.settle(20);
        p.expect({{"!!document.$('frame').pager.templateDocument.$('#reply')", is_there}});
    }
}

// A record may have a name twice, once in capitals.
TEST(GivenMarkup, HoldsNothingAgainstWhatStandsBehindARecord) {
    tests::script_page p(
        "<script>const r = JSON.parse('{\"href\": \"1\", \"HREF\": \"2\", \"Hidden\": \"\", \"STYLE\": \"color: "
        "red\"}')"
        "</script>");
    // Names are matched without regard to case, and what follows the record wins. In the first row
    // 'own' replaces both "1" and "2", `false` removes `Hidden`, and the width replaces the
    // colour. In the second nothing follows for the style, so the record's "color: red" remains.
    p.expect({
        {"document.body.append(<a {...r} href='own' hidden={false} style='width: 1px'/>), document.$('a').outerHTML",
         "<a href=\"own\" style=\"width: 1px\"></a>"},
        {"document.$('a').replaceWith(<a {...r} HREF='own' hidden={null}/>), document.$('a').outerHTML",
         "<a href=\"own\" style=\"color: red\"></a>"},
    });
}

// Where a page places a component, braces in its own markup hold scripts. What scripts fill in is anybody's text.
TEST(GivenMarkup, FillsComponentsWithTexts) {
    // The braces in the template are markup of the page and are evaluated: `size` becomes 2 and
    // the content 3. `Card` prints title, size and content between bars, so an absent title gives
    // "|2|3".
    constexpr const char* cards =
        "<body><template><reactor type=Card size={1+1}>{1+2}</reactor></template><div></div><script>"
        "const ran = [], note = () => { ran.push(1) }, div = document.$('div'), text = '{note()}';"
        "const template = document.$('template').content, copy = () => template.cloneNode(true).firstChild;"
        "function Card({title, size}, kids) { return <p>{title}|{size}|{kids}</p> }</script>";
    // In the third row both kinds meet in one element: the size from the page's markup is still
    // worked out to 2, while the title and the content that the script filled in appear as
    // "{note()}" word for word. In the last row the whole string is taken as the type, which fits
    // no component, so nothing is shown.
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
        // Here the text goes into the template itself and not into a copy. Once saved, its braces
        // stand among those of the page, and a copy made in the new page must still tell them
        // apart.
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        saved.settle(20);
        saved.eval("div.append(copy())");
        saved.settle(20);
        saved.expect({{"ran.length", "0"}});
    }
}

// What it says of its elements isn't meant for those of a program that comes to show something else there.
TEST(GivenMarkup, GoesOnAsNoPartOfAComponent) {
    tests::script_page p("<body><div></div><p id=own></p>");
    p.eval(
        "const div = document.$('div'), letter = `<a id=x style='position: fixed' href='http://h/'>Dear Ann</a>`;"
        "const shown = () => { const a = div.firstElementChild; return a.style.position + a.textContent }");
    // The second way keeps a clone and removes the element that was parsed, so the clone has to
    // know on its own what came from the text.
    for (const char* way : {"div.innerHTML = letter",
                            "div.innerHTML = letter; div.append(div.firstChild.cloneNode(true)); "
                            "div.firstChild.remove()"}) {
        p.eval(way);
        p.settle(10);
        // `patch` reuses the A with the same id. If the letter's `position: fixed` stayed on it,
        // the row would give "fixedDelete", with the program's button lying wherever the letter
        // wants it.
        p.expect({{"div.patch([<a id='x'>Delete</a>]); shown()", "Delete"}});
    }
    p.eval("div.innerHTML = letter");
    p.settle(10);
    // The second row goes on from the first. What the program has set itself, `relative`, survives
    // the next patch, so patching drops the text's declarations and not styles in general.
    p.expect(
        {{"div.firstElementChild.patch(<a id='x'>Delete</a>); shown()", "Delete"},
         {"div.firstElementChild.style.position = 'relative'; div.firstElementChild.patch(<a id='x'>Keep</a>); shown()",
          "relativeKeep"}});
    // Elements that the program made are still reused: the DIV after the patch is the very one
    // that `div` refers to.
    p.expect({{"document.body.patch([<div/>, <p id='own'/>]); document.$('div') == div", "true"}});
    // A SCRIPT of a text stays one, and would run what it shows once the page is saved.
    p.eval("div.innerHTML = '<script></script>'; div.firstElementChild.patch(<p>{'ran()'}</p>)");
    EXPECT_TRUE(is_quoted(*p.view->root()->select_first(u"div script")));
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
    // The link must keep pointing to where it did in the page it was copied from. Left relative,
    // it would be resolved against "drafts/1.html" and lead into that folder, so the paste has to
    // make it a full address ending in "site/letters/7.html".
    p.expect(
        {{"div.focus(), div.execCommand('edit:selectall') && div.execCommand('edit:copy')", "true"},
         {"editor.focus(), editor.execCommand('edit:paste')", "true"},
         {"document.body.append(editor.htmlarea.document.$('a')); document.$('body > a').getAttribute('href').endsWith("
          "'site/letters/7.html')",
          "true"}});
    // The script has moved the link from the editor into the page, and neither that nor copying
    // and pasting makes it the program's own.
    EXPECT_TRUE(is_from_anybody(*p.view->root()->select_first(u"body > a")));
    // This time a script writes the clipboard. The link is fetched from the editor before BODY is
    // emptied, and is then the one A left in the page for the check below.
    p.expect({{"Clipboard.write({html: `<a href='http://127.0.0.1/'>x</a>`}), editor.execCommand('edit:selectall'), "
               "editor.execCommand('edit:paste')",
               "true"},
              {"document.body.replaceChildren(editor.htmlarea.document.$('a')); document.$('a').textContent", "x"}});
    EXPECT_TRUE(is_from_anybody(*p.view->root()->select_first(u"a"))) << "cleaned";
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
        // A clone of an editor in the page must not load the frames of the letter that it holds,
        // so the copied IFRAME has no document.
        p.eval(
            "editor.htmlarea.load(`<iframe srcdoc=x></iframe>`, 'letter.html'); "
            "document.body.append(editor.cloneNode(true))");
        p.settle();
        p.expect({{"String(document.body.lastElementChild.$('iframe').frame?.document)", "undefined"}});
    }
}

}  // namespace
