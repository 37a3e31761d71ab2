// Scripts read, set and measure styles.
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

// Reads and writes inline styles, reads computed ones and resolves custom properties, comparing
// texts of values and of whole declarations. A style object kept in a variable stays tied to its
// element, so the later entries of a table see what the earlier ones wrote or removed. The text in
// cssText holds only the element's own declarations, while reading a property also takes the
// sheets into account. One test lets a library animate a width to show that both ways work
// together.
TEST(ScriptStyles, AreReadAndSet) {
    // The sheet gives #a a width that shows through again once the inline one is removed, and #b a
    // color that a plain inline value can't override.
    script_page page(
        "<style>#a { width: 100px; color: red } #b { color: lime !important } p { margin: 0 }</style>"
        "<body><p id=a style='height: 10px'>a</p><p id=b>b</p>");
    page.eval("var a = document.$('#a'), b = document.$('#b'), s = a.style");
    // Each read of a.style makes a new object, so === is false although both change the same
    // element. Lengths of fonts come back in points: 20px * 72 / 96 = 15pt. Removing a property
    // returns the value that was in effect, even if it came from the sheet, and a value that can't
    // be parsed leaves the old one in place.
    page.expect({
        {"[s.getPropertyValue('width'), s.getPropertyValue('backgroundColor'), s.getPropertyValue('none')].join('|')",
         "100px||"},
        {"[s.setProperty('color', 'blue'), s.setProperty('none', '1'), s.cssText, a.style === s].join('|')",
         "true|false|height: 10px; color: blue; |false"},
        // Any property by either name; members and what scripts add stay what they are.
        {"s.backgroundColor = 'red'; s['min-width'] = '5px'; s.mine = 1;"
         "[s['background-color'] == s.backgroundColor, a.elementStyle.minWidth, s.mine, 'zIndex' in s, 'zindex' in s, "
         "typeof s.setProperty, typeof Object.getOwnPropertyDescriptor(s, 'color').get].join('|')",
         "true|5px|1|true|false|function|function"},
        {"s.set({minWidth: null, fontSize: '20px', nonsense: 1}); [s.fontSize, s.cssText.includes('min-width')].join()",
         "15pt,false"},
        {"[s.removeProperty('width'), s.removeProperty('font-size'), s.width].join('|')", "100px|15pt|100px"},
        {"s.behavior = 'check'; s.removeProperty('behavior') + s.behavior", "check"},
        // Important ones are above those of the sheets, until the property is set anew.
        {"var t = b.style, old = t.color; t.color = 'blue'; var same = t.color == old; t.setProperty('color', 'blue', "
         "'important'); var changed = t.color != old; t.color = 'blue'; [same, changed, t.color == old].join()",
         "true,true,true"},
        {"s.cssText = 'width: 7px'; [s.width, s.height, s.cssText].join('|')", "7px||width: 7px"},
        {"s.cssText = `--x: '*/; height: 1px; /*'; width: 7px /*`; s.color = 'red'; s.cssText",  // what was left open
                                                                                                 // ends
         "width: 7px /**/; color: red; --x: '*/; height: 1px; /*'; "},
        {"s.cssText = 'width: calc(1px + 2px'; s.color = 'red'; s.cssText", "width: calc(1px + 2px); color: red; "},
        {"s.cssText = 'width: 7px'; s.width", "7px"},
        {"[s.removeProperties(), s.width, s.cssText].join('|')", "true|100px|"},
        {"s.width = '1in'; s.pixelsOf('width') + '|' + s.pixelsOf('color')", "96|undefined"},
        {"[document.createElement('p').style.color, "
         "document.createElement('p').style.getPropertyValue('color')].join('|')",
         "|"},
        {"new Element.Style().cssText", "TypeError: Element was deleted"},
        // What can't be leaves all as it was; what was kept can be given back.
        {"s.width = '9px'; s.width = 'wide'; s.opacity = 'thick'; s.display = 'wide'; s.cssText", "width: 9px; "},
        {"b.style.display = 'inline-flex'; t = b.style; var kept = t.display, none = t.opacity; t.display = 'none'; "
         "t.opacity = 0; t.display = kept; t.opacity = none; [t.display, t.opacity, t.cssText].join('|')",
         "inline-flex||color: blue; display: inline-flex; "},
    });
}

TEST(ScriptStyles, AreComputed) {
    // The margin is 10% of 200, so 20px, and the content is left with 200 - 20 - 2 * 3 = 174px.
    script_page page(
        "<style>body { margin: 0 } #in { margin-left: 10%; padding: 3px; color: red } #in::before { content: 'x'; "
        "width: "
        "9px; display: block }</style>"
        "<body><div id=out style='width: 200px; position: relative'><p id=in>a</p></div><b id=b>b</b>");
    page.eval("var out = document.$('#out'), e = document.$('#in'), s = getComputedStyle(e, null)");
    // The object was fetched before the outer box shrinks to 100px, and still gives the new width:
    // 100 - 10 - 6 = 84px. Pseudo-elements are found with or without colons, and one that doesn't
    // exist gives an empty result. Assigning to a computed style changes nothing.
    page.expect({
        {"[s.width, s.marginLeft, s['padding-top'], s.getPropertyValue('margin-left'), s.left].join()",
         "174px,20px,3px,20px,20px"},
        {"out.style.width = '100px'; [s.width, s.getPropertyValue('width'), s.color == e.style.color].join()",
         "84px,84px,true"},
        {"[getComputedStyle(e, '::before').width, getComputedStyle(e, 'before').width, getComputedStyle(e, "
         "'after').width].join()",
         "9px,9px,"},
        {"[getComputedStyle(document.$('#b'), 'before'), getComputedStyle(), 'width' in s, s.margin_left].join()",
         ",,true,"},
        {"s.width = '1px'; s.width", "84px"},
    });
}

TEST(ScriptStyles, AreAnimatedByLibraries) {
    // The page gets a file address inside the folder of web modules, so that the imports by bare
    // name can be found from there. The function look records the width in each frame and asks for
    // another frame until it is exactly 300.
    script_page page(
        "<style>#bar { width: 100px }</style><body><div id=bar></div><script type=module>"
        "import { select } from 'd3-selection'; import 'd3-transition';"
        "globalThis.widths = []; const bar = document.getElementById('bar');"
        "const look = () => { widths.push(parseFloat(getComputedStyle(bar, null).width));"
        "  if (widths.at(-1) != 300) requestAnimationFrame(look) };"
        "select('#bar').transition().duration(100).style('width', '300px'); look()</script>",
        "file://" WEB_MODULES "/page.html");
    page.settle();
    // The first width is read before the transition has moved anything, hence 100. More than three
    // values that never fall show that there were steps in between and not just a jump to the end.
    page.expect(
        {{"[widths[0], widths.at(-1), widths.length > 3, widths.every((w, i) => !i || w >= widths[i - 1])].join()",
          "100,300,true,true"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST(ScriptStyles, HaveVariables) {
    // Here --x is set on the body and --y on #a itself, while --accent is set nowhere yet, so the
    // color starts as the fallback lime.
    script_page page(
        "<style>body { --x: 5px } #a { --y: 3px; color: var(--accent, lime); width: var(--x) }</style><body><p id=a>a");
    page.eval("var s = document.$('#a').style, lime = s.color");
    // The list from variables() has only the element's own names, though variable('x') also finds
    // the inherited one. Removing --xy must leave --x alone, and removing --x lets the 5px of the
    // body through again. The seven texts with stray semicolons, brackets or quotes must not get a
    // width of 9px out of their own declaration, while a semicolon inside a closed string is fine.
    // A margin set from --m takes its value when --m is set later.
    page.expect({
        {"[Object.keys(s.variables()), s.variable('x'), typeof s.variable('z')].join()", "y,5px,undefined"},
        {"document.style.variable('accent', 'red'); [s.color != lime, s.color == (s.color = 'red', s.color)].join()",
         "true,true"},
        {"s.setProperty('--x', '9px'); [s.width, s.getPropertyValue('--x'), "
         "Object.keys(s.variables()).join()].join('|')",
         "9px|9px|x,y"},
        {"document.$('#a').outerHTML.match(/style=.*?>/)[0] + s.cssText.includes('--x: 9px')",
         "style=\"color: red; --x: 9px; \">true"},
        {"s.cssText = '--x: 1px; color: red'; s.setProperty('--x', '2px', 'important'); s.setProperty('--xy', '3px');"
         "s.removeProperty('--xy'); s.cssText",
         "color: red; --x: 2px !important; "},
        {"s.removeProperty('--x'); s.variables({q: '1px', r: 2}); [s.width, s.variable('q'), "
         "s.variable('r')].join('|')",
         "5px|1px|2"},
        {"['1px; width: 9px', '{} width: 9px', '(;) ; width: 9px', '\\'a; width: 9px', '#; width: 9px', 'a:b; width: "
         "9px',"
         "'<!-- ; width: 9px'].map(text => { s.setProperty('--z', text); return s.cssText.includes('9px') }).join('')"
         ".replaceAll('false', '')",
         ""},
        {"s.setProperty('--y; width: 9px; --z', '1px'); s.cssText.includes('9px')", "false"},
        {"s.setProperty('--z', 'a, \"b;\" url(x.png) calc(1px + 2em)'); s.cssText.includes('calc')", "true"},
        {"s.removeProperty('--z'); s.cssText.includes('calc')", "false"},
        {"s.setProperty('margin', 'var(--m)'); s.setProperty('--m', '5px 60px'); [s.marginTop, s.marginRight].join()",
         "5px,60px"},
        {"getComputedStyle(document.$('#a')).getPropertyValue('--accent')", "red"},
        {"getComputedStyle(document.$('#a')).opacity + typeof document.$('#a').style.left", "1string"},
    });
}

}  // namespace
