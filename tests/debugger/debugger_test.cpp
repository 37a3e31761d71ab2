// A page in debug mode serves a tool, which fake_tool.js plays.
#include "foundation/environment_variables.h"
#include "platform/engine_options.h"
#include "script/program.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

constexpr char folder[] = "file://" SOURCE_FOLDER "/tests/debugger/";

class Debugger : public testing::Test {
protected:
    Debugger() {
        // The options belong to the whole process, so they are set before a test makes its page.
        // The destructor puts them to fixed values, not to those found here.
        platform::options().script_features = ~0u;
        platform::options().debug_mode = true;
        // Tests that run beside this one have addresses of their own.
        const int process = getpid();
        tool::set_variable("FENLOW_VIEWPROBE_IP",
                           tool::format("127.%d.%d.%d", 1 + (process >> 16) % 250, process >> 8 & 255, process & 255));
    }
    ~Debugger() override {
        platform::options().script_features = 0;
        platform::options().debug_mode = false;
    }
};

// The tool is a script program in a thread of its own, while this thread keeps the page going.
// Both variables are set before that thread starts. What the program leaves in the answer file is
// compared as a whole.
TEST_F(Debugger, ServesATool) {
    const std::string answer = std::filesystem::temp_directory_path() / ("fenlow-" + std::to_string(getpid()));
    tool::set_variable("FENLOW_TEST_ANSWER", answer);
    tool::set_variable("FENLOW_TEST_PAGE", tool::string(folder) + "page.html");
    std::atomic<bool> is_done = false;
    std::thread tool_program([&] {
        qjs::run_program(tool::string(folder) + "fake_tool.js");
        is_done = true;
    });
    {
        tests::script_page page("", (std::string(folder) + "page.html").c_str());
        // Ends once the program has returned, or after 20 seconds. Until then the page needs its
        // updates and its dispatch queue served here, as no other thread does it.
        for (const int64_t end = tool::async::clock_ms() + 20'000; !is_done && tool::async::clock_ms() < end;) {
            page.view->update();
            page.view->dispatch().wait(20);
        }
        EXPECT_TRUE(is_done) << page.take_messages();
    }
    // The page has gone with its block by now. The join itself has no time limit.
    tool_program.join();
    std::stringstream told, expected;
    // A missing answer reads as empty text and so fails the comparison.
    told << std::ifstream(answer).rdbuf();
    expected << std::ifstream(SOURCE_FOLDER "/tests/debugger/fake_tool.txt").rdbuf();
    EXPECT_EQ(told.str(), expected.str());
    std::filesystem::remove(answer);
}

TEST_F(Debugger, LetsPagesBeWithoutATool) {
    tests::script_page page("<body><script>console.log('100%'); console.log('%d items', 3); none()</script>");
    const std::string said = page.take_messages();
    // Just the beginning is compared, so more may follow the error. A lone argument keeps its
    // percent sign, while %d takes the argument after it.
    EXPECT_TRUE(said.starts_with("100%\n3 items\nReferenceError: 'none' is not defined")) << said;
    page.expect({{"typeof doEvent", "undefined"}});
}

TEST_F(Debugger, DescribesValues) {
    tests::script_page p(
        "<html disable-debug><body><script type=module>import * as d from '@debug'; globalThis.d = d</script>");
    // The rows run in order and share globals: a and s of the third row and o of the sixth are
    // used further down. "Array21Object" is the type Array, the length 2, the element 1 and the
    // caption Object. After 200 further values the reference in o yields nothing any more.
    p.expect(
        {{"JSON.stringify(d.sublimatedPrint(['%d items: %s', 3, 'x']))", "[\"3 items: x\"]"},
         {"JSON.stringify(d.sublimatedPrint(['a', 1]))", "[\"a\",1]"},
         {"a = [1, {}], s = d.sublimatedValue(a, true); s.type + s.length + s.elements[0] + s.elements[1].caption",
          "Array21Object"},
         {"s.reference == d.sublimatedValue(a).reference", "true"},
         {"d.sublimatedPrint(['%O!', a]).map(v => v.type || v).join()", "Array,!"},
         {"o = d.sublimatedValue({a: 1, get b() { throw 1 }}, true); o.type + o.length + o.properties.a", "Object21"},
         {"d.sublimatedValueElements(o.reference).a", "1"},
         {"for (let i = 0; i < 200; i++) d.sublimatedValue({}); d.sublimatedValueElements(o.reference)", ""},
         {"f = x => d.frameVariables(1).local.properties.x + d.callStackAt(0).functionName; f(5)", "5f"},
         {"d.setConsoleOutputHandler(() => 1); typeof d.setConsoleOutputHandler()", "function"}});
}

// As that of a page which ends with what its console hears.
struct parting_listener : html::debug_output {
    html::view& heard;
    int count = 0;
    explicit parting_listener(html::view& v) : heard(v) { heard.set_debugger(this); }
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring&) override {
        ++count;
        // Leaves from inside its own call, so the view has to bear losing its listener while it
        // tells it something.
        heard.set_debugger(nullptr);
    }
};

TEST(DebugOutput, ForgetsWhoGoesWhileListening) {
    const tool::handle<html::view> view = new html::view;
    parting_listener listener(*view);
    // debug_printf is given no view, so the scope says whose listener hears it. The second print
    // finds nobody there, and the count stays 1.
    const html::current_view_scope scope(*view);
    for (int i = 0; i < 2; ++i) html::debug_printf(html::debug_subsystem::script, html::debug_severity::info, "a");
    EXPECT_EQ(listener.count, 1);
}

}  // namespace
