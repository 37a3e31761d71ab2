// What servers have to bring while a page is read or runs keeps nobody waiting.
#include "dom/early_files.h"

#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <map>

namespace {

TEST(EarlyFiles, ComeWhileEverythingElseGoesOn) {
    const std::map<std::string, const char*> files = {
        {"/page",
         "<body><include src=part /><script type=module>import {a} from './a.js'; import b from 'pack';"
         "console.log(a, b, document.$('i').textContent); import('./late.js').then(m => console.log(m.c))"
         "</script><frame src='data:text/html,<p>x' content-style=frame.css></frame>"},
        {"/part", "<b><include src=inner /></b>"},
        {"/inner", "<i>inner</i>"},
        {"/a.js", "// import 'nothing'\nexport {a} from './a2'"},
        {"/a2.js", "export const a = 'a'"},
        {"/modules/pack/package.json", "{\"main\": \"lib/first\"}"},
        {"/modules/pack/lib/first.js", "export default 'packed'"},
        {"/late.js", "export * from './late2.js'"},
        {"/late2.js", "export const c = 'late'"},
        {"/frame.css", "p { width: 40px }"},
    };
    std::atomic<int> rounds = 0, stops = 0;
    tests::server server([&](const std::string& request) {
        const int before = rounds;
        for (int i = 0; i < 300 && rounds == before; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        stops += rounds == before;
        const auto file = files.find(request.substr(4, request.find(' ', 4) - 4));
        return file == files.end() ? tests::answer("", {}, "404 Not Found") : tests::answer(file->second);
    });
    tests::script_page page("", server.address("/page").c_str());
    std::string said;
    tests::update_until(*page.view, [&] {
        ++rounds;
        said += page.take_messages();
        return said.ends_with("late\n");
    });
    EXPECT_EQ(said, "a packed inner\nlate\n");
    EXPECT_EQ(page.eval("document.$('frame').frame.document.$('p').offsetWidth"), "40");
    EXPECT_EQ(stops, 0);
    EXPECT_EQ(server.requests().size(), files.size());
}

}  // namespace
