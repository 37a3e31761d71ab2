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

bool wait_for(const std::function<bool()>& done) {
    for (const int64_t end = tool::async::clock_ms() + 20'000; tool::async::clock_ms() < end;) {
        if (done()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return false;
}

TEST(FormProgram, DISABLED_PrintsWhatPeopleFillIn) {
    tests::x11_desktop desktop;
    auto focus = [&] {
        Window window;
        int unused;
        XGetInputFocus(desktop.user(), &window, &unused);
        return window;
    };
    const Window nobody = focus();
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "form",
                      output = testing::TempDir() + "form-output";
    std::ofstream(output).close();
    const tests::child_process shown({"/bin/sh", "-c", "exec " + program + " > " + output + " 2>&1"});
    auto pixel = [&](int x, int y) {
        XImage* one = XGetImage(desktop.user(), DefaultRootWindow(desktop.user()), x, y, 1, 1, AllPlanes, ZPixmap);
        const unsigned long color = XGetPixel(one, 0, 0) & 0xFFFFFF;
        XDestroyImage(one);
        return color;
    };
    auto printed = [&] {
        std::ostringstream all;
        all << std::ifstream(output).rdbuf();
        return all.str();
    };
    ASSERT_TRUE(wait_for([&] { return pixel(130, 358) == 0xF3F4F6; })) << "no button: " << printed();

    const unsigned long unchecked = pixel(136, 281);
    desktop.click(300, 161);  // the name
    ASSERT_TRUE(wait_for([&] { return focus() != nobody; }));
    for (const char* letter : {"z", "o", "e"}) desktop.type(letter);
    desktop.click(200, 285);  // the label of a box
    ASSERT_TRUE(wait_for([&] { return pixel(136, 281) != unchecked; }));
    desktop.click(300, 203);  // another field
    desktop.type("Return");
    EXPECT_TRUE(wait_for([&] { return printed().find("wishes") != std::string::npos; }));
    EXPECT_EQ(printed(), "name: zoe\nguests: 2\nwhen: noon\nwishes: [\"window\"]\n");
    std::filesystem::remove(output);
}

}  // namespace
