// Scripts read and set the states of elements.
#include "tests/script/script_page.h"

namespace {

TEST(ScriptStates, AreReadAndSet) {
    tests::script_page page(
        "<style>#a:expanded { color: red } p { flow: horizontal }</style><body><p id=a>a<b>b</b></p>"
        "<fieldset disabled><input id=i value=x></fieldset><input id=f><div hidden style='display: none'><i "
        "id=h>h</i></div>");
    page.eval("var $ = s => document.$(s), a = $('#a'), s = a.state");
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
        {"new Element.State().hover", "TypeError: Element was deleted"},
    });
}

}  // namespace
