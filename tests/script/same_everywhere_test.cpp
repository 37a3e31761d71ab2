// Things look and work the same when a script copies them, shows them elsewhere, or asks for them early.
#include "graphics/bitmap.h"
#include "tests/script/script_page.h"

namespace {

TEST(SameEverywhere, CopiesKnowWhatTheirAttributesSayAndPeopleHaveDone) {
    tests::script_page page(R"(<template><input type=checkbox checked><button disabled></button></template>
        <form><input name=box type=checkbox><input name=text></form>)");
    // The copies come straight from the template's content and no script has touched them, so
    // checked and disabled can only stem from the attributes that were cloned with them.
    page.eval("document.body.append(document.querySelector('template').content.cloneNode(true))");
    page.expect({{"document.querySelector('body > input').checked", "true"},
                 {"document.querySelector('body > button').state.disabled", "true"}});
    page.eval("document.querySelector('[name=box]').value = true; document.querySelector('[name=text]').value = 'Ann'");
    // Neither value stands in the markup of the form: both were set by script just before, so the
    // copy has to take them from the live controls. It is appended to the body, which makes it the
    // form that form:last-child finds.
    page.eval("document.body.append(document.querySelector('form').cloneNode(true))");
    page.settle();
    page.expect({{"JSON.stringify(document.querySelector('form:last-child').value)", R"({"box":true,"text":"Ann"})"}});
}

// The number of a list item is made apart from its page, and the sheet of menus hides their root.
TEST(SameEverywhere, PopupsHaveNumbersAndQuotes) {
    // The two items differ only in their quotes: the first q turns its marks off, the second keeps
    // those of the default style. The marks are therefore all that can make the second one wider.
    tests::script_page page(R"(<style>li { list-style: decimal; }</style><body>
        <menu class=popup><li><q style="quotes: none">x</q><li><q>x</q></menu>)");
    page.eval("document.body.popup(document.querySelector('menu'))");
    page.settle();
    const tool::handle<gool::bitmap> picture = new gool::bitmap({300, 200}, true);
    EXPECT_TRUE(page.view->render_to_image(*picture));
    // Asking for a width above zero first keeps the comparison below from passing on an element
    // that has no layout. The names declared here live in the try block that expect() puts around
    // the text.
    page.expect({{"const [plain, quoted] = document.querySelectorAll('q'); plain.offsetWidth > 0", "true"},
                 {"document.querySelectorAll('q')[1].offsetWidth > document.querySelector('q').offsetWidth", "true"}});
}

TEST(SameEverywhere, PicturesOfElementsHaveWhatStandsAboveThem) {
    // The pixel at 2, 2 lies within the 20 by 20 red b as well as the gold div, so gold would mean
    // that the positioned child was left out. The second div is static and thus no containing
    // block for its b, and top: auto keeps that b at its height in the flow.
    tests::script_page page(R"(<style>div { position: relative; width: 40px; height: 40px; background: gold; }
        b { position: absolute; left: 0; top: 0; width: 20px; height: 20px; background: red; z-index: 1; }
        .plain { position: static; }</style><body><div><b></b></div><div class=plain><b style="top: auto"></b></div>)");
    page.settle();
    page.expect({{"String(new Graphics.Image(document.querySelector('div'), 40, 40).colorAt(2, 2))", "#FF0000"},
                 {"String(new Graphics.Image(document.querySelector('.plain'), 40, 40).colorAt(2, 2))", "#FF0000"}});
}

// The page around the frame is still being read, and changes its style once more.
TEST(SameEverywhere, PicturesOfPagesThatAScriptLoadsHaveTheirSize) {
    // The address given to loadHtml is the base for the picture: three steps up from
    // tests/script/site/ lead to the source folder, where examples/ is.
    tests::script_page page(R"(<body><iframe></iframe><script>
        document.querySelector('iframe').frame.loadHtml('<img src="../../../examples/notes/notes.svg">', location.href)
        </script>)");
    page.settle();
    page.expect({{"document.querySelector('iframe').frame.document.querySelector('img').offsetWidth > 16", "true"}});
}

TEST(SameEverywhere, SlidersFollowTheDirectionOfTheText) {
    tests::script_page page("<html dir=rtl><body><input type=range value=20 style='width: 200px'>");
    page.settle();
    // With the default range of 0 to 100, the value 20 puts the slider about 40px from the side
    // where the text begins, so it is left of 100 only in ltr.
    const char* left = "document.querySelector('.slider').getBoundingClientRect().left > 100";
    EXPECT_EQ(page.eval(left), "true");
    page.eval("document.setAttribute('dir', 'ltr')");
    page.settle();
    EXPECT_EQ(page.eval(left), "false");
}

}  // namespace
