// Classes and functions that style sheets give to elements, and what these hear of their element.
#include "graphics/bitmap.h"
#include "tests/script/script_page.h"

namespace {

// What the hooks say is gathered in said, and log empties it while reading, so each reading gives
// only what was added since the last. The script takes p and sets its property mine before the
// class Clock exists, which lets a test see whether the object stays the same once the class is
// given to it.
constexpr const char* page =
    "<style>.clock { prototype: Clock; } .chart { aspect: draw; }</style><body><p class=clock>a</p><p>b</p>"
    "<script>const said = []; function say(...all) { said.push(all.join(' ')) } function log() { return "
    "said.splice(0).join(', ') } const p = document.querySelector('p'), q = document.querySelectorAll('p')[1];"
    "p.mine = 7; class Clock extends Element { constructor() { super(); this.made = this.tag }"
    "componentDidMount(byClass) { say('mounted', this.textContent, byClass) } componentWillUnmount() { say('left', "
    "this.textContent) } tick() { return 'tick' } } function draw() { say('drawn', this.tag) }"
    "draw.detached = function() { say('cleared') }; document.ready = () => say('ready')</script>";

TEST(StyleBoundScripts, GiveElementsAClass) {
    tests::script_page p(page);
    p.settle();
    // The element keeps its object and its 7 and gains the class: its constructor has run, as made
    // shows, and tick can be called. The class was mounted before the document was ready.
    p.expect({
        {"log()", "mounted a true, ready"},
        {"[p === document.querySelector('p'), p instanceof Clock, p.mine, p.made, p.tick()].join()",
         "true,true,7,p,tick"},
        {"q.className = 'clock chart'; 1", "1"},
    });
    // Classes and aspects follow the style, so a new className is heard of only after the page has
    // settled.
    p.settle();
    p.expect({{"log()", "mounted b true, drawn p"}, {"q.className = ''; p.remove(); 1", "1"}});
    p.settle();
    // Both ways to lose the class are told: p has left the page, and q has stayed but no longer
    // matches the rule. The q also loses its aspect, which calls the detached function of draw.
    p.expect({{"log() + (q instanceof Clock)", "left a, left b, clearedfalse"}});
}

// Painting makes an element for the number of a list item. It has no object whose class could end.
TEST(StyleBoundScripts, PassByWhatIsMadeForPainting) {
    tests::script_page p(
        "<style>* { prototype: Any; }</style><body><ol><li>x</ol><script>const said = []; class Any extends Element { "
        "componentDidMount() { said.push(this.tag) } }</script>");
    p.settle();
    const tool::handle<gool::bitmap> picture = new gool::bitmap({100, 100}, false);
    // Only painting makes the element for the number, so without this call the test would pass
    // without having met one.
    p.view->render_to_image(*picture);
    p.settle();
    p.expect({{"said.filter(tag => tag == 'ol' || tag == 'li').join()", "ol,li"}});
}

TEST(StyleBoundScripts, TellWhatGoesWrong) {
    // Three ways to fail: a class that doesn't extend Element, a name that its module doesn't
    // export, and a quoted text where a name should stand. The last must not be run as a script.
    tests::script_page p(
        "<style>.a { prototype: Plain; } .b { prototype: Missing url(module.js); } .c { prototype: "
        "\"alert(1)\"; }</style><body><p class=a></p><p class=b></p><p class=c></p><script>class Plain {}</script>");
    p.settle();
    const std::string said = p.take_messages();
    EXPECT_NE(said.find("the class of an element stands on Element"), std::string::npos) << said;
    EXPECT_NE(said.find("Cannot find export 'Missing' class/function in module 'module.js'"), std::string::npos)
        << said;
    EXPECT_EQ(said.find("alert"), std::string::npos) << said;
}

TEST(ElementHooks, TellOfSizes) {
    tests::script_page p(
        "<body><div id=d style='width: 100px; height: 10px'></div><script>const said = [], d = "
        "document.querySelector('#d'); function log() { return said.splice(0).join() }"
        "d.onsizechange = () => said.push('changed');"
        "d.onsizechanging = (across, to) => { said.push(across + ':' + to); d.style.height = '20px' }"
        "</script>");
    p.settle();
    // Empties the list of what the first layout has said, so that only the new width is compared.
    p.eval("log()");
    p.eval("d.style.width = '50px'");
    p.settle();
    // The entry true:50 tells of the width and its new size, and it comes before the change is
    // reported. Setting the height inside the hook adds no entry of its own.
    EXPECT_EQ(p.eval("log()"), "true:50,changed");
}

TEST(ElementHooks, MayReplaceWhatIsLaidOutPaintedOrSearched) {
    const struct {
        const char *deed, *gives;
    } rows[] = {{"p.innerHTML = '<b>new</b>'", "<p><b>new</b></p>"},
                {"p.outerHTML = '<b>new</b>'", "<b>new</b>"},
                {"p.takeOff({x: 1, y: 1}); p.content(<b>new</b>)", "<p><b>new</b></p>"}};
    // Each hook is paired with each deed on a fresh page. The hook first sets itself to null, so
    // that it does its deed once and doesn't start again on what it has just replaced.
    for (const char* hook : {"onsizechanging", "paintContent", "isPointInside"}) {
        for (const auto& row : rows) {
            tests::script_page p(
                std::string("<style>p { margin: 0 }</style><body style='margin: 0'><div><p>1"
                            "<i style='display: inline-block'>x</i>2</p></div><script>const d = document.$('div'), p = d.$('p'), i = p.$('i');"
                            "function change() { i.") +
                hook + " = null; " + row.deed + "} i." + hook + " = change</script>");
            p.settle();
            // Layout has happened by now; these two calls bring about the search at a point within
            // i and the painting of d, for the other two hooks.
            p.eval("d.elementFromPoint(i.offsetLeft + 1, 9); new Graphics.Image(50, 50, d)");
            p.settle();
            // The width shows that the new content was laid out as well, and isn't just present in
            // the tree.
            p.expect({{"d.innerHTML", row.gives}, {"d.$('b').offsetWidth > 0", "true"}});
        }
    }
}

TEST(ElementHooks, ClassesHaveValuesAndShapesOfTheirOwn) {
    // The body has no margin, so points of the view are also points of the box, and the disc is
    // the circle of radius 50 around its middle.
    tests::script_page p(
        "<style>#d { prototype: Disc; width: 100px; height: 100px }</style><body style='margin: 0'><div "
        "id=d>text</div><script>class Disc extends Element { get value() { return 'my ' + super.value }"
        "set value(v) { super.value = v + '!' }"
        "isPointInside(x, y) { return Math.hypot(x - 50, y - 50) < 50 } }</script>");
    p.settle();
    html::element& e = *p.view->root()->select_first(u"#d");
    tool::value found;
    // The native calls go through the accessors of the class: reading puts "my " before the text,
    // and writing "new" stores "new!". Below, d.value therefore gives "my new!", while
    // d.state.value gives the stored "new!" without the getter.
    EXPECT_TRUE(e.get_value(p.view.get(), found));
    EXPECT_EQ(found.to_string(), u"my text");
    EXPECT_TRUE(e.set_value(p.view.get(), tool::value(u"new")));
    p.expect({{"const d = document.querySelector('#d'); d.value + d.state.value", "my new!new!"}});
    EXPECT_EQ(p.view->hit_test({50, 50}), &e);
    // This point is in the box but some 66 away from the middle, and so outside of the disc.
    EXPECT_NE(p.view->hit_test({3, 3}), &e);
}

}  // namespace
