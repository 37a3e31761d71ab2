// Scripts read and set the states of elements.
#include "tests/script/script_page.h"

namespace {

// Checks the state object of an element: its flags, its boxes in several coordinate systems and
// the heights its content would have. Each test loads one page, keeps state objects in script
// variables and reads them again after changes, so a state has to follow its element. Entries of a
// table run in order on the same page.
TEST(ScriptStates, AreReadAndSet) {
    tests::script_page page(
        "<style>#a:expanded { color: red } p { flow: horizontal }</style><body><p id=a>a<b>b</b></p>"
        "<fieldset disabled><input id=i value=x></fieldset><input id=f><div hidden style='display: none'><i "
        "id=h>h</i></div>");
    page.eval("var $ = s => document.$(s), a = $('#a'), s = a.state");
    // Setting collapsed clears expanded, so the color of #a:expanded goes too. The input is
    // disabled through its fieldset, and its own flag can't undo that. Clearing focus through the
    // state of #a takes it from #f. While reactive is 0, patch leaves the content alone; setting
    // reconciliation to undefined turns reactive on again.
    page.expect({
        {"s.expanded = true; var red = a.style.color; s.collapsed = true; "
         "[s.expanded, s.collapsed, red != a.style.color, a.elementState.collapsed, a.state === s].join()",
         "false,true,true,true,false"},
        // The state of what is above counts, and can't be lifted from below.
        {"var i = $('#i').state, was = i.disabled; i.disabled = false; [was, i.disabled].join()", "true,true"},
        {"var f = $('#f').state; f.focus = true; var had = f.focus; s.focus = false; [had, f.focus].join()",
         "true,false"},
        {"[s.flow, s.visible, $('#h').state.hidden, s.animationType, s.windowroot, document.state.windowroot].join()",
         "horizontal,true,true,,false,true"},
        {"f.value = 'abc'; [$('#f').value, f.value].join()", "abc,abc"},
        {"[document.createElement('p').state, s].join()", ",[object ElementState]"},
        {"[s.wantsGestures('zoom', 'pan-horizontal'), s.wantsGestures('rotation'), s.wantsGestures('zoom')].join()",
         "false,false,true"},
        {"s.reactive = 0; a.patch(<p><i/></p>); var kept = a.textContent; s.reconciliation = undefined; "
         "a.patch(<p><i/></p>); [kept, a.innerHTML, s.reactive].join()",
         "ab,<i></i>,true"},
        {"new Element.State().hover", "TypeError: Element was deleted"},
    });
}

TEST(ScriptStates, Measure) {
    tests::script_page page(
        "<style>body { margin: 0 } #out { height: 100px; width: 100px; overflow: auto } #in { margin: 5px; border: 2px "
        "solid; padding: 3px; height: 40px; width: 50px }</style>"
        "<body><div id=out><div id=space></div><div id=in></div><div style='height: 300px'></div></div>");
    page.view->on_resolution_changed({192, 192});
    page.eval("var $ = s => document.$(s), s = $('#in').state, move = h => { $('#space').style.height = h + 'px' }");
    // At 192 dots per inch one px is two device pixels. The inner box lies 5 + 2 + 3 = 10px into
    // the window, which is 20 device pixels, or 10 when false is passed. A number without unit is
    // taken in device pixels, so '10' gives 5. For occluded, a space of 70 puts the border box at
    // 75 to 125 in a view that ends at 100, which gives 8; a space of 200 hides it whole and gives
    // 15.
    page.expect({
        {"[s.box(), s.box('xywh', 'border'), s.box('left', 'border', 'inner'), s.box('top', 'margin', "
         "'border')].join('|')",
         "0,0,50,40|-5,-5,60,50|5|5"},
        {"[s.box('position', 'inner', 'window'), s.box('position', 'inner', 'window', false), s.box('position', "
         "'inner', "
         "$('#out')), s.box('width', 'nonsense')].join('|')",
         "20,20|10,10|10,10|0"},
        {"[s.pixelsIn('10'), s.pixelsIn('50%', 'horizontal'), s.pixelsIn('1in'), s.pixelsIn('what'), "
         "s.dipsIn(96)].join()",
         "5,25,96,,48"},
        {"var e = $('#in'), b = (...a) => { const r = e.box(...a); return [r.left, r.top, r.width, r.height].join('/') "
         "};"
         "[b(), b(undefined), b('border', 'window'), b('border', $('#out')), b('border', 'screen')].join()",
         "0/0/0/0,0/0/50/40,5/5/60/50,5/5/60/50,10/10/120/100"},
        {"[s.mapLocalToWindow(1, 2), s.mapWindowToLocal(11, 12)].join('|')", "11,12|1,2"},
        {"[0, 70, 200].map(h => { move(h); return s.occluded }).join()", "0,8,15"},
    });
}

TEST(ScriptStates, TellHeightsAtOtherWidths) {
    // No spaces between the four boxes, so they fill the 200px exactly in one line.
    tests::script_page page(
        "<style>i { display: inline-block; width: 50px; height: 10px } #d { width: 200px; line-height: 10px; "
        "font-size: 1px }</style><body><div id=d><i></i><i></i><i></i><i></i></div>");
    page.eval("var s = document.$('#d').state");
    // At a width of 100 only two boxes fit beside each other, which makes two lines and twice the
    // height. Asking again without a width shows that the question left the layout as it was.
    page.expect(
        {{"var now = s.contentHeight(); [s.contentHeight(100) / now, s.contentHeight() == now].join()", "2,true"}});
}

}  // namespace
