// Components and signals: pages that build themselves from markup in their scripts.
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

TEST(ScriptComponents, BuildElementsFromMarkup) {
    script_page page;
    // Replaces all that the body has and returns it as text, so each row below begins with a fresh
    // body unless it reads what the row before has left.
    page.eval("globalThis.html = node => { document.body.content(node); return document.body.innerHTML }");
    // The order of the rows matters. The second one counts the nodes that the first has made:
    // null, false and true leave none, 0 is a text. Blanks within a line stay, those around a line
    // break go. An object as an attribute is an error when written in markup, but is left out when
    // it comes from a parsed record, whose `lang` is still taken.
    page.expect({
        {"html(<div>{null}{false}{0}{true}</div>)", "<div>0</div>"},
        {"document.body.firstElementChild.childNodes.length", "1"},
        {"var Costs = ({n}) => `${n} €`, Left = () => 3, Open = () => true;"
         "html(<p><Costs n={5}/>, <Left/> left<Open/></p>)",
         "<p>5 €, 3 left</p>"},
        {"html(<p>{'Ann'} {'Becker'} <b/>\n <i/> </p>)", "<p>Ann Becker <b></b><i></i> </p>"},
        {"html(<div>{[<b/>, [<i/>]]}<></>{<>x<u/></>}</div>)", "<div><b></b><i></i>x<u></u></div>"},
        {"html([<b/>, 'a & b', document.createElement('i')])", "<b></b>a &amp; b<i></i>"},
        {"var f = document.createDocumentFragment(); f.append('x', <i/>);"
         "html([<b/>, f]) + document.body.childNodes.length",
         "<b></b>x<i></i>3"},
        {"html(<a .x title='t' href=5/>)", "<a title=\"t\" href=\"5\" class=\"x\"></a>"},
        {"html(<input title={{}}/>)",
         "TypeError: JSX:invalid property value of type Object for attribute title of input element"},
        {"html(<input {...JSON.parse('{\"title\": {}, \"tags\": [1], \"lang\": \"de\"}')}/>)", "<input lang=\"de\"/>"},
        {"html(<button disabled='false' state-current={true}/>); var b = document.$('button');"
         "[b.state.disabled, b.state.current, b.getAttribute('disabled')].join()",
         "false,true,false"},
        {"html(<input disabled={false} readonly={false} aria-busy={false}/>)", "<input aria-busy=\"false\"/>"},
        {"var kept; html(<p var={kept} style={{color: 'red'}}/>); kept.tag + kept.style.color", "pred"},
        {"var clicks = []; const twice = f => document.body.patch([<p onclick={f}/>]);"
         "twice(() => clicks.push(1)); twice(() => clicks.push(2)); document.$('p').click(); clicks.join()",
         "2"},
        {"document.body.append(['div', null, null]); document.body.lastChild.tag", "p"},  // a script's own array
        {"Element.create(<h1>x</h1>).outerHTML", "<h1>x</h1>"},
        {"const Two = () => [<h1/>, <h2/>]; Element.create(<Two/>).tag", "h1"},
        {"html(<section styleset={CSS.set`i { display: block; width: 40px }`}><i/></section>);"
         "document.$('i').offsetWidth",
         "40"},
    });
}

TEST(ScriptComponents, RenderFunctionsAndClasses) {
    script_page page;
    // `log` notes who is called and in which order. A function gets its parent element as third
    // argument; a class gets the attributes in its constructor and again in `render`.
    page.eval(
        "var log = [];"
        "function Item(props, kids, parent) { log.push(parent.tag); return <li title={props.a}>{kids}</li> }"
        "function Pair() { return [<b/>, <i/>] }"
        "class Count extends Element {"
        "  n = 0;"
        "  constructor(props) { super(); this.start = props.start; log.push('made') }"
        "  componentDidMount() { log.push('mounted') }"
        "  componentWillUnmount() { log.push('gone') }"
        "  ['on click']() { this.componentUpdate({ n: this.n + 1 }) }"
        "  render(props, kids) { return <button>{this.start + this.n}{kids}</button> } }");
    // Two clicks change `n` twice, but the element is read only after the page has settled, as
    // rendering waits until then.
    page.expect({
        {"document.body.content(<ul><Item a=1>x</Item><Pair/></ul>); document.body.innerHTML",
         "<ul><li title=\"1\">x</li><b></b><i></i></ul>"},
        {"log.join()", "ul"},
        {"log = []; document.body.content(<Count .big start={5}><u>kids</u></Count>);"
         "var count = document.body.firstElementChild; count instanceof Count",
         "true"},
        {"count.outerHTML", "<button class=\"big\">5<u>kids</u></button>"},
        {"count.click(); count.click(); 1", "1"},
    });
    page.settle();
    // Patching with the same class keeps its object: the constructor doesn't run again, so `start`
    // stays 5 and the text 7 although the markup now says 10. The class name and the children go,
    // since the new markup has neither.
    page.expect({
        {"count.outerHTML", "<button class=\"big\">7<u>kids</u></button>"},
        {"log.join()", "made,mounted"},
        {"document.body.patch([<Count start={10}/>]); document.body.firstElementChild === count", "true"},
        {"document.body.innerHTML", "<button>7</button>"},
        {"document.body.patch([]); document.body.innerHTML", ""},
    });
    // The end of a component is told later than its element disappears, so the log is read after
    // this.
    page.settle();
    page.expect({{"log.join()", "made,mounted,gone"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST(ScriptComponents, RenderOnceForSeveralChanges) {
    script_page page;
    // The first rendering counts as well. The two chained updates add just one, so `renders` is 2
    // and the text 1, read together as "21".
    page.eval(
        "var renders = 0; class A extends Element { render() { renders++; return <p>{this.count}</p> } };"
        "document.body.content(<A/>); var a = document.$('p'); a.componentUpdate({count: 1}).componentUpdate({count: "
        "1})");
    page.settle();
    // The second update sets the value that is already there, which must not render anything.
    page.expect({{"renders + a.textContent", "21"}, {"a.componentUpdate({count: 1}); 1", "1"}});
    page.settle();
    page.expect({{"renders", "2"}});
}

// The element's object is that of the outer class; the inner one stands for the same element.
TEST(ScriptComponents, MayRenderOtherClasses) {
    script_page page;
    // The inner class calls itself at a time when the outer one is already made, so the log shows
    // the outer first, both for making and for mounting.
    page.eval(
        "var log = [];"
        "class Inner extends Element { constructor() { super(); log.push('inner') }"
        "  componentDidMount() { log.push('inner mounted') }"
        "  render(props) { this.last = props.n; return <p>{props.n}</p> } }"
        "class Outer extends Element { n = 1; constructor() { super(); log.push('outer') }"
        "  componentDidMount() { log.push('outer mounted') } render() { return <Inner n={this.n}/> } }"
        "document.body.content(<Outer/>); var p = document.$('p')");
    page.settle();
    page.expect({{"p instanceof Outer", "true"}, {"log.join()", "outer,inner,outer mounted,inner mounted"}});
    // The update goes to the outer object, which passes the new number on to the inner. Nothing is
    // made or mounted anew, so the log keeps its 4 entries.
    page.eval("p.componentUpdate({n: 2})");
    page.settle();
    page.expect({{"p.outerHTML + (document.$('p') === p) + log.length", "<p>2</p>true4"}});
    // Another inner class: only that one is new.
    page.eval(
        "class Other extends Element { componentDidMount() { log.push('other mounted') }"
        "  render() { return <p>other</p> } }"
        "Outer.prototype.render = () => <Other/>; log = []; p.componentUpdate()");
    page.settle();
    // The outer component stays mounted while its inner one is exchanged, hence a single entry.
    // `p` still stands for the element, which now shows the other text.
    page.expect({{"p.textContent + log.join()", "otherother mounted"}});
}

TEST(ScriptComponents, KeepWhatFits) {
    script_page page("<body><ul></ul>");
    // `show` gives the list one item for each letter, with the letter as its key, so that a test
    // can ask which elements have been kept.
    page.eval(
        "const ul = document.$('ul'); globalThis.show = keys => {"
        "  ul.patch(<ul>{[...keys].map(k => <li key={k}>{k}</li>)}</ul>); return ul.textContent }");
    // Sixteen items in reverse order must be the same sixteen elements: the one at i was at 15 -
    // i. For 'paxb' the old places are 15, 0 and 1, and -1 for the x, which is new. The field that
    // turns from text to checkbox is a new element too.
    page.expect({
        {"show('abcdefghijklmnop')", "abcdefghijklmnop"},
        {"var items = [...ul.children]; show('ponmlkjihgfedcba')", "ponmlkjihgfedcba"},
        {"[...ul.children].every((li, i) => li === items[15 - i])", "true"},
        {"show('paxb'); [...ul.children].map(li => items.indexOf(li)).join()", "15,0,-1,1"},
        // A new text is another text; a plain element never takes a component's place.
        {"ul.patch([<b/>, 'one', <input type='text'/>]); var before = [...ul.childNodes];"
         "ul.patch([<b/>, 'two', <input type='checkbox'/>]); [...ul.childNodes].map((n, i) => n === before[i]).join()",
         "true,false,false"},
        {"var B = () => <b/>; ul.patch([<B/>]); ul.firstChild === before[0]", "false"},
        {"before = ul.firstChild; ul.patch([<B/>]); ul.firstChild === before", "true"},
        // Lists of components are matched item by item.
        {"var Two = ({ a }) => [<i>1</i>, <u>{a}</u>]; ul.patch([<Two a=1/>]); before = ul.firstChild;"
         "ul.patch([<Two a=2/>]); (ul.firstChild === before) + ul.innerHTML",
         "true<i>1</i><u>2</u>"},
        {"var None = () => null; ul.patch([<None/>, <b/>]); ul.innerHTML", "<b></b>"},
        {"ul.patch('text') === ul && ul.innerHTML", "<b></b>"},
    });
}

// Whatever comes, goes or fails around a field, what people have typed into it stays. Each of these renders again, with
// another value of `n`.
TEST(ScriptComponents, LeaveAloneWhatHasNotChanged) {
    script_page page("<body><main></main>");
    // `keeps` renders the given function behind a `<u>`, types a different text into each field
    // and returns the fields. Starting from n = 0 gives each function the same beginning. Where a
    // function reads `n.x.y`, it throws for odd numbers and works for even ones.
    page.eval(
        "var n = Reactor.signal(0), main = document.$('main');"
        "const Pair = ({ n }) => [n % 2 && <b/>, <p><input/></p>], Bad = () => <b>{n.value % 2 ? n.x.y : 0}</b>;"
        "const List = ({ rows }) => rows.map(r => <p>{r.name.length}<input/></p>);"
        "const keeps = app => { const App = () => app(n.value); n.value = 0; main.content([<u/>, <App/>]);"
        "  const fields = main.$$('input'); fields.forEach((f, i) => f.value = i + 'typed'); return fields }");
    // The functions put something before the field that comes and goes, with and without keys, in
    // lists and fragments, exchange two components, change the type of the field, or fail while
    // rendering.
    for (const char* app : {
             "n => <div>{n % 2 == 1 && <p>hint</p>}<p><input/></p></div>",
             "n => <>{n % 2 ? <p>hint</p> : null}<p><input/></p></>",
             "n => [n % 2 == 1 && <p/>, <p><input/></p>]",
             "n => <div>{Array.from({ length: n % 3 }, (_, i) => <p key={i}/>)}<p><input/></p></div>",
             "n => <div>{Array.from({ length: n % 3 }, (_, i) => <p/>)}<p><input/></p></div>",
             "n => n % 2 ? <div><b/><input/></div> : <div><input/></div>",
             "n => <div><input type={n % 2 ? 'text' : 'password'}/></div>",
             "n => (n % 2 && n.x.y, <div><input/></div>)",
             "n => <div><Bad/><input/></div>",
             "n => <div>{n % 2 == 1 && <p/>}<Pair n={n}/><p/></div>",
             "n => <div>{n % 2 ? [<Pair key='a' n={n}/>, <Pair key='b'/>] : [<Pair key='b'/>, <Pair key='a' "
             "n={n}/>]}</div>",
             "n => <div><b/><List rows={[{ name: 'a' }, n % 2 ? {} : { name: 'b' }]}/></div>",
         }) {
        page.eval((std::string("var fields = keeps(") + app + ")").c_str());
        // n runs from 1 to 4, so whatever depends on odd numbers comes twice and goes twice, and
        // `n % 3` gives 1, 2, 0 and 1 items.
        for (int i = 0; i < 4; ++i) {
            page.eval("++n.value");
            page.settle();
            // Comparing the texts alone wouldn't do: `isConnected` shows that it is the old
            // element which is still in the page.
            EXPECT_EQ(page.eval("fields.every((f, i) => f.isConnected && f.value == i + 'typed')"), "true") << app << i;
        }
        // The old fields could all be there with new ones beside them, so the number is compared
        // as well.
        EXPECT_EQ(page.eval("main.$$('input').length == fields.length"), "true") << app;
    }
}

TEST(ScriptComponents, TellClassesThatFunctionsRender) {
    script_page page;
    // The panel shows a `<p>`, the same tag as the plain element that takes its place in one of
    // the functions, so the tag can't tell the two apart.
    page.eval(
        "var log = [], n = Reactor.signal(0); class Panel extends Element {"
        "  componentDidMount() { log.push('in') } componentWillUnmount() { log.push('out') }"
        "  render() { return <p>panel</p> } }");
    for (const char* app : {"n.value % 2 ? <Panel/> : <b/>", "n.value % 2 ? <Panel/> : null",
                            "<div>{n.value % 2 ? <Panel/> : <p/>}</div>", "n.value % 2 ? <Panel/> : [<b/>, <i/>]"}) {
        // Going back to 0 keeps the panel of the previous function hidden, as 4 is even too, so
        // nothing is added to the log between two functions.
        page.eval((std::string("n.value = 0; var App = () => ") + app + "; document.body.content(<App/>)").c_str());
        for (int i = 0; i < 4; ++i) {
            page.eval("++n.value");
            page.settle();
        }
        // Shown for 1 and 3, gone for 2 and 4. `splice(0)` also empties the log for the next
        // function.
        EXPECT_EQ(page.eval("log.splice(0).join()"), "in,out,in,out") << app;
    }
}

// An element that a script has made, and may show again.
TEST(ScriptComponents, ChangeNothingThatTheyWereGiven) {
    script_page page;
    // `chart` is an element and not markup. The paragraph that takes its place has the same tag,
    // so matching by tag would write "none" into the script's own element.
    page.eval(
        "const chart = Element.create(<p .chart>tea</p>), n = Reactor.signal(0);"
        "const App = () => <div>{n.value % 2 ? <p>none</p> : chart}<b/></div>; document.body.content(<App/>)");
    page.settle();
    // The chart is shown at 0, so the steps are: away, back with its own text and class, away
    // again.
    for (const char* shown : {"<p>none</p><b></b>", "<p class=\"chart\">tea</p><b></b>", "<p>none</p><b></b>"}) {
        page.eval("++n.value");
        page.settle();
        EXPECT_EQ(page.eval("document.$('div').innerHTML"), shown);
    }
}

// Who is shown next doesn't get what was typed for the last one.
TEST(ScriptComponents, BeginAnewForOthers) {
    // The section is lower than its content of 100px, so it can be scrolled, and its position is
    // one more thing that could be carried over by mistake.
    script_page page("<head><style>section { height: 20px; overflow: auto }</style></head><body><main></main>");
    page.eval("var n = Reactor.signal(0), main = document.$('main'), tall = <p style='height: 100px'/>");
    // Either the key changes or the field moves to another place in the markup. In the fourth, for
    // instance, the div holds one field before and after, but the first place becomes empty and
    // the second is filled.
    for (const char* app :
         {"<form key={n.value}><input/></form>", "<input key={n.value}/>", "<textarea key={n.value}/>",
          "<div>{n.value ? null : <input/>}{n.value ? <input/> : null}</div>",
          "<div>{[<input key={n.value}/>]}<b/></div>",
          "<div>{n.value ? <input name='tag'/> : null} <input name='tag'/></div>",
          "<div>{n.value ? <input name='tag'/> : null}{[<input name='tag'/>]}</div>"}) {
        page.eval((std::string("var App = () => ") + app + "; n.value = 0; main.content(<App/>)").c_str());
        page.settle();
        // The text is typed and the signal set in one go, with nothing rendered in between.
        page.eval("main.$('input,textarea').value = 'typed'; n.value = 1");
        page.settle();
        EXPECT_EQ(page.eval("main.$('input,textarea').value"), "") << app;
    }
    // `heard` collects the events of the section. Its listeners are the same for each key, so the
    // new section would report a scroll position handed down from the old one.
    page.eval(
        "var heard; App = () => <section key={n.value} onsizechange={() => { heard += 'size' }} onscroll={() => { "
        "heard += 'scroll' }}>{tall}</section>;"
        "var Box = () => <input type='checkbox' key={n.value}/>, More = () => <details key={n.value} "
        "open><p/></details>;"
        "main.content([<App/>, <Box/>, <More/>])");
    page.settle();
    // n is 1 after the loop, so 2 is a new key for all three. Before that, the section is
    // scrolled, the box checked and the details closed.
    page.eval(
        "main.firstChild.scrollTop = 50; heard = ''; main.$('input').checked = true;"
        "main.$('details').state.collapsed = true; n.value = 2");
    page.settle();
    // A new section tells its size but no scrolling, the box is unchecked, and the details are
    // open again as the markup says.
    page.expect({{"main.$('section').scrollTop", "0"},
                 {"heard", "size"},
                 {"main.$('input').checked", "false"},
                 {"main.$('details').state.expanded", "true"}});
}

// A list that a script fills, for instance.
TEST(ScriptComponents, LeaveEmptyElementsToScripts) {
    script_page page;
    // `<ul/>` says nothing about children, so those a script adds stay. `<ul>{[]}</ul>` says that
    // there are none. The number in `<b>` makes sure that something does render at the first
    // change.
    page.eval(
        "var n = Reactor.signal(0); const App = () => <div><b>{n}</b><output/>{n.value < 2 ? <ul/> : "
        "<ul>{[]}</ul>}</div>;"
        "document.body.content(<App/>); document.$('output').value = 5; document.$('ul').append(<li/>); n.value = 1");
    page.settle();
    // The second row is the step itself: setting 2 exchanges the markup without children for the
    // one with an empty list.
    page.expect(
        {{"document.$('output').textContent + document.$('ul').innerHTML", "5<li></li>"}, {"n.value = 2", "2"}});
    page.settle();
    // Now the item that the script had added is gone.
    page.expect({{"document.$('ul').innerHTML", ""}});
}

// Its element becomes another one, goes, comes back, and makes room for several.
TEST(ScriptComponents, ShowWhatTheyHaveRenderedLast) {
    script_page page("<body><div></div>");
    // The signal holds markup, which the component hands on as it is. The `<i>` and `<u>` around
    // it show whether each result lands in the right place, also after there was nothing to hold
    // that place.
    page.eval(
        "var now = Reactor.signal(<p .x>Loading…</p>), host = document.$('div');"
        "const Part = () => now.value; host.content([<i/>, <Part/>, <u/>]); var first = document.$('p')");
    // Each step starts from what the one before has left, so the order belongs to the test: one
    // element, nothing, one, several, fewer in another order, nothing, and one again.
    const struct {
        const char *now, *shown;
    } steps[] = {
        {"<table><tr><td>1</td></tr></table>", "<table><tr><td>1</td></tr></table>"},
        {"null", ""},
        {"<input value='a'/>", "<input value=\"a\"/>"},
        {"[<b/>, 'text', <s>1</s>]", "<b></b>text<s>1</s>"},
        {"[<s>2</s>, <b/>]", "<s>2</s><b></b>"},
        {"<>{null}</>", ""},
        {"<p style='color: red' hidden={true}>text</p>", "<p hidden=\"true\" style=\"color: red\">text</p>"},
        {"<p style={null} hidden={false} aria-busy={false}>text</p>", "<p aria-busy=\"false\">text</p>"},
    };
    for (const auto& step : steps) {
        page.eval((std::string("now.value = ") + step.now).c_str());
        page.settle();
        EXPECT_EQ(page.eval("host.innerHTML"), std::string("<i></i>") + step.shown + "<u></u>") << step.now;
    }
    // The object taken from the first paragraph stands for the paragraph shown now, after all that
    // was there in between.
    page.expect({{"document.$('p') === first", "true"}});
    // Also within one that renders around it, and for who renders before it stands in the page.
    page.eval(
        "var n = Reactor.signal(1); const Odd = () => n.value % 2 ? null : <b>{n}</b>;"
        "const All = () => <main>{n}<Odd/><Odd/></main>;"
        "class Early extends Element { n = 0; render() { this.componentUpdate({n: 1}); return <s>{this.n}</s> } }"
        "host.content([<All/>, <Early/>]); n.value = 2");
    // `Odd` shows nothing for 1 and 3 and a `<b>` for 2 and 4, twice within `All`, which reads the
    // same signal and renders as well. Each change has to be rendered by itself for the elements
    // to come and go.
    page.settle();
    page.eval("n.value = 3");
    page.settle();
    page.eval("n.value = 4");
    page.settle();
    // `Early` asks for an update from within its first rendering. That one isn't lost, hence the
    // 1; asking again with the same value ends it.
    page.expect({{"host.innerHTML", "<main>4<b>4</b><b>4</b></main><s>1</s>"}});
    EXPECT_EQ(page.take_messages(), "");
}

// Who wants to measure what it shows needn't wait. While something renders, the rest stays as it was.
TEST(ScriptComponents, RenderAtOnceWhenAsked) {
    script_page page("<body><ul></ul><ol></ol>");
    // `Asks` wants an update while it is itself being rendered, directly and from an effect. It
    // must neither render itself again without end nor disturb the list, whose length it notes in
    // `during`.
    page.eval(
        "var lines = Reactor.signal([]), list = document.$('ul'), renders = 0, during = '';"
        "const Lines = () => (++renders, lines.value.map(n => <li>{n}</li>));"
        "const Count = () => <b>{lines.value.length}</b>;"
        "const Asks = () => { Reactor.effect(() => Window.this.update()); Window.this.update();"
        "  during += list.childElementCount; return <i>{lines.value.length}</i> };"
        "list.content(<Lines/>); document.$('ol').content([<Count/>, <Asks/>])");
    page.settle();
    // Two changes and one request give one rendering: the items read "12" and the count is 1,
    // together "121". Both components of the other list have followed to 2.
    page.expect({
        {"renders = 0; lines.value = [1]; lines.value = [1, 2]; Window.this.update(); list.textContent + renders",
         "121"},
        {"document.$('ol').textContent", "22"},
    });
    page.settle();
    // What was rendered on request isn't rendered once more when its usual time comes.
    page.expect({{"renders", "1"}});
    // Also from what has been posted, with others that wait.
    page.eval("list.post(() => { lines.value = [1, 2, 3]; Window.this.update(); during = list.childElementCount })");
    page.settle();
    page.expect({{"during", "3"}, {"renders", "2"}});
    // What is posted after a change finds it rendered, whatever had been posted before.
    page.eval(
        "list.on('mine', () => { lines.value = [7]; list.post(() => { during = list.textContent }) });"
        "list.post(() => {}); list.postEvent(new Event('mine'))");
    // The handler runs with an older posted function in the queue already, and posts its own after
    // changing the signal.
    page.settle();
    page.expect({{"during", "7"}});
    EXPECT_EQ(page.take_messages(), "");
}

// However it leaves; and all begins again when it comes back.
TEST(ScriptComponents, EndWithTheirElement) {
    // The paragraph gets its class through the style sheet, not through markup, and stays until
    // the page closes.
    script_page page("<head><style>.c { prototype: Styled }</style></head><body><div></div><p class=c></p>");
    // A panel has three things that must end with it: a timer that goes on as long as it returns
    // true, a listener at the window, and the component itself. `tell` sends the event that the
    // listener waits for.
    page.eval(
        "var log = [], ticks = 0, host = document.$('div');"
        "class Panel extends Element {"
        "  componentDidMount() { log.push('in'); this.timer(1, () => ++ticks > 0) }"
        "  componentWillUnmount() { log.push('out') }"
        "  render() { return <b window-onmine={() => log.push('heard')}/> } }"
        "class Styled extends Element { componentWillUnmount() { console.log('styled') } }"
        "const tell = () => Window.this.dispatchEvent(new Event('mine'))");
    // Removing the element, patching, replacing or clearing the content, and setting text or
    // markup all have to end the component in the same way.
    for (const char* way : {"host.firstChild.remove()", "host.patch([])", "host.content(<p/>)", "host.clear()",
                            "host.innerHTML = ''", "host.replaceChildren()", "host.textContent = ''"}) {
        page.eval("host.content(<Panel/>)");
        page.settle(20);
        page.eval(way);
        page.settle();  // with a timer left, this would take its time
        // A listener that were still there would add "heard" behind "out" in the log.
        page.eval("tell()");
        EXPECT_EQ(page.eval("log.splice(0).join()"), "in,out") << way;
    }
    page.eval("host.content(<Panel/>); var panel = host.firstChild");
    page.settle(20);
    // Moving takes the element out of its place and puts it back at once, which must count neither
    // as an end nor as a beginning.
    page.eval("host.append(<i/>); host.append(panel)");  // only moved
    page.settle(20);
    page.eval("panel.detach()");
    page.settle();
    // The event goes out while the panel is away and isn't heard. Ticks are set to 0, so any that
    // are counted later come from a timer that has begun again.
    page.eval("tell(); ticks = 0; host.append(panel)");
    page.settle(20);
    // One "in" from the start, nothing for the move, "out" for detaching, "in" for coming back,
    // and "heard" for the event sent just now.
    page.expect({{"tell(); log.join()", "in,out,in,heard"}, {"ticks > 0", "true"}});
    // The page can't be asked for its log once it is closed, so the method is exchanged for one
    // that writes to the console. The panel finds it through its prototype.
    page.eval("Panel.prototype.componentWillUnmount = () => console.log('component')");
    page.view->close();
    EXPECT_EQ(page.take_messages(), "styled\ncomponent\n");
}

// Whatever else changes around it.
TEST(ScriptComponents, LeaveFieldsToThoseWhoWriteInThem) {
    script_page page;
    // Both fields get their first value from markup that stays the same from one rendering to the
    // next.
    page.eval(
        "class App extends Element { n = 0; render() {"
        "  return <div><b>{this.n}</b><input value='a'/><textarea value='b'/></div> } }"
        "document.body.content(<App/>); var app = document.body.firstElementChild");
    page.settle();
    page.expect({{"app.$('input').value + app.$('textarea').value", "ab"}});
    // Only the number changes. The values in the markup are those of the last rendering, so they
    // give no reason to write over what stands in the fields.
    page.eval("app.$('input').value = 'mine'; app.$('textarea').value = 'too'; app.componentUpdate({n: 1})");
    page.settle();
    page.expect({{"[app.$('b').textContent, app.$('input').value, app.$('textarea').value].join()", "1,mine,too"}});
}

TEST(ScriptComponents, EndWithTheFrameOfTheirPage) {
    // The component, its class and its script all belong to the page in the frame; only the
    // frame's element is removed from outside.
    script_page page(
        "<iframe srcdoc=\"<p></p><script>class Inner extends Element {"
        " componentWillUnmount() { console.log('heard') } render() { return <b/> } }"
        " document.$('p').content(<Inner/>)</script>\">");
    page.settle();
    page.eval("document.$('iframe').remove()");
    page.settle();
    EXPECT_EQ(page.take_messages(), "heard\n");
}

TEST(ScriptComponents, TellOfErrors) {
    script_page page;
    // `Bad` has nobody around it who would catch its error, so it goes to the console. `Guard`
    // catches what fails inside its element and notes the message and the tag.
    page.eval(
        "var caught = []; const Bad = () => { throw Error('bad') };"
        "class Guard extends Element { render() { return <div>{this.inside}</div> }"
        "  componentDidCatch(error, source) { caught.push(error.message, source.tag) } }"
        "document.body.content([<Bad/>, <Guard/>]); const guard = document.$('div')");
    // The failing component shows nothing and doesn't keep its neighbour from being shown.
    EXPECT_EQ(page.eval("document.body.innerHTML"), "<div></div>");
    const std::string said = page.take_messages();
    // The first and the last place are the same, so the error is told once. That would also hold
    // if it weren't found at all, which the next line rules out.
    EXPECT_EQ(said.find("Error: bad"), said.rfind("Error: bad")) << said;
    EXPECT_NE(said.find("Error: bad"), std::string::npos);
    // Here it is a function given as an attribute that throws, in the paragraph within the guard.
    // The error ends with `componentDidCatch` and the call returns normally.
    page.expect({
        {"guard.append(<p/>); guard.$('p').patch(<p x={() => { throw Error('inside') }}/>)", "null"},
        {"caught.join()", "inside,p"},
        {"class Text extends Element { render() { return 'x' } }; document.body.content(<Text/>)",
         "TypeError: render() must return vnode"},
    });
    // Both would go on until the stack is used up: a component that renders itself, and markup
    // whose list of children, its third item, contains the markup itself.
    page.expect({{"const Loop = () => <Loop/>; document.body.content(<Loop/>)",
                  "RangeError: a component renders itself without end"},
                 {"const part = <i>x</i>; part[2].push(part); document.body.append(part)",
                  "RangeError: markup is nested too deeply"}});
}

TEST(ScriptComponents, PassDataDown) {
    script_page page;
    // What a component sets while rendering reaches those below it and not its neighbours, so the
    // second label falls back to 'light'. It also holds for a function that returns a list and has
    // no single element. In the clone, the old key wins over the new one, while the title is
    // added.
    page.expect({
        {"var Label = () => <b>{Reactor.getContextData('theme', 'light')}</b>;"
         "var Dark = (p, kids) => { Reactor.setContextData('theme', 'dark'); return <p><Label/></p> };"
         "document.body.content([<Dark/>, <Label/>]); document.body.textContent",
         "darklight"},
        {"var Two = () => { Reactor.setContextData('theme', 'red'); return [<Label/>, [<p><Label/></p>]] };"
         "document.body.content([<Two/>, <Label/>]); document.body.textContent",
         "redredlight"},
        {"Reactor.getContextData('theme')", "SyntaxError: reactor: this function must be called in render()"},
        {"Reactor.classes('a', {b: true, c: 0}, null, 'd')", "a b d"},
        {"var n = <p key='k'/>; JSON.stringify(Reactor.cloneOf(n, {key: 'x', title: 't'}))",
         R"(["p",{"key":"k","title":"t"},[]])"},
        {"Reactor.isNode()", "false"},
        {"Reactor.tagOf(1)", "TypeError: not VNode"},
    });
    // Who renders alone still has them.
    page.eval("document.body.content(<Dark/>); document.$('b').componentUpdate()");
    // The label renders without `Dark` being called again, so the value must have been kept from
    // the earlier rendering.
    page.settle();
    page.expect({{"document.body.textContent", "dark"}});
}

TEST(ScriptSignals, TellWhoHasReadThem) {
    script_page page;
    // An effect runs at once when it is made. As `b` is false then, it logs 'off' without reading
    // `a`.
    page.eval(
        "var a = Reactor.signal(1), b = Reactor.signal(false), log = [];"
        "const twice = Reactor.computed(() => a.value * 2);"
        "const effect = Reactor.effect(() => log.push(b.value ? `a${a.value}` : 'off'));");
    // The rows go on from each other. What the effect depends on is found anew in each run:
    // changes of `a` are logged only while the last run has read it. Setting the value that is
    // already there logs nothing, and neither does anything after `dispose`.
    page.expect({
        {"a.value = 2; `${twice} ${twice.peek()}`", "4 4"},
        {"log.join()", "off"},
        {"b.value = true; a.value = 3; log.join()", "off,a2,a3"},  // it reads `a` from now on
        {"b.value = false; a.value = 4; log.join()", "off,a2,a3,off"},
        {"a.value = 4; log.length", "4"},
        {"effect.dispose(); b.value = true; log.length", "4"},
        {"Reactor.computed(5)", "TypeError: function expected"},
        {"(new Signal(5)).value", "null"},
    });
    // The signal itself is used as a child and as the value of a field, without `.value`.
    page.eval(
        "var renders = 0; const Show = () => { renders++; return <p>{a}</p> };"
        "document.body.content([<Show/>, <input value={a}/>]); a.value = 5; a.value = 6");
    page.settle();
    // Two changes before the page settles give one more rendering, so the text 6 and the count 2
    // read "62". The signal tells its readers and its fields apart in two lists.
    page.expect({
        {"document.$('p').textContent + renders", "62"},
        {"document.$('input').value", "6"},
        {"a.observingElements[0].tag + a.valueElements[0].tag", "pinput"},
        {"function own() { return document.body.signal(7) } own() === own() && own().value", "7"},
    });
}

// Each rendering gets the signals that the first one has made, also by a function that makes several.
TEST(ScriptSignals, StayWithTheComponentThatMakesThem) {
    script_page page;
    // Both signals of a button come from the same line in `use`, so only the order of the calls
    // can tell them apart.
    page.eval(
        "var runs = 0; const use = () => Reactor.signal(0);"
        "const Count = () => { const a = use(), b = use(); Reactor.effect(() => { a.value; ++runs; });"
        "  return <button onclick={() => { ++a.value; b.value += 2; }}>{a} {b}</button> };"
        "document.body.content([<Count/>, <Count/>]); document.$('button').click()");
    page.settle();
    // The effect already runs during the click, so the count is cleared after it and covers just
    // the rendering that follows.
    page.eval("document.$('button').click(); runs = 0");
    page.settle();
    // The first button has been clicked twice: a is 2 and b is 4. The second button still shows
    // its own "0 0". The rendering has run one effect, that of the button which changed.
    page.expect({{"document.body.textContent", "2 40 0"}, {"runs", "1"}});
}

TEST(ScriptSignals, RunOnlyTheFunctionsThatHaveReadThem) {
    script_page page;
    // `Inner` reads `a` and `Outer` reads `b`, so each signal has one reader. The log is emptied
    // after the first rendering.
    page.eval(
        "var calls = [], a = Reactor.signal(0), b = Reactor.signal('x');"
        "const Inner = ({text}) => { calls.push('inner'); return <i>{text}{a.value}</i> };"
        "const Outer = () => { calls.push('outer'); return <Inner text={b.value}/> };"
        "document.body.content(<Outer/>); calls = []; a.value = 1");
    page.settle();
    page.expect({{"document.body.textContent + calls", "x1inner"}});
    // `Outer` is the one that has read `b`, and `Inner` follows because its text is another one
    // now.
    page.eval("calls = []; b.value = 'y'");
    page.settle();
    page.expect({{"document.body.textContent + calls", "y1outer,inner"}});
    // The element is the inner one's, but its object belongs to the outermost component, so the
    // update begins there.
    page.eval("calls = []; document.$('i').componentUpdate()");
    page.settle();
    page.expect({{"calls.join()", "outer,inner"}});
}

// Whoever sets them, and whoever has read them.
TEST(ScriptSignals, AreSharedWithFrames) {
    // The frame gets a function that sets a signal and one that follows it, both with the globals
    // of its own page.
    tests::script_page p(R"(<div></div><iframe srcdoc="<script>const seen = [];
        const set = (s, to) => { s.value = to }, follow = s => { Reactor.effect(() => { seen.push(s.value) }) }</script>"></iframe>)");
    p.settle(10);
    // `theirs` is the frame's own eval, so the names given to it are looked up there. In the loop
    // the frame sets 1 and 3 and the page sets 2 and 4.
    p.eval(R"(const theirs = document.$("iframe").frame.document.globalThis.eval, signal = Reactor.signal(0);
        const seen = [], twice = Reactor.computed(() => signal.value * 2);
        Reactor.effect(() => { seen.push(signal.value) });
        class Shown extends Element { render() { return <p>{signal.value}</p> } }
        document.$("div").content(<Shown/>);
        theirs("follow")(signal);
        for (let i = 1; i < 5; i += 2) theirs("set")(signal, i), signal.value = i + 1)");
    p.settle(10);
    // Both sides have seen all five values in order. Behind them the page adds the doubled value,
    // 8, and the text of the component, 4.
    p.expect({{"seen.join('') + twice.value + document.$('div').textContent", "0123484"},
              {"theirs('seen.join(``)')", "01234"}});
}

TEST(ScriptSignals, ShowInFieldsAndFollowThem) {
    script_page page;
    page.eval(
        "var a = Reactor.signal('one'), b = Reactor.signal('two');"
        "document.body.content([<input value={a}/>, <select value='y'><option value='x'/><option "
        "value='y'/></select>]);"
        "var field = document.$('input')");
    page.settle();
    // Setting a value from a script doesn't report a change by itself, so the event is sent as it
    // would be for somebody who types.
    auto type = [&](const char* text) {
        page.eval((std::string("field.value = '") + text + "'; field.dispatchEvent(new Event('change'))").c_str());
    };
    type("typed");
    // The text went from the field to its signal. The last row ties the field to `b`, whose text
    // it shows at once.
    page.expect({{"a.value", "typed"}, {"document.$('select').value", "y"}, {"field.value = b; field.value", "two"}});
    // From now on the field writes to `b` and leaves `a` as it was; nor does a change of `a` show
    // in the field any more.
    type("more");
    page.expect({{"a.value + b.value", "typedmore"}, {"a.value = 'other'; field.value", "more"}});
}

TEST(ScriptComponents, KeepTheValuesOfListsWhenTheirOptionsAreReplaced) {
    script_page page;
    // The key contains the name, so a new name replaces each option although the values 1 to 3
    // stay. The value is set on the select, before and after, and must find the new option 2. In
    // the third list the options come from a component of their own.
    page.eval(
        "const name = Reactor.signal('Old'), values = () => document.$$('select').map(e => e.value).join();"
        "const options = () => [1, 2, 3].map(id => <option key={id + name.value} value={id}>{name.value}</option>);"
        "const List = () => <select size='4' value={2}>{options()}</select>;"
        "const DropDown = () => <select value={2}>{options()}</select>;"
        "const Options = () => options();"
        "document.body.content([<List/>, <DropDown/>, <select value={2}><Options/></select>, <List/>]);"
        "var at_once");
    page.settle();
    // The last list gets another choice than its markup names, to see what becomes of it when its
    // options go.
    page.expect({{"values()", "2,2,2,2"}, {"document.$('select:last-child').value = 3", "3"}});
    // The posted function looks at the lists as soon as the change has been rendered, before the
    // page has settled.
    page.eval("name.value = 'New'; document.post(() => { at_once = values() })");
    page.settle();
    // Only the first two lists are checked for the early look. In the end all four have the value
    // of their markup, also the last one, where 3 had been chosen.
    page.expect({{"at_once.substring(0, 3)", "2,2"}, {"values()", "2,2,2,2"}});
}

TEST(ScriptComponents, ArePlacedByMarkup) {
    script_page page(
        "<body><script>class List extends Element {"
        " render({ items, title }, kids) { console.log(title); return <ul>{items.map(i => <li>{i}</li>)}{kids}</ul> } }"
        "</script><reactor type=List items='{[1,2,3]}' title=\"Tom's \\ &amp; &quot;\"><b>more</b></reactor>"
        "<reactor>a <b>b</b></reactor><script>const Two = () => [<i>1</i>, <u>2</u>]</script><reactor "
        "type=Two></reactor>");
    // A value in braces is evaluated, so `items` is an array, while `title` is plain text. What
    // stands between the tags becomes the children. Without a type, the element shows these in a
    // `content` element.
    page.settle();
    page.expect({{"document.$('ul').outerHTML", "<ul><li>1</li><li>2</li><li>3</li><b>more</b></ul>"},
                 {"document.$('content').innerHTML", "a <b>b</b>"},
                 {"document.$('i').outerHTML + document.$('u').outerHTML", "<i>1</i><u>2</u>"}});
    // The apostrophe, the backslash and the characters written as entities must arrive as they are
    // and not end or change the text on the way.
    EXPECT_EQ(page.take_messages(), "Tom's \\ & \"\n");
}

// It says the same as the program did, and means less by it.
TEST(ScriptComponents, TakeNoWordOfTheProgramFromARecord) {
    script_page page("<body><input id=own><p></p>");
    // `buddy` ties the slider to the field with that id. The program writes it in its markup at
    // first, and the same attributes then come from a parsed record.
    page.eval(
        "const item = Reactor.signal(null);"
        "const Tool = () => item.value ? <input {...item.value}/> : <input type='range' buddy='#own' value='4'/>;"
        "document.$('p').content(<Tool/>)");
    page.settle();
    // Shows that the tie works when the program asks for it; otherwise the check at the end would
    // prove nothing.
    page.expect({{"document.$('#own').value", "4"}});
    page.eval("document.$('#own').value = 5; item.value = JSON.parse(`{\"type\": \"range\", \"value\": \"99\", \"buddy\": \"#own\"}`)");
    page.settle();
    // The record's own value is taken, 99, but its `buddy` isn't: the other field still has its 5.
    page.expect({{"document.$('#own').value + ',' + document.$('p input').value", "5,99"}});
}

// It may be anybody's, and would read there what people have typed for the program.
TEST(ScriptComponents, GiveNoFieldOfTheProgramToARecord) {
    // Each of the three attributes can tell a field apart from its neighbours, so each is tried,
    // on a plain element and through a component that hands all attributes on.
    for (const char* called : {"key", "id", "name"}) {
        for (const char* tag : {"input", "Field"}) {
            script_page page("<body><p></p><script>const Field = all => <input class='field' {...all}/></script>");
            // The program's field is alone at first and gets "4711" typed into it. The record's
            // field then appears before it, with the same key, id or name.
            page.eval(
                (std::string("const item = Reactor.signal(null), record = more => { item.value = JSON.parse(`{\"") +
                 called +
                 "\": \"pin\"${more}}`) }, values = () => document.$$('input').map(e => e.value).join();"
                 "const All = () => [item.value ? <" +
                 tag + " {...item.value}/> : [], <" + tag + " " + called +
                 "='pin'/>]; document.$('p').content(<All/>); document.$('input').value = '4711'")
                    .c_str());
            page.settle();
            page.eval("record('')");
            page.settle();
            // The new field in front is empty, and the typed text is still in the program's own.
            EXPECT_EQ(page.eval("values()"), ",4711") << called << " of " << tag;
            // The record changes while its field has a text. It is the same record's field as
            // before, so it keeps "mine", and the program's field isn't touched.
            page.eval("document.$('input').value = 'mine'; record(`, \"title\": \"x\"`)");
            page.settle();
            EXPECT_EQ(page.eval("values()"), "mine,4711") << called << " of " << tag;
        }
    }
    script_page page;
    // Here the record's field takes the very place of the program's, and its attribute is written
    // in capitals.
    page.eval(
        "const item = Reactor.signal(null), All = () => [item.value ? <input {...item.value}/> : <input/>];"
        "document.body.content(<All/>); document.$('input').value = '4711'; item.value = JSON.parse(`{\"NAME\": "
        "\"x\"}`)");
    page.settle();
    // The name has arrived in spite of the capitals, and nothing of what was typed follows it: "x"
    // and an empty value.
    page.expect({{"document.$('input').name + document.$('input').value", "x"}});
}

TEST(ScriptComponents, TellNeighboursApartByTheirOwnRules) {
    script_page page("<body>");
    // The rows have the same two classes in opposite order, under one style set. If an element
    // took over the style found for a neighbour, or for the same place in the other row, a width
    // would be wrong.
    page.eval(
        "const set = CSS.set`.k { width: 40px }`, row = names => document.body.append(<div styleset={set}>"
        "{names.map(name => <p class={name}/>)}</div>); row(['k', 'z']), row(['z', 'k'])");
    page.settle();
    page.expect({{"document.$$('p').map(e => e.offsetWidth == 40).join()", "true,false,false,true"}});
}

}  // namespace
