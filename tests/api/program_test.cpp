// A program of scripts alone, whose files a host keeps in memory.
#include "api/fenlow.h"
#include "foundation/dispatch.h"
#include "net/resource_loader.h"
#include "platform/wing/wing.h"
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

namespace {

// Both answers are string literals, so the pointer handed out stays valid after the return and
// nobody has to free it. An unknown address yields null with size 0; strlen must not see that
// null.
void load(const char16_t* url, const uint8_t** bytes, uint32_t* size) {
    const std::u16string_view wanted = url;
    const char* found =
        wanted == u"app:main.js"
            ? "const w = new Window({url: 'app:page.htm', parameters: 7});"
              "w.on('ready-to-go', () => { application.quit(w.parameters) }); application.start('raster');"
              "application.run()"
        : wanted == u"app:page.htm" ? "<body><script>Window.this.postEvent(new Event('ready-to-go'))</script>"
                                    : nullptr;
    *bytes = reinterpret_cast<const uint8_t*>(found);
    *size = found ? uint32_t(std::strlen(found)) : 0;
}

TEST(Program, OfScriptsAloneRunsUntilItQuits) {
    wing::terminate();
    ASSERT_TRUE(wing::init(wing::platform_id::null));
    auto run = [](const char16_t* address) {
        return FenlowExecImp(FENLOW_RUN_SCRIPT, uintptr_t(address), reinterpret_cast<uintptr_t>(load));
    };
    // The 7 makes a round trip: it goes into the window as its parameters, the page posts
    // 'ready-to-go', and the handler quits with w.parameters.
    EXPECT_EQ(run(u"app:main.js"), 7);
    EXPECT_EQ(run(u"app:none.js"), -1);

    // Files find each other, whatever folder they are named from.
    const std::filesystem::path folder = testing::TempDir() + "program", here = std::filesystem::current_path();
    std::filesystem::create_directories(folder / "parts");
    std::ofstream(folder / "main.js") << "import {code} from './parts/code.js'; "
                                         "Promise.resolve().then(() => application.quit(code)); application.run()";
    std::ofstream(folder / "parts/code.js") << "export const code = Reactor.signal(8).value";
    // From inside parts, '../main.js' is found from the current folder, but './parts/code.js' must
    // be found from main.js. Taken from the current folder it would mean parts/parts/code.js,
    // which does not exist.
    std::filesystem::current_path(folder / "parts");
    EXPECT_EQ(run(u"../main.js"), 8);
    // Leave the folder before it is removed, as the current folder lies within it.
    std::filesystem::current_path(here);
    std::filesystem::remove_all(folder);
    html::set_resource_source(nullptr);
    wing::terminate();
}

// exit() may end the objects of the library's thread before a host is done with them.
TEST(Program, ClosesItsViewAtTheVeryEnd) {
    auto run = [] {
        // Static, so that the atexit handler, which can capture nothing, still reaches it. exit()
        // first destroys the thread-local objects of the calling thread and then runs the handler,
        // so the view is deleted after them.
        static tests::host_view* view = new tests::host_view;
        view->load("<p>Text<script>function f() {}</script>");
        std::atexit([] { delete view; });
        std::exit(3);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(3), "");
}

// Counts the finished waits of the three workers together. It stays 0 in the process of the test
// runner, because EXPECT_EXIT runs its statement in a child process, and there library_ends()
// returns at once.
std::atomic<int> rounds;

// As libraries do that windows draw with: whoever still uses them has nothing left.
[[gnu::destructor]] void library_ends() {
    // Two readings 20 ms apart show whether a worker still turns. If so, _exit(1) replaces the
    // status 3 that the test expects.
    const int before = rounds;
    if (!before) return;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    if (rounds != before) _exit(1);
}

TEST(Program, EndsWhileItsOtherThreadsWork) {
    auto run = [] {
        for (int i = 0; i < 3; ++i) {
            // These loops have no end, so the threads are detached: destroying a joinable
            // std::thread would terminate the process.
            std::thread([] {
                for (const auto loop = tool::async::dispatch::current();; ++rounds) loop->wait(1);
            }).detach();
        }
        while (rounds < 30) std::this_thread::yield();
        std::exit(3);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(3), "");
}

}  // namespace
