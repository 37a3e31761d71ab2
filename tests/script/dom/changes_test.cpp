// Scripts find, read and change what is on the page.
#include "graphics/bitmap.h"
#include "script/script_calls.h"
#include "script/script_runtime.h"
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

// Each row pairs a script with the text its result must become. Several answers are joined with
// commas, where null and undefined leave an empty place: "a,b,b," ends with the missing previous
// sibling of a.
TEST(ScriptChanges, FindElements) {
    script_page page(
        "<body><section id=s class=x><p id=a class='x md:flex' name='a b'>1<p id=b class=x lang=EN-us><i "
        "id=c></i></section>"
        "<select id=d><option>one<option>two</select>");
    // Declared with var, so that the scripts of later rows find them as globals.
    page.eval("var $ = s => document.$(s), ids = list => list.map(e => e.id).join()");
    // A search from an element leaves out the element itself: '.x' gives s,a,b for the document
    // but a,b for the section. Class names are split at spaces and must all be present, in any
    // order, and the colon needs no escape there. For "bsnull", closest climbs from i to b, $p
    // finds the section s, and nothing fits 'body html'. A selector that can't be parsed gives
    // null and throws nothing. Indices count from zero, and c takes its language from b.
    page.expect(
        {{"ids(document.$$('.x'))", "s,a,b"},
         {"ids($('section').getElementsByTagName('.x'))", "a,b"},
         {"ids(document.getElementsByClassName(' md:flex  x'))", "a"},
         {"document.getElementsByClassName('').length", "0"},
         {"ids(document.getElementsByName('a b'))", "a"},
         {"$('i').closest('.x').id + $('i').$p('section').id + $('i').closest('body html')", "bsnull"},
         {"[$('#a').matches('p, div'), $('#a').matches(''), $('#a').$is('i')].join()", "true,false,false"},
         {"document.querySelector('{{')", "null"},
         {"[$('#s').firstElementChild.id, $('#s').lastElementChild.id, $('#a').nextElementSibling.id, "
          "$('#a').previousElementSibling].join()",
          "a,b,b,"},
         {"[$('#s').childElementCount, $('#s').childElement('1').id, $('#s').childElement(-1)].join()", "2,b,"},
         {"[$('#s').children.length, $('#s').children[1].id, $('#s').children[2], $('#a').childNodes[0].data].join()",
          "2,b,,1"},
         {"[...$('#s').children].map(e => e.id).join() + Array.prototype.filter.call($('#s').children, e => e.id == "
          "'b').length",
          "a,b1"},
         {"[$('#b').lang, $('#c').lang, $('#b').elementIndex, $('#b').tag, $('#b').tagName].join()", "en,en,1,p,P"}});
}

TEST(ScriptChanges, ChangeAttributesMarkupAndText) {
    script_page page("<body><base href='http://h/x/'><p id=a title=t>one <b>two</b></p><img id=i src=pic.png></body>");
    // The variable a outlives its place on the page: once outerHTML has replaced it, a still
    // answers, but isConnected is false and a second outerHTML is refused.
    page.eval("var a = document.getElementById('a')");
    // The rows build on one another, so their order matters. Setting or removing an attribute
    // tells whether anything changed: 5 over 't' gives true, 5 over 5 gives false. An unknown
    // position such as 'what' puts the markup at the end inside the element, which is why u is the
    // last child of a. The input in z reports disabled because z is, though it has no such
    // attribute of its own.
    page.expect(
        {{"[a.getAttribute('title'), a.getAttribute('none'), a.hasAttribute('title'), a.getAttributeNames()].join()",
          "t,,true,id,title"},
         {"[a.setAttribute('title', 5), a.setAttribute('title', 5), a.getAttribute('title')].join()", "true,false,5"},
         {"[a.removeAttribute('title'), a.removeAttribute('title'), a.getAttribute('title')].join()", "true,false,"},
         {"a.className = 'x y'; [a.className, a.id, a.name, document.$('.y') === a].join()", "x y,a,,true"},
         {"a.innerHTML", "one <b>two</b>"},
         {"a.innerHTML = '<i>1</i>2'; [a.childNodes.length, a.innerText, a.outerHTML].join()",
          "2,12,<p id=\"a\" class=\"x y\"><i>1</i>2</p>"},
         {"a.innerText = '<b>'; a.innerHTML", "&lt;b&gt;"},
         {"a.insertAdjacentHTML('BeforeBegin', '<hr>'); a.insertAdjacentHTML('what', '<u>'); "
          "a.insertAdjacentHTML('afterend', '')",
          "false"},
         {"[a.previousElementSibling.tag, a.lastElementChild.tag].join()", "hr,u"},
         {"a.outerHTML = '<p id=z>'; [a.isConnected, document.$('#z').tag].join()", "false,p"},
         {"a.outerHTML = ''", "TypeError: operation disabled"},
         {"document.$('img').src", "http://h/x/pic.png"},
         {"var z = document.$('#z'); z.disabled = true; z.innerHTML = '<input>'; [z.disabled, "
          "z.firstElementChild.disabled, "
          "z.checked, z.firstElementChild.hasAttribute('disabled')].join()",
          "true,true,false,false"}});
}

// No node may come to stand inside itself, whether the way leads over parents, owners or the
// content of a template. Every such attempt must throw.
TEST(ScriptChanges, PutNothingWhereItCantStand) {
    script_page page("<body>text <b id=b>x</b> <div id=d><p id=p></div><template id=t><i>1</i></template>");
    // Layout has to be there before the row on b.ownerElement, which expects the body even so.
    page.settle();
    // The element off starts without a parent, so its rows show that the checks also hold for
    // nodes away from the page.
    page.eval(
        "var $ = s => document.$(s), made = () => document.createElement('u'), b = $('#b'), d = $('#d'), t = "
        "$('#t'), off = made()");
    // The second message comes from attach, when the element it is called on already has a parent,
    // as d and p do here.
    const char *refused = "TypeError: operation disabled", *owned = "TypeError: is already owned";
    // In the row with x, y, z and w, x is owned by y and y was put into w, so taking w into x
    // would close a ring. In content([e, i, e]) the node named twice ends up at its last place,
    // after i. Appending u.content moves the nodes, hence u is left empty. The last row must fail
    // before its 600 rounds are over: templates nest only to a limited depth.
    page.expect(
        {{"$('#p').append(d)", refused},
         {"d.append([d])", refused},
         {"off.append(document)", refused},
         {"t.append([t])", refused},
         {"t.content.firstElementChild.append(t)", refused},
         {"off.ownerElement = d; off.append(d)", refused},
         // Once it is moved, nobody owns y any more.
         {"var [x, y, z, w] = [made(), made(), made(), made()]; document.body.append(x, z, w); w.append(y);"
          "x.ownerElement = y; y.ownerElement = z; x.append(w)",
          refused},
         {"d.attach(off)", owned},
         {"$('#p').attach(d)", owned},
         {"var gone = made(); d.append(gone); gone.remove(); gone.popup($('#p')); $('#p').popup(document.body); "
          "$('#p').matches('body p')",
          "true"},
         {"var own = made(); d.append(own); own.remove(); own.attach(d); own.parentNode", "null"},
         {"own.outerHTML = 'x'", refused},
         {"own.replaceWith(made())", refused},
         {"b.ownerElement.tag", "body"},  // not the block that layout has made around the text
         {"var e = made(), i = t.content.firstElementChild; d.content([e, i, e]); d.innerHTML", "<i>1</i><u></u>"},
         {"document.head.append('x<p>y'); document.head.innerHTML", "x<p>y</p>"},
         {"var [s, u] = ['<s>', '<u>'].map(x => { const t = document.createElement('template'); t.innerHTML = x; "
          "return t }); s.appendChild(u.content); s.innerHTML + u.innerHTML",
          "<s></s><u></u>"},
         {"u.appendChild(u)", refused},
         {"var deep = made(); for (let i = 0; i < 600; ++i) { const t = document.createElement('template'); "
          "t.innerHTML = '<s>'; t.append(deep); deep = t }",
          refused}});
}

TEST(ScriptChanges, TakeSheetsOffAndPutThemOn) {
    script_page page("<html><head><style>p{width:9px}</style></head><body><p>a");
    page.eval("var s = document.$('style'), width = () => document.$('p').style.width");
    // The property and the attribute go together, and the sheet follows both. The first row checks
    // just that the width is no longer 9px, since the value it falls back to doesn't matter.
    page.expect(
        {{"s.disabled = true; [s.disabled, s.hasAttribute('disabled'), width() == '9px'].join()", "true,true,false"},
         {"s.disabled = false; [s.disabled, s.hasAttribute('disabled'), width()].join()", "false,false,9px"}});
}

TEST(ScriptChanges, ListClassesAndAttributes) {
    // The extra spaces and the second a are on purpose: reading the list must keep them, and
    // changing it must cope with them.
    script_page page("<body><p id=a class='  a b a ' title=t>");
    // Both lists are taken once and are live: later rows see through them what was changed on the
    // element in the meantime.
    page.eval("var e = document.$('#a'), l = e.classList, all = e.attributes");
    // Duplicates count, so the length is 3. The first change tidies the spaces but keeps both a's,
    // and remove('a') takes both away. From 'b c d', toggling b off and e on leaves 'c d e';
    // replace then drops c and puts z at the end, which gives 'd e z'. When the last class goes,
    // so does the attribute, so getAttribute gives null and the attribute list starts with id and
    // title alone.
    page.expect(
        {{"[l === e.classList, l.length, l.item(1), l.item(9), l.contains('b'), l.value].join('|')",
          "true|3|b||true|  a b a "},
         {"[l.add('c', 'a', 'd'), l.add('c'), l.value].join('|')", "true|false|a b a c d"},
         {"[l.remove('a', 'x'), l.remove('x'), l.value].join('|')", "true|false|b c d"},
         {"[l.toggle('b'), l.toggle('b', false), l.toggle('e', true), l.replace('c', 'z'), e.className].join('|')",
          "false|false|true|true|d e z"},
         {"[...l].join() + [...l.keys()].join() + [...l.entries()].join()", "d,e,z0,1,20,d,1,e,2,z"},
         {"l.value = 'x'; l.toggle('x') + String(e.getAttribute('class'))", "falsenull"},
         {"Element.ClassList.prototype.item.call(new Element.ClassList, 0)", "TypeError: Element was deleted"},
         {"[all.length, all[0].name, all.item(1).value, all[2], all.title, all.none].join('|')", "2|id|t||t|"},
         {"all.title = 5; all.lang = 'de'; [e.getAttribute('title'), all[2].name, delete all.title, 'title' in all, "
          "'length' in all, all.getNamedItem('lang').value].join()",
          "5,lang,true,false,false,de"},
         {"[...all].map(a => a.name).join()", "id,lang"}});
}

TEST(ScriptChanges, WalkOverNodes) {
    script_page page(
        "<body><div id=r><p id=a><b id=a1></b><i id=a2></i></p>text<p id=b><u id=b1></u></p><!--x--></div>");
    // The helper walks one way until the iterator gives null and names nodes by id, or by node
    // name where they have none. The root r itself doesn't turn up in the results.
    page.eval(
        "var r = document.$('#r'), show = n => n && (n.id || n.nodeName),"
        "walk = (mask, filter, step = 'nextNode') => {"
        "  const i = document.createNodeIterator(r, mask, filter), all = [];"
        "  for (let n; n = i[step]();) all.push(show(n)); return all.join() }");
    // Going back starts from the end, but still gives a parent before its children: b,b1,a,a2,a1.
    // FILTER_SKIP on a leaves out a1 and a2 as well, while FILTER_REJECT leaves out a alone. After
    // the null at the end the iterator rests on the comment, and the next call begins anew with
    // the text. A filter that throws for a2 costs just that node, and the walk goes on.
    page.expect({{"walk()", "a,a1,a2,#text,b,b1,#comment"},
                 {"walk(NodeFilter.SHOW_ELEMENT, null, 'previousNode')", "b,b1,a,a2,a1"},
                 {"[...document.createNodeIterator(r, NodeFilter.SHOW_TEXT)].map(show).join()", "#text"},
                 {"walk(1, { acceptNode: n => n.id == 'a' ? NodeFilter.FILTER_SKIP : 1 })", "b,b1"},
                 {"walk(1, { acceptNode: n => n.id == 'a' ? NodeFilter.FILTER_REJECT : 1 })", "a1,a2,b,b1"},
                 {"walk(1, () => 2)", "a,a1,a2,b,b1"},
                 {"document.createNodeIterator().nextNode()", "null"},
                 {"var i = document.createNodeIterator(r, 4); [i.referenceNode, show(i.nextNode()), i.nextNode(), "
                  "show(i.referenceNode), show(i.nextNode()), i.whatToShow, i.root === r].join()",
                  ",#text,,#comment,#text,4,true"},
                 {"walk(1, { acceptNode: n => n.id == 'a2' ? missing : 1 })", "a,a1,b,b1"}});
    // The error thrown in the filter doesn't reach the calling script, so it has to show up among
    // the messages.
    EXPECT_NE(page.take_messages().find("'missing' is not defined"), std::string::npos);
}

TEST(ScriptChanges, MoveNodes) {
    const char start[] =
        "<body><ul id=l><li id=a>A<li id=b>B<li id=c>C</ul><template id=t><p></template><table><tr id=r></table>";
    // Builds a new page for each row, so that rows can't affect each other and may stand in any
    // order.
    auto fresh = [&](const char* text) {
        script_page page(start);
        // The element n is made but not put on the page. ids joins without a separator, so "anbc"
        // reads as the order of the children of l, or of the element given.
        page.eval(
            "var $ = s => document.$(s), l = $('ul'), [a, b, c] = l.$$('li'), n = document.createElement('li');"
            "n.id = 'n'; var ids = e => [...(e || l).children].map(x => x.id).join('')");
        // The value of a try statement is that of the last expression run in it, so a row gives
        // its final expression, or the text of the error if it throws.
        return page.eval((std::string("try { ") + text + " } catch (e) { String(e) }").c_str());
    };
    // Adding a fragment gives null instead of a node and empties it: with n and b in f, putting f
    // before a gives n, b, a, c and no child left in f. wrapNodes takes its two ends in either
    // order, and the wrapper may come from the list itself. An array that contains itself ends in
    // a RangeError. A refused content([n, l]) leaves the list as it was. In "bb42bb", each copy of
    // the template's content is 21 characters of markup, twice 21 being 42.
    const script_page::answer rows[] = {
        {"(l.appendChild(n) === n) + ids()", "trueabcn"},
        {"l.insertBefore(a, c); ids()", "bac"},
        {"l.insertBefore(c, a); ids()", "cab"},
        {"l.insertAfter(a, b); ids()", "bac"},
        {"l.insertBefore(n, null); l.insertBefore(a, a); ids()", "abcn"},
        {"var f = document.createDocumentFragment(); f.append([n, b]); l.insertBefore(f, a) + ids() + "
         "f.childNodes.length",
         "nullnbac0"},
        {"n.append(l.children); ids() + ids(n)", "abc"},
        {"l.children.add(n, 1); ids()", "anbc"},
        {"a.appendChild(l)", "TypeError: operation disabled"},
        {"l.appendChild()", "TypeError: operation disabled"},
        {"l.appendChild('x')", "TypeError: Node was deleted"},
        {"l.appendChild(<li id='x'/>).id + ids()", "xabcx"},
        {"l.appendChild(<><li id='x'/><li id='y'/></>) + ids()", "nullabcxy"},
        {"l.insertBefore(<li id='x'/>, b); l.insertAfter(<li id='y'/>, b); ids()", "axbyc"},
        {"l.replaceChild(<li id='x'/>, b).id + ids()", "baxc"},
        {"l.replaceChildren(<li id='x'/>, <><li id='y'/>z</>); ids() + l.textContent", "xyz"},
        {"a.replaceWith(<li id='x'/>).id + ids()", "xxbc"},
        {"l.appendChild(<>{null}</>) + ids()", "nullabc"},
        {"a.swapWith(c); ids()", "cba"},
        {"a.swapWith($('tr'))", "TypeError: swapWith: incompatible locations"},
        {"a.swapWith(null)", "TypeError: Element expected"},
        {"l.wrapNodes(c, b, n); ids() + ids(n)", "anbc"},
        {"l.wrapNodes(b, c, a); ids() + ids(a)", "abc"},
        {"l.wrapNodes(l, b, n)", "TypeError: nodes shall belong to the element"},
        {"l.wrapNodes(a, b)", "TypeError: wrong parameters"},
        {"l.wrapNodes(a, b, n); n.unwrapElement(); ids() + n.isConnected", "abcfalse"},
        {"n.unwrapElement()", "TypeError: operation disabled"},
        {"[l.removeChild(b), ids()].join()", ",ac"},
        {"l.removeChild(n)", "TypeError: node is not a child of the element"},
        {"(l.replaceChild(n, b) === b) + ids() + l.replaceChild(b, b)", "trueancnull"},
        {"l.replaceChildren(c, null, n) + ids()", "falsecn"},
        {"(a.replaceWith(n) === n) + ids()", "truenbc"},
        {"l.content('<li id=x>'); ids()", "x"},
        {"l.content(5); l.innerHTML", "5"},
        {"l.content(['x', n]); ids()", "n"},
        {"try { l.content([n, l]) } catch { ids() }", "abc"},
        {"try { var own = [n]; own.push(own); l.content(own) } catch (x) { x.name }", "RangeError"},
        {"try { var own = [<b/>]; own.push(own); l.content(own) } catch (x) { x.name }", "RangeError"},
        {"l.prepend(n); l.append('<li id=x>'); l.append(b, 0); ids()", "bnacx"},
        {"l.append('<li id=y>', n); l.prepend(b, '<li id=z>'); ids()", "bzacyn"},
        // In a template, the content is what scripts see.
        {"var t = $('template'); t.insertBefore(n, t.firstElementChild); ids(t) + t.content.childNodes.length", "n2"},
        {"var t = document.createElement('template'); t.innerHTML = '<b id=b>'; ids(t.content)", "b"},
        {"var t = document.createElement('template'); t.innerHTML = '<b id=b><i></i></b>'; "
         "l.replaceChildren(t.content.cloneNode(true));"
         "l.append(t.content.cloneNode(true)); ids() + l.innerHTML.length + ids(t.cloneNode(true).content) + "
         "ids(t.content)",
         "bb42bb"},
        {"var t = document.createElement('template'); t.innerHTML = '<htmlarea><i class=x></i><template><b class=x>"
         "</template></htmlarea>'; [t.$$('*'), t.content.$$('*'), t.getElementsByClassName('x'), "
         "t.$$('htmlarea:has(i)')].map(all => Array.from(all, e => e.tag)).join(' ')",
         "htmlarea,i,template,b htmlarea,i,template,b i,b htmlarea"},
        {"[...document.createHTMLDocument('t').children].map(e => e.tagName).join()", "HEAD,BODY"},
    };
    // The script is printed on failure, as the line number is the same for all rows.
    for (const auto& row : rows) EXPECT_EQ(fresh(row.text), row.gives) << row.text;
    // This holds only because every page of this test lives and ends inside fresh; a page kept in
    // this function would keep the runtime alive.
    EXPECT_FALSE(qjs::runtime::existing());  // nothing is left behind
}

TEST(ScriptChanges, WhatIsTakenOutKeepsAllThatItHas) {
    script_page page("<body><table></table></body>");
    // As 7 and 500 share no factor, the cells hold each number from 0 to 499 once, in mixed order.
    // Each row and its cell also get a script property with the row's first index. After clear,
    // the script holds the rows through its array, but no variable refers to the cells.
    page.eval(
        "var t = document.$('table'); t.innerHTML = Array.from({length: 500}, (x, i) =>"
        "  `<tr style='color: red'><td>${(i * 7) % 500}</tr>`).join('');"
        "var body = t.$('tr').parentElement, rows = body.$$('tr');"
        "rows.forEach((r, i) => { r.place = r.firstElementChild.order = i }); body.clear()");
    {
        qjs::script_call_scope scope(nullptr);
        // A full collection while the rows are off the page: whatever isn't kept alive through
        // them, such as the property set on a cell, would be lost here.
        JS_RunGC(qjs::runtime::current().engine());
    }
    // Sorting by the number in the text undoes the mixing. The array is dropped afterwards, so
    // that the check has to reach the rows through the page.
    page.eval("rows.sort((a, b) => a.textContent - b.textContent).forEach(r => body.appendChild(r)); rows = null");
    // The row made 72nd from zero holds 72 * 7 % 500 = 4, so it must now stand at index 4 and
    // still have 72 as its place.
    page.expect(
        {{"body.$$('tr').every((r, i) => r.textContent == i && r.place * 7 % 500 == i && "
          "r.firstElementChild.order == r.place && /color/.test(r.getAttribute('style')))",
          "true"}});
}

TEST(ScriptChanges, TellWhetherThePageIsComplete) {
    script_page page("<body><img src='../../../docs/welcome.png'>");
    // Has to be asked before settle, while the picture is still outstanding.
    page.expect({{"document.readyState", "interactive"}});
    page.settle();
    page.expect({{"document.readyState", "complete"}});
}

// Libraries that describe the page anew at each change move what is there.
TEST(ScriptChanges, LibrariesKeepKeyedItems) {
    // Each script leaves a global function show that takes a string with one key per item, so the
    // same checks serve both. It goes through globalThis because names declared in a module stay
    // there. The first library draws 'abcd' from its initial state, the second needs a call for
    // it.
    const char* const libraries[] = {
        "import { app, h, text } from 'hyperapp';"
        "const view = keys => h('ul', {}, [...keys].map(key => h('li', { key, class: 'k' }, text(key))));"
        "const dispatch = app({ node: document.$('#root'), init: 'abcd', view });"
        "globalThis.show = keys => dispatch(() => keys)",
        "import { h, options, render } from 'preact';"
        "options.debounceRendering = requestAnimationFrame;"
        "globalThis.show = keys => render(h('ul', null, [...keys].map(key => h('li', { key, class: 'k' }, key))),"
        "                                 document.$('#root'));"
        "show('abcd')",
    };
    for (const char* library : libraries) {
        const std::string markup = std::string("<body><div id=root></div><script type=module>") + library + "</script>";
        script_page page(markup, "file://" WEB_MODULES "/page.html");
        page.settle();
        // The items are remembered before the change, so that the later rows can compare the
        // elements themselves and not just their text.
        page.expect({{"var items = [...document.$('ul').children]; items.map(e => e.textContent).join('')", "abcd"}});
        page.eval("show('baced')");
        page.settle();
        // For 'baced', b was at 1, a at 0, c at 2 and d at 3, while e is new and gives -1. An old
        // item that had been made anew would give -1 too.
        page.expect({{"var now = [...document.$('ul').children]; now.map(e => e.textContent).join('')", "baced"},
                     {"now.map(e => items.indexOf(e)).join()", "1,0,2,-1,3"},
                     {"now.every(e => e.className == 'k')", "true"}});
        EXPECT_EQ(page.take_messages(), "");
    }
}

TEST(ScriptCollections, LetALibraryBindData) {
    // Items are matched by their value: new ones are appended, those no longer in the data are
    // removed, the others stay untouched.
    script_page page(
        "<body><ul id=l></ul><script type=module>import { select } from 'd3-selection';"
        "globalThis.list = select('#l'); globalThis.show = data => {"
        "  const items = list.selectAll('li').data(data, d => d);"
        "  items.enter().append('li').attr('class', d => d < 'z' ? 'big' : 'small').text(d => d);"
        "  items.exit().remove(); return document.$('#l').textContent }</script>",
        "file://" WEB_MODULES "/page.html");
    page.settle();
    // The last call gives "xz" though the data says z, x: y goes, and nothing in show puts the
    // remaining items in the order of the data. The row between must run while x and y are both
    // there, as these are the two 'big' ones.
    page.expect(
        {{"show(['x', 'y', 'z'])", "xyz"}, {"list.selectChildren('.big').size()", "2"}, {"show(['z', 'x'])", "xz"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST(ScriptDrags, TellWhatTheyLack) {
    script_page page("<body>");
    // The third argument is left out on purpose; the script goes on and the complaint comes as a
    // message.
    page.eval("Window.this.performDrag({text: 'Tea'}, 'copy')");
    EXPECT_EQ(
        page.take_messages(),
        "performDrag drags nothing without a picture: its third argument is an element of the page or an image.\n");
}

// What rules have made of it comes anew.
TEST(ScriptDom, PutsBackWhatItHasGivenUp) {
    tests::script_page p(
        "<style>#a::before { content: 'b'; display: block } li::marker { content: 'x ' }</style><body><p id=a>c</p>"
        "<ol><li>d</ol><details open><summary>e</summary>f</details>");
    const tool::handle<gool::bitmap> picture = new gool::bitmap({300, 300}, false);
    // Draws the page before measuring, so that what the rules add has been laid out and painted
    // once before the elements are taken off, and again after.
    const auto height = [&] {
        p.settle();
        p.view->render_to_image(*picture);
        return p.eval("document.$('#a').offsetHeight");
    };
    const std::string before = height();
    // The children are copied into an array first, because the loop changes the list it would
    // otherwise walk. Moving each one to the end in turn restores the order they had.
    p.eval("for (const e of [...document.body.children]) e.remove(), document.body.append(e)");
    // The ::before block adds to the height of the paragraph, so losing it or making it twice
    // would show here.
    EXPECT_EQ(height(), before);
}

}  // namespace
