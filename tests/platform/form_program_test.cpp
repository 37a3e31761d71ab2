// The C program of examples/form, and somebody who fills in what it shows.
#include "foundation/dispatch.h"
#include "platform/x11/libraries.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

// Asks every 20 ms for up to 20 seconds, which leaves time for the program to start and show its
// page.
bool wait_for(const std::function<bool()>& done) {
    for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
        if (done()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return false;
}

TEST(FormProgram, PrintsWhatPeopleFillIn) {
    tests::x11_desktop desktop;
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "form",
                      output = testing::TempDir() + "form-output";
    // Empties the file before the shell gets to it, so that lines of an earlier run can't be taken
    // for those of this one.
    std::ofstream(output).close();
    // With exec the program takes the place of the shell, so the child process is the program
    // itself.
    const tests::child_process shown({"/bin/sh", "-c", "exec " + program + " > " + output + " 2>&1"});
    auto printed = [&] {
        std::ostringstream all;
        all << std::ifstream(output).rdbuf();
        return all.str();
    };
    // The window has its title when the page is there.
    auto has_keyboard = [&] {
        Window focus = 0;
        int unused;
        char* title = nullptr;
        XGetInputFocus(desktop.user(), &focus, &unused);
        // The focus may be None or PointerRoot, 0 and 1, which aren't windows whose name could be
        // fetched.
        if (focus > PointerRoot) XFetchName(desktop.user(), focus, &title);
        const bool is_it = title && std::string_view(title) == "Book a table";
        if (title) XFree(title);
        return is_it;
    };
    ASSERT_TRUE(wait_for(has_keyboard)) << printed();
    // The keys go to whatever has the keyboard, so they must follow the order in which Tab walks
    // through the form.
    for (const char* key : {"z", "o", "e", "Tab", "Tab", "Down", "Tab", "space", "Tab", "Tab", "Return"})
        desktop.type(key);
    // The wishes are the last line expected, so waiting for them lets the others arrive before the
    // comparison.
    EXPECT_TRUE(wait_for([&] { return printed().find("wishes") != std::string::npos; }));
    EXPECT_EQ(printed(), "name: zoe\nguests: 2\nwhen: evening\nwishes: [\"window\"]\n");
    std::filesystem::remove(output);
}

}  // namespace
