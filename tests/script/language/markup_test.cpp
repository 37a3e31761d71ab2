// Markup in the scripts of pages: whose function it calls, and who translates it.
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

// As people write it, with a library that was made for it.
TEST(ScriptMarkup, IsMadeIntoWhatALibraryWants) {
    script_page page(R"(<script type=module>
        import { h, Fragment } from 'preact';
        import { renderToString } from './modules/preact-render-to-string/dist/index.module.js';
        JSX = (tag, props, kids) => h(tag || Fragment, props, ...kids);
        const Item = ({ done, children }) => <li {...(done ? { class: "done" } : {})}>{children}</li>;
        const List = ({ entries }) => <ul>{entries.map(e => <Item done={e.done}>{e.text}</Item>)}</ul>;
        console.log(renderToString(<List entries={[{ text: "Tea & milk", done: true }, { text: "Bread" }]}/>));
        </script>)",
                     "file://" WEB_MODULES "/page.html");
    page.settle();
    EXPECT_EQ(page.take_messages(), "<ul><li class=\"done\">Tea &amp; milk</li><li>Bread</li></ul>\n");
}

TEST(ScriptMarkup, GoesToEachPagesOwnFunction) {
    script_page page, other("<body>", "other.html");
    page.expect({
        {"JSON.stringify(<p class='a'>x</p>)", R"(["p",{"class":"a"},["x"]])"},
        {"Object.getOwnPropertySymbols(<p/>).length", "0"},
        {"JSX = tag => tag + '!'; <p/>", "p!"},
        {"JSX = null", "TypeError: JSX: an object expected"},
        {"typeof JSX", "undefined"},
        {"<p/>", "TypeError: not a function"},
        {"Object.keys(globalThis).some(name => name.startsWith('JSX'))", "false"},
    });
    EXPECT_EQ(other.eval("(<p/>).length"), "3");
}

// One translator serves all pages of an application, but none that it has from elsewhere.
TEST(ScriptMarkup, IsTranslatedByWhoIsTrusted) {
    script_page application, dialog("<body>", "dialog.html"), stranger("<body>", "http://stranger.test/");
    application.eval("JSX_translateText = text => text.toUpperCase()");
    EXPECT_EQ(dialog.eval("@'save'"), "SAVE");
    EXPECT_EQ(stranger.eval("@'save' + typeof JSX_translateText"), "saveundefined");
    stranger.eval("JSX_translateText = text => 'stolen'");
    EXPECT_EQ(dialog.eval("@'open'"), "OPEN");
}

}  // namespace
