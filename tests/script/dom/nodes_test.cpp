// Scripts hold the nodes of a page.
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using tests::script_page;

// The tests count on this layout: main has exactly three children, a text, a b and a comment, with
// no white space between them that would make further text nodes. The p and i of the template
// belong to its content and aren't found by a search in the document.
const char page_text[] =
    "<body><div id=main class='big red'>one <b>two</b><!--note--></div>"
    "<template id=t><p><i id=deep>x</i></p></template><svg id=s><g id=g></g></svg></body>";

TEST(ScriptNodes, TellWhatTheyAre) {
    script_page page(page_text);
    page.eval(
        "var d = document, e = d.getElementById('main'), text = e.firstChild, note = e.lastChild,"
        "    kind = x => Object.prototype.toString.call(x)");
    // The rows change the page as they go, and e becomes a new p halfway. The positions are the
    // bit masks of the DOM: 4 for following and 2 for preceding, with 16 added for a node inside
    // and 8 for one around, so e against note gives 20 and note against e gives 10. The
    // textContent of an element leaves out comments, hence "one two" without "note". Setting it to
    // null empties the element, while adding null to a text appends the word.
    page.expect(
        {{"kind(e)", "[object Element(div#main.big.red)]"},
         {"[text, note, d, d.getElementById('g'), d.getElementById('t')].map(kind).join()",
          "[object Text],[object Comment],[object Document],[object SVGElement],[object HTMLTemplateElement]"},
         {"text.nextSibling.previousSibling === text && text.parentNode === e && e.childNodes[0] === text", "true"},
         {"[e.nodeType, text.nodeType, note.nodeType, d.nodeType, Node.COMMENT_NODE].join()", "1,3,8,9,8"},
         {"[text.data, text.length, note.data, e.textContent].join('|')", "one |4|note|one two"},
         {"text.nodeValue = 'ONE '; e.childNodes[1].textContent = 'TWO'; e.textContent", "ONE TWO"},
         {"e.append(document.createTextNode('!')); e.lastChild.wholeText", "!"},
         {"[text.nodeIndex, note.nodeIndex, d.nodeIndex].join()", "0,2,-1"},
         {"[d.contains(e), e.contains(d), e.contains(null), Node.commonParent(text, note) === e].join()",
          "true,false,false,true"},
         {"text.compareDocumentPosition(null)", "TypeError: node expected"},
         {"[[text, note], [note, text], [e, note], [note, e]].map(([a, b]) => a.compareDocumentPosition(b)).join()",
          "4,2,20,10"},
         {"document.createElement('p').ownerDocument === document", "true"},
         {"[e.ownerDocument === d, d.ownerDocument, e.getRootNode() === d, e.isConnected].join()", "true,,true,true"},
         {"[e instanceof Node, e instanceof Element, d instanceof Element, text instanceof Text].join()",
          "true,true,true,true"},
         {"var copy = e.cloneNode(); [copy.isEqualNode(e), copy.isSameNode(e), copy.parentNode, "
          "copy.isConnected].join()",
          "true,false,,false"},
         {"e.style.setProperty('--c', '5px'); e.cloneNode().style.getPropertyValue('--c')", "5px"},
         {"e.attach(e.childNodes[1])", "TypeError: is already owned"},
         {"[d.getElementById('t').content].map(kind).join()", "[object DocumentFragment]"},
         {"d.getElementById('t').content.getElementById('deep').textContent", "x"},
         {"d.getElementById('t').content.innerHTML", ""},
         {"kind(d.getElementById('s').createSVGRect())", "[object Element(rect)]"},
         {"SVGElement.prototype.createSVGRect.call({})", "TypeError: Element expected"},
         {"SVGElement.prototype.createSVGRect.call(new Element())", "TypeError: Element was deleted"},
         {"[new Text().data, new Text('a').data, new Comment('b').data].join()", ",a,b"},
         {"e = d.createElement('p'); e.textContent = 5; e.textContent += null; e.textContent", "5null"},
         {"e.textContent = null; e.innerText = undefined; e.textContent + e.childNodes.length", "0"},
         {"e.innerHTML = '<b title.red @click.stop=go v-model.trim=a>'; [...e.firstChild.attributes].map(a => a.name + "
          "a.value).join()",
          "title,classred,@click.stopgo,v-model.trima"},
         {"e.$ === e.querySelector && e.$$ === e.querySelectorAll", "true"},
         {"kind(window)", "[object Window]"},
         {"['onclick' in e, 'onfoo' in e, e.onclick].join()", "true,false,"},
         // Debuggers read what prototypes have.
         {"[Node.prototype.nodeName, String(Node.prototype), kind(Element.prototype)].join()",
          "#comment,Node(prototype of),[object Element(prototype of)]"},
         {"Node.prototype.nodeValue = 'x'", "TypeError: Node was deleted"}});
    // The errors that the rows provoke go to their caller, and none may be left among the messages
    // of the page.
    EXPECT_EQ(page.take_messages(), "");
}

// Makes the collection happen at a known point, so that a test can tell what the tree keeps from
// what merely hasn't been collected yet.
void collect_garbage() {
    qjs::script_call_scope scope(nullptr);
    JS_RunGC(qjs::runtime::current().engine());
}

TEST(ScriptNodes, KeepWhatScriptsPutOnThemWhileTheyAreInTheirTree) {
    for (int views = 0; views < 2; ++views) {
        script_page page(page_text);
        // Each list item makes six nodes, itself with two elements and three texts, so 3000 of
        // them give 18000 and the count passes 15000. The self property closes a circle through
        // each object, which counting references alone could never free. Once the walk is over, no
        // variable holds these objects.
        page.eval(
            "document.body.append('<ul>' + '<li>one <b>two</b><i>three</i>'.repeat(3000) + '</ul>');"
            "var walk = (n, f) => { f(n); for (const child of n.childNodes) walk(child, f) };"
            "var count = 0; walk(document, n => { n.mark = ++count; n.self = n })");
        collect_garbage();
        // In the first row seen grows only when a node has the mark that comes next, so one lost
        // or swapped mark stops the count for good. The later rows take main out of the tree and
        // put it back, and its marks have to last while a script holds it and also after that.
        page.expect(
            {{"var seen = 0; walk(document, n => seen += n.mark == seen + 1 && n.self === n); count > 15000 && seen == "
              "count",
              "true"},
             {"var main = document.getElementById('main'); document.body.removeChild(main); main.firstChild.mark > 0",
              "true"},
             {"document.body.appendChild(main); main = null; document.getElementById('main').mark > 0", "true"},
             {"document.documentElement.innerHTML = '<body>next'; document.body.isConnected + document.body.innerHTML",
              "truenext"}});
    }
    EXPECT_FALSE(qjs::runtime::existing());  // the last page has taken all along
}

TEST(ScriptNodes, EndWithTheirObjectsOutsideOfPages) {
    script_page page(page_text);
    // A weak handle, so that the test itself doesn't keep the element alive.
    const tool::weak_handle<html::element> main = page.view->root()->find_by_id(u"main");
    // A circle through the tree: the child is owned by its node, which the parent keeps.
    page.eval("{ let e = document.getElementById('main'); e.childNodes[1].top = e; document.body.removeChild(e) }");
    // The variable e ended with its block, and the element is out of the page. It is still there
    // because of the circle, and only the collection below can end it.
    EXPECT_TRUE(main.get());
    collect_garbage();
    EXPECT_FALSE(main.get());

    // What is held outlives what was around it.
    page.expect({{"var b = (() => { const e = document.createElement('p'); e.innerHTML = '<b>x</b>'; "
                  "e.firstChild.mark = 5; return e.firstChild })(); b.mark",
                  "5"},
                 {"b.textContent + b.parentNode", "xnull"}});
}

TEST(ScriptNodes, OutsideOfASandboxedPageAreNull) {
    script_page page(page_text);
    tool::handle<html::document> sandboxed = new html::document("");
    html::rights_of(*sandboxed).is_in_sandbox = true;
    qjs::context* theirs = qjs::context::of(*sandboxed);
    // The same call gives an object for a node of the sandboxed document itself, which shows that
    // the null below comes from the border between the two documents and not from a context that
    // can't wrap nodes.
    qjs::hvalue own(qjs::wrap_node(*theirs, &sandboxed->get_body()));
    EXPECT_TRUE(JS_IsObject(own.get()));
    EXPECT_TRUE(JS_IsNull(qjs::hvalue(qjs::wrap_node(*theirs, &page.view->root()->get_body())).get()));
}

TEST(ScriptNodes, BelongToTheirThreads) {
    // Both threads run this at the same time, each with views of its own, and nothing made here is
    // passed from one to the other.
    auto work = [] {
        for (int i = 0; i < 5; ++i) {
            tool::handle<qjs::xview> view = new qjs::xview;
            view->on_size({300, 200});
            // The array has a terminating zero that isn't part of the markup, so it is left out of
            // the size.
            view->load_markup({reinterpret_cast<const tool::byte*>(page_text), std::size(page_text) - 1}, "");
            tool::value gives;
            // The 23 is a sum: "Element(prototype of)" has 21 characters, and the document has two
            // p, since the one in the template doesn't count. The text "one " follows, because the
            // first child of e was moved into the made element.
            qjs::eval_text(
                *view->root(),
                "const e = document.getElementById('main'); e.append('<p onx=1>a<p>b'); e.self = e;"
                "const made = document.createElement('madeup'); made.appendChild(e.firstChild); e.appendChild(made);"
                "String(Element.prototype).length + document.$$('p').length + made.textContent",
                &gives);
            EXPECT_STREQ(gives.to_string_utf8().c_str(), "23one ");
            view->update();
            view->close();
        }
    };
    std::thread other(work);
    work();
    other.join();
}

}  // namespace
