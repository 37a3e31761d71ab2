// Scripts copy and paste.
#include "platform/wing/wing.h"
#include "tests/script/script_page.h"

namespace {

// Runs a table of scripts in one page on the null platform. The rows share that page and its
// clipboard, so what one row writes is what a later row reads, and their order matters.
TEST(ScriptClipboard, HoldsWhatScriptsWrite) {
    wing::terminate();
    ASSERT_TRUE(wing::init(wing::platform_id::null));
    tests::script_page p("<body><b id=b>x</b>");
    // An unknown key alone makes write() answer false and leaves 'before' in place, while an empty
    // object answers true and leaves no text. Among known keys, the unknown one and the empty file
    // list drop out silently: html, json and text remain, and has('file') is false.
    p.expect({
        {"Clipboard.writeText('before'); Clipboard.write({nonsense: 1}) + Clipboard.readText()", "falsebefore"},
        {"Clipboard.write({}) + ' ' + Clipboard.readText()", "true undefined"},
        {"Clipboard.write({text: 'a', json: {a: [1, 2]}, file: [], other: 5, html: document.querySelector('#b')}); "
         "const "
         "all = Clipboard.read(); Object.keys(all).sort() + ' ' + JSON.stringify(all.json) + Clipboard.has('file')",
         "html,json,text {\"a\":[1,2]}false"},
        {"Clipboard.read().html", "<html><!--StartFragment--><b id=\"b\">x</b><!--EndFragment--></html>"},
        {"document.body.innerHTML = Clipboard.read().html; document.body.innerHTML",
         "<!--StartFragment--><b id=\"b\">x</b><!--EndFragment-->"},
        {"Clipboard.write({image: createImageBitmap({width: 3, height: 2})}); [Clipboard.has('image'), "
         "Clipboard.read().image.width].join()",
         "true,3"},
        {"Clipboard.write({html: {}})", "TypeError: Element expected"},
        {"Clipboard.writeText('b'); Clipboard.readText() + Clipboard.has('text') + Clipboard.has('Text')",
         "btruefalse"},
    });
    wing::terminate();
}

}  // namespace
