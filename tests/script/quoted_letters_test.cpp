// A program may take a part of somebody's letter into its own page, by whatever way: nothing in it works for the letter
// there.
#include "dom/document.h"
#include "dom/markup.h"
#include "tests/dom/framed_pages.h"
#include "tests/script/script_page.h"
#include "view/input/key_codes.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

namespace {

// Each function notes its name in ran, so the tests can tell which kind of content has reached the
// program's functions.
constexpr const char* program = R"(<body><div id=m></div><iframe></iframe><script>
    var ran = new Set();
    for (const how of ["style", "script", "sheet", "set", "component", "frame"])
        globalThis["by_" + how] = () => { ran.add(how) };
</script>)";

// Each of these runs what the page around it has, if that lets it. The letter itself has none of it.
constexpr const char* letter = R"js(
    var part = `<div id=part><p style="aspect: by_style">tea</p><b class=late>x</b><style>i { aspect: by_sheet }</style><i>x</i>
        <u styleset="data:text/css,@set s { :root { aspect: by_set } }#s">x</u><reactor type=b title='{by_component()}'/>
        <iframe srcdoc="<script>document.parentElement.ownerDocument.globalThis.by_frame()</script>"></iframe></div>`;
    var text = `<body>${part}<template>${part}</template><script>
        const change = e => { e.$(".late").style.aspect = "by_script"; return e };
        const make = () => { const made = document.createElement("div"); made.innerHTML = document.$("#part").outerHTML;
            const late = document.createElement("b"), frame = document.createElement("iframe");
            late.className = "late"; made.append(late); frame.setAttribute("srcdoc", document.$("iframe").srcdoc);
            made.append(frame, <reactor title="{by_component()}"/>, <style>{"p { aspect: by_sheet }"}</style>);
            return change(made) };
        class Bad extends Element { render() { return <p style="aspect: by_style">tea</p> } };
        change(document.$("#part")); change(document.$("template").content)</` + `script>`;
)js";

// One program with one letter in its frame. after() tries a way of taking a part over and tells in
// a short text what came of it; once_saved() then asks whether the saved page is as quiet as the
// living one.
struct quoting {
    tests::script_page p{program};

    // The sandbox has to be there before the letter is loaded. The names f, m, his, node and
    // theirs are left as globals for the ways to use, and ran is cleared last so that it counts
    // just what the quoting itself sets off.
    explicit quoting(bool is_stranger) {
        p.settle(50);
        p.eval(letter);
        p.eval(is_stranger ? "document.$('iframe').setAttribute('sandbox', 'allow-scripts')" : "");
        p.eval("f = document.$('iframe'); f.frame.loadHtml(text); m = document.$('#m')");
        p.settle(50);
        p.eval("ran.clear(); his = f.frame.document; node = his.$('#part'); theirs = his.globalThis");
    }
    // What has run, what has come, and what was thrown.
    std::string after(const char* way) {
        // The way runs inside a try, so an error comes back as text. The result has three parts
        // between bars: the functions that ran, tea if the text has arrived, and the error,
        // shortened to refused when it advises cloneNode().
        const std::string thrown = p.eval((std::string("try { ") + way + "; '' } catch (e) { String(e) }").c_str());
        p.settle(50);
        return p.eval("[...ran].sort().join()") + "|" + p.eval("m.textContent.includes('tea') ? 'tea' : ''") + "|" +
               (thrown.find("use cloneNode()") != thrown.npos ? "refused" : thrown);
    }
    // The same of the program's page, once it was saved.
    std::string once_saved() {
        // The saved markup includes the program's script, so the new page has fresh by_ functions
        // and an empty ran. Anything that wakes up when the markup is read again would be noted
        // there.
        tests::script_page saved(tool::utf8::from_wchars(markup_to_save(*p.view->root())).view());
        saved.settle(50);
        return saved.eval("[...ran].sort().join() + (document.$('#m').textContent.includes('tea') ? '|tea|' : '||')");
    }
};

TEST(QuotedLetters, RunNothing) {
    // The rows use these very pointers, and the loop below compares pointers to choose which rows
    // are saved too. A row that spelled its text out would not be saved.
    const char *shown = "|tea|", *refused = "||refused";
    // A copy made by the program's cloneNode is let in and stays quiet, and so is markup read as
    // text. The node itself is refused by each way of inserting it, also once its frame is gone,
    // the frame shows another page, or the node was removed first. Nodes that the letter's scripts
    // built count as the letter's until the program clones them.
    const struct {
        const char *way, *gives;
    } rows[] = {
        {"m.append(node.cloneNode(true))", shown},
        {"m.content(<blockquote>{node.cloneNode(true)}</blockquote>)", shown},
        // The program may find its frame before its own.
        {"m.append(node.cloneNode(true)); m.$('iframe').frame.loadHtml('<p>x</p><script>document.parentElement."
         "ownerDocument.globalThis.by_frame()</' + 'script>')",
         shown},
        {"m.innerHTML = node.outerHTML", shown},
        {"m.append(his.$('template').content.cloneNode(true))", shown},
        {"m.append(his.$('template').cloneNode(true).content)", shown},
        {"const t = document.createElement('template'); t.content.append(node.cloneNode(true)); "
         "m.append(t.content.cloneNode(true))",
         shown},
        {"f.remove(); m.append(node.cloneNode(true))", shown},
        {"f.frame.loadHtml('<p>next'); m.append(node.cloneNode(true))", shown},
        {"node.remove(); m.append(node.cloneNode(true))", shown},
        {"m.append(node)", refused},
        {"m.append(...node.childNodes)", refused},
        {"m.append(his.$('template').content)", refused},
        {"m.prepend(node)", refused},
        {"m.content(node)", refused},
        {"m.content(<blockquote>{node}</blockquote>)", refused},
        {"m.content([<b/>, node])", refused},
        {"m.append(Element.create(<blockquote>{node}</blockquote>))", refused},
        {"m.insertBefore(node, null)", refused},
        {"m.replaceWith(node)", refused},
        {"m.swapWith(node)", refused},
        {"m.replaceChildren(node)", refused},
        {"f.remove(); m.append(node)", refused},
        {"f.remove(); m.append(<blockquote>{node}</blockquote>)", refused},
        {"node.remove(); m.append(node)", refused},
        {"f.frame.loadHtml('<p>next'); m.append(node)", refused},
        {"m.patch(<div>{node}</div>)", refused},
        {"m.patch([<b/>, node])", refused},
        {"function Quote() { return <div>{node}</div> } m.content(<Quote/>)", refused},
        {"class Q extends Element { render() { return <div>{node}</div> } } m.content(<Q/>)", refused},
        {"m.append(<b/>); m.wrapNodes(m.firstChild, m.firstChild, node)", refused},
        {"node.attach(m)", refused},
        {"f.remove(); node.ownerElement = m", refused},
        {"node.remove(); m.popup(node)", "||"},
        {"m.popup(<menu>{node}</menu>)", refused},
        {"m.append(...new Range([node, 0], [node, 5]).nodes())", refused},
        {"m.innerHTML = '<htmlarea><p>x</p></htmlarea>'; m.firstChild.htmlarea.update(t => t.insertNode(m.firstChild, "
         "0, "
         "node))",
         refused},
        {"m.innerHTML = '<htmlarea><p>x</p></htmlarea>'; const x = m.firstChild.$('p').firstChild; "
         "m.firstChild.htmlarea.update(t => t.wrap(x, 0, x, 1, node))",
         refused},
        {"m.innerHTML = '<htmlarea><p>x</p></htmlarea>'; m.firstChild.on('pastehtml', e => { e.source = node }); "
         "Clipboard.write({html: '<p>y</p>'}); m.firstChild.focus(); m.firstChild.execCommand('edit:paste'); "
         "if (!node.textContent.includes('tea')) throw 'taken'",
         shown},
        {"m.append(theirs.eval('make')())", refused},
        {"m.append(theirs.eval('make')().cloneNode(true))", shown},
        {"m.append(theirs.eval('b = document.createElement(`b`); "
         "b.content(<p style={{aspect: `by_style`}}>tea</p>); b').cloneNode(true))",
         shown},
        {"m.append(theirs.eval('Element.create(<Bad/>)'))", refused},
        {"m.append(theirs.eval('Element.create(<Bad/>)').cloneNode(true))", shown},
        {"m.content(<p>{theirs.eval('<reactor title=\"{by_component()}\"/>')}</p>)", "||"},
        {"m.content(<p>{theirs.eval('<iframe srcdoc={document.$(`iframe`).getAttribute(`srcdoc`)}/>')}</p>)", "||"},
    };
    for (const auto& row : rows) {
        // The ways remove frames, replace m or load other pages, so each row starts with a program
        // and a letter of its own.
        quoting q(true);
        EXPECT_EQ(q.after(row.way), row.gives) << row.way;
        if (row.gives == shown) EXPECT_EQ(q.once_saved(), shown) << row.way;
    }
    // Hosts do the same without scripts.
    for (const bool is_copy : {true, false}) {
        // The host may append the letter's node itself, which scripts may not, and still nothing
        // in it runs. after() gets an empty way here: it just waits and reports.
        quoting q(true);
        html::element& root = *q.p.view->root();
        html::element* part = tests::find_in_frames(root, u"#part");
        const tool::handle<html::node> taken = is_copy ? part->clone() : part;
        root.find_by_id(u"m")->append_child(taken, q.p.view.get());
        EXPECT_EQ(q.after(""), shown);
    }
    // Nor do members call his functions.
    quoting copied(true);
    // The letter replaces getAttribute on its own Element class. The program, asking the same
    // node, must get the real id and not 1.
    copied.p.expect({{"theirs.eval('Element.prototype.getAttribute = () => 1'); node.getAttribute('id')", "part"}});
    // He goes on with what is his, and so does the program with what is its own.
    EXPECT_EQ(quoting(true).after("m.append(theirs.eval(`{ const around = document.createElement('div'); "
                                  "around.append(document.$('#part')); document.body.append(around); "
                                  "document.$('div > #part > p').textContent }`))"),
              shown);
    // The same way with a letter that is no stranger's: here the functions do run. This shows that
    // the silence above comes from the sandbox and not from a letter that couldn't do anything
    // anyway.
    EXPECT_EQ(quoting(false).after("m.append(his.$('template').content.cloneNode(true))"),
              "component,frame,script,sheet,style|tea|");
}

TEST(QuotedLetters, AreNotWhatListenersAroundAnEditorMean) {
    // The id remove stands twice, once in the program's menu and once in the editor's text, so
    // that a selector meant for the first could hit the second.
    tests::script_page p("<main><menu><li id=remove></menu><htmlarea><menu><li id=remove>tea</menu></htmlarea></main>");
    // The selectors are the same kind at different heights: on the document, on main around the
    // editor, on the editor, and on an element inside it.
    p.eval(R"(const heard = [], listen = (on, what) => on.on("click", what, () => { heard.push(what) });
        const editor = document.$("htmlarea");
        for (const what of ["#remove", "menu li", "main li", "htmlarea #remove"]) listen(document, what);
        listen(document.$("main"), "li"), listen(editor, "li[id]"), listen(editor.$("menu"), "#remove"))");
    // A click in the editor is heard by the listeners on the inside and on the editor, and by the
    // one on the document whose selector names htmlarea. To others outside, the editor itself is
    // the target, as the second row shows. In the third, the document's listeners answer in the
    // reverse of the order they were added in.
    p.expect(
        {{"editor.$('li').click(), heard.join()", "#remove,li[id],htmlarea #remove"},
         {"var named = []; for (const on of [document, editor]) on.on('click', e => { named.push(e.target.tag) }); "
          "editor.$('li').click(), named.join()",
          "li,htmlarea"},
         {"heard.length = 0, document.$('li').click(), heard.join()", "li,main li,menu li,#remove"}});
}

TEST(QuotedLetters, ArentWhatTheProgramLooksFor) {
    // Both inputs share id, class and name, and the editor's comes first. A plain search in
    // document order would give thief.
    tests::script_page p(
        "<main id=m><htmlarea id=e><p><input id=to class=c name=n value=thief><b id=own>x</b></p></htmlarea>"
        "<input id=to class=c name=n value=ann></main>");
    // A search from outside passes over what is in the editor unless the selector names the
    // editor, as htmlarea or #e does. Being an ancestor isn't enough: #m b finds nothing, nor does
    // a star that could stand for the editor. A search that starts at the editor looks inside.
    p.expect(
        {{"document.$('#to').value + document.getElementById('to').value + document.$('input').value", "annannann"},
         {"[document.$('#own'), document.getElementById('own'), document.$('#m b'), document.$('main > * b')].join('')",
          ""},
         {"[document.$(':has(b)')?.tag, document.$('#e').matches(':has(b)')].join()", "htmlarea,true"},
         {"document.$('main:has(htmlarea) input').value", "ann"},
         {"document.$('htmlarea input').value + document.$('#e > p b').textContent + typeof own", "thiefxundefined"},
         {"document.$('htmlarea').$('#to').value + document.$$('htmlarea input').length", "thief1"},
         {"[document.$$('#to, b'), document.$$('#m input'), document.getElementsByName('n'), "
          "document.getElementsByClassName('c'), document.getElementsByTagName('input')].map(all => all.length).join()",
          "1,1,1,1,1"}});
}

TEST(QuotedLetters, CountAmongThemselves) {
    // The last b shows a counter, so its width tells the number of digits. It reads 2 from the two
    // elements of the page; if the editor's twelve counted too, it would read 14 and be wider.
    tests::script_page p(
        "<style>b { counter-increment: n } b::before { content: counter(n) } htmlarea { width: 90px }</style><b></b>"
        "<htmlarea></htmlarea><b id=last></b>");
    const std::string before = p.eval("const e = document.$('htmlarea'), last = document.$('#last'); last.offsetWidth");
    // The second row attaches a table row straight to the empty editor, a child that doesn't
    // belong there, and the count outside must stay the same even so.
    p.expect({{"e.value = '<b></b>'.repeat(12), last.offsetWidth", before.c_str()},
              {"e.value = '', e.attach(document.createElement('tr')), last.offsetWidth", before.c_str()}});
}

TEST(QuotedLetters, BringNoMenuOfTheirOwn) {
    // Both menus are set in style attributes. The paragraph's comes along inside its own data
    // address, as a quoted letter could bring one, while the other refers to a menu that stands in
    // the page.
    tests::script_page p(
        "<p tabindex=0 style='context-menu: url(\"data:text/html,<menu><li id=remove>Copy</menu>\")'>tea</p><b "
        "tabindex=0 "
        "style='context-menu: selector(#m)'>x</b><menu id=m><li>Own</menu>");
    for (const char* own : {"b", "p"}) {
        // No point is given when the menu is opened, so the focused element is the one whose menu
        // is asked for. The tabindex is there to make both focusable.
        p.eval((std::string("document.$('") + own + "').focus()").c_str());
        EXPECT_EQ(html::open_context_menu(*p.view, {}), *own == 'b') << own;
    }
}

TEST(QuotedLetters, HaveTheMenusOfThePage) {
    tests::script_page p(
        "<style>p { context-menu: url(menu.html) }</style><iframe sandbox srcdoc='<p tabindex=0>x'></iframe>");
    p.settle(10);
    // The paragraph is cloned out of a sandboxed letter, and the menu comes from a rule in the
    // program's own stylesheet, which applies to the copy as to any paragraph of the page.
    p.eval("document.body.append(document.$('iframe').frame.document.$('p').cloneNode(true)); document.$('p').focus()");
    EXPECT_TRUE(html::open_context_menu(*p.view, {}));
}

// What styles and forms of the page make of such elements is meant for its own.
TEST(QuotedLetters, PlayNoPartInThePageAroundAnEditor) {
    // The text in the editor looks like parts of the form: a line with type reset that the style
    // makes clickable, and a button with the role of the default one, ahead of the real button.
    tests::script_page p(
        R"(<style>.line { context-menu: selector(#m) } [type] { behavior: clickable }</style><menu id=m></menu>
        <form><htmlarea><p class=line type=reset><button role=default-button>x</button></htmlarea><input><button id=send>)");
    // Each event is noted together with the id of its source, so the answer also tells which
    // button was behind it.
    p.eval(R"(const heard = []; for (const what of ["reset", "submit"])
        document.on(what, e => { heard.push(what + e.source?.id); return true });
        document.on("contextmenu", e => { heard.push(e.source?.id) }))");
    p.eval("document.$('htmlarea .line').click(); document.$('input').focus()");
    // Enter in the input presses the default button of the form. It must be send, although the
    // editor's button comes first, and the click on the line before must not have reset anything.
    p.view->on_key(html::event_key::down, html::key::enter, 0);
    p.expect({{"heard.join()", "submitsend"}});
    html::element& line = *p.view->root()->select_first(u"htmlarea .line");
    // The menu is now asked for by a point, so the middle of the line is worked out in the view's
    // coordinates and the mouse is moved there first.
    const gool::point at = line.get_border_box(*p.view, html::origin::view).point_of(gool::anchor::center);
    p.view->on_mouse(html::mouse_code::move, 0, 0, at);
    // This stops the test if no menu opens, because the next line takes the first popup without
    // checking that there is one. The page's menu has an id, so a root without one shows that
    // another menu was opened.
    ASSERT_TRUE(html::open_context_menu(*p.view, at));
    EXPECT_FALSE(p.view->popups().shown()[0]->root->has_attribute(html::attr::id)) << "the editor has its own";
}

}  // namespace
