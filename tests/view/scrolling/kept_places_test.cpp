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
    // At the beginning, what comes there is seen.
    page.eval("show(<div id='box'/>, 0)");
    page.settle();
    page.eval("box.prepend(<p>new</p>)");
    page.settle();
    page.expect({{"box.scrollTop", "0"}});
}

}  // namespace
