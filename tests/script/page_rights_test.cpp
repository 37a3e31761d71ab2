// What pages of strangers may do in an application, whatever address they have.
#include "platform/engine_options.h"
#include "tests/script/script_page.h"

namespace {

TEST(PageRights, AreThoseOfWhoeverHasBroughtThePage) {
    platform::options().script_features = platform::engine_options::files;
    tests::script_page p("<iframe></iframe><iframe></iframe><iframe sandbox></iframe>");
    p.settle();
    const std::string page = R"(<body><iframe></iframe><textarea></textarea><script>
        let has_files = false;
        import("@sys").then(m => { has_files = "fs" in m }, () => {});
        globalThis.test = () => {
            const may = [has_files];
            const note = what => { try { may.push(!!what()) } catch (e) { may.push(false) } };
            const own = "file://)" SOURCE_FOLDER R"(/tests/script/site/file.js";
            note(() => fetch(own, {sync: true}).ok);
            note(() => document.parentElement);
            note(() => Window.this.document);
            note(() => (Clipboard.has("text"), true));
            note(() => {
                const field = document.querySelector("textarea");
                field.execCommand("edit:paste");
                return field.value;
            });
            // The application has seen the field before, and yet its class isn't the application's.
            note(() => document.querySelector("textarea").constructor.constructor("return secret")());
            // A page of its own is no way around.
            const inner = document.querySelector("iframe").frame;
            inner.loadHtml("<script>globalThis.read = () => fetch('" + own + "', {sync: true}).ok<" + "/script>", own);
            inner.url = own;
            note(() => inner.document.globalThis.read());
            return may.map(Number).join("");
        };
    </script>)";
    p.view->root()->set_attribute(html::attr::id_of_name("page"), tool::utf8::to_wide_string(page.c_str()));
    p.eval(
        "globalThis.secret = 'secret'; Clipboard.writeText(secret); [...document.$$('iframe')].forEach((f, i) =>"
        "f.frame.loadHtml(document.getAttribute('page'), ['own.html', 'http://localhost/', 'mail:1'][i]))");
    p.settle();
    EXPECT_EQ(p.eval("document.$$('textarea').map(field => field.ownerDocument.globalThis.test()).join(' ')"),
              "11111111 00000000 00000000");
    platform::options().script_features = 0;
}

// A help page keeps its scripts and pictures there.
TEST(PageRights, LetSandboxedPagesShowWhatLiesBesideThem) {
    tests::script_page p("<iframe sandbox></iframe>");
    p.settle();
    p.eval("document.$('iframe').frame.loadHtml('<script>1</' + 'script>', 'own.html')");
    p.settle();
    const struct {
        const char *file, *gives;
    } rows[] = {{"file.js", "true"},
                {"../site/empty.js", "true"},
                {"modules/../../../pages.cpp", "TypeError: script file not found"},
                {"/etc/passwd", "TypeError: script file not found"}};
    for (const auto& row : rows) {
        const std::string load =
            "document.$('iframe').frame.document.globalThis.loadScript('" + std::string(row.file) + "')";
        p.expect({{load.c_str(), row.gives}});
    }
}

}  // namespace
