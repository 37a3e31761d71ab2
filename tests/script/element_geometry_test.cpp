// Scripts measure elements, scroll and move them.
#include "tests/script/script_page.h"
#include "view/popups/popups.h"

namespace {

using tests::script_page;

// Loads small pages whose style sheets fix the sizes, runs script expressions on them and compares
// the resulting text with numbers that follow from those sizes. The pairs of one table share a
// page and its global variables, and later ones build on what earlier ones changed, so their order
// matters. Scrolling into view, events and promises take effect later, so those tests call settle
// before they read the result. The animation test moves the frame time by hand and does not depend
// on a clock.
TEST(ScriptGeometry, MeasuresInPixelsOfThePage) {
    script_page page(
        "<style>body { margin: 0 } #out { position: relative; height: 40px; width: 80px; overflow: auto; border: 4px "
        "solid } #in { margin: 10px; width: 100px; height: 200px }</style><body><div id=out><div id=in></div></div>");
    // 144 dots per inch make 1.5 device pixels of each px. The sizes below are still those of the
    // style sheet, so a value given in device pixels would fail, such as 150 for the width of 100.
    page.view->on_resolution_changed({144, 144});
    page.eval("var $ = s => document.$(s), o = $('#out'), i = $('#in')");
    // The inner box starts at 14, which is 4 of border and 10 of margin. Its offsetLeft is only
    // 10, because offsets count from inside the border of the positioned #out. Scrolled by 20, its
    // top is 14 - 20 = -6. The scroll calls give false for the targets 30 and 40, which are within
    // reach, and true for 1e6, far beyond the content.
    page.expect({
        {"var r = i.getBoundingClientRect(); [r.left, r.y, r.width, r.height, "
         "Object.prototype.toString.call(r)].join()",
         "14,14,100,200,[object Rect]"},
        {"[i.offsetWidth, i.offsetLeft, i.offsetTop, i.offsetBox.right, i.offsetParent === o].join()",
         "100,10,10,110,true"},
        {"[o.clientLeft, o.clientTop, o.scrollLeft, o.scrollTop].join()", "4,4,0,0"},
        // The page is as the script has left it, without an update in between.
        {"i.style.width = '50px'; i.offsetWidth", "50"},
        {"o.scrollTop = 20; o.scrollTop + ',' + o.scrollPosition.y + ',' + i.getBoundingClientRect().top", "20,20,-6"},
        {"[o.scrollTo({top: 30}), o.scrollTop, o.scrollBy(0, 10), o.scrollTop, o.scrollTo(0, 1e6)].join()",
         "false,30,false,40,true"},
        {"o.scrollPosition = 'x'", "TypeError: Cannot coerce the value to point"},
        {"var loose = document.createElement('p'); [loose.offsetWidth, loose.getBoundingClientRect().left].join()",
         "0,0"},
        {"o.style.display = 'none'; [o, i].map(e => [e.offsetWidth, e.clientHeight, "
         "e.getBoundingClientRect().top]).join()",
         "0,0,0,0,0,0"},
    });
}

TEST(ScriptGeometry, MeasuresShapesAndPaddings) {
    // The viewBox of 100 by 60 is drawn at 200 by 120, so lengths in the drawing double. The rect
    // is at 8 + (5 + 20) * 2 = 58 and 8 + 10 * 2 = 28, with the size 60 by 80.
    script_page page(
        "<style>body { margin: 8px } div { width: 50px; height: 20px; padding: 5px 10px; border: 1px solid }</style>"
        "<body><svg width=200 height=120 viewBox='0 0 100 60' style='display: block'><g transform='translate(5, 0)'>"
        "<rect x=20 y=10 width=30 height=40 /></g></svg><div id=a></div>"
        "<div id=b style='overflow: auto'><p style='margin: 0; height: 100px'></p></div>");
    // Client sizes include the padding but not the border: 50 + 2 * 10 = 70 and 20 + 2 * 5 = 30.
    // The content of #b is 5 + 100 + 5 = 110 high, so scrollTop = 1000 is cut to 110 - 30 = 80.
    page.expect({
        {"var r = document.$('rect').getBoundingClientRect(); [r.left, r.top, r.width, r.height].join()",
         "58,28,60,80"},
        {"r = document.$('rect'); [r.offsetLeft, r.offsetTop, r.offsetWidth, r.offsetHeight].join()", "58,28,60,80"},
        {"var a = document.$('#a'); [a.clientWidth, a.clientHeight, a.scrollWidth, a.scrollHeight].join()",
         "70,30,70,30"},
        {"var b = document.$('#b'); b.scrollTop = 1000; [b.scrollHeight, b.scrollTop + b.clientHeight].join()",
         "110,110"},
    });
}

TEST(ScriptGeometry, ScrollsUntilAnElementIsSeen) {
    // Three paragraphs of 100px stand above #a, so its top is at 300. With true that edge goes to
    // the top of the view, while the other calls move the page only as far as 200.
    script_page page(
        "<style>body { margin: 0 } p { margin: 0; height: 100px }</style><body><p><p><p><p id=a><p><p><p><p>");
    page.eval("var p = document.$('#a'), y = () => document.scrollTop");
    for (const auto& [how, top] : {std::pair{"", "200"}, {"true", "300"}, {"{behavior: 'smooth'}", "200"}}) {
        // Back to the top, since the position left by the previous case would change where the
        // next one ends.
        page.eval("document.scrollTo(0, 0)");
        page.eval((std::string("p.scrollIntoView(") + how + ")").c_str());
        EXPECT_EQ(page.eval("y()"), "0") << how;  // the script may still change the page
        // The scroll happens in here, and a smooth one has to be finished too, because the
        // position is compared right after.
        page.settle();
        EXPECT_EQ(page.eval("y()"), top) << how;
    }
    // The last case left the page at 200. Twice as many device pixels must not change that number,
    // as scripts count in px.
    page.view->on_resolution_changed({192, 192});
    EXPECT_EQ(page.eval("y()"), "200") << "on a finer screen";
}

TEST(ScriptPopups, OpenWhereTheyAreAskedTo) {
    script_page page(
        "<style>body { margin: 0 } button { margin: 20px; width: 100px; height: 30px } popup { width: 50px; height: "
        "40px; padding: 0; border: none; margin: 0 }</style><body><button id=b>b</button><popup id=m>m</popup>");
    page.view->set_window_state(html::view::state::shown);
    // Gives the left and top of the popup's border box in the window, as in 20/50.
    page.eval(
        "var b = document.$('#b'), m = document.$('#m'), at = () => { const r = m.state.box('position', 'border', "
        "'window'); return r.join('/') }");
    // The button covers 20 to 120 across and 20 to 50 down, so a plain popupFor opens at its lower
    // left corner, 20/50. The numbers for places are laid out as on a numeric keypad: 9 and 7 put
    // the popup's top left on the button's top right, 120/20. With popupAt 3 its bottom right is
    // at 60/70, and a popup of 50 by 40 then starts at 10/30.
    page.expect({
        {"m.popupFor(b) + ' ' + at()", "true 20/50"},
        {"m.popupFor(b, 9, 7) + ' ' + at()", "true 120/20"},
        {"m.popupAt(5, 6) + ' ' + at()", "true 5/6"},
        {"var w = b.popup(m, {x: 60, y: 70, popupAt: 3}), said = ''; w + ' ' + at()", "[asset PopupWindow] 10/30"},
        {"[w.on('close', () => said += 'closed'), w.on('open', at)].join()", "true,false"},
        {"[w.root === m, w.anchor === b, m.window.isTopmost, w.isValid, w.close(), w.root, w.close()].join()",
         "true,true,true,false,true,,false"},
        {"m.takeOff({x: 30, y: 40, relativeTo: 'window'}) + ' ' + at()", "[asset PopupWindow] 30/40"},
        {"b.popup('m')", "TypeError: expecting element to popup"},
        {"var loose = Element.create(<popup>x</popup>); b.popup(loose) + ' ' + loose.state.popup", "[asset PopupWindow] true"},
        // An element can leave its place, and come back.
        {"var fly = o => { b.takeOff(o); return b.state.box('position', 'border', "
         "'window').join('/') };"
         "[fly({x: 100, y: 110}), fly({x: 10, y: 10, relativeTo: 'window', alignment: 3}), fly()].join()",
         "100/110,-90/-20,20/20"},
    });
    page.settle();
    // One call of the handler, though the script called close twice; the second call gave false.
    EXPECT_EQ(page.eval("said"), "closed");
    page.eval("b.popup(<popup x={5} y={6}>made</popup>)");
    // Other popups were opened before on this page, so the new one is taken from the end of the
    // list.
    const html::popup& made = *page.view->popups().shown().at(page.view->popups().shown().size() - 1);
    EXPECT_EQ(made.root->get_text_content(), u"made");
    EXPECT_EQ(made.position, gool::point(5, 6));
}

TEST(ScriptPopups, OpenInWhateverHoldsThem) {
    script_page page("<body style='display: table'><p>a</p><menu class=popup><li>1</menu><canvas></canvas>");
    page.settle();
    page.expect({
        {"document.$('menu').popupAt(1, 1); document.$('menu').offsetWidth > 0", "true"},
        {"var list = document.$('canvas'); list.style.behavior = 'select'; list.popupAt(1, 1); list.isConnected", "true"},
    });
    // They close when that leaves the page.
    page.eval("document.$('p').popup(document.$('menu'))");
    page.settle();
    // Building the section takes the paragraph out of the page, and with it the anchor of the open
    // menu.
    page.eval("const later = Element.create(<section>{document.$('p')}</section>)");
    page.settle();
    page.expect({{"document.$('menu').state.popup", "false"}});
    // Nobody is asked for one while the page is laid out.
    page.eval("document.on('popuprequest', e => { document.body.append(e.target.closest('table')) });"
              "document.body.insertAdjacentHTML('afterbegin', `<table><tr><td><button type=selector>x</button></table>`)");
    page.settle();
    // The handler would have moved the table to the end of the body, so finding it still in front
    // shows that no request was sent.
    page.expect({{"document.body.firstElementChild.tag", "table"}});
}

// The mail itself learns nothing of it.
TEST(ScriptPopups, OpenBesideAWordOfAMail) {
    script_page page("<iframe sandbox srcdoc='<p>one <b>word</b>'></iframe><popup>Wort</popup>");
    page.settle();
    // The popup belongs to the outer page and the word to the page in the frame, so both boxes are
    // compared in window coordinates: equal left edges, and the popup's top at the word's bottom.
    // The owner is the iframe, the element of the outer page that holds the word.
    page.expect({
        {"var word = document.$('iframe').frame.document.$('b'), tip = document.$('popup'), is_below = () => { const at = "
         "e => e.state.box('rect', 'margin', 'window'); return at(tip)[0] == at(word)[0] && at(tip)[1] == at(word)[3] }; "
         "[tip.popupFor(word), is_below(), tip.ownerElement.tag].join()",
         "true,true,iframe"},
        {"word.popup(tip, {anchorAt: 1, popupAt: 7}).root === tip && is_below()", "true"},
    });
}

TEST(ScriptAnimation, CallsStepsAndTellsOfTheEnd) {
    script_page page("<body><p id=a>a</p>");
    int64_t now = page.view->frame_time();
    page.view->set_frame_time(now);
    // Calling take empties the list as well, so each check sees only what was said since the last
    // one.
    page.eval("var a = document.$('#a'), said = [], take = () => said.splice(0).join()");
    page.eval(
        "a.animate(function (at) { said.push(this === a ? at.toFixed(1) : '?'); return true }, {duration: 100, FPS: "
        "50})"
        ".then(moved => said.push(moved))");
    // Each turn adds 20 ms, a fifth of the duration, so the progress grows by 0.2 and reaches 1.0
    // within six turns.
    for (int i = 0; i < 6; ++i) {
        page.view->set_frame_time(now += 20);
        page.view->update();
    }
    // The promise tells its handler only once pending jobs run, which puts true behind the last
    // step.
    page.settle();
    EXPECT_EQ(page.eval("take()"), "0.0,0.2,0.4,0.6,0.8,1.0,true");
    // A step function that returns nothing is called once and its change is there at once; the
    // callback then gets false. Without a callback, animate returns a promise.
    page.expect({
        {"a.animate(function () { this.textContent = 'b' }, null, moved => said.push(moved)); a.textContent + take()",
         "bfalse"},
        {"a.replaceContent(function () { this.textContent = 'c' }) + a.textContent", "truec"},
        {"a.replaceContent(<p><b>b</b></p>) + a.innerHTML", "true<b>b</b>"},
        {"a.replaceContent(5)", "TypeError: JSX/VDOM or function expected"},
        {"a.morphContent()", "TypeError: step function expected"},
        {"a.animate(function () { this.textContent = 'd' }, {effect: 'slide-left', duration: 50}) + a.textContent",
         "[object Promise]d"},
    });
}

}  // namespace
