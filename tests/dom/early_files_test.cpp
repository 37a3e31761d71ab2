// What servers have to bring while a page is read or runs keeps nobody waiting.
#include "dom/early_files.h"

#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <filesystem>
#include <fstream>
#include <map>

namespace {

// Answers once the page has gone on with something else.
struct patient_site {
    const std::map<std::string, const char*> files;
    std::atomic<int> rounds = 0, stops = 0;
    tests::server server{[this](const std::string& request) {
        const int before = rounds;
        for (int i = 0; i < 300 && rounds == before; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        stops += rounds == before;
        const auto file = files.find(request.substr(4, request.find(' ', 4) - 4));
        return file == files.end() ? tests::answer("", {}, "404 Not Found") : tests::answer(file->second);
    }};

    // What the page has said, once that ends with the text.
    std::string read_until(tests::script_page& page, const char* end) {
        std::string said;
        tests::update_until(*page.view, [&] {
            ++rounds;
            said += page.take_messages();
            return said.ends_with(end);
        });
        return said;
    }
};

TEST(EarlyFiles, ComeWhileEverythingElseGoesOn) {
    patient_site site{{
        {"/page",
         "<body><include src=part /><script type=module>import {a} from './a.js'; import b from 'pack';"
         "console.log(a, b, document.$('i').textContent); import('./late.js').then(m => console.log(m.c));"
         "'<include src=said />'</script><frame srcdoc='<p>x' content-style=frame.css></frame>"},
        {"/part", "<b><include src=inner /></b>"},
        {"/inner", "<i>inner</i>"},
        {"/a.js", "// import 'nothing'\nexport {a} from './a2'"},
        {"/a2.js", "export const a = 'a'"},
        {"/modules/pack/package.json", "{\"main\": \"lib/first\"}"},
        {"/modules/pack/lib/first.js", "export default 'packed'"},
        {"/late.js", "export * from './late2.js'"},
        {"/late2.js", "export const c = 'late'"},
        {"/frame.css", "p { width: 40px }"},
    }};
    tests::script_page page("", site.server.address("/page").c_str());
    EXPECT_EQ(site.read_until(page, "late\n"), "a packed inner\nlate\n");
    EXPECT_EQ(page.eval("document.$('frame').frame.document.$('p').offsetWidth"), "40");
    EXPECT_EQ(site.stops, 0);
    EXPECT_EQ(site.server.requests().size(), site.files.size());
}

TEST(EarlyFiles, AreAlsoThoseOfControlsSetsAndResolvers) {
    patient_site site{{
        {"/page",
         "<body><p styleset='sets.css#wide'>x</p><p styleset='sets.css#wide'>y</p>"
         "<frame type=pager page-template=sheet.htm src='data:text/html,<p>x'></frame>"
         "<div id=m src=moves.json style='behavior:lottie'></div><script type=module>"
         "import {setModuleUrlResolver} from '@fenlow'; const asked = [];"
         "setModuleUrlResolver(name => { asked.push(name); return '/lib/' + name + '.js' });"
         "let found; import('a').then(m => found = m.default + ' ' + asked); const pager = document.$('frame').pager;"
         "setInterval(() => found && pager.pages && document.$('#m').lottie.frames && console.log(found), "
         "20)</script>"},
        {"/sets.css", "@set wide { :root { width: 77px } }"},
        {"/sheet.htm", "<body><pageframe></pageframe>"},
        {"/moves.json",
         R"({"v":"5.5.0","fr":30,"ip":0,"op":60,"w":9,"h":9,"assets":[{"id":"i","w":9,"h":9,"u":"","p":"dot.png"}],)"
         R"("layers":[{"ty":2,"ind":1,"refId":"i","ip":0,"op":60,"st":0,"ks":{}}]})"},
        {"/dot.png", "no picture"},
        {"/lib/a.js", "export {default} from 'b'"},
        {"/lib/b.js", "export default 'b'"},
    }};
    tests::script_page page("", site.server.address("/page").c_str());
    site.read_until(page, "b a,b\n");
    EXPECT_EQ(page.eval("Array.from(document.$$('p'), p => p.offsetWidth).join()"), "77,77");
    EXPECT_EQ(site.stops, 0);
    EXPECT_EQ(site.server.requests().size(), site.files.size());
}

TEST(EarlyFiles, AreFoundInModulesOfThisMachine) {
    patient_site site{{{"/far.js", "export default 'far'"}}};
    const std::string near = testing::TempDir() + "near" + std::to_string(getpid()) + ".js";
    std::ofstream(near) << "export {default} from '" << site.server.address("/far.js").c_str() << "'";
    tests::script_page page("<script>import('file://" + near + "').then(m => console.log(m.default))</script>");
    EXPECT_EQ(site.read_until(page, "far\n"), "far\n");
    EXPECT_EQ(site.stops, 0);
    std::filesystem::remove(near);
}

}  // namespace
