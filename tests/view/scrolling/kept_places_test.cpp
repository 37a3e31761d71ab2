// What people read stays where they see it while the page changes.
#include "tests/script/script_page.h"

namespace {

TEST(KeptPlaces, AreThoseOfWhatIsSeen) {
    tests::script_page page(
        "<style>#box { height: 100px; overflow: auto } .column { display: flex; flex-direction: column; height: 150px }"
        ".rest { flex: 1; min-height: 0 } .rest > #box { height: 100% } p { margin: 0; height: 20px "
        "}</style><main></main>");
    page.eval(
        "const main = document.$('main'), lines = n => Array.from({ length: n }, (_, i) => <p>{i}</p>);"
        "let box, top, mark; const place = () => mark.getBoundingClientRect().top - box.getBoundingClientRect().top;"
        "function show(around, at) { main.content(around); box = document.$('#box');"
        "  box.content([<section>{lines(10)}</section>, ...lines(50)]); mark = box.children[20];"
        "  box.scrollTop = at ?? mark.offsetTop + 5 }");
    for (const char* around : {"<div id='box'/>", "<div class='column'><b/><div id='box'/></div>",
                               "<div class='column'><b/><div class='rest'><div id='box'/></div></div>"}) {
        page.eval((std::string("show(") + around + ")").c_str());
        page.settle();
        page.eval("top = place()");
        for (const char* change :
             {"box.children[3].style.height = '70px'", "box.children[4].remove()", "box.prepend(<p>new</p>)",
              "box.$('section').append(<p>new</p>)", "mark.textContent = 'other'", "box.append(<p>new</p>)",
              "box.prepend(...box.children)",
              // Who takes care of it doesn't do so twice.
              "const h = box.scrollHeight; box.prepend(<p>new</p>); box.scrollTop += box.scrollHeight - h"}) {
            page.eval((std::string("{ ") + change + " }").c_str());
            page.settle();
            EXPECT_EQ(page.eval("place() - top"), "0") << around << "\n" << change;
        }
    }
    // Also in the picture that comes before the next step, as after a timer.
    page.eval("top = place(); box.prepend(<p>new</p>)");
    page.view->settle();
    page.expect({{"place() - top", "0"}});
    // Of a letter whose lower padding alone is seen, and below a gap above the first one.
    page.eval(
        "main.content(<div #box><section style='padding-top: 10px'>{Array.from({ length: 20 }, (_, i) =>"
        "  <div style='padding-bottom: 10px'><i style='display: block'/><p>{i}</p></div>)}</section></div>);"
        "box = document.$('#box'); mark = box.$('section').children[5]; box.scrollTop = mark.offsetTop - 4");
    page.settle();
    page.eval("top = place(); mark.previousElementSibling.$('i').style.height = '50px'");
    page.settle();
    page.expect({{"place() - top", "0"}});
    // Its last line alone is seen, which has no block of its own.
    page.eval(
        "mark.previousElementSibling.append(<small>time</small>); box.scrollTop = 0; Window.this.update();"
        "box.scrollTop = mark.offsetTop - 14");
    page.settle();
    page.eval("top = place(); mark.previousElementSibling.$('i').style.height = '90px'");
    page.settle();
    page.expect({{"place() - top", "0"}});
    page.eval("box.scrollTop = 5; mark = box.$('section').children[0]");
    page.settle();
    page.eval("top = place(); box.$('section').prepend(<p>new</p>)");
    page.settle();
    page.expect({{"place() - top", "0"}});
    // What listeners bring while the list glides moves neither that nor its end.
    page.eval(
        "show(<div id='box'/>, 600); let has_older = false; box.on('scroll', () => {"
        "  if (!has_older) has_older = true, box.prepend(...lines(10)) }); box.scrollTo({top: 100, behavior: "
        "'smooth'})");
    page.settle(500);
    page.expect({{"box.scrollTop", "300"}});
    // Who writes in a field sees that stay, also when something comes between it and the upper edge.
    page.eval(
        "show(<div id='box'/>, 600); const field = document.createElement('input'); box.children[24].append(field);"
        "field.focus()");
    page.settle();
    page.eval("top = field.getBoundingClientRect().top; box.insertBefore(<p>new</p>, box.children[22])");
    page.settle();
    page.expect({{"field.getBoundingClientRect().top - top", "0"}});
    // At the beginning, what comes there is seen.
    page.eval("show(<div id='box'/>, 0)");
    page.settle();
    page.eval("box.prepend(<p>new</p>)");
    page.settle();
    page.expect({{"box.scrollTop", "0"}});
}

// The newest line of a messenger is often the first of its list and stands below, where one begins to read.
TEST(KeptPlaces, AreKeptInColumnsFromTheBottomAndInRows) {
    tests::script_page page(
        "<style>#box { height: 100px; overflow: auto } p { margin: 0; height: 20px; flex-shrink: 0 }"
        ".up { display: flex; flex-direction: column-reverse } .row { display: flex }</style><main></main>");
    page.eval(
        "const main = document.$('main'), lines = Array.from({ length: 50 }, (_, i) => <p>{i}</p>);"
        "let box, list, mark, top; const place = () => mark.getBoundingClientRect().top - "
        "box.getBoundingClientRect().top;"
        "function show(around) { main.content(around); box = document.$('#box'); list = document.$('#list') ?? box;"
        "  list.content(lines); }");
    const struct {
        const char *around, *at;
    } rows[] = {{"<div #box .up/>", "-500"},
                {"<div #box><section #list .up/></div>", "500"},
                {"<div #box><div .row><div #list/><aside>short</aside></div></div>", "500"}};
    for (const auto& row : rows) {
        page.eval((std::string("show(") + row.around + ")").c_str());
        page.settle();
        page.eval((std::string("box.scrollTop = ") + row.at + "; mark = list.children[25]").c_str());
        page.settle();
        page.eval("top = place()");
        for (const char* change : {"list.prepend(<p>new</p>)", "list.append(<p>new</p>)",
                                   "list.children[3].style.height = '70px'", "list.children[45].style.height = '70px'",
                                   "list.lastElementChild.remove(), list.firstElementChild.remove()"}) {
            page.eval(change);
            page.settle();
            EXPECT_EQ(page.eval("place() - top"), "0") << row.around << "\n" << change;
        }
    }
    page.eval("show(<div #box .up/>)");
    page.settle();
    page.eval("list.prepend(<p>new</p>); mark = list.firstElementChild");
    page.settle();
    page.expect({{"place()", "80"}, {"box.scrollTop", "0"}});
}

// One that comes late, of whose room the upper edge leaves some pixels.
TEST(KeptPlaces, DontGiveWayToPictures) {
    tests::script_page page(
        "<style>#box { height: 100px; overflow: auto } p, figure { margin: 0; height: 20px }</style><main></main>");
    page.eval("var main = document.$('main'), box, next, top; const place = () => next.getBoundingClientRect().top;");
    const struct {
        const char *letter, *moved;
    } rows[] = {{"<div><figure/><p>x</p></div>", "0"},
                {"<div><p>x</p><figure><img/></figure></div>", "0"},
                {"<figure/>", "0"},
                {"<figure>A picture is coming</figure>", "0"},
                {"<figure style='height: 60px'>one<br/>two<br/>three</figure>", "40"}};
    for (const auto& row : rows) {
        page.eval((std::string("main.content(<div #box>{Array.from({ length: 30 }, () => ") + row.letter +
                   ")}</div>); box = document.$('#box'); var grows = box.$$('figure')[10];"
                   "next = box.children[11]; box.scrollTop = grows.offsetTop - box.offsetTop + 17")
                      .c_str());
        page.settle();
        page.eval("top = place(); grows.style.height = '100px'");
        page.settle();
        EXPECT_EQ(page.eval("place() - top"), row.moved) << row.letter;
    }
}

// The page has it stay at its end, and hears that it is longer before it hears that it was scrolled.
TEST(KeptPlaces, LeaveListsAtTheirEnd) {
    tests::script_page page(
        "<style>#box { height: 100px; overflow: auto } p { margin: 0; height: 20px }</style><body><div id=box></div>");
    page.eval(
        "const box = document.$('#box'); let follows = true;"
        "const gap = () => box.scrollHeight - box.clientHeight - box.scrollTop;"
        "box.content(<div>{Array.from({ length: 50 }, (_, i) => <p>{i}</p>)}</div>);"
        "box.on('scroll', () => { follows = gap() < 10 });"
        "box.firstChild.on('sizechange', () => { if (follows) box.scrollTop = box.scrollHeight });");
    page.settle();
    for (const char* change : {"", "box.scrollBy({top: -5, behavior: 'smooth'});"}) {
        // Two pictures come at the same time, one of them above what is seen.
        page.eval((std::string(change) + "for (const i of [3, 48]) box.$$('p')[i].style.height = '90px'").c_str());
        page.settle(500);
        page.expect({{"follows && gap() < 10", "true"}});
        page.eval("for (const i of [3, 48]) box.$$('p')[i].style.height = ''");
        page.settle(500);
        page.expect({{"follows && gap() < 10", "true"}});
    }
    // A line comes, and a higher one above it goes: the list stands at its new end already when the page asks for that.
    page.eval("box.$$('p')[3].style.height = '90px'");
    page.settle(100);
    page.eval("box.$$('p')[3].remove(); box.firstChild.append(<p>new</p>)");
    page.settle(100);
    page.expect({{"follows && gap() < 10", "true"}});
}

// A list that is sorted by what came last: who reads in it stays where he is, and doesn't follow a line that goes
// elsewhere.
TEST(KeptPlaces, DontFollowWhatIsMovedAway) {
    tests::script_page page(
        "<style>#box { height: 100px; overflow: auto } p { margin: 0; height: 20px } td { padding: 0; height: 20px } "
        "table { border-spacing: 0 }</style><main></main><ul></ul>");
    page.eval(
        "var order = Reactor.signal([]), range = (from, to) => Array.from({ length: to - from }, (_, i) => from + i);"
        "const App = () => <div #box>{order.value.map(n => <p key={n}>{n}</p>)}</div>;"
        "function show(kind) { order.value = range(0, 30); const lines = range(0, 30).map(n => <p>{n}</p>);"
        "  document.$('main').content(kind == 'component' ? <App/> : kind == 'plain' ? <div #box>{lines}</div> :"
        "    kind == 'wrapped' ? <div #box><section><div>{lines}</div></section></div> :"
        "    <div #box><table><tbody>{range(0, 30).map(n => <tr><td>{n}</td></tr>)}</tbody></table></div>);"
        "  box = document.$('#box'); first = box.$('p, tr'); list = first.parentElement; Window.this.update();"
        "  box.scrollTop = 205 }"
        "var box, first, list;"
        "const seen = () => { const top = box.getBoundingClientRect().top;"
        "  return [...list.children].filter(e => { const y = e.getBoundingClientRect().top - top;"
        "    return e.offsetHeight && y > -20 && y < 100 }).map(e => e.textContent).join() }");
    const struct {
        const char *change, *order, *seen;
    } rows[] = {
        {"list.insertBefore(list.children[10], list.firstElementChild)", "[10, ...range(0, 10), ...range(11, 30)]",
         "9,11,12,13,14,15"},
        {"list.append(list.children[10])", "[...range(0, 10), ...range(11, 30), 10]", "9,11,12,13,14,15"},
        {"list.prepend(list.children[12], list.children[10])", "[12, 10, ...range(0, 10), 11, ...range(13, 30)]",
         "9,11,13,14,15,16"},
        {"list.children[10].remove()", "[...range(0, 10), ...range(11, 30)]", "9,11,12,13,14,15"},
        {"list.children[10].style.display = 'none'", nullptr, "9,11,12,13,14,15"},
        {"document.$('ul').append(list.children[10])", nullptr, "9,11,12,13,14,15"},
        {"list.append(...[...list.children].reverse())", "range(0, 30).reverse()", "19,18,17,16,15,14"},
    };
    for (const std::string kind : {"plain", "wrapped", "table", "component"}) {
        for (const auto& row : rows) {
            const bool is_component = kind == "component";
            if (is_component && !row.order) continue;
            page.eval(("show('" + kind + "')").c_str());
            page.settle();
            ASSERT_EQ(page.eval("seen()"), "10,11,12,13,14,15") << kind;
            page.eval(is_component ? (std::string("order.value = ") + row.order).c_str()
                                   : (std::string("{ ") + row.change + " }").c_str());
            page.settle();
            EXPECT_EQ(page.eval("seen()"), row.seen) << kind << ": " << row.change;
        }
    }
}

}  // namespace
