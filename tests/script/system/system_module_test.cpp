// Programs of scripts alone use the system: each file here prints the text beside it.
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "platform/engine_options.h"
#include "platform/wing/wing.h"
#include "script/program.h"
#include "source_folder.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

// Checks what scripts get from the system and from built-in modules, and where they are refused.
// The first tests run a script without a page: an object of this class sets up the null platform
// and the features and takes the debug output, and run hands back what was printed. Platform,
// options and output belong to the whole process, so one such object may live at a time. The later
// tests load a page and evaluate expressions in it instead.
class program final : html::debug_output {
public:
    // Ends a platform that an earlier test may have left running, as the null one has to take its
    // place.
    explicit program(unsigned features) {
        wing::terminate();
        EXPECT_TRUE(wing::init(wing::platform_id::null));
        platform::options().script_features = features;
        html::set_process_debug_output(this);
    }
    // The output is detached first, so that nothing printed while the platform ends reaches an
    // object that is going away.
    ~program() override {
        html::set_process_debug_output(nullptr);
        platform::options().script_features = 0;
        wing::terminate();
    }
    // The exchange leaves said_ empty, so a second run does not return the text of the first.
    std::string run(const std::string& address) {
        qjs::run_program(address);
        return std::exchange(said_, {});
    }

private:
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said_ += tool::utf8::from_wchars(text).view();
    }
    std::string said_;
};

class SystemModule : public testing::TestWithParam<const char*> {};

TEST_P(SystemModule, DoesWhatProgramsWant) {
    // The parameter is a file name without its ending: bytes stands for bytes.js, which is run,
    // and bytes.txt, which holds the expected text.
    const std::string path = std::string(SOURCE_FOLDER "/tests/script/system/") + GetParam();
    std::stringstream expected;
    expected << std::ifstream(path + ".txt").rdbuf();
    EXPECT_EQ(program(~0u).run("file://" + path + ".js"), expected.str());
}

// A new pair of files is not found by itself; its name has to be added here.
INSTANTIATE_TEST_SUITE_P(, SystemModule,
                         testing::Values("bytes", "files", "machine", "old_names", "programs", "sockets", "windows"));

TEST(SystemModuleFeatures, SayWhenADiskIsFull) {
    const std::string path = testing::TempDir() + "fenlow-full-" + std::to_string(getpid());
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Just the soft limit is lowered. The hard one stays, since a process without privileges could
    // not raise it again.
    const rlimit small{65536, before.rlim_max};
    // SIGXFSZ would end the process at the limit. Ignored, it lets the write fail with an error
    // that the script can catch.
    const auto old = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    // The first 65000 bytes fit into 65536 and leave room for 536, so the second write cannot be
    // completed.
    const std::string writes = "data:text/javascript,import { fs } from '@sys'; const f = fs.$open('" + path +
                               "', 'w'); console.log(f.$write('x'.repeat(65000)));"
                               "try { f.$write('x'.repeat(65000)) } catch (e) { console.log(e.message) }";
    EXPECT_EQ(program(~0u).run(writes), "65000\nfile too large\n");
    // The limit goes back up before the signal gets its old action, in the reverse of the order
    // above.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, old);
    std::filesystem::remove(path);
}

TEST(SystemModuleFeatures, AreThereWhenTheHostAllowsThem) {
    // The keys of a module namespace come sorted by character code, capitals first, so the
    // expected lists do not depend on the order of the exports.
    const std::string names = "data:text/javascript,import * as s from '@sys'; console.log(Object.keys(s).join())";
    EXPECT_EQ(program(0).run(names), "Error\n");
    EXPECT_EQ(program(2).run(names), "Error,Pipe,TCP,TTY,UDP,dns\n");
}

TEST(SystemModuleFeatures, KeepProgramsAndVariablesFromPagesOfTheNetwork) {
    tests::server s([](const std::string&) {
        return tests::answer(
            "<body><script type=module>import * as env from '@env'; globalThis.said = [env.exec, env.launch, "
            "env.variable].map("
            "f => { try { return f('true') } catch (e) { return e.message } }).join()</script>",
            "Content-Type: text/html\r\n");
    });
    tests::script_page remote("", s.address("/").c_str());
    // The page comes over the network and its script is a module, so both the root and said have
    // to be waited for.
    tests::update_until(*remote.view, [&] { return remote.view->root() && remote.eval("typeof said") == "string"; });
    EXPECT_EQ(remote.eval("said"), "operation disabled,operation disabled,operation disabled");
}

// ---- What needs a page

TEST(FenlowModule, WorksOnItsPage) {
    // Imports are local to their module, so f is put on globalThis for the expressions below.
    tests::script_page p(
        "<body><p id=a>1</p><p>2</p><script type=module>import * as f from '@fenlow'; globalThis.f = f</script>");
    // In the row that gives 13, the first one adds 1 and 10, two adds 1, and the second one adds
    // just 1, as the once handler is gone. The events must bubble to reach the handlers on the
    // document.
    p.expect({{"f.$('p').id + f.$$('p').length + f.$('h1')", "a2null"},
              {"n = 0; f.on('one two', () => n++) == document", "true"},
              {"f.once(f.$('p'), 'one', () => n += 10) == document", "true"},
              {"for (const e of ['one', 'two', 'one']) f.$('p').dispatchEvent(new Event(e, {bubbles: true})); n", "13"},
              {"f.off('one'); f.$('p').dispatchEvent(new Event('one', {bubbles: true})); n", "13"},
              {"f.on('x', 42)", "TypeError: 42 is not an event handler"},
              {"f.once(5, 'x', () => 1)", "TypeError: Element expected"},
              {"[10, '10', 10px, '1in'].map(length => f.devicePixels(length, 'height')).join()", "10,10,10,96"},
              {"f.devicePixels('long')", "TypeError: not a length"}});
}

TEST(ScriptTokenizer, WalksMarkupAndWhatIsInIt) {
    tests::script_page p(
        "<body><pre>&lt;a b=\"c\"&gt;x&lt;script&gt;a-b+c 5px&lt;/script&gt;</pre><code>a-b<i>+c</i></code>");
    // At the head of a script tag, all pushes a tokenizer for the code up to the closing tag, and
    // pops it at island-end. In the code element the tokens run on across the i element; the
    // second, the plus sign, is the range from 0 to 1 inside it.
    p.expect({{"function all(t) { const found = []; for (let k; k = t.nextToken();) {"
               "  found.push(k + ':' + t.tokenValue);"
               "  if (k == 'tag-head-end' && t.markupTag == 'script') t.push('text/javascript', '</' + 'script>');"
               "  if (k == 'island-end') t.pop() } return found.join(' ') }"
               "all(new Tokenizer(document.$('pre'), 'text/html'))",
               "text:\n tag-start: tag-attr:c tag-head-end: text:x tag-start: tag-head-end: name:a-b operator:+ name:c "
               "number-unit:5px island-end: tag-end:"},
              {"t = new Tokenizer(document.$('code'), 'text/javascript'); all(t)", "name:a-b operator:+ name:c"},
              {"t = new Tokenizer(document.$('code'), 'text/css'); t.nextToken(); t.nextToken(); r = t.tokenRange;"
               "r.applyMark('op'); r.startContainer.parentElement.tagName + r.startOffset + r.endOffset + r.marks()",
               "I01op"},
              {"t.push('text/css')", "TypeError: already is a code tokenizer"},
              {"new Tokenizer(document, 'image/png')", "TypeError: not supported mime type"},
              {"new Tokenizer(null)", "TypeError: not a DOM element"},
              {"Tokenizer.elementType('nope') + ' ' + Tokenizer.elementType('p')", "0,0,0 2,1,0"}});
}

// Neither a sandboxed frame nor one from the network puts its files in the place of those of the page around it.
TEST(Zip, IsMountedForAllByTrustedPagesAlone) {
    // toData asks for entries by index until it gets null: 0 gives a.txt with two bytes, 1 ends
    // the list. Each scope is then tried, and said joins both outcomes.
    const std::string mount =
        "const data = Zip.toData(i => i ? null : ['a.txt', new Uint8Array(2)]);"
        "globalThis.said = ['', 'global'].map(scope => {"
        "  try { return Zip.open(data).mountTo('http://app/', scope) } catch (e) { return e.message } }).join();";
    tests::script_page p("<iframe sandbox=allow-scripts></iframe><iframe></iframe>");
    p.settle();
    // The first frame is sandboxed with a local address, the second is not but has one of the
    // network. Each writes its outcome into its paragraph, where the page can read it.
    p.eval(("[...document.$$('iframe')].forEach((f, i) => f.frame.loadHtml(`<p><script>" + mount +
            "document.$('p').textContent = said</script>`, i ? 'http://localhost/' : 'own.html'))")
               .c_str());
    p.settle();
    p.expect({{"[...document.$$('iframe')].map(f => f.frame.document.$('p').textContent).join(' ')",
               "true,operation disabled true,operation disabled"},
              {(mount + "said").c_str(), "true,true"}});
}

}  // namespace
